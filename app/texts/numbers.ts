import { latinDigits, localizeDigits } from './digits'
import { getLanguage, LANGUAGE_LOCALES } from './language'

// A number travels as its Latin text, "1250.5", which no length rounds.

/** How the page's language writes its groups and decimals. */
export function numberSigns(): { group: string; decimal: string } {
  const parts = new Intl.NumberFormat(LANGUAGE_LOCALES[getLanguage()]).formatToParts(12345.6)
  const sign = (type: string) => parts.find((part) => part.type === type)!.value
  return { group: sign('group'), decimal: sign('decimal') }
}

export const isNumber = (text: string): boolean => /^\d+(\.\d+)?$/.test(text)

const INVISIBLE = /[\u200c-\u200f\u202a-\u202e\u2066-\u2069]/g
/** Digits in groups of three, all behind the same sign. "0.125" has none. */
const WHOLE = /^(\d*|[1-9]\d{0,2}(?:([,. ])\d{3})(?:\2\d{3})*)$/

/**
 * The number that somebody typed or pasted, with digits and signs of any language; null for what can't be told for certain, such as
 * "12,5" on an English page. A point that separates no group is a decimal sign everywhere, and so is a comma in Arabic, whose keyboards have
 * no other.
 */
export function readNumber(typed: string): string | null {
  const text = latinDigits(typed)
    .replace(INVISIBLE, '')
    .trim()
    .replace(/[\s'’]/g, ' ')
    .replace(/[٬،]/g, getLanguage() === 'tr' ? '.' : ',')
  if (text === '') return ''
  const signs: readonly string[] = text.match(/\D/g) ?? []
  const last = signs.at(-1)
  const isDecimal =
    last !== undefined &&
    signs.indexOf(last) === signs.length - 1 &&
    (last === '٫' ||
      (last === '/' && getLanguage() === 'fa') ||
      (/[.,]/.test(last) && (signs.length > 1 || last === numberSigns().decimal)) ||
      (last === '.' && (getLanguage() !== 'tr' || !WHOLE.test(text))) ||
      (last === ',' && getLanguage() === 'ar' && !WHOLE.test(text)))
  const at = isDecimal ? text.lastIndexOf(last) : text.length
  const [whole, part] = [text.slice(0, at), text.slice(at + 1)]
  if (!WHOLE.test(whole) || !/^\d*$/.test(part) || (whole === '' && part === '')) return null
  return `${whole.replace(/\D/g, '') || '0'}${part && `.${part}`}`
}

/** More digits than money has; a text of a million would keep the page busy. */
const MOST_DIGITS = 60

/** A number for people: in groups, with the digits and signs of the page. What is no number stays as it is. */
export function numberText(value: string | number, groupBy: 3 | null = 3): string {
  const text = String(value)
  const [sign, number] = text.startsWith('-') ? ['-', text.slice(1)] : ['', text]
  if (!isNumber(number)) return localizeDigits(text)
  const { group, decimal } = numberSigns()
  const [whole, part] = number.split('.') as [string, string?]
  // Beginning with a zero it is a code or a phone number.
  const grouped = groupBy && whole.length <= MOST_DIGITS && !/^0\d/.test(whole) ? whole.replace(/\B(?=(\d{3})+$)/g, group) : whole
  return localizeDigits(sign + grouped + (part === undefined ? '' : decimal + part))
}

/** A number that another program wrote, as plain decimal text; "0" for anything else. */
export function decimalText(value: unknown): string {
  if (Number.isSafeInteger(value)) return String(value)
  const [, sign, whole = '', part = '', power = '0'] =
    /^([+-]?)(\d*)(?:\.(\d*))?(?:e([+-]?\d{1,3}))?$/i.exec(latinDigits(String(value ?? '')).trim()) ?? []
  const digits = whole + part
  const point = whole.length + Number(power)
  if (digits === '' || digits.length > MOST_DIGITS || Math.abs(point) > MOST_DIGITS) return '0'
  const before = digits.slice(0, Math.max(0, point)).padEnd(point, '0').replace(/^0+/, '') || '0'
  const after = ('0'.repeat(Math.max(0, -point)) + digits.slice(Math.max(0, point))).replace(/0+$/, '')
  const text = after ? `${before}.${after}` : before
  return sign === '-' && text !== '0' ? `-${text}` : text
}

const decimalsOf = (text: string): number => text.split('.')[1]?.length ?? 0
const scaled = (text: string, decimals: number): bigint => {
  const [whole, part = ''] = text.split('.') as [string, string?]
  return BigInt(whole + part.padEnd(decimals, '0'))
}

/** The exact sum of decimal texts. */
export function sumNumbers(values: readonly string[]): string {
  const decimals = values.reduce((most, value) => Math.max(most, decimalsOf(value)), 0)
  const sum = values.reduce((total, value) => total + scaled(value, decimals), 0n)
  const digits = String(sum < 0n ? -sum : sum).padStart(decimals + 1, '0')
  return decimalText(`${sum < 0n ? '-' : ''}${digits.slice(0, digits.length - decimals)}.${digits.slice(digits.length - decimals)}`)
}

/** Below, at or above 0 as the first number is smaller than, equal to or larger than the second. */
export function compareNumbers(one: string | number, other: string | number): number {
  const texts = [decimalText(one), decimalText(other)] as const
  const decimals = Math.max(...texts.map(decimalsOf))
  const [first, second] = [scaled(texts[0], decimals), scaled(texts[1], decimals)]
  return first < second ? -1 : first > second ? 1 : 0
}
