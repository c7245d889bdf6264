import {
  type CalendarDate,
  endOfMonth,
  endOfWeek,
  endOfYear,
  fromAbsolute,
  getLocalTimeZone,
  PersianCalendar,
  startOfMonth,
  startOfWeek,
  startOfYear,
  toCalendar,
  toCalendarDate,
} from '@internationalized/date'
import { getLanguage, LANGUAGE_LOCALES } from '../../../app/texts'

// Books are closed by the Jalali calendar, whatever language somebody reads them in.

const calendar = new PersianCalendar()
export type PeriodUnit = 'day' | 'week' | 'month' | 'year'

export const jalaliDay = (time: number): CalendarDate => toCalendar(toCalendarDate(fromAbsolute(time, getLocalTimeZone())), calendar)
const begin = (day: CalendarDate): number => day.toDate(getLocalTimeZone()).getTime()

/** The first instant of the period around a time, and the first one after it. */
export function periodOf(unit: PeriodUnit, time: number): [start: number, end: number] {
  const day = jalaliDay(time)
  const locale = LANGUAGE_LOCALES[getLanguage()]
  const bounds: Record<PeriodUnit, () => [CalendarDate, CalendarDate]> = {
    day: () => [day, day],
    week: () => [startOfWeek(day, locale), endOfWeek(day, locale)],
    month: () => [startOfMonth(day), endOfMonth(day)],
    year: () => [startOfYear(day), endOfYear(day)],
  }
  const [first, last] = bounds[unit]()
  return [begin(first), begin(last.add({ days: 1 }))]
}

/** A day so many periods later. A month that is too short for the day takes its last one. */
export const move = (time: number, unit: PeriodUnit, steps: number): number => begin(jalaliDay(time).add({ [`${unit}s`]: steps }))

export const inMonth = (time: number, month: number): number => begin(jalaliDay(time).set({ month }))
export const inYear = (time: number, year: number): number => begin(jalaliDay(time).set({ year }))
