import { localizeDigits } from './digits'
import { getLanguage, isRtl } from './language'

export const JALALI_MONTHS = ['فروردین', 'اردیبهشت', 'خرداد', 'تیر', 'مرداد', 'شهریور', 'مهر', 'آبان', 'آذر', 'دی', 'بهمن', 'اسفند']

const TOKENS = /\[([^\]]*)\]|jYYYY|jYY|jMMMM|jMM|jM|jDD|jD|YYYY|YY|MMMM|MMM|MM|M|DD|D|dddd|ddd|HH|H|mm|m|ss|s/g

const two = (value: number) => String(value).padStart(2, '0')

let jalaliParts: Intl.DateTimeFormat | undefined

/** Year, month (from 1) and day in the Jalali calendar, by local time. */
export function toJalali(date: Date): { year: number; month: number; day: number } {
  jalaliParts ??= new Intl.DateTimeFormat('en-u-ca-persian-nu-latn', { year: 'numeric', month: 'numeric', day: 'numeric' })
  const part: Record<string, number> = {}
  for (const { type, value } of jalaliParts.formatToParts(date)) part[type] = Number.parseInt(value, 10)
  return { year: part.year!, month: part.month!, day: part.day! }
}

const names = new Map<string, Intl.DateTimeFormat>()
function nameOf(date: Date, options: Intl.DateTimeFormatOptions): string {
  const locale = getLanguage()
  const key = `${locale} ${JSON.stringify(options)}`
  let format = names.get(key)
  if (!format) names.set(key, (format = new Intl.DateTimeFormat(locale, options)))
  return format.format(date)
}

/** A date by a pattern: "D MMMM YYYY", "HH:mm", or with a "j" before year, month and day for the Jalali calendar. Latin digits. */
export function formatDate(time: number | Date, pattern: string): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return ''
  const jalali = pattern.includes('j') ? toJalali(date) : undefined
  return pattern.replace(TOKENS, (token, literal: string | undefined) => {
    if (literal !== undefined) return literal
    switch (token) {
      case 'jYYYY':
        return String(jalali!.year)
      case 'jYY':
        return two(jalali!.year % 100)
      case 'jMMMM':
        return JALALI_MONTHS[jalali!.month - 1]!
      case 'jMM':
        return two(jalali!.month)
      case 'jM':
        return String(jalali!.month)
      case 'jDD':
        return two(jalali!.day)
      case 'jD':
        return String(jalali!.day)
      case 'YYYY':
        return String(date.getFullYear())
      case 'YY':
        return two(date.getFullYear() % 100)
      case 'MMMM':
        return nameOf(date, { month: 'long' })
      case 'MMM':
        return nameOf(date, { month: 'short' })
      case 'MM':
        return two(date.getMonth() + 1)
      case 'M':
        return String(date.getMonth() + 1)
      case 'DD':
        return two(date.getDate())
      case 'D':
        return String(date.getDate())
      case 'dddd':
        return nameOf(date, { weekday: 'long' })
      case 'ddd':
        return nameOf(date, { weekday: 'short' })
      case 'HH':
        return two(date.getHours())
      case 'H':
        return String(date.getHours())
      case 'mm':
        return two(date.getMinutes())
      case 'm':
        return String(date.getMinutes())
      case 'ss':
        return two(date.getSeconds())
      default:
        return String(date.getSeconds())
    }
  })
}

/** Dates are read and typed in one calendar in each language: the Jalali in Persian, the Gregorian otherwise. */
export const isJalali = (): boolean => getLanguage() === 'fa'

/** In Turkish the weekday comes last, a date in digits begins with its day, and the time follows it. */
const turkish = (pattern: string): string =>
  pattern
    .replace(/(d{3,4}),? (D MMMM YYYY)/, '$2 $1')
    .replace(/YYYY\/M+\/D+|D\/MM\/YYYY/, 'DD.MM.YYYY')
    .replace(/^(HH:mm),? +(DD\.MM\.YYYY)$/, '$2 $1')

/** A date in the calendar, order and digits of the language. */
export function formatDateByLocale(time: number | Date, gregorian: string, jalali: string): string {
  const pattern = isJalali() ? jalali : getLanguage() === 'tr' ? turkish(gregorian) : gregorian
  const text = localizeDigits(formatDate(time, pattern))
  return isRtl() ? text.replaceAll(',', '،') : text
}

const DAY = 86_400_000

/**
 * How a day is kept that has no hour: as its noon by UTC. A moment of the writer's own zone would be another day elsewhere.
 */
export const keptDay = (time: number): number => {
  const date = new Date(time)
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate(), 12)
}

/** Whether a time stands for a day, and its hour for nothing. */
export const isKeptDay = (time: number): boolean => time % DAY === DAY / 2

/** A kept day as its noon here. A moment that another program keeps for a day stays as it is. */
export const dayHere = (time: number): number => {
  const date = new Date(time)
  return isKeptDay(time) ? new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate(), 12).getTime() : time
}

/** A date in words, with its hour where it has one. */
export const dateText = (time: number): string =>
  isKeptDay(time)
    ? formatDateByLocale(dayHere(time), 'D MMMM YYYY', 'jD jMMMM jYYYY')
    : formatDateByLocale(time, 'D MMMM YYYY, HH:mm', 'jD jMMMM jYYYY, HH:mm')

const sameDay = (a: Date, b: Date) => a.getDate() === b.getDate() && a.getMonth() === b.getMonth() && a.getFullYear() === b.getFullYear()

/** For each item the label of its day, or null where the item before it is of the same day. */
export const dayChangeLabels = (items: readonly { fullDate: Date }[]): (string | null)[] =>
  items.map(({ fullDate }, index) =>
    index > 0 && sameDay(items[index - 1]!.fullDate, fullDate) ? null : formatDateByLocale(fullDate, 'D MMMM YYYY', 'jD jMMMM jYYYY'),
  )
