import { messageFromApi } from '../../../model/message'
import type { Peer } from '../../../model/peer'
import { asError, logDebug, logWarning } from '../../../runtime/log'
import { HistoryCount, type MessageContainer } from '../../../schema'
import { ModuleActor } from '../../container/module-actor'
import type { Modules } from '../../container/modules'
import { known } from '../../container/peers'
import type { Stretch } from '../../listeners/entity-events'
import { empty, onMessagesDeleted } from '../applied/changes'
import { onChatHistoryLoaded } from '../applied/loaded'
import { loadCollectionData, needsCollectionData } from './collection-data'
import { filterFields, loadPage, NEWEST, OLDEST, type Page, requestWithRetries } from './load-page'
import { filterKey, type HistoryFilter, type HistoryLoadState, type LoadStore } from './load-store'

const TAG = 'HistoryActor'
const SMALL_PAGE = 20
const LARGE_PAGE = 200
/** Around a date somebody waits to read: more than a screen holds. */
const READING_PAGE = 50
/** In a chat where something changes all the time, the changes themselves will set it right. */
const TRIES = 5

export type HistoryMessage =
  /** `isWhole`: not one page but all that is left. */
  | {
      readonly type: 'Load'
      readonly filter: HistoryFilter
      readonly conductorId: bigint | null
      readonly isWhole: boolean
      readonly pageSize?: number
    }
  | { readonly type: 'Cancel'; readonly conductorId: bigint | null }
  /** What was loaded is no longer true. */
  | { readonly type: 'Reset' }

/** One load under way, for everybody who has asked for the same. */
interface Load {
  readonly filter: HistoryFilter
  readonly callers: Set<bigint | null>
  readonly abort: AbortController
  isWhole: boolean
  readonly pageSize: number | undefined
  record: HistoryLoadState
}

/** Loads the history of one conversation, page by page, and goes on where an earlier load with the same filter has ended. */
export class HistoryActor extends ModuleActor<HistoryMessage> {
  private readonly loads = new Map<string, Load>()
  /** How far the loads of this run have come, those that are over too. */
  private readonly records = new Map<string, HistoryLoadState>()
  private isResetting = false

  constructor(
    modules: Modules,
    private readonly peer: Peer,
    private readonly store: LoadStore,
  ) {
    super(modules)
  }

  onReceive(message: HistoryMessage): unknown {
    if (this.isResetting && message.type !== 'Cancel') return this.stash()
    switch (message.type) {
      case 'Load':
        return this.load(message.filter, message.conductorId, message.isWhole, message.pageSize)
      case 'Cancel':
        return this.cancel(message.conductorId)
      case 'Reset':
        return this.reset()
    }
  }

  private async load(filter: HistoryFilter, conductorId: bigint | null, isWhole: boolean, pageSize?: number): Promise<void> {
    const key = keyOf(filter)
    const running = this.loads.get(key)
    if (running) {
      running.callers.add(conductorId)
      running.isWhole ||= isWhole
      return this.tellProgress(running)
    }
    const record = { conductorId, messageCount: undefined, loadedCount: 0, cursor: undefined, isComplete: false }
    const load: Load = { filter, callers: new Set([conductorId]), abort: new AbortController(), isWhole, pageSize, record }
    this.loads.set(key, load)
    try {
      await this.run(load)
      if (!load.abort.signal.aborted) this.end(load, 'loadcomplete')
    } catch (failure) {
      if (load.abort.signal.aborted) return
      logWarning(TAG, `A load has failed: ${asError(failure).message}`)
      this.end(load, 'loadfailed')
    }
  }

