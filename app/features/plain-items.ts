import type { Json } from '../../api/exact-json'
import { flag, list as listed, long, number, text as readText, timeOrNull } from '../../api/read'
import type { UiPeer } from '../peers/peer'
import { equal } from '../state/equal'
import { answered, capital, dateText, durationText, formatText } from '../texts'
import { byId, type FeatureCode, type ItemEvent, removedBy, withRows } from './feature'
import { type Data, type Field, type Fields, ids, latest, lines, singleOf } from './fields'
import { useFeatureState } from './group-items'
import { ITEM_TABLES, type ItemBase, type ItemRow, type ItemRows, readRows, writeRows } from './item-rows'
import { addItem, changeItem, type HowToChange, type ItemPlace, removeItems } from './items'
import type { ItemRules, Rules } from './judge'

// Most features keep plain items: kinds with a few fields each. From a description of these follow table, state and changes, and how what
// several people change at once is put together.

type Single = string | number | bigint | boolean | null | undefined

/**
 * Reads a field of an item. Of two people who decide a single value the first counts, and the other reads his own again. One that holds more
 * than a single value can't be described without saying how it is merged.
 */
type Reader<Value> = (stored: Json | undefined) => Value
interface Merged<Value> extends Reader<Value> {
  // biome-ignore lint/suspicious/noExplicitAny: what a field is merged as needn't be what the screens read
  readonly merge: Field<any>
}
interface Named {
  /** Where the field stands in the item, if under another name. */
  readonly at?: string
  /** Gives what somebody has decided here, to be read by him again; nothing where both say the same. */
  // biome-ignore lint/suspicious/noExplicitAny: each field holds something else
  readonly say?: (value: any, before: any) => string
}

export type Description = Readonly<Record<string, (Reader<Single> | Merged<unknown>) & Named>>

/** The reader with further properties. It is a new function, since the given one is used for other fields, too. */
const knowing = <Read extends Reader<unknown>, More extends object>(read: Read, more: More): Read & More =>
  Object.assign((stored: Json | undefined) => read(stored), read, more) as Read & More

export { flag, long, number }

/** The lines of a text that weren't there before. */
export function newLines(value: string | null, before: string | null): string {
  const known = new Set(before?.split('\n'))
  const news = value?.split('\n').filter((line) => !known.has(line)) ?? []
  return news.join('\n')
}

/** What people write. When it gave way to another text, its author is told the lines that he had added. */
export const text = knowing(readText, { say: newLines })

/** A field that is merged in a way of its own. */
export const merged = <Value>(read: Reader<Value>, merge: Merged<Value>['merge']): Merged<Value> => knowing(read, { merge })

/** A longer text, in which people change different lines. */
export const prose = merged(text, lines)

/** Tags, people: each is added and removed by itself. */
export const list = <Value>(read: Reader<Value>): Merged<readonly Value[]> => merged((stored) => listed(stored).map(read), ids)

/** Something of several parts that is decided as one. */
export const whole = <Value>(read: Reader<Value>): Merged<Value> => merged(read, singleOf(read))

/** What nobody decides in words, as a place, a colour or a status: the last change counts. */
export const last = <Value>(read: Reader<Value>): Merged<Value> => merged((stored) => read(stored), latest)

/** Where an item stands among others. */
export const order = last(long)

/** Whatever the item holds there. */
export const raw = last((stored) => stored)

/** A field that the program calls by another name than the item. */
export const at = <Read extends Reader<unknown>>(name: string, read: Read): Read & { readonly at: string } => knowing(read, { at: name })

/** A field with its own way of telling somebody what he had decided, when that gave way to another decision. */
export const said = <Read extends Reader<unknown>>(
  read: Read,
  say: (value: ReturnType<Read>, before: ReturnType<Read>) => string,
): Read & Named => knowing(read, { say })

/** The same for a decision that needs its name beside it, as "Date: 5 May". `show` gives null where only the name can be told. */
export const called = <Read extends Reader<unknown>>(
  textId: string,
  read: Read,
  show: (value: ReturnType<Read>) => string | null = (value) => String(value ?? ''),
): Read & Named =>
  said(read, (value, before) => {
    const name = capital(formatText(textId))
    const shown = show(value)
    return equal(value, before) ? '' : shown === null ? name : answered(name, shown)
  })

/** How a point in time reads, which may be stored as a text. */
export const moment = (value: unknown): string => {
  const time = timeOrNull(value)
  return time === null ? '' : dateText(time)
}

/** How a length reads that is stored in minutes. */
export const minutes = (count: number): string => (count > 0 ? durationText(count * 60_000) : '')

/** What a description reads. */
export type FieldsOf<D extends Description> = { readonly [Name in keyof D]: ReturnType<D[Name]> }

/** The fields of an item as the description reads them. A loop, since a ledger has ten thousand entries. */
export function readFields<D extends Description>(description: D, data: Data): FieldsOf<D> {
  const fields: Record<string, unknown> = {}
  for (const name in description) {
    const read = description[name]!
    fields[name] = read(data[read.at ?? name])
  }
  return fields as FieldsOf<D>
}

/** Fields under the names that they have in the item. */
export const namedFields = (description: Description, fields: object): Record<string, unknown> =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [description[name]?.at ?? name, value]))

