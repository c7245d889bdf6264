// What the service and the screens both know of items.
import { type JsonRecord, list, people, record, text } from './read'

/** Kinds of items by which people say something to each other. All others are work, also where they stand in a conversation. */
export const SAID: ReadonlySet<string | undefined> = new Set([
  'longpost',
  'user',
  'contact',
  'location',
  'album',
  'voucher',
  'present',
  'forwarded_form',
])

/**
 * Stands in an item of which somebody gets only its place among others, since it is hidden from him. The service writes it for such
 * readers and never stores it. Whatever is written back with it was made without the rest, so the service keeps that.
 */
export const WITHHELD = 'is_withheld'

/**
 * What the service says in place of something hidden. A line of the service with nothing but this stands for what was said or changed under a
 * hidden item: pages leave it out, and nobody is notified of it.
 */
export const LOCK = '🔒'

/** The field in which a version of an item names itself. Other programs don't know it, or carry it along. */
export const EDIT = '_edit'

/**
 * Who has signed the minutes of a meeting: whoever gave its message the sign of it. Other programs take the first reaction for the
 * signatures, whatever it is, so nobody who signed there is missing.
 */
export const signersOf = (reactions: readonly { code: string; users: readonly number[] | null }[] = []): number[] => [
  ...new Set(reactions.flatMap(({ code, users }, index) => (index === 0 || code === SIGNATURE ? (users ?? []) : []))),
]
export const SIGNATURE = '👍'

/** In closed minutes that were changed: who had signed them before, so that nobody takes his signature for one under the new words. */
export const SIGNED_BEFORE = 'signed_before'

/** Kinds of items that keep their words in a record of this name. */
const INNER = ['contact', 'location', 'album']
const WORDS = [
  ...['text', 'title', 'description', 'name', '_title', '_description', 'amount', 'caption', 'summary', 'source', 'street', 'place'],
]

/** Who works on an item, or answers for it. */
export const peopleOn = (data: JsonRecord): readonly number[] => [...people(data.member_user_ids), ...people(data.supervisor_ids)]

/** Kinds of items that are somebody's. Others, such as lessons and meetings, are there for all. */
const OWNED: ReadonlySet<string> = new Set(['task', 'transaction', 'wg_form'])

/** For whom it is what others say under an item: those who work on it, else whoever wrote it. */
export function ownersOf({ dataType, data }: { dataType: string; data: JsonRecord }, writer: number): readonly number[] {
  if (!OWNED.has(dataType)) return []
  const people = peopleOn(data)
  return people.length > 0 ? people : [writer]
}

/** What an item says, for searches. */
export function itemWords(data: Readonly<Record<string, unknown>>): string[] {
  const words = [data, ...INNER.map((name) => record(data[name]))].flatMap((fields) => [
    ...WORDS.map((name) => text(fields[name])),
    text(fields.num) && `#${text(fields.num)}`,
    ...plainLines(text(fields.body)),
    ...[...list(fields.phones), ...list(fields.emails)].map(text),
  ])
  return [...new Set(words)].filter(Boolean)
}

const SIGNS = new Map(Object.entries({ amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'", nbsp: ' ', zwnj: '\u200c' }))
/** Elements that may stand within a word. */
const WITHIN = /^\/?(a|b|code|del|em|i|s|span|strong|sub|sup|u)\b/i

/** The lines of a long post, which is HTML. */
const plainLines = (html: string): string[] =>
  html
    .replace(/<([^<>]*)>/g, (_, tag: string) => (WITHIN.test(tag) ? '' : '\n'))
    .replace(/&(#39|[a-z]+);/g, (written, name: string) => SIGNS.get(name) ?? written)
    .split('\n')