  private async run(load: Load): Promise<void> {
    const { filter, abort } = load
    const stored = isOnce(filter) ? null : (this.records.get(keyOf(filter)) ?? (await this.turn(this.store.find(this.peer, filter))))
    if (stored) load.record = { ...stored, conductorId: load.record.conductorId }
    if (needsCollectionData(this.modules, this.peer)) {
      const { listeners } = this.modules
      await this.turn(loadCollectionData(this.modules, this.peer, (event) => listeners.notifyEvent(this.peer, event), abort.signal))
    }
    this.tellProgress(load)
    if (load.record.isComplete) return
    if (this.isFeature && load.record.messageCount === undefined) {
      load.record = { ...load.record, messageCount: await this.count(filter, abort.signal) }
      this.tellProgress(load)
    }
    let direction = stored ? this.direction : filter.mode
    const usual = this.isFeature || isFiltered(filter) ? LARGE_PAGE : filter.startDate === undefined ? SMALL_PAGE : READING_PAGE
    const limit = load.pageSize ?? usual
    do {
      const date = load.record.cursor ?? filter.startDate ?? startOf(direction)
      const page = await this.loadPage(filter, { date, loadMode: direction, limit }, abort.signal)
      if (abort.signal.aborted) return
      if (page.messages.length === 0 && (await this.isFaulty(load, direction, date))) throw new Error('The service leaves out messages')
      logDebug(TAG, `Apply ${date}`)
      // A page that doesn't move the cursor would be loaded again without end.
      const next = cursorAfter(page.messages, direction === 'BOTH' ? this.direction : direction) ?? date
      const isComplete = !page.hasMore || next === date
      this.apply(load, page.messages, next, isComplete)
      this.tellProgress(load, isFiltered(filter) ? null : stretchOf(page.messages, direction, date, isComplete))
      if (direction === 'BOTH') direction = this.direction
    } while (load.isWhole && !load.record.isComplete && !abort.signal.aborted)
  }

  private async count(filter: HistoryFilter, signal: AbortSignal): Promise<number> {
    const request = HistoryCount({ peer: known(this.outPeer(this.peer)), ...filterFields(filter) })
    return (await this.turn(requestWithRetries(this.modules, request, signal))).value
  }

  /** Whether a page without messages leaves some out. A faulty answer may look so, and they would stay away from this device for good. */
  private async isFaulty({ filter, record, abort: { signal } }: Load, direction: HistoryFilter['mode'], date: bigint): Promise<boolean> {
    const isWhole = direction === 'BOTH' || date === startOf(direction)
    if (this.isFeature || isFiltered(filter)) return isWhole && (record.messageCount ?? 0) > 0
    const isOlder = !isWhole && direction === 'BACKWARD'
    const line = this.modules.messages.dialogs.get(this.peer)
    if (!isOlder && (!line?.rid || line.pending || (!isWhole && line.date <= date))) return false
    if (isWhole && this.peer.peerType === 'PRIVATE') return true
    if (!isWhole) {
      // In a group the line may be a comment, which is loaded elsewhere. From its other end the history shows how far it reaches.
      const end = isOlder ? ({ date: OLDEST, loadMode: 'FORWARD' } as const) : ({ date: NEWEST, loadMode: 'BACKWARD' } as const)
      const [last] = (await this.turn(loadPage(this.modules, this.peer, filter, { ...end, limit: 1 }, signal))).messages
      if (last) return isOlder ? last.date < date : last.date > date
    }
    return (await this.count(filter, signal)) > 0
  }

  /** A page that a change has overtaken is asked for again: it would bring back what was deleted or edited meanwhile. */
  private async loadPage(filter: HistoryFilter, place: Parameters<typeof loadPage>[3], signal: AbortSignal): Promise<Page> {
    const { chats } = this.modules.messages
    for (let tries = 1; ; tries++) {
      const since = chats.lastChange
      const page = await this.turn(loadPage(this.modules, this.peer, filter, place, signal))
      const rids = page.messages.map(({ rid }) => rid)
      if (signal.aborted || tries === TRIES || !chats.hasChanged(this.peer, rids, since)) return page
    }
  }

  private apply(load: Load, containers: readonly MessageContainer[], cursor: bigint, isComplete: boolean): void {
    const { filter } = load
    const isArchive = filter.justArchive ?? false
    const deleted = containers.filter(({ message }) => message.$ === 'EmptyMessage').map(({ rid }) => rid)
    if (deleted.length > 0) onMessagesDeleted(this.modules, this.peer, deleted)
    const present = containers.filter(({ message }) => message.$ !== 'EmptyMessage')
    const newest = (...states: MessageContainer['state'][]) =>
      Math.max(0, ...present.filter(({ state }) => states.includes(state)).map(({ date }) => date))
    onChatHistoryLoaded(this.modules, this.peer, {
      messages: present.map((message) => messageFromApi(message, isArchive)),
      receivedDate: newest('RECEIVED', 'READ'),
      readDate: newest('READ'),
      isWhole: isComplete && !isFiltered(filter) && !isOnce(filter),
    })
    // After the messages were handed over: better the same page twice than one that nobody got.
    load.record = { ...load.record, cursor, isComplete, loadedCount: load.record.loadedCount + present.length }
    if (!isOnce(filter)) void this.save(filter, load.record)
  }

