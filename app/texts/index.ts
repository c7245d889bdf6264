import { createIntl, createIntlCache, type IntlShape } from 'react-intl'
import type { AppLanguage, BrandTexts, TextTree } from '../../buildAssets'
import { getWhitebrandValues } from '../brand'
import { getLanguage, textLocale } from './language'
import { notices } from './notices'

export {
  dateText,
  dayChangeLabels,
  dayHere,
  formatDate,
  formatDateByLocale,
  isJalali,
  isKeptDay,
  JALALI_MONTHS,
  keptDay,
  toJalali,
} from './dates'
export { clockDigits, durationText, formatFileSize, latinDigits, localizeDigits, percentText, unitText } from './digits'
export {
  capital,
  chooseLanguage,
  DATE_LOCALES,
  followLanguage,
  getLanguage,
  isLanguage,
  isRtl,
  LANGUAGE_KEY,
  LANGUAGE_LOCALES,
  takeLanguage,
  tellChosenLanguage,
  textLocale,
} from './language'
export { compareNumbers, decimalText, isNumber, numberSigns, numberText, readNumber, sumNumbers } from './numbers'

export interface TextTable {
  locale: string
  appName: string
  messages: Record<string, string>
  emojis?: { search: string; notfound: string; categories: Record<string, string> }
}

// Only the table of the page's own language is fetched.
const tables = () => import.meta.glob<TextTable>('./??.json', { import: 'default' })

const brandTexts = (language: AppLanguage): BrandTexts => {
  const { i18n } = getWhitebrandValues()
  return { fa: i18n.farsi, en: i18n.english, ar: i18n.arabic, tr: i18n.turkish }[language]
}

let table: TextTable | undefined
let intl: IntlShape | undefined

/** Loads the texts of the page's language, before anything is drawn. The language stays until the page is loaded again. */
export async function loadTexts(language: AppLanguage = getLanguage()): Promise<void> {
  const load = tables()[`./${language}.json`]
  if (!load) throw new Error(`There are no texts in ${language}`)
  setTexts(await load(), language)
}

/** Lays the brand's texts over a table and makes it the page's. An empty brand text is a text too. */
export function setTexts(source: TextTable, language: AppLanguage): void {
  const { appName, messages } = brandTexts(language)
  const merged = { ...notices[language], ...source.messages, ...flatten(messages) }
  // The message format knows no lone tag: a line break is written as itself.
  for (const [id, text] of Object.entries(merged)) {
    if (text.includes('<br')) merged[id] = text.replace(/<br\s*\/?>/g, '\n')
    else if (text.includes('{appName}')) merged[id] = text.replaceAll('{appName}', appName)
  }
  table = { ...source, appName, messages: merged }
  intl = undefined
}

function flatten(tree: TextTree, prefix = '', into: Record<string, string> = {}): Record<string, string> {
  for (const [key, value] of Object.entries(tree)) {
    if (typeof value === 'string') into[prefix + key] = value
    else flatten(value, `${prefix}${key}.`, into)
  }
  return into
}

/** The page's texts, as the text provider takes them. */
export function getI18n(): TextTable {
  if (!table) throw new Error('The texts are not loaded yet')
  return table
}

export const getMessages = (): Record<string, string> => getI18n().messages

/** One formatter for the whole page, for texts that are made outside of components. */
export function getFormatter(): IntlShape {
  const { locale, messages } = getI18n()
  intl ??= createIntl({ locale: textLocale(locale), messages, onError: (error) => console.warn(error.message) }, createIntlCache())
  return intl
}

/** Those parts of a line that there are, with the comma of the language between them. */
export const commaText = (parts: readonly (string | false | null | undefined)[]): string =>
  parts.filter(Boolean).join(`${formatText('comma')} `)

/** A question in front of its answer, on the same line. */
export const beforeAnswer = (title = ''): string => (/[?؟:]\s*$/.test(title) ? title : `${title}:`)

/** Both as one text: "Colour: Red". */
export const answered = (title: string, answer: string): string => (title ? `${beforeAnswer(title)} ${answer || '-'}` : answer)

/** What sentences about a group are given: its kind as a word, and its code for languages whose word changes with the sentence. */
export const groupKind = (type: string | null | undefined): { type: string; kind: string } => ({
  type: getMessages()[`groupTypes.${type}.title`] ?? '',
  kind: type ?? '',
})

/** The id of the text that names a value of other programs. One that has no name here stands for itself. */
export function nameOf(kind: string, value: string | number): string {
  const id = `${kind}.${value}`
  return id in getMessages() ? id : String(value)
}

/** A text with its arguments filled in; the id itself where there is no such text. */
export const formatText = (id: string, values?: Record<string, string | number | Date | null>): string =>
  getFormatter().formatMessage({ id }, values ?? {})
