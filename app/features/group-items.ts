import { Api, type JsGroup } from '../../api'
import { whenCopied } from '../../api/second-copy'
import { MessagesDB } from '../messages/database'
import { itemOf } from '../messages/item'
import type { MessageRow } from '../messages/message'
import { groupPeer, isGroupPeer, type UiPeer } from '../peers/peer'
import { follow, followEach, type Store, useStore } from '../state'
import { type Database, isStorageError, openDatabase, reopenDatabase } from '../storage/database'
import { type Feature, type FeatureAction, type FeatureCode, type ItemEvent, rulesIn } from './feature'
import { isOwnArchived, showWith, withOwnChanges } from './items'
import { featureOf } from './registry'

/** A feature whose groups hold items. */
type ItemFeature = Feature & Required<Pick<Feature, 'code'>>

function itemFeatureOf(groupType: string | undefined): ItemFeature | undefined {
  const entry = featureOf(groupType)
  return entry?.code && (entry as ItemFeature)
}

const PAGE = 200
const RETRY_AFTER = 30_000
/** After a new version of the program a page that is still open may never get its missing parts. */
const MOST_PAUSE = 600_000

/**
 * Stands in a group's database once its tables hold everything that the stored messages say. Its id names them: where another version of
 * the program kept the items in others, they are filled anew.
 */
const MARKS = { filled: '&id' }
type Marks = { filled: { id: string } }

type Code = FeatureCode<Record<string, never>, object, FeatureAction>

/**
 * The items of one group: keeps the feature's tables in step with the messages, whether the group is open or not, and its state
 * while a view shows it.
 */
class GroupItems {
  private readonly peer: UiPeer
  private readonly viewers = new Set<(state: object | null) => void>()
  private state: object | null = null
  /** Somebody has changed the state by an action, such as to edit. That ends with the last view. */
  hasActed = false
  private reading = false
  private isStale = false
  /** Everything is being loaded anew. What was shown stays until then: it would look deleted. */
  isComingBack = false
  /** Storing failed, so the tables lack something. They are filled again from the stored messages: after a pause, or when shown. */
  private isBehind = false
  private retry: ReturnType<typeof setTimeout> | undefined
  private pause = RETRY_AFTER
  private readonly waiting: (() => void)[] = []
  /** Own changes that are shown before their turn, by the ids of their items. */
  private readonly ahead = new Map<string, ItemEvent>()
  private last: Promise<unknown> = Promise.resolve()

  constructor(gid: number) {
    this.peer = groupPeer(gid)
  }

  private turn<Value>(work: () => Promise<Value>): Promise<Value> {
    const turn = this.last.then(work)
    this.last = turn.catch(() => {})
    return turn
  }

  private get marks(): Database<Marks> {
    return openDatabase<Marks>(MARKS, String(this.peer.id))
  }

  private async open(entry: ItemFeature): Promise<{ code: Code; database: Database<Record<string, never>> }> {
    const code = (await entry.code()) as unknown as Code
    return { code, database: openDatabase({ ...code.tables, ...MARKS }, String(this.peer.id)) }
  }

  private async fallBehind(error: unknown): Promise<void> {
    console.error(`The items of group ${this.peer.id} have fallen behind`, error)
    this.isBehind = true // also where the mark can't be taken away now
    reopenDatabase(String(this.peer.id))
    clearTimeout(this.retry)
    this.retry = setTimeout(() => void this.catchUp(), this.pause)
    this.pause = Math.min(this.pause * 2, MOST_PAUSE)
    await this.marks.filled.clear().catch(() => {})
  }

  private async catchUp(): Promise<void> {
    await this.turn(async () => {
      const entry = itemFeatureOf(Api.getGroup(this.peer.id)?.type)
      if (!entry) return this.keptUp()
      const { code, database } = await this.open(entry)
      await this.fill(entry, code, database)
    }).catch((error) => this.fallBehind(error))
    this.refresh()
  }

  private keptUp(): void {
    this.isBehind = false
    this.pause = RETRY_AFTER
    for (const resolve of this.waiting.splice(0)) resolve()
  }

  /** Resolves once the tables hold all that they were told. */
  whenKept = (): Promise<void> | undefined => (this.isBehind ? new Promise((resolve) => this.waiting.push(resolve)) : undefined)

