/*
 * Words what is said about people: when somebody was last here, how many members there are and who
 * is typing. Texts come from the I18n by key, picked by a list of variants or by a count, and fill
 * then puts the values into their places. A text that the I18n doesn't have counts as an empty
 * one, so a gap in the texts gives an empty string and no exception.
 */
import type { Sex } from '../../model/enums'
import type { Presence } from '../../plain/context'
import { type CalendarType, formatDate, formatTime, isSameLocalDay } from './dates'
import { fill, type I18n } from './i18n'

const DAY = 86_400

/** The forms of a text that suit a person, best first. */
export const variantsOf = (sex: Sex | undefined): readonly string[] =>
  sex === 'MALE' ? ['male', 'other'] : sex === 'FEMALE' ? ['female', 'other'] : ['other']

/** "online", "last seen today at 9:05"; null while nothing is known. */
export function formatPresence(i18n: I18n, { state, lastSeen }: Presence, sex: Sex, now: number, calendar: CalendarType): string | null {
  const say = (key: string, values = {}) => fill(i18n.getText(`presence.${key}`, variantsOf(sex)) ?? '', values)
  if (state === 1) return say('online')
  if (state !== 2) return null
  if (lastSeen === 0) return say('offline')

  const time = lastSeen * 1000
  // The clock counts milliseconds, lastSeen seconds. A visit that lies ahead of this clock gives a
  // negative age and reads as 'now'.
  const age = Math.floor(now / 1000) - lastSeen
  const at = { time: formatTime(time, i18n.languageCode), date: formatDate(time, now, calendar, i18n.languageCode) }
  if (age < 60) return say('now')
  // Less than a day ago can still be the day before: at 15:30, a visit 23 hours back was at 16:30
  // yesterday.
  if (age < DAY) return say(isSameLocalDay(time, now) ? 'today' : 'yesterday', at)
  return say(age < 14 * DAY ? 'at_day_time' : 'at_day', at)
}

export const formatCount = (i18n: I18n, key: 'groups.members' | 'presence.members', count: number): string =>
  fill(i18n.getPluralText(key, count) ?? '', { count })

/** Without a name: what a private conversation shows under the partner's own. */
export const formatUserTyping = (i18n: I18n, name: string): string =>
  fill(i18n.getText('typing.user', name ? ['other'] : ['alone', 'other']) ?? '', { user: name })

export function formatTyping(i18n: I18n, names: readonly string[]): string {
  if (names.length < 2) return formatUserTyping(i18n, names[0] ?? '')
  // Three names give {0}, {1} and {2}. The sentence is put together with these places first and
  // gets the names last.
  const places = names.map((_, at) => `{${at}}`)
  const last = places.pop()
  const users = places.join(i18n.getText('language.sequence.or') ?? '') + (i18n.getText('language.sequence.and') ?? '') + last
  return fill((i18n.getText('typing.group.sequenced') ?? '').replace('{users}', users), Object.fromEntries(names.entries()))
}
