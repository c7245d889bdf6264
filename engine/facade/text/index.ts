import type { Texts as PlainTexts } from '../../plain/context'
import { type CalendarType, formatDate, formatRelativeTime, formatTime } from './dates'
import { formatFileSize } from './file-size'
import { createI18n } from './i18n'
import { createMessageTexts, type People } from './messages'
import { formatCount, formatPresence, formatTyping, formatUserTyping } from './people'

export { isSameLocalDay, toLocaleDigits } from './dates'
export { renderMarkdownHtml } from './markdown-html'

/** All that the engine says in words of its own. Times are epoch milliseconds, shown by the device's clock. */
export interface Texts extends PlainTexts {
  /** "fa", "ar" or "en": whose digits the texts use. */
  readonly languageCode: string
  getText(key: string, variants?: readonly string[]): string | null
  getPluralText(key: string, count: number): string | null
  /** Day and month, with the year where it isn't the present one. */
  formatDate(time: number | Date): string
  /** Who is typing in a group: one name or more. */
  formatTyping(names: readonly string[]): string
  /** An empty name in private conversations. */
  formatUserTyping(name: string): string
  getAppName(): string
}

export interface TextsSource extends People {
  /** The first of the preferred languages: "fa", "fa-ir". */
  readonly language: string | undefined
  /** As preferences keep it: 1 Jalali, 2 Gregorian, 0 what suits the language. */
  readonly calendarType: number
  /** The brand's name; without one, the texts' own. */
  readonly appName: string
  readonly clock: { now(): number }
}

/** Made once at the start; a change of the language starts the program anew. */
export function createTexts(source: TextsSource): Texts {
  const { clock, calendarType } = source
  const i18n = createI18n(source.language ?? '')
  const { languageCode, getText, getPluralText } = i18n
  const calendar: CalendarType = calendarType === 1 || (calendarType !== 2 && languageCode === 'fa') ? 'jalali' : 'gregorian'
  const appName = source.appName || (getText('app.name') ?? '')
  return {
    languageCode,
    getText,
    getPluralText,
    getAppName: () => appName,
    formatTime: (time) => formatTime(time, languageCode),
    formatDate: (time) => formatDate(time, clock.now(), calendar, languageCode),
    formatRelativeTime: (time) => formatRelativeTime(i18n, time, clock.now(), calendar),
    formatFileSize: (bytes) => formatFileSize(i18n, bytes),
    formatPresence: (presence, sex) => formatPresence(i18n, presence, sex, clock.now(), calendar),
    formatGroupMembers: (count) => formatCount(i18n, 'groups.members', count),
    formatOnlineMembers: (count) => formatCount(i18n, 'presence.members', count),
    formatTyping: (names) => formatTyping(i18n, names),
    formatUserTyping: (name) => formatUserTyping(i18n, name),
    ...createMessageTexts(i18n, source, appName),
  }
}