  /** Fills the tables from the stored messages, unless they have kept up: the engine delivers a loaded message only once. */
  private async fill(entry: ItemFeature, code: Code, database: Database<Record<string, never>>): Promise<void> {
    const id = Object.keys(code.tables).join()
    if (!this.isBehind && (await this.marks.filled.get(id))) return
    // With its mark, and with tables of another version: those would keep what is deleted or hidden later.
    await database.delete()
    for await (const rows of MessagesDB(this.peer.key).pages(PAGE)) {
      await this.run(
        code,
        database,
        asShown(
          code,
          rows.flatMap((row) => storedEvent(this.peer, row) ?? []).filter((event) => isOwn(entry, event)),
        ),
      )
    }
    await this.marks.filled.put({ id })
    this.keptUp()
  }

  private async run(code: Code, database: Database<Record<string, never>>, events: readonly ItemEvent[]): Promise<void> {
    if (events.length === 0) return
    try {
      await code.process(database, events)
    } catch (error) {
      if (isStorageError(error)) throw error
      // One item that can't be read: try each by itself, and leave that one out.
      if (events.length === 1) console.error(`The item ${events[0]!.rid} was left out`, error)
      else for (const event of events) await this.run(code, database, [event])
    }
  }

  handle(entry: ItemFeature, events: readonly ItemEvent[]): Promise<void> {
    const own = events.filter((event) => isOwn(entry, event))
    if (own.length === 0) return Promise.resolve()
    return this.turn(async () => {
      if (this.isBehind) {
        // They are among the messages from which the tables will be filled. On a full disk that may take long.
        const code = (await entry.code()) as unknown as Code
        if (own.every(({ kind }) => kind !== 'dialogdelete')) this.apply(code, asShown(code, own))
        return
      }
      try {
        const { code, database } = await this.open(entry)
        if (own.some(({ kind }) => kind === 'dialogdelete')) {
          await this.run(code, database, own)
          await database.delete()
          this.isComingBack = !!this.state && own.some(({ comesBack }) => comesBack)
        } else {
          await this.fill(entry, code, database)
          const shown = asShown(code, own)
          const isApplied = this.apply(code, shown)
          // An own change that a crash took from what waits to be sent would else look done here for good.
          await whenCopied()
          await this.run(code, database, shown)
          if (isApplied) return
        }
      } catch (error) {
        await this.fallBehind(error)
      }
      this.refresh()
    })
  }

  /** Shows own changes at once, however much else is still to be worked through. */
  async handleOwn(entry: ItemFeature, events: readonly ItemEvent[]): Promise<void> {
    const own = events.filter((event) => isOwn(entry, event))
    for (const event of own) this.ahead.set(event.rid, event)
    try {
      const { code } = await this.open(entry)
      this.apply(code, asShown(code, own))
      await this.handle(entry, own)
    } finally {
      for (const event of own) if (this.ahead.get(event.rid) === event) this.ahead.delete(event.rid)
    }
  }

  /** Shows what the events say before it is stored. False where everything has to be read instead. */
  private apply(code: Code, events: readonly ItemEvent[]): boolean {
    if (!this.state) return this.viewers.size === 0
    if (!code.apply || this.isStale) return false
    try {
      this.deliver({ ...this.state, ...code.apply(this.state, events) })
      return true
    } catch (error) {
      console.error(`The state of group ${this.peer.id} is read again`, error)
      return false
    }
  }

  /** Reads the state again, once for all changes that come meanwhile. */
  refresh(): void {
    if (this.isComingBack) return
    this.isStale = true
    if (this.reading || this.viewers.size === 0) return
    this.reading = true
    void this.turn(async () => {
      this.isStale = false
      const state = await this.read()
      if (state) this.deliver({ ...this.state, ...state })
    })
      .catch((error) => this.fallBehind(error))
      .finally(() => {
        this.reading = false
        if (this.isStale) this.refresh()
      })
  }

  /** All that the group holds is here. */
  cameWhole(): void {
    if (!this.isComingBack) return
    this.isComingBack = false
    this.refresh()
  }

  private async read(): Promise<object | null> {
    const entry = itemFeatureOf(Api.getGroup(this.peer.id)?.type)
    if (!entry) return null
    const { code, database } = await this.open(entry)
    await this.fill(entry, code, database)
    const state = await code.read(database as never)
    if (this.ahead.size === 0 || !code.apply) return state
    return { ...state, ...code.apply(state, asShown(code, [...this.ahead.values()])) }
  }

  /** What the tables hold once everything that came until now is in them. */
  async readNow(): Promise<object | null> {
    try {
      return await this.turn(() => this.read())
    } catch (error) {
      await this.fallBehind(error)
      return this.turn(() => this.read())
    }
  }

  private deliver(state: object | null): void {
    this.state = state
    for (const deliver of [...this.viewers]) deliver(state)
  }

  view(deliver: (state: object | null) => void): { unbind(): void } {
    this.viewers.add(deliver)
    this.refresh()
    return {
      unbind: () => {
        this.viewers.delete(deliver)
        if (this.viewers.size > 0) return
        this.state = null
        this.isComingBack = false
        this.hasActed = false
      },
    }
  }

