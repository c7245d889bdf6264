import { type Message, messageFromApi } from '../../../model/message'
import { type Peer, samePeer } from '../../../model/peer'
import { asError, logWarning } from '../../../runtime/log'
import { nextRandomId } from '../../../runtime/random'
import type { Modules } from '../../container/modules'
import type { EntityEvent, EntityListener } from '../../listeners/entity-events'
import { loadOne, loadPage, NEWEST, OLDEST } from './load-page'
import type { HistoryFilter } from './load-store'

// History for a caller who waits for it. What goes wrong is told by one word.

const PAGE = 200

/** Loads that give their messages to the caller and leave the conversation alone. */
export class HotLoads {
  private readonly running = new Set<{ readonly peer: Peer; readonly conductorId: bigint | null; cancel(): void }>()

  constructor(private readonly modules: Modules) {}

  /** One page from the filter's date on, or all that is left. Fails with "CANCELLED" or "FAILED". */
  async load(peer: Peer, filter: HistoryFilter, isWhole: boolean, conductorId: bigint | null): Promise<Message[]> {
    const abort = new AbortController()
    const load = { peer, conductorId, cancel: () => abort.abort() }
    this.running.add(load)
    try {
      // A request that is called off ends in nothing.
      const cancelled = new Promise<never>((_, reject) => abort.signal.addEventListener('abort', () => reject(new Error('CANCELLED'))))
      return await Promise.race([this.collect(peer, filter, isWhole, abort.signal), cancelled])
    } catch (failure) {
      if (abort.signal.aborted) throw failure
      logWarning('HotLoads', `A load has failed: ${asError(failure).message}`)
      throw new Error('FAILED')
    } finally {
      this.running.delete(load)
    }
  }

  cancel(peer: Peer, conductorId: bigint | null): void {
    for (const load of this.running) if (load.conductorId === conductorId && samePeer(load.peer, peer)) load.cancel()
  }

  private async collect(peer: Peer, filter: HistoryFilter, isWhole: boolean, signal: AbortSignal): Promise<Message[]> {
    const found = new Map<bigint, Message>()
    const isForward = filter.mode === 'FORWARD'
    let { mode } = filter
    let date = filter.startDate ?? (isForward ? OLDEST : NEWEST)
    for (;;) {
      const page = await loadPage(this.modules, peer, filter, { date, loadMode: mode, limit: PAGE }, signal)
      for (const message of page.messages) {
        if (message.message.$ !== 'EmptyMessage') found.set(message.rid, messageFromApi(message, filter.justArchive ?? false))
      }
      const dates = page.messages.map((message) => message.date)
      const next = BigInt(dates.length === 0 ? date : isForward ? Math.max(...dates) : Math.min(...dates))
      if (!isWhole || !page.hasMore || next === date) return [...found.values()]
      date = next
      // After the first page around a date it goes on to older ones.
      if (mode === 'BOTH') mode = 'BACKWARD'
    }
  }
}

/** Loads the conversation back until a message is there. Fails with "NOT_FOUND", "FAILED" or "CANCELLED". */
export async function loadUntil(modules: Modules, peer: Peer, rid: bigint, date: number): Promise<Message> {
  const { chats } = modules.messages
  const tell = (kind: 'untilspecificcomplete' | 'untilspecificfailed' | 'untilspecificnotfound') =>
    modules.listeners.notifyEvent(peer, { kind })
  try {
    for (;;) {
      const known = chats.get(peer, rid)
      if (known) {
        tell('untilspecificcomplete')
        return known
      }
      const reached = await loadOlder(modules, peer)
      if (reached !== null && reached >= date) continue
      // What an earlier run has loaded isn't in memory any more.
      const message = chats.get(peer, rid) ?? (await loadOne(modules, peer, rid))
      tell(message ? 'untilspecificcomplete' : 'untilspecificnotfound')
      if (message) return message
      throw new Error('NOT_FOUND')
    }
  } catch (failure) {
    const { message } = asError(failure)
    if (message === 'NOT_FOUND' || message === 'CANCELLED') throw failure
    tell('untilspecificfailed')
    throw new Error('FAILED')
  }
}

/** One page more; gives the date of its oldest message, or null when nothing is left. */
function loadOlder(modules: Modules, peer: Peer): Promise<number | null> {
  const own = nextRandomId(modules.surroundings.random)
  return new Promise((resolve, reject) => {
    let oldest: number | null = null
    const onEvent = (of: Peer | null, event: EntityEvent) => {
      if (!of || !samePeer(of, peer) || !('conductorId' in event)) return
      // Cancelling any load of the conversation cancels this one too: its own id isn't known outside.
      if (event.kind === 'loadcancel') {
        end()
        history.send({ type: 'Cancel', conductorId: own })
        reject(new Error('CANCELLED'))
      }
      if (event.conductorId !== own) return
      if (event.kind === 'loadprogress') oldest = event.stretch?.from ?? oldest
      if (event.kind === 'loadcomplete' || event.kind === 'loadfailed') {
        end()
        if (event.kind === 'loadcomplete') resolve(oldest)
        else reject(new Error('FAILED'))
      }
    }
    const listener: EntityListener = { onEvent }
    const end = () => modules.listeners.remove(listener)
    const history = modules.messages.history(peer)
    modules.listeners.add(listener)
    history.send({ type: 'Load', filter: { mode: 'BACKWARD' }, conductorId: own, isWhole: false, pageSize: PAGE })
  })
}
