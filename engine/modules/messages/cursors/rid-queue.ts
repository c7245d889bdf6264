import { lasting } from '../../../../api/lasting'
import { type Peer, peerToApi, restorePeer, StoredPeer, storePeer, uniqueId } from '../../../model/peer'
import { asError, logError, logWarning } from '../../../runtime/log'
import { RpcException } from '../../../runtime/net/broker'
import type { CachedKeyValueStore } from '../../../runtime/storage/key-value'
import { ArchiveMessage, DeleteMessage, type OutPeer, UnarchiveMessage } from '../../../schema'
import { bool, decode, encode, i64, list, of, struct } from '../../../schema/codec'
import { MessageDelete } from '../../../schema/updates'
import { ModuleActor } from '../../container/module-actor'
import type { Modules } from '../../container/modules'
import { onMessagesDeleted } from '../applied/changes'

const TAG = 'RidQueue'
const MOST_AT_ONCE = 200
const keys = { delete: 3, archive: 4, unarchive: 5 } as const
/** The collection in which the queues stand, beside the marks of what was read. */
export const CURSORS = 'chat_cursor'
for (const key of Object.values(keys)) lasting('account', `kv_${CURSORS}_${key}`)

/** One conversation's messages that wait for the same request. */
interface Entry {
  readonly peer: Peer
  readonly rids: readonly bigint[]
  /** Deletes them for everybody. Kept apart: neither may become the other after a restart. */
  readonly revoke: boolean | undefined
}

const StoredEntry = struct('QueuedRids', { peer: of(1, StoredPeer), rids: list(i64(2)), revoke: bool(3).opt })
const StoredQueue = struct('RidQueue', { entries: list(of(1, StoredEntry)) })

type Work = keyof typeof keys

/** What waits for one kind of request. Every change is stored at once: the page may be gone in the next moment. */
class RidStore {
  entries: readonly Entry[]

  constructor(
    private readonly cursors: CachedKeyValueStore,
    private readonly work: Work,
  ) {
    this.entries = readQueue(cursors.get(keys[work]))
  }

  add(added: Entry): void {
    const known = this.entries.find((entry) => isSame(entry, added))
    const joined = { ...added, rids: [...new Set([...(known?.rids ?? []), ...added.rids])] }
    this.save(known ? this.entries.map((entry) => (entry === known ? joined : entry)) : [...this.entries, joined])
  }

  remove(gone: Entry): void {
    const done = new Set(gone.rids)
    const left = this.entries.map((one) => (isSame(one, gone) ? { ...one, rids: one.rids.filter((rid) => !done.has(rid)) } : one))
    this.save(left.filter((one) => one.rids.length > 0))
  }

  private save(entries: readonly Entry[]): void {
    this.entries = entries
    const stored = entries.map(({ peer, rids, revoke }) => StoredEntry({ peer: storePeer(peer), rids, revoke }))
    this.cursors.put(keys[this.work], encode(StoredQueue, StoredQueue({ entries: stored })))
  }
}

/** Takes messages to be deleted, archived or brought back. They wait until the service has confirmed it, also over a restart. */
export function ridQueue(modules: Modules, path: string, work: Work, cursors: CachedKeyValueStore) {
  const store = new RidStore(cursors, work)
  const left = store.entries
  const actor = modules.system.actorOf(path, () => new RidQueueActor(modules, work, store, left))
  return {
    add(entry: Entry) {
      store.add(entry)
      actor.send(entry)
    },
    /** The person has decided otherwise since: the next start doesn't ask for it any more. */
    forget: (entry: Entry) => store.remove(entry),
  }
}

class RidQueueActor extends ModuleActor<Entry> {
  constructor(
    modules: Modules,
    private readonly work: Work,
    private readonly store: RidStore,
    private readonly left: readonly Entry[],
  ) {
    super(modules)
  }

  override onStart(): void {
    for (const entry of this.left) this.sendAll(entry)
  }

  onReceive(entry: Entry): void {
    this.sendAll(entry)
  }

  /** The service takes no longer lists at once. */
  private sendAll(entry: Entry): void {
    for (let at = 0; at < entry.rids.length; at += MOST_AT_ONCE) void this.send({ ...entry, rids: entry.rids.slice(at, at + MOST_AT_ONCE) })
  }

  private async send(entry: Entry): Promise<void> {
    const { peer, rids } = entry
    // First, or a message could leave behind its own deletion.
    if (this.work === 'delete') await this.turn(this.modules.messages.sender.ask({ type: 'Stop', peer, rids }))
    const outPeer = this.outPeer(peer)
    if (!outPeer) return
    try {
      await this.ask(outPeer, entry)
    } catch (failure) {
      logWarning(TAG, `${this.work} failed: ${asError(failure).message}`)
      if (!(failure instanceof RpcException) || failure.canTryAgain || failure.code >= 500) return
      // Asking again would not help.
      this.modules.listeners.notifyEvent(peer, { kind: 'requestrefused', rids })
    }
    this.store.remove(entry)
  }

  private async ask(peer: OutPeer, { peer: ofChat, rids, revoke }: Entry): Promise<void> {
    if (this.work === 'archive') return void (await this.request(ArchiveMessage({ peer, rids })))
    if (this.work === 'unarchive') return void (await this.request(UnarchiveMessage({ peer, rids })))
    const { seq, state } = await this.request(DeleteMessage({ peer, rids, revoke }))
    const { messages, updates } = this.modules
    await this.turn(updates.applyLocalUpdate(seq, state, { ...MessageDelete({ peer: peerToApi(ofChat), rids }), updateDate: 0 }))
    // What never reached the service changes nothing there: the answer may bear an old number, which is passed over.
    const left = rids.filter((rid) => !messages.chats.isGone(ofChat, rid))
    if (left.length > 0) onMessagesDeleted(this.modules, ofChat, left)
    // Kept until the interface has stored it: after a crash nothing else would tell it again.
    await this.turn(this.modules.listeners.whenStored())
  }
}

const isSame = (a: Entry, b: Entry): boolean => uniqueId(a.peer) === uniqueId(b.peer) && !a.revoke === !b.revoke

/** What waits there to be deleted. */
export const waitingDeletions = (store: CachedKeyValueStore): readonly bigint[] =>
  readQueue(store.get(keys.delete)).flatMap(({ rids }) => rids)

function readQueue(data: Uint8Array | null): Entry[] {
  try {
    return data ? decode(StoredQueue, data).entries.map(({ peer, rids, revoke }) => ({ peer: restorePeer(peer), rids, revoke })) : []
  } catch (failure) {
    logError(TAG, failure)
    return []
  }
}
