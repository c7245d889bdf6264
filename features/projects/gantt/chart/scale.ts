import {
  type CalendarDate,
  fromAbsolute,
  GregorianCalendar,
  getLocalTimeZone,
  isWeekend,
  PersianCalendar,
  startOfMonth,
  startOfWeek,
  startOfYear,
  toCalendar,
  toCalendarDate,
} from '@internationalized/date'
import { formatDate, formatDateByLocale, getLanguage, isRtl, LANGUAGE_LOCALES, localizeDigits } from '../../../../app/texts'

// Where times stand in the chart. Columns follow the calendar of the language, so that a month's column is that month; within a
// column time runs evenly. Nothing here grows with the length of the project: a column is computed when it is asked for.

type Unit = 'hour' | 'day' | 'month' | 'year'

/** How finely the chart shows time. */
export interface ViewMode {
  name: 'Hour' | 'Quarter Day' | 'Half Day' | 'Day' | 'Week' | 'Month' | 'Year'
  unit: Unit
  /** So many units make a column. */
  step: number
  columnWidth: number
  /** Room before the first bar and behind the last one. */
  padding: { days?: number; months?: number; years?: number }
  /** Name of a column. */
  lower(start: number, end: number): string
  /** Name of the columns that share it. */
  upper(start: number): string
  /** Dragged bars keep to steps of so many days. */
  snapDays: number
  isThick?(start: number): boolean
}

const HOUR = 3_600_000
const inLanguage = formatDateByLocale
const dayAndMonth = (time: number) => inLanguage(time, 'D MMM', 'jD jMMMM')
const hour = (time: number) => localizeDigits(formatDate(time, 'HH'))
const month = (time: number) => inLanguage(time, 'MMMM', 'jMMMM')

function week(start: number, end: number): string {
  const last = end - HOUR
  const isOneMonth = month(start) === month(last)
  return `${isOneMonth ? inLanguage(start, 'D', 'jD') : dayAndMonth(start)} - ${isOneMonth ? inLanguage(last, 'D', 'jD') : dayAndMonth(last)}`
}

export const GANTT_VIEW_MODES: readonly ViewMode[] = [
  { name: 'Hour', unit: 'hour', step: 1, columnWidth: 45, padding: { days: 7 }, lower: hour, upper: dayAndMonth, snapDays: 1 },
  { name: 'Quarter Day', unit: 'hour', step: 6, columnWidth: 45, padding: { days: 7 }, lower: hour, upper: dayAndMonth, snapDays: 1 },
  { name: 'Half Day', unit: 'hour', step: 12, columnWidth: 45, padding: { days: 14 }, lower: hour, upper: dayAndMonth, snapDays: 1 },
  {
    name: 'Day',
    unit: 'day',
    step: 1,
    columnWidth: 45,
    padding: { days: 7 },
    upper: month,
    snapDays: 1,
    lower: (start) => inLanguage(start, 'D', 'jD'),
    isThick: (start) => dayOf(start).compare(startOfWeek(dayOf(start), locale())) === 0,
  },
  {
    name: 'Week',
    unit: 'day',
    step: 7,
    columnWidth: 140,
    padding: { months: 1 },
    lower: week,
    upper: month,
    snapDays: 1,
    isThick: (start) => dayOf(start).day <= 7,
  },
  {
    name: 'Month',
    unit: 'month',
    step: 1,
    columnWidth: 120,
    padding: { months: 2 },
    lower: month,
    snapDays: 7,
    upper: (start) => inLanguage(start, 'YYYY', 'jYYYY'),
    isThick: (start) => dayOf(start).month % 3 === 1,
  },
  {
    name: 'Year',
    unit: 'year',
    step: 1,
    columnWidth: 120,
    padding: { years: 2 },
    snapDays: 30,
    lower: (start) => inLanguage(start, 'YYYY', 'jYYYY'),
    upper: (start) => localizeDigits(dayOf(start).year - (dayOf(start).year % 10)),
  },
]

export const viewMode = (name: ViewMode['name']): ViewMode => GANTT_VIEW_MODES.find((mode) => mode.name === name)!

const locale = () => LANGUAGE_LOCALES[getLanguage()]
const zone = getLocalTimeZone

/** The day of a time, in the calendar of the language. */
const dayOf = (time: number): CalendarDate =>
  toCalendar(toCalendarDate(fromAbsolute(time, zone())), isRtl() ? new PersianCalendar() : new GregorianCalendar())
const begin = (day: CalendarDate): number => day.toDate(zone()).getTime()

/** The days off of the language's country. */
export const isWeekendDay = (time: number): boolean => isWeekend(dayOf(time), locale())

export interface Scale {
  mode: ViewMode
  /** Number of columns. */
  count: number
  width: number
  /** When a column begins. */
  start(column: number): number
  /** The column that a time falls into; the first or last one for times outside. */
  column(time: number): number
  /** Distance of a time from the chart's beginning, in px. */
  x(time: number): number
  time(x: number): number
}

/** Browsers draw nothing wider than this. */
const WIDEST = 30_000_000

const AVERAGE = { hour: HOUR, day: 24 * HOUR, month: 30.44 * 24 * HOUR, year: 365.25 * 24 * HOUR }

/** The columns from one time to another, with room on both sides, and at least as wide as where they are shown. */
export function createScale(mode: ViewMode, from: number, to: number, minWidth = 0): Scale {
  const { unit, step, columnWidth, padding } = mode
  const earliest = dayOf(from).subtract(padding)
  const first = { hour: earliest, day: step === 7 ? startOfWeek(earliest, locale()) : earliest, month: earliest, year: earliest }[unit]
  const origin = unit === 'month' ? startOfMonth(first) : unit === 'year' ? startOfYear(first) : first
  const midnight = new Date(begin(origin))
  const [year, month, day] = [midnight.getFullYear(), midnight.getMonth(), midnight.getDate()]

  const start = (column: number): number => {
    if (unit === 'hour') return new Date(year, month, day, column * step).getTime()
    if (unit === 'day') return new Date(year, month, day + column * step).getTime()
    return begin(origin.add(unit === 'month' ? { months: column * step } : { years: column * step }))
  }
  const find = (time: number): number => {
    let column = Math.floor((time - start(0)) / (AVERAGE[unit] * step))
    while (start(column) > time) column--
    while (start(column + 1) <= time) column++
    return column
  }
  const needed = find(begin(dayOf(to).add(padding))) + 1
  const count = Math.min(Math.max(needed, Math.ceil(minWidth / columnWidth)), Math.floor(WIDEST / columnWidth))
  return {
    mode,
    count,
    width: count * columnWidth,
    start,
    column: (time) => Math.min(count - 1, Math.max(0, find(time))),
    x(time) {
      const column = find(time)
      const began = start(column)
      return (column + (time - began) / (start(column + 1) - began)) * columnWidth
    },
    time(x) {
      const column = Math.floor(x / columnWidth)
      const began = start(column)
      return began + (x / columnWidth - column) * (start(column + 1) - began)
    },
  }
}
