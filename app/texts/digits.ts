import { getLanguage, isRtl, LANGUAGE_LOCALES } from './language'

const digitsOf = new Map<string, string[]>()

/** The value as text, with the digits of the language where that is written from right to left. */
export function localizeDigits(value: number | string): string {
  const text = String(value)
  if (!isRtl()) return text
  const locale = LANGUAGE_LOCALES[getLanguage()]
  let digits = digitsOf.get(locale)
  if (!digits) {
    digits = [...new Intl.NumberFormat(locale, { useGrouping: false }).format(9876543210)].reverse()
    digitsOf.set(locale, digits)
  }
  return text.replace(/[0-9]/g, (digit) => digits[Number(digit)]!)
}

/** A share of a hundred with its sign, as the language writes both: "33.33%", "۳۳٫۳۳٪", "%33,33". */
export const percentText = (percent: number, decimals?: number): string =>
  new Intl.NumberFormat(LANGUAGE_LOCALES[getLanguage()], {
    style: 'percent',
    minimumFractionDigits: decimals ?? 0,
    maximumFractionDigits: decimals ?? 2,
  }).format(percent / 100)

type TimeUnit = 'day' | 'hour' | 'minute' | 'second'

/** "1 day", "3 days": as the language counts. */
export const unitText = (count: number, unit: TimeUnit): string =>
  new Intl.NumberFormat(LANGUAGE_LOCALES[getLanguage()], { style: 'unit', unit, unitDisplay: 'long' }).format(count)

const TIME_UNITS = { day: 86_400, hour: 3600, minute: 60, second: 1 } as const satisfies Record<TimeUnit, number>

/** How long something lasts: "1 hour, 30 minutes". */
export function durationText(milliseconds: number): string {
  let left = Math.max(0, Math.floor(milliseconds / 1000))
  const parts: string[] = []
  for (const [unit, seconds] of Object.entries(TIME_UNITS) as [TimeUnit, number][]) {
    const count = Math.floor(left / seconds)
    left %= seconds
    if (count > 0) parts.push(unitText(count, unit))
  }
  return parts.length === 0 ? unitText(0, 'second') : new Intl.ListFormat(LANGUAGE_LOCALES[getLanguage()], { type: 'unit' }).format(parts)
}

/** The parts of a time as a clock shows them, "09:05". */
export const clockDigits = (...parts: readonly number[]): string =>
  localizeDigits(parts.map((part) => String(part).padStart(2, '0')).join(':'))

/** The text with Persian and Arabic digits replaced by Latin ones: what people type must be read as numbers. */
export const latinDigits = (text: string): string =>
  text.replace(/[\u06F0-\u06F9\u0660-\u0669]/g, (digit) => String(digit.charCodeAt(0) & 0xf))

const UNITS = ['byte', 'kilobyte', 'megabyte', 'gigabyte'] as const

/** A size as people read it, "1.5 MB", in steps of 1024. */
export function formatFileSize(bytes: number): string {
  let size = Math.max(0, bytes)
  let step = 0
  while (size >= 1024 && step < UNITS.length - 1) {
    size /= 1024
    step++
  }
  const language = getLanguage()
  const unitDisplay = step === 0 || language === 'fa' ? 'long' : 'short'
  return new Intl.NumberFormat(LANGUAGE_LOCALES[language], {
    style: 'unit',
    unit: UNITS[step]!,
    unitDisplay,
    maximumFractionDigits: size < 10 && step > 0 ? 1 : 0,
  }).format(size)
}
