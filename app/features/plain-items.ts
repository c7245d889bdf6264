import type { Json } from '../../api/exact-json'
import { flag, long, number, text } from '../../api/read'
import type { UiPeer } from '../peers/peer'
import type { Database } from '../storage/database'
import { byId, type FeatureCode, type ItemEvent, removedBy, withRows } from './feature'
import { useFeatureState } from './group-items'
import { addItem, changeItem, type HowToChange, type ItemPlace, removeItems } from './items'

// Most features keep plain items: kinds with a few fields each. From a description of these follow table, state and changes.

type Reader<Value> = (value: Json | undefined) => Value

export { flag, long, number, text }
export const list =
  <Value>(read: Reader<Value>): Reader<Value[]> =>
  (value) =>
    Array.isArray(value) ? value.map(read) : []
/** Whatever the item holds there. */
export const raw: Reader<Json | undefined> = (value) => value

type Fields = Record<string, Reader<unknown>>

export interface ItemBase {
  rid: string
  /** Epoch milliseconds. */
  date: number
  senderId: number
  isArchived: boolean
  /** The item under which it stands. */
  parentId: string | null
  /** Still on its way to the service. */
  isNew: boolean
}

export type Item<F extends Fields> = ItemBase & { readonly [Name in keyof F]: ReturnType<F[Name]> }
type Given<F extends Fields> = { readonly [Name in keyof F]?: ReturnType<F[Name]> | null }

export interface ItemRow extends ItemBase {
  kind: string
  data: Record<string, Json>
}
type Rows = { items: ItemRow }

const WRITTEN: readonly ItemEvent['kind'][] = ['messageload', 'messagereceive', 'messagesend', 'messagechange', 'messagesent']

const toRow = ({ kind, rid, date, senderId, isArchived, parentId, item }: ItemEvent): ItemRow => {
  const { dataType, data } = item!
  return { rid, kind: dataType, date, senderId, isArchived, parentId, isNew: kind === 'messagesend', data }
}

/** The rows that the events write. */
export const writtenBy = (events: readonly ItemEvent[]): readonly ItemRow[] =>
  events.filter(({ kind, item }) => item && WRITTEN.includes(kind)).map(toRow)

async function process({ items }: Database<Rows>, events: readonly ItemEvent[]): Promise<void> {
  const written = writtenBy(events)
  if (written.length > 0) await items.bulkPut(written)
  const gone = removedBy(events)
  if (gone.length > 0) await items.bulkDelete([...gone])
}

/** Sort keys are numbers written as text; without a readable one the date decides. */
const orderOf = ({ data, date }: ItemRow) => {
  const key = Number(data.sort_key ?? data._sort_key ?? date)
  return Math.abs(key) <= Number.MAX_SAFE_INTEGER ? key : date
}
const orders = new WeakMap<ItemBase, number>()
const byOrder = (a: ItemBase, b: ItemBase) => orders.get(a)! - orders.get(b)! || byId(a, b)

/**
 * `groupItems({ section: { title: text, sort_key: long } })` gives what a feature's `code` needs, and the ways to read and change
 * its items.
 */
export function groupItems<Kinds extends Record<string, Fields>>(kinds: Kinds) {
  type State = { readonly [Kind in keyof Kinds]: readonly Item<Kinds[Kind]>[] }

  const toItem = (row: ItemRow): Item<Fields> => {
    const { kind, data, ...base } = row
    const read = Object.entries(kinds[kind]!).map(([name, reader]) => [name, reader(data[name])])
    const item = { ...Object.fromEntries(read), ...base }
    orders.set(item, orderOf(row))
    return item
  }
  const byKind = (make: (kind: string) => readonly ItemBase[]) =>
    Object.fromEntries(Object.keys(kinds).map((kind) => [kind, make(kind)])) as unknown as State

  const code = {
    tables: { items: '&rid' },
    reads: Object.keys(kinds),
    process,
    read: async ({ items }) => {
      const rows = await items.toArray()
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
        return withRows<ItemBase>(state[kind]!, ({ rid }) => rid, rows, gone, byOrder)
      })
      return { ...state, ...changed }
    },
  } satisfies FeatureCode<Rows, State> as Required<Omit<FeatureCode<Rows, State>, 'kinds' | 'reduce'>>

  return {
    code,
    /** The items of a group by kind, in their order; null until they were read. */
    use: (peer: Pick<UiPeer, 'id'>): State | null => useFeatureState<State>(peer),
    add: <Kind extends keyof Kinds & string>(peer: UiPeer, kind: Kind, fields: Given<Kinds[Kind]>, place?: ItemPlace) =>
      addItem(peer, kind, fields, place),
    change: <Kind extends keyof Kinds & string>(peer: UiPeer, _kind: Kind, rid: string, fields: Given<Kinds[Kind]>, how?: HowToChange) =>
      changeItem(peer, rid, fields, how),
    remove: removeItems,
  }
}
