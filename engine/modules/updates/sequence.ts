import { PUT_BACK } from '../../../api/login'
import { growingPause } from '../../runtime/actors/backoff'
import type { Cancellable } from '../../runtime/actors/system'
import { equalBytes } from '../../runtime/crypto/mac'
import { asError, logDebug, logError, logWarning } from '../../runtime/log'
import { RpcException } from '../../runtime/net/broker'
import { DATA_PUT_BACK, type FatSeqUpdate, GetDifference, GetState, type SeqUpdate } from '../../schema'
import { BinaryInput } from '../../schema/binary'
import type { Of } from '../../schema/codec'
import { ModuleActor } from '../container/module-actor'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../container/optimizations'
import type { Update } from '../container/update'
import { LAST_UPDATE } from '../storage/storage-module'
import { applyCombinedUpdates, applyUpdate, loadMissingPeers, readUpdate, storeUsersAndGroups } from './apply'
import { referencesOf } from './references'

const TAG = 'Updates'
const GAP_MS = 2000
/** With more numbers missing than this, the rest is loaded at once. */
const WIDEST_HOLE = 10
const RETRY_MS = 1000
const LONGEST_RETRY_MS = 60_000
const NO_STATE = new Uint8Array()

type Difference = Of<typeof GetDifference.answer>
type Box = Of<typeof SeqUpdate> | Of<typeof FatSeqUpdate>

export type SequenceMessage =
  | { readonly type: 'Box'; readonly box: Box }
  /** What is known may be old: the difference has to be loaded. */
  | { readonly type: 'Invalidate' }
  /** The connection is back, or is another. A difference that is being asked for now holds all that was missed. */
  | { readonly type: 'Reconnected' }
  /** Applies an update between two others, whatever their numbers. */
  | { readonly type: 'ApplyNow'; readonly update: Update }
  /** Answered when everything up to this number is applied. */
  | { readonly type: 'WaitFor'; readonly seq: number }

/**
 * Applies the account's updates in order. The service numbers every change; a number that is missing for too long is loaded with all
 * after it (`GetDifference`). The number up to which everything is applied and stored is kept, and a start, also after a crash, asks
 * for everything after it.
 */
export class SequenceActor extends ModuleActor<SequenceMessage> {
  /** -1: nothing is known yet. */
  private seq = -1
  private state: Uint8Array | null = null
  /** Boxes that wait for their turn, lowest first; of one number the first to arrive. */
  private waiting: Box[] = []
  private readonly immediate: { update: Update; done: () => void; failed: (failure: unknown) => void }[] = []
  private readonly waiters: { seq: number; done: () => void }[] = []
  /** The difference is due: now, or when the timer says so. */
  private mustLoad = false
  /** Waits for a hole to close, or for the next attempt at a load that failed. */
  private timer: Cancellable | null = null
  private working = false
  private asking = false
  /** An update could not be applied, so it is loaded once more. If it fails again it is left out. */
  private forgiving = false
  private failures = 0
  /** Number at which the last load ended. If numbers after it are missing still, asking again at once wouldn't help. */
  private loadedTo = -1

  override onStart(): void {
    const { preferences } = this.modules
    this.seq = preferences.getInt(LAST_UPDATE, -1)
    this.state = preferences.getBytes('updates_state')
    this.invalidate()
  }

  override onReceive(message: SequenceMessage): unknown {
    switch (message.type) {
      case 'Box':
        return this.take(message.box)
      case 'Invalidate':
        return this.invalidate()
      case 'Reconnected':
        return this.asking ? undefined : this.invalidate()
      case 'ApplyNow':
        return new Promise<void>((done, failed) => {
          this.immediate.push({ update: message.update, done, failed })
          this.work()
        })
      case 'WaitFor':
        if (message.seq <= this.seq) return undefined
        return new Promise<void>((done) => this.waiters.push({ seq: message.seq, done }))
    }
  }