/** How changes of several people are put together. */
export const mergingOf = (description: Description): Fields =>
  Object.fromEntries(Object.entries(description).map(([name, read]) => [read.at ?? name, 'merge' in read ? read.merge : singleOf(read)]))

/** What somebody has decided in an item, line by line. Under its title, which comes first where an item has one. */
export const wordsBy =
  (description: Description): NonNullable<ItemRules['words']> =>
  (to, from) => {
    const fields = Object.entries(description).map(([name, read]) => [read.at ?? name, read] as const)
    const lines = fields.map(([name, read]) => (name in to && read.say?.(read(to[name]), read(from[name]))) || '')
    const [title, read] = fields[0] ?? []
    const isUntitled = lines.some(Boolean) && read?.say === text.say && (!(title! in to) || equal(to[title!], from[title!]))
    return [...new Set([isUntitled && read(from[title!]), ...lines])].filter(Boolean).join('\n')
  }

export type Item<D extends Description> = ItemBase & FieldsOf<D>
type Given<D extends Description> = { readonly [Name in keyof D]?: ReturnType<D[Name]> | null }

const WRITTEN: readonly ItemEvent['kind'][] = ['messageload', 'messagereceive', 'messagesend', 'messagechange', 'messagesent']

const toRow = ({ kind, rid, date, senderId, isArchived, parentId, item }: ItemEvent): ItemRow => {
  const { dataType, data } = item!
  return { rid, kind: dataType, date, senderId, isArchived, parentId, isNew: kind === 'messagesend', data }
}

/** The rows that the events write. */
export const writtenBy = (events: readonly ItemEvent[]): readonly ItemRow[] =>
  events.filter(({ kind, item }) => item && WRITTEN.includes(kind)).map(toRow)

/** Sort keys are numbers written as text; without a readable one the date decides. */
const orderOf = ({ data, date }: ItemRow) => {
  const key = Number(data.sort_key ?? data._sort_key ?? date)
  return Math.abs(key) <= Number.MAX_SAFE_INTEGER ? key : date
}
/** Where an item stands: no field of it, so it is neither shown nor compared. */
const ORDER = Symbol('order')
type Placed = ItemBase & { readonly [ORDER]: number }
const byOrder = (a: Placed, b: Placed) => a[ORDER] - b[ORDER] || byId(a, b)

/**
 * `groupItems({ section: { title: text, sort_key: long } })` gives what a feature's `code` needs, and the ways to read and change
 * its items. `rules` says what else is to be known of their changes, such as which are refused.
 */
export function groupItems<Kinds extends Record<string, Description>>(
  kinds: Kinds,
  rules: { readonly [Kind in keyof Kinds]?: Omit<ItemRules, 'fields'> } = {},
) {
  type State = { readonly [Kind in keyof Kinds]: readonly Item<Kinds[Kind]>[] }

  const toItem = (row: ItemRow): Placed => {
    const { rid, date, senderId, isArchived, parentId, isNew } = row
    // Each item that is spread costs more than all its fields.
    return Object.assign(readFields(kinds[row.kind]!, row.data), {
      rid,
      date,
      senderId,
      isArchived,
      parentId,
      isNew,
      [ORDER]: orderOf(row),
    })
  }
  const byKind = (make: (kind: string) => readonly Placed[]) =>
    Object.fromEntries(Object.keys(kinds).map((kind) => [kind, make(kind)])) as unknown as State

  const code = {
    tables: ITEM_TABLES,
    reads: Object.keys(kinds),
    rules: Object.fromEntries(
      Object.entries(kinds).map(([kind, fields]) => [kind, { fields: mergingOf(fields), words: wordsBy(fields), ...rules[kind] }]),
    ),
    process: (database, events) => writeRows(database, writtenBy(events), removedBy(events)),
    read: async (database) => {
      const rows = await readRows(database)
      return byKind((kind) =>
        rows
          .filter((row) => row.kind === kind)
          .map(toItem)
          .sort(byOrder),
      )
    },
    apply: (state, events) => {
      const [written, gone] = [writtenBy(events), removedBy(events)]
      const changed = byKind((kind) => {
        const rows = written.filter((row) => row.kind === kind).map(toItem)
        return withRows<Placed>(state[kind] as readonly Placed[], ({ rid }) => rid, rows, gone, byOrder)
      })
      return { ...state, ...changed }
    },
  } satisfies FeatureCode<ItemRows, State> as Required<Omit<FeatureCode<ItemRows, State>, 'attempts' | 'reduce'>> & { rules: Rules }

  return {
    code,
    /** The items of a group by kind, in their order; null until they were read. */
    use: (peer: Pick<UiPeer, 'id'>): State | null => useFeatureState<State>(peer),
    add: <Kind extends keyof Kinds & string>(peer: UiPeer, kind: Kind, fields: Given<Kinds[Kind]>, place?: ItemPlace) =>
      addItem(peer, kind, namedFields(kinds[kind]!, fields), place),
    change: <Kind extends keyof Kinds & string>(
      peer: UiPeer,
      kind: Kind,
      rid: string,
      fields: Given<Kinds[Kind]>,
      { seen, ...how }: HowToChange = {},
    ) => changeItem(peer, rid, namedFields(kinds[kind]!, fields), { ...how, ...(seen && { seen: namedFields(kinds[kind]!, seen) }) }),
    remove: removeItems,
  }
}
