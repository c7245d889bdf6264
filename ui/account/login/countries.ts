import { emojiPath } from '../../kit/emoji/pictures'

export interface Country {
  /** Several countries may share a code, and a language may name one country twice. */
  id: string
  /** "+98", or with the first digits of the national number, "+1 684". */
  code: string
  name: string
  flag: string | null
}

type Row = [code: string, name: string, region: string]

const tables = import.meta.glob<Row[]>('./countries/*.json', { import: 'default' })

const flagOf = (region: string): string =>
  emojiPath(String.fromCodePoint(...[...region].map((letter) => 0x1f1e6 + letter.charCodeAt(0) - 65)))

export async function loadCountries(language: string): Promise<readonly Country[]> {
  const load = tables[`./countries/${language}.json`] ?? tables['./countries/en.json']!
  return (await load()).map(([code, name, region], index) => ({
    id: String(index),
    code,
    name,
    flag: region ? flagOf(region) : null,
  }))
}

/** The country that stands for a code when nobody has chosen one. */
export const countryOf = (
  countries: readonly Country[],
  code: string,
  region = { '+98': 'IR', '+44': 'GB', '+1': 'US', '+7': 'RU' }[code],
): Country | undefined => countries.find((country) => country.code === code && (!region || country.flag === flagOf(region)))

/** Where people of a language live who didn't say. */
export const defaultCode = (language: string): string => (language === 'en' ? '+44' : '+98')

const digitsOf = ({ code }: Country): string => code.replace(/\D/g, '')
const ABROAD = /^(?:\+|00)/
/** Digits; no national number has as many. */
const WITH_CODE = 12

/** The country and the rest of a number that was typed with its code, "+98 912…", "0098 912…" or "98 912…"; null for a national one. */
export function splitPhone(
  countries: readonly Country[],
  chosen: Country | undefined,
  typed: string,
): { country: Country; phone: string } | null {
  if (!ABROAD.test(typed)) {
    const code = chosen && typed.length >= WITH_CODE ? digitsOf(chosen) : ''
    return chosen && code && typed.startsWith(code) ? { country: chosen, phone: typed.slice(code.length) } : null
  }
  const number = typed.replace(ABROAD, '')
  const [longest] = countries.filter((one) => number.startsWith(digitsOf(one))).sort((a, b) => digitsOf(b).length - digitsOf(a).length)
  if (!longest) return null
  const country = (chosen?.code === longest.code ? chosen : countryOf(countries, longest.code)) ?? longest
  return { country, phone: number.slice(digitsOf(longest).length) }
}

/** Italy, San Marino, Côte d'Ivoire and Congo, where it belongs to the number. */
const KEEPS_ZERO: ReadonlySet<string> = new Set(['+39', '+378', '+225', '+242'])

/** The number as one reads it, without the zero that only calls inside the country begin with. */
export const shownPhone = (code: string, phone: string): string =>
  ABROAD.test(phone) ? phone : `${code} ${KEEPS_ZERO.has(code) ? phone : phone.replace(/^0+/, '')}`

/** The number as the service takes it. */
export const wholePhone = (code: string, phone: string): string =>
  ABROAD.test(phone) ? phone.replace(ABROAD, '+') : (code + phone).replace(/\s/g, '')