  private take(box: Box) {
    const state = stateText(box.state)
    if (this.seq >= 0 && box.seq < this.seq) {
      const current = `currentSeq: ${this.seq} state:${state}, currentState: ${stateText(this.state)}`
      return logDebug(TAG, `Ignored SeqUpdate {seq:${box.seq}, ${current}}`)
    }
    logDebug(TAG, `SeqUpdate {seq:${box.seq} state:${state}}`)
    const after = this.waiting.findLastIndex(({ seq }) => seq <= box.seq)
    this.waiting.splice(after + 1, 0, box)
    this.work()
  }

  private invalidate(): void {
    this.demandLoad()
    this.work()
  }

  private demandLoad(): void {
    this.timer?.cancel()
    this.timer = null
    this.mustLoad = true
    this.modules.globalState.isSyncing.change(true)
  }

  private loadIn(ms: number): void {
    this.timer?.cancel()
    this.timer = this.schedule(() => this.invalidate(), ms)
  }

  /** Does one thing after the other until nothing is left that can be done now. */
  private async work(): Promise<void> {
    if (this.working) return
    this.working = true
    for (;;) {
      const now = this.immediate.shift()
      if (now) await this.turn(applyUpdate(this.modules, now.update)).then(now.done, now.failed)
      else if (this.mustLoad && !this.timer) await this.load()
      else {
        const box = this.next()
        if (!box) break
        await this.apply(box)
      }
    }
    this.working = false
    this.watchHole()
  }

  /** The next box in order. One with the present number is taken too: two changes may share it. */
  private next(): Box | undefined {
    while (this.waiting[0] && this.waiting[0].seq < this.seq) this.waiting.shift()
    return this.waiting[0] && this.waiting[0].seq <= this.seq + 1 ? this.waiting.shift() : undefined
  }

  private watchHole(): void {
    const [first] = this.waiting
    if (this.mustLoad) return
    if (!first) {
      this.timer?.cancel()
      this.timer = null
    } else if (first.seq - this.seq > WIDEST_HOLE && this.seq !== this.loadedTo) {
      logWarning(TAG, 'Out of sequence: Too big hole. Force invalidate immediately')
      this.invalidate()
    } else if (!this.timer) {
      logWarning(TAG, 'Out of sequence: starting timer for invalidation')
      this.loadIn(GAP_MS)
    } else logWarning(TAG, 'Out of sequence: timer already started')
  }

  private async apply(box: Box): Promise<void> {
    const update = readUpdate(box)
    const fat = box.$ === 'FatSeqUpdate' && box.users.length + box.groups.length > 0 ? box : null
    if (update && !fat && this.hasUnknownReferences(update)) {
      logWarning(TAG, 'Invalidating: No Users of Groups available for update')
      return this.demandLoad()
    }
    const place = `seq:${box.seq} state:${stateText(box.state)}`
    if (update) logDebug(TAG, `Handling update ${place}`)
    try {
      if (fat) await this.turn(storeUsersAndGroups(this.modules, fat.users, fat.groups))
      if (update) await this.turn(applyUpdate(this.modules, update))
    } catch (failure) {
      return this.failed(failure)
    }
    if (update) logDebug(TAG, `Handling update ended ${place}`)
    this.finish(box.seq, box.state)
  }

  /** It may have failed for what was missing then, so it is loaded once more; until then nothing after it counts as applied. */
  private failed(failure: unknown): void {
    logError(TAG, failure)
    this.forgiving = true
    this.demandLoad()
  }

  private hasUnknownReferences(update: Update): boolean {
    const { users, groups } = referencesOf(update)
    return users.some((uid) => !this.modules.users.get(uid)) || groups.some((gid) => !this.modules.groups.get(gid))
  }

