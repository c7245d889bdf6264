import { fill, type I18n } from './i18n'

export type CalendarType = 'jalali' | 'gregorian'

const JALALI = 'فروردین اردیبهشت خرداد تیر مرداد شهریور مهر آبان آذر دی بهمن اسفند'.split(' ')

/** By language; all others read `latin`. */
const MONTHS: Readonly<Record<CalendarType, { latin: readonly string[]; [language: string]: readonly string[] }>> = {
  gregorian: {
    latin: 'JANUARY FEBRUARY MARCH APRIL MAY JUNE JULY AUGUST SEPTEMBER OCTOBER NOVEMBER DECEMBER'.split(' '),
    fa: 'ژانویه فوریه مارس آوریل مِی ژوئن جولای آگوست سپتامبر اکتبر نوامبر دسامبر'.split(' '),
    ar: 'يناير فبراير مارس أبريل مايو يونيو يوليو أغسطس سبتمبر أكتوبر نوفمبر ديسمبر'.split(' '),
    tr: 'Ocak Şubat Mart Nisan Mayıs Haziran Temmuz Ağustos Eylül Ekim Kasım Aralık'.split(' '),
  },
  jalali: {
    latin: 'Farvardin Ordibehesht Khordad Tir Mordad Shahrivar Mehr Aban Azar Dey Bahman Esfand'.split(' '),
    fa: JALALI,
    ar: JALALI,
  },
}

/** The digit zero of languages that write their own. */
const ZEROS = new Map([
  ['fa', 0x06f0],
  ['ar', 0x0660],
])

export function toLocaleDigits(text: string, language: string): string {
  const zero = ZEROS.get(language)
  return zero === undefined ? text : text.replace(/[0-9]/g, (digit) => String.fromCharCode(zero + Number(digit)))
}

/** The time of day where the device is: "9:05". */
export function formatTime(time: number, language: string): string {
  const date = new Date(time)
  return toLocaleDigits(`${date.getHours()}:${String(date.getMinutes()).padStart(2, '0')}`, language)
}

/** Day and month, and the year unless it is the present one. */
export function formatDate(time: number | Date, now: number, calendar: CalendarType, language: string): string {
  const [year, month, day] = localDay(new Date(time), calendar)
  const [presentYear] = localDay(new Date(now), calendar)
  const name = (MONTHS[calendar][language] ?? MONTHS[calendar].latin)[month - 1]
  return toLocaleDigits(`${day} ${name}${year === presentYear ? '' : ` ${year}`}`, language)
}

/** How long ago something was, for lists: minutes and hours up to a day, then "yesterday" up to two, then the date. */
export function formatRelativeTime({ getText, languageCode }: I18n, time: number, now: number, calendar: CalendarType): string {
  const minutes = Math.floor((now - time) / 60_000)
  const hours = Math.floor(minutes / 60)
  const say = (unit: string, values = {}) => fill(getText(`language.format.time.${unit}`, ['short']) ?? '', values)
  if (minutes < 1) return say('now')
  if (hours < 1) return say('minutes', { minutes: toLocaleDigits(String(minutes), languageCode) })
  if (hours < 24) return say('hours', { hours: toLocaleDigits(String(hours), languageCode) })
  if (hours < 48) return say('yesterday')
  return formatDate(time, now, calendar, languageCode)
}

export function isSameLocalDay(one: number, other: number): boolean {
  const [a, b] = [new Date(one), new Date(other)]
  return a.getFullYear() === b.getFullYear() && a.getMonth() === b.getMonth() && a.getDate() === b.getDate()
}

type Day = readonly [year: number, month: number, day: number]

function localDay(date: Date, calendar: CalendarType): Day {
  const day: Day = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  return calendar === 'jalali' ? gregorianToJalali(...day) : day
}

const DAYS_BEFORE_MONTH = [0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334]

/** By the cycle of 33 years, which agrees with the official calendar for all dates that a chat can hold. */
export function gregorianToJalali(gregorianYear: number, gregorianMonth: number, gregorianDay: number): Day {
  const whole = Math.trunc
  const late = gregorianYear > 1600
  const past = gregorianYear - (late ? 1600 : 621)
  const leaps = gregorianMonth > 2 ? past + 1 : past
  let days =
    365 * past +
    (whole((leaps + 3) / 4) - whole((leaps + 99) / 100) + whole((leaps + 399) / 400)) +
    DAYS_BEFORE_MONTH[gregorianMonth - 1]! +
    gregorianDay -
    80
  let year = (late ? 979 : 0) + 33 * whole(days / 12_053)
  days %= 12_053
  year += 4 * whole(days / 1461)
  days %= 1461
  if (days > 365) {
    year += whole((days - 1) / 365)
    days = (days - 1) % 365
  }
  // Six months of 31 days come before those of 30.
  return days < 186 ? [year, 1 + whole(days / 31), 1 + (days % 31)] : [year, 7 + whole((days - 186) / 30), 1 + ((days - 186) % 30)]
}
