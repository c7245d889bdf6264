import { lasting } from '../../api/lasting'
import { type AppLanguage, getWhitebrandValues } from '../brand'
import { readStored, removeStored, writeStored } from '../storage/local'

/** The engine's preference "language"; the same entry. */
export const LANGUAGE_KEY = lasting('device', 'prefs_language')

const NEXT_LANGUAGE_KEY = 'next_language'

/** What somebody has chosen before the login, and the account doesn't know yet. */
const CHOSEN_KEY = lasting('device', 'chosen_language')

/** For this device, and for the account that is logged in next. False when it can't be kept. */
export const chooseLanguage = (language: AppLanguage): boolean => writeStored(CHOSEN_KEY, language) && writeStored(LANGUAGE_KEY, language)

/** Tells the account what was chosen before the login: its older language would otherwise come back with the next start. */
export async function tellChosenLanguage(tell: (locale: string) => Promise<void>): Promise<void> {
  const chosen = readStored(CHOSEN_KEY)
  if (!chosen) return
  // Another one may have been chosen in the settings since a first try.
  if (isLanguage(chosen) && chosen === getLanguage()) await tell(LANGUAGE_LOCALES[chosen])
  removeStored(CHOSEN_KEY)
}

/** Another device has chosen a language for the account. A page in use keeps its own; the next one takes it. */
export function followLanguage(language: string | undefined): void {
  if (!isLanguage(language) || readStored(CHOSEN_KEY)) return
  if (language === getLanguage()) removeStored(NEXT_LANGUAGE_KEY)
  else writeStored(NEXT_LANGUAGE_KEY, language)
}

/** At the start, before anything is drawn. */
export function takeLanguage(): void {
  const next = readStored(NEXT_LANGUAGE_KEY)
  if (!next) return
  removeStored(NEXT_LANGUAGE_KEY)
  writeStored(LANGUAGE_KEY, next)
}

export const LANGUAGE_LOCALES: Record<AppLanguage, string> = { fa: 'fa-IR', en: 'en-US', ar: 'ar-IQ', tr: 'tr-TR' }

/** What dates follow: Jalali in Persian alone, and weeks and the order of day and month as in these countries. */
export const DATE_LOCALES: Record<AppLanguage, string> = {
  fa: 'fa-IR-u-ca-persian',
  // The digits follow from the country: naming them would refuse all others that people type. So do the names of months, as the page has them.
  ar: 'ar-EG-u-ca-gregory',
  en: 'en-GB',
  tr: 'tr-TR',
}

/** What texts are formatted for: numbers in Arabic ones have the digits of the page. */
export const textLocale = (language: string): string => (language === 'ar' ? 'ar-u-nu-arab' : language)

const RTL_LANGUAGES: readonly AppLanguage[] = ['fa', 'ar']

export const isLanguage = (code: string | null | undefined): code is AppLanguage => !!code && Object.hasOwn(LANGUAGE_LOCALES, code)

/** The language of texts, direction, digits and dates alike. */
export function getLanguage(): AppLanguage {
  const { enabledLanguages, defaultLanguage } = getWhitebrandValues()
  const [only] = enabledLanguages
  if (only && enabledLanguages.length === 1) return only
  const stored = readStored(LANGUAGE_KEY)
  return isLanguage(stored) ? stored : defaultLanguage || 'fa'
}

export const isRtl = (): boolean => RTL_LANGUAGES.includes(getLanguage())

/** Many texts are written small, to serve inside sentences too. What isn't plain text stays as it is, and so does a name such as "iPhone". */
export const capital = <T>(text: T): T | string =>
  typeof text === 'string' && !/^\p{Ll}\p{Lu}/u.test(text) ? text.charAt(0).toLocaleUpperCase(getLanguage()) + text.slice(1) : text
