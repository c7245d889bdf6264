import {
  type CalendarDate,
  GregorianCalendar,
  getLocalTimeZone,
  isWeekend,
  PersianCalendar,
  startOfMonth,
  startOfWeek,
  startOfYear,
} from '@internationalized/date'
import { DATE_LOCALES, formatDateByLocale, getLanguage, isJalali, localizeDigits } from '../../../../app/texts'
import { dayIn } from '../../../../app/texts/calendar'

// Where times stand in the chart. Columns follow the calendar of the language, so that a month's column is that month; within a
// column time runs evenly. Nothing here grows with the length of the project: a column is computed when it is asked for.

type Unit = 'hour' | 'day' | 'month' | 'year'

/** A language of the chart's own, as "de" or "fa-IR-u-ca-persian"; none for that of the page. */
export type Language = string | null

export interface Room {
  days?: number
  months?: number
  years?: number
}

/** How finely the chart shows time. */
export interface ViewMode {
  name: string
  unit: Unit
  /** So many units make a column. */
  step: number
  columnWidth: number
  /** Room before the first bar and behind the last one. */
  padding: Room | readonly [before: Room, after: Room]
  /** Name of a column. */
  lower(start: number, end: number, language: Language): string
  /** Name of the columns that share it. */
  upper(start: number, language: Language): string
  /** Dragged bars keep to steps of so many days. */
  snapDays: number
  isThick?(start: number, language: Language): boolean
}

const HOUR = 3_600_000

const FORMATS = {
  HH: [{ hour: '2-digit', hourCycle: 'h23' }, 'HH'],
  D: [{ day: 'numeric' }, 'jD'],
  'D MMM': [{ day: 'numeric', month: 'short' }, 'jD jMMMM'],
  'MMM D': [{ day: 'numeric', month: 'short' }, 'jD jMMMM'],
  MMMM: [{ month: 'long' }, 'jMMMM'],
  YYYY: [{ year: 'numeric' }, 'jYYYY'],
} as const satisfies Record<string, readonly [Intl.DateTimeFormatOptions, jalali: string]>

export function nameTime(time: number, format: keyof typeof FORMATS, language: Language): string {
  const [options, jalali] = FORMATS[format]
  return language ? new Intl.DateTimeFormat(language, options).format(time) : formatDateByLocale(time, format, jalali)
}
const naming = (format: keyof typeof FORMATS) => (time: number, language: Language) => nameTime(time, format, language)
const dayAndMonth = naming('D MMM')
const month = naming('MMMM')
const year = naming('YYYY')
const hour = (start: number, _: number, language: Language) => nameTime(start, 'HH', language)

function week(start: number, end: number, language: Language): string {
  const last = end - HOUR
  const name = naming(month(start, language) === month(last, language) ? 'D' : 'D MMM')
  return `${name(start, language)} - ${name(last, language)}`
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
    lower: (start, _, language) => nameTime(start, 'D', language),
    isThick: (start, language) => dayOf(start, language).compare(startOfWeek(dayOf(start, language), localeOf(language))) === 0,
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
    isThick: (start, language) => dayOf(start, language).day <= 7,
  },
  {
    name: 'Month',
    unit: 'month',
    step: 1,
    columnWidth: 120,
    padding: { months: 2 },
    lower: (start, _, language) => month(start, language),
    snapDays: 7,
    upper: year,
    isThick: (start, language) => dayOf(start, language).month % 3 === 1,
  },
  {
    name: 'Year',
    unit: 'year',
    step: 1,
    columnWidth: 120,
    padding: { years: 2 },
    snapDays: 30,
    lower: (start, _, language) => year(start, language),
    upper: (start, language) => localizeDigits(dayOf(start, language).year - (dayOf(start, language).year % 10)),
  },
]

const localeOf = (language: Language) => language ?? DATE_LOCALES[getLanguage()]
const zone = getLocalTimeZone

const hasJalali = (language: Language) =>
  language ? new Intl.DateTimeFormat(language).resolvedOptions().calendar === 'persian' : isJalali()

/** The day of a time, in the calendar of the language. */
const dayOf = (time: number, language: Language): CalendarDate =>
  dayIn(time, hasJalali(language) ? new PersianCalendar() : new GregorianCalendar())
const begin = (day: CalendarDate): number => day.toDate(zone()).getTime()

/** The days off of the language's country. */
export const isWeekendDay = (time: number, language: Language): boolean => isWeekend(dayOf(time, language), localeOf(language))

export interface Scale {
  mode: ViewMode
  language: Language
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
export function createScale(mode: ViewMode, from: number, to: number, minWidth = 0, language: Language = null): Scale {
  const { unit, step, columnWidth, padding } = mode
  const [before, after] = 'length' in padding ? padding : [padding, padding]
  const earliest = dayOf(from, language).subtract(before)
  const isWeek = unit === 'day' && step === 7
  const origin =
    unit === 'month'
      ? startOfMonth(earliest)
      : unit === 'year'
        ? startOfYear(earliest)
        : isWeek
          ? startOfWeek(earliest, localeOf(language))
          : earliest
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
  const needed = find(begin(dayOf(to, language).add(after))) + 1
  const count = Math.min(Math.max(needed, Math.ceil(minWidth / columnWidth)), Math.floor(WIDEST / columnWidth))
  return {
    mode,
    language,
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