  async dispatch(action: FeatureAction): Promise<void> {
    const entry = itemFeatureOf(Api.getGroup(this.peer.id)?.type)
    const code = entry && ((await entry.code()) as unknown as Code)
    if (!code?.reduce || !this.state) return
    this.hasActed = true
    this.deliver(code.reduce(this.state, action))
  }
}

/** The items with the own changes that the service hasn't taken yet. */
function asShown(code: Code, events: readonly ItemEvent[]): readonly ItemEvent[] {
  const group = events[0] && Api.getGroup(events[0].peer.id)
  const rules = group ? rulesIn(code, group) : {}
  return events.map((event) => {
    if (!event.item) return event
    const item = withOwnChanges(rules, event.peer, event.rid, event.item)
    return { ...event, item, isArchived: isOwnArchived(event.rid) ?? event.isArchived }
  })
}

/** Items of the feature's kinds, and whatever concerns the whole group. */
const isOwn = ({ kinds }: Feature, event: ItemEvent) => !event.rid || (!!event.item && kinds.includes(event.item.dataType))

export function itemEvent(kind: ItemEvent['kind'], peer: UiPeer, row: MessageRow): ItemEvent {
  const item = itemOf(row.message)
  return {
    kind,
    peer,
    rid: row.rid,
    date: row.date,
    senderId: row.senderUid,
    isArchived: row.isArchived,
    parentId: row.parentId ?? null,
    ...(item && { item }),
  }
}

/** What a stored message says of its item; nothing where the service refused it. */
function storedEvent(peer: UiPeer, row: MessageRow): ItemEvent | null {
  if (row.state === 'error') return null
  return itemEvent(row.state === 'pending' ? 'messagesend' : 'messageload', peer, row)
}

const groups = new Map<number, GroupItems>()
function itemsOf(gid: number): GroupItems {
  let items = groups.get(gid)
  if (!items) groups.set(gid, (items = new GroupItems(gid)))
  return items
}

/** A user may have the same number as a group. */
const itemFeature = (peer: UiPeer) => (isGroupPeer(peer) ? itemFeatureOf(Api.getGroup(peer.id)?.type) : undefined)

/** Hands events to the feature that the group belongs to. */
export function handleItems(peer: UiPeer, events: readonly ItemEvent[]): Promise<void> {
  const entry = itemFeature(peer)
  return entry ? itemsOf(peer.id).handle(entry, events) : Promise.resolve()
}

showWith(async (peer, items) => {
  const entry = itemFeature(peer)
  if (!entry) return
  await itemsOf(peer.id).handleOwn(entry, 'kind' in items ? [items] : await storedEvents(peer, items))
})

async function storedEvents(peer: UiPeer, rids: readonly string[]): Promise<ItemEvent[]> {
  const rows = await MessagesDB(peer.key).getMessages(rids)
  // A new item that the service has refused isn't there.
  return rows.flatMap((row) =>
    row && row.state !== 'error' ? itemEvent(row.state === 'pending' ? 'messagesend' : 'messagechange', peer, row) : [],
  )
}

/** Whether a group that is shown is being loaded anew. */
export const areItemsAwaited = (peer: UiPeer): boolean => isGroupPeer(peer) && !!groups.get(peer.id)?.isComingBack

/** All messages of a group are here, and what they say is in its tables. */
export const itemsCameWhole = (peer: UiPeer): void => void (isGroupPeer(peer) && groups.get(peer.id)?.cameWhole())

/** Resolves once the tables of all groups hold everything that arrived. */
export const whenItemsKept = async (): Promise<void> => void (await Promise.all([...groups.values()].map((items) => items.whenKept())))

const states = followEach<number, object | null>((gid) =>
  follow<object | null>(
    (deliver) => itemsOf(gid).view(deliver),
    () => null,
    () => !itemsOf(gid).hasActed,
  ),
)

/** The state of a group's feature; null until it was read. Follows every change while the component is shown. */
export const useFeatureState = <State extends object>(group: Pick<JsGroup, 'id'>): State | null =>
  useStore(states(group.id)) as State | null

/** The same outside of components. */
export const featureState = <State extends object>(gid: number): Store<State | null> => states(gid) as Store<State | null>

/** The state of a group that may not be shown, with everything that came until now: for exports. */
export const readFeature = <State extends object>(gid: number): Promise<State | null> => itemsOf(gid).readNow() as Promise<State | null>

export const dispatchFeature = (gid: number, action: FeatureAction): Promise<void> => itemsOf(gid).dispatch(action)