  /** What the interface hadn't stored when the program ended has to be loaded again. */
  private async save(filter: HistoryFilter, record: HistoryLoadState): Promise<void> {
    this.records.set(keyOf(filter), record)
    await this.turn(this.modules.listeners.whenStored())
    if (this.records.get(keyOf(filter)) === record) await this.turn(this.store.save(this.peer, filter, record))
  }

  /** Groups of a feature hold its items; they are wanted from the first on. */
  private get isFeature(): boolean {
    const group = this.peer.peerType === 'GROUP' ? this.modules.groups.get(this.peer.peerId) : null
    return group !== null && group.groupType !== 'GROUP' && group.groupType !== 'CHANNEL'
  }
  private get direction(): 'FORWARD' | 'BACKWARD' {
    return this.isFeature ? 'FORWARD' : 'BACKWARD'
  }

  private cancel(conductorId: bigint | null): void {
    for (const load of this.loads.values()) {
      if (!load.callers.delete(conductorId)) continue
      this.modules.listeners.notifyEvent(this.peer, { kind: 'loadcancel', conductorId })
      if (load.callers.size > 0) continue
      load.abort.abort()
      this.loads.delete(keyOf(load.filter))
    }
  }

  private async reset(): Promise<void> {
    logDebug(TAG, 'Reset')
    this.isResetting = true
    for (const { callers } of [...this.loads.values()]) for (const caller of callers) this.cancel(caller)
    this.records.clear()
    await this.turn(this.store.deleteForPeer(this.peer))
    empty(this.modules, this.peer, 'keep')
    this.isResetting = false
    const filter: HistoryFilter = { mode: this.direction }
    this.self.sendFirst({ type: 'Load', filter, conductorId: null, isWhole: this.isFeature })
    this.unstash()
  }

  private end(load: Load, kind: 'loadcomplete' | 'loadfailed'): void {
    this.loads.delete(keyOf(load.filter))
    for (const conductorId of load.callers) this.modules.listeners.notifyEvent(this.peer, { kind, conductorId })
  }

  private tellProgress({ callers, record }: Load, stretch: Stretch | null = null): void {
    const { loadedCount: value, messageCount: maximum = 1 } = record
    for (const conductorId of callers)
      this.modules.listeners.notifyEvent(this.peer, { kind: 'loadprogress', value, maximum, conductorId, stretch })
  }
}

const isFiltered = ({ justArchive, parentIds, dataTypes, notDataTypes, randomIds }: HistoryFilter): boolean =>
  justArchive === true || [parentIds, dataTypes, notDataTypes, randomIds].some((list) => (list?.length ?? 0) > 0)

/** Messages named by id, or those at a date, are loaded as often as somebody asks: nothing continues there. */
const isOnce = ({ randomIds, startDate }: HistoryFilter): boolean => (randomIds?.length ?? 0) > 0 || startDate !== undefined

/** Loads under way with the same key are one. */
const keyOf = (filter: HistoryFilter): string => filterKey(filter) + (isOnce(filter) ? `${filter.mode} ${filter.startDate}` : '')

function cursorAfter(messages: readonly MessageContainer[], direction: 'FORWARD' | 'BACKWARD'): bigint | null {
  if (messages.length === 0) return null
  const dates = messages.map(({ date }) => date)
  return BigInt(direction === 'FORWARD' ? Math.max(...dates) : Math.min(...dates))
}

/** What a page has made whole: not the date itself beside which it was asked for. Of a page around a date nobody knows at which end there is more. */
function stretchOf(
  messages: readonly MessageContainer[],
  direction: HistoryFilter['mode'],
  date: bigint,
  isComplete: boolean,
): Stretch | null {
  const dates = messages.map(({ date }) => date)
  const asked = date === OLDEST || date === NEWEST ? null : Number(date)
  if (direction === 'BACKWARD') return { from: isComplete ? null : Math.min(...dates), to: asked && asked - 1 }
  if (direction === 'FORWARD') return { from: asked && asked + 1, to: isComplete ? null : Math.max(...dates) }
  return messages.length > 0 ? { from: Math.min(...dates), to: Math.max(...dates) } : null
}

function startOf(mode: HistoryFilter['mode']): bigint {
  if (mode === 'BOTH') throw new Error('lastLoadedFlag is Illegal')
  return mode === 'FORWARD' ? OLDEST : NEWEST
}
