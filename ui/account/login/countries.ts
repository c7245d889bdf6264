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
export const countryOf = (countries: readonly Country[], code: string, region = { '+98': 'IR', '+44': 'GB' }[code]): Country | undefined =>
  countries.find((country) => country.code === code && (!region || country.flag === flagOf(region)))

/** Where people of a language live who didn't say. */
export const defaultCode = (language: string): string => (language === 'en' ? '+44' : '+98')
