import type { GroupTypeName, JsCollectionItem, JsGroup } from '../../api'
import type { JsonEnvelope } from '../messages/json'
import type { ModalKey, Modals } from '../modals'
import type { UiPeer } from '../peers/peer'
import type { Database, Schema } from '../storage/database'
import type { AttemptRules } from './attempts'
import type { Rules } from './judge'

export type ItemEventKind =
  | 'messageload'
  | 'messagereceive'
  | 'messagesend'
  | 'messagesent'
  | 'messageerror'
  | 'messagechange'
  | 'messagedelete'
  | 'dialogdelete'
  | 'collectiondataload'

/** What happened to an item, or to the group that holds the items. */
export interface ItemEvent {
  kind: ItemEventKind
  peer: UiPeer
  /** Empty for an event of the whole group. */
  rid: string
  /** Epoch milliseconds. */
  date: number
  /** Who made the item, also when somebody else has edited it since. */
  senderId: number
  isArchived: boolean
  parentId: string | null
  item?: JsonEnvelope
  /** Of deleted messages. */
  rids?: readonly string[]
  collectionData?: readonly JsCollectionItem[]
  /** What was deleted with the whole group's messages is being loaded anew. */
  comesBack?: boolean
}

/** Of a feature's own making: filters, an editing flag. */
export interface FeatureAction {
  readonly type: string
}

/**
 * How a feature keeps the items of its groups. Its tables hold nothing but what follows from messages: when they fall behind,
 * they are emptied and filled again from the stored ones.
 */
export interface FeatureCode<Rows, State extends object, Action extends FeatureAction = never> {
  tables: Schema
  /** The kinds that it reads, where it can tell: `feature.ts` has to name them too. */
  reads?: readonly string[]
  /** How its items are changed, by kind; a function where that depends on the group's settings. */
  rules?: Rules | ((group: Pick<JsGroup, 'ext'>) => Rules)
  /** Where its items are attempts at something: they go on whatever the screen shows. */
  attempts?: AttemptRules
  /** One live event, or a page of a load: in order, and never two at a time for one group. The same event may come twice. */
  process(database: Database<Rows>, events: readonly ItemEvent[]): Promise<void>
  /** The group's state. Laid over the one before, so members that only `reduce` sets stay. */
  read(database: Database<Rows>): Promise<State>
  /** The state after these events, made from them alone. Where it is left out, the tables are read again after each. */
  apply?(state: State, events: readonly ItemEvent[]): State
  reduce?(state: State, action: Action): State
}

export const rulesIn = (code: Pick<FeatureCode<never, object, never>, 'rules'> | undefined, group: Pick<JsGroup, 'ext'>): Rules =>
  (typeof code?.rules === 'function' ? code.rules(group) : code?.rules) ?? {}

/** Which items the events take away. */
export const removedBy = (events: readonly ItemEvent[]): readonly string[] =>
  events.flatMap(({ kind, rid, rids }) => (kind === 'messagedelete' ? (rids ?? []) : kind === 'messageerror' ? [rid] : []))

/** Of rows that have the same place, as after two people put something there at once: everybody sees them in one order. */
export const byId = (a: { rid: string }, b: { rid: string }): number => (a.rid < b.rid ? -1 : a.rid > b.rid ? 1 : 0)

/** The rows with some changed, added or gone, in their order. The others stay the same records, and so does a list that nothing touched. */
export function withRows<Row>(
  rows: readonly Row[],
  idOf: (row: Row) => string,
  changed: readonly Row[],
  gone: readonly string[],
  compare: (a: Row, b: Row) => number,
): readonly Row[] {
  const next = new Map(changed.map((row) => [idOf(row), row]))
  const removed = new Set(gone)
  if (next.size === 0 && !rows.some((row) => removed.has(idOf(row)))) return rows
  const kept = rows.flatMap((row) => {
    const id = idOf(row)
    if (removed.has(id)) return []
    const other = next.get(id)
    next.delete(id)
    return other ?? row
  })
  return [...kept, ...[...next].flatMap(([id, row]) => (removed.has(id) ? [] : row))].sort(compare)
}

/** What is known of a type of group before any code of its feature is loaded. */
export interface GroupTypeFacts {
  /** By which the brand and the account's rights name it. */
  number?: number
  /** Name of its icon, without the ending. */
  icon?: string
  /** Where the dialog for a new group offers it: the row, and the place in that. */
  offered?: readonly [row: number, place: number]
}

type Edited = { peer: UiPeer; rid?: string }
/** Dialogs that make an item, or change the one with the given id. */
type EditorKey = { [Key in ModalKey]: [Edited, Modals[Key]] extends [Modals[Key], Edited] ? Key : never }[ModalKey]

/** How people make and change an item where it stands among messages. */
export interface ItemEditor {
  /** What the composer calls it. */
  textId: string
  icon: string
  dialog: EditorKey
}

/** What stands in a feature's `feature.ts`: names only, so that a feature costs the first script nothing. */
export interface Feature {
  type: GroupTypeName
  group: GroupTypeFacts
  /** The kinds of its items. */
  kinds: readonly string[]
  /** By kind, in the composer's order. Left out where a page of its own shows the items. */
  editors?: Readonly<Record<string, ItemEditor>>
  /** Left out where groups hold no items. */
  code?(): Promise<FeatureCode<never, object, never>>
  /** The feature's views; their form is the interface's. */
  screen?(): Promise<unknown>
}

export const feature = <Rows, State extends object, Action extends FeatureAction = never>({
  code,
  ...entry
}: {
  type: GroupTypeName
  group: GroupTypeFacts
  kinds: readonly string[]
  editors?: Readonly<Record<string, ItemEditor>>
  code?(): Promise<{ default: FeatureCode<Rows, State, Action> }>
  screen?(): Promise<unknown>
}): Feature => ({
  ...entry,
  // Which rows and state it is about only the feature itself knows.
  ...(code && { code: async () => (await code()).default as unknown as FeatureCode<never, object, never> }),
})