  private async load(): Promise<void> {
    this.mustLoad = false
    this.asking = true
    try {
      if (this.seq < 0) {
        logDebug(TAG, 'Loading fresh state...')
        const { seq, state } = await this.request(GetState({ optimizations }))
        logDebug(TAG, `State loaded ${position(seq, state)}`)
        // No update was applied yet that the page would have to store first.
        this.note(seq, state)
        this.finish(seq, state)
      } else {
        logDebug(TAG, `Loading difference with ${position(this.seq, this.state)}...`)
        const start = this.now()
        const difference = await this.request(GetDifference({ seq: this.seq, state: this.state ?? NO_STATE, optimizations }))
        this.asking = false
        await this.applyDifference(difference, this.now() - start)
      }
      this.failures = 0
    } catch (failure) {
      if (failure instanceof RpcException && failure.tag === 'SEQUENCE_EXPIRED') {
        if (failure.message === DATA_PUT_BACK) this.modules.preferences.putBool(PUT_BACK, true)
        return this.modules.storage.resetAndRestart({ signOut: false })
      }
      const ms = growingPause(RETRY_MS, LONGEST_RETRY_MS, this.failures++)
      logWarning(TAG, `Difference not loaded, trying again in ${ms} ms: ${asError(failure).message}`)
      this.mustLoad = true
      this.loadIn(ms)
    }
    this.asking = false
    this.loadedTo = this.seq
    if (!this.mustLoad) this.modules.globalState.isSyncing.change(false)
  }

  private now(): number {
    return this.modules.surroundings.clock.steady()
  }

  private async applyDifference(difference: Difference, loadingMs: number): Promise<void> {
    const { users, groups, userRefs, groupRefs, seq = this.seq, state, needMore } = difference
    const start = this.now()
    const missed = difference.updates.map(readUpdate).filter((update) => update !== null)
    const times = `in ${loadingMs} ms, parsed in ${this.now() - start} ms`
    logDebug(TAG, `Difference loaded ${position(seq, state)} ${times}, userRefs: ${userRefs.length}, groupRefs: ${groupRefs.length}`)
    const passOver = this.forgiving
    const onFailure = (failure: unknown) => {
      if (!passOver) throw failure
      logError(TAG, failure)
    }
    try {
      await this.turn(storeUsersAndGroups(this.modules, users, groups))
      await this.turn(loadMissingPeers(this.modules, userRefs, groupRefs)).catch(onFailure)
      await this.turn(applyCombinedUpdates(this.modules, missed, onFailure))
    } catch (failure) {
      logDebug(TAG, `Difference not applied in ${this.now() - start} ms`)
      return this.failed(failure)
    }
    logDebug(TAG, `Difference applied in ${this.now() - start} ms`)
    this.forgiving = false
    const hasMoved = seq !== this.seq || !equalBytes(state ?? NO_STATE, this.state ?? NO_STATE)
    this.finish(seq, state)
    // Without this the same question would be asked again and again.
    if (needMore && !hasMoved) throw new Error('There is more, but the service gives nothing new')
    if (needMore) this.mustLoad = true
    logDebug(TAG, `DifferenceUpdate ${needMore ? 'applied' : 'Ended'} ${position(seq, state)}`)
  }

  /** Everything up to this number is applied. */
  private finish(seq: number, state: Uint8Array | undefined): void {
    this.seq = seq
    this.state = state ?? null
    logDebug(TAG, `${this.waiting.length > 0 ? 'Updates' : 'All updates'} applied ${position(seq, this.state)}`)
    void this.store(seq, this.state)
    for (const waiter of this.waiters.splice(0)) {
      if (waiter.seq <= seq) waiter.done()
      else this.waiters.push(waiter)
    }
  }

  /** The next start asks for everything after the position that stands there. */
  private async store(seq: number, state: Uint8Array | null): Promise<void> {
    await this.turn(this.modules.listeners.whenStored())
    this.note(seq, state)
  }

  private note(seq: number, state: Uint8Array | null): void {
    const { preferences } = this.modules
    // With a full storage the changes are in memory only.
    if (preferences.isBehind) return
    preferences.putBytes('updates_state', state)
    preferences.putInt(LAST_UPDATE, seq)
  }
}

const position = (seq: number, state?: Uint8Array | null) => `{seq=${seq} state=${stateText(state)}}`

/** States are opaque, but a number in the log tells more than bytes. */
function stateText(state?: Uint8Array | null): string {
  if (!state) return '-1'
  if (state.length === 0) return '0'
  try {
    return String(new BinaryInput(state).readVarint())
  } catch {
    return '-1'
  }
}
