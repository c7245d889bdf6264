import {
  type CalendarDate,
  endOfMonth,
  endOfWeek,
  endOfYear,
  getLocalTimeZone,
  startOfMonth,
  startOfWeek,
  startOfYear,
} from '@internationalized/date'
import { DATE_LOCALES, formatDateByLocale, getLanguage } from '../../../app/texts'
import { dayIn } from '../../../app/texts/calendar'

// Weeks, months and years are those of the calendar in which the page shows and takes dates.

export type PeriodUnit = 'day' | 'week' | 'month' | 'year'

const begin = (day: CalendarDate): number => day.toDate(getLocalTimeZone()).getTime()

/** The first instant of the period around a time, and the first one after it. */
export function periodOf(unit: PeriodUnit, time: number): [start: number, end: number] {
  const day = dayIn(time)
  const locale = DATE_LOCALES[getLanguage()]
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
export const move = (time: number, unit: PeriodUnit, steps: number): number => begin(dayIn(time).add({ [`${unit}s`]: steps }))

/** The names of the twelve months of the year around a time. */
export const monthNames = (time: number): string[] =>
  Array.from({ length: 12 }, (_, index) => formatDateByLocale(inMonth(time, index + 1), 'MMMM', 'jMMMM'))

export const inMonth = (time: number, month: number): number => begin(dayIn(time).set({ month }))
export const inYear = (time: number, year: number): number => begin(dayIn(time).set({ year }))
