import { type Peer, peerFromUniqueId, uniqueId } from '../../../model/peer'
import { asError, logDebug, logError } from '../../../runtime/log'
import type { CachedKeyValueStore } from '../../../runtime/storage/key-value'
import { MessageRead, MessageReceived } from '../../../schema'
import { bytes, decode, encode, i64, list, ms, struct } from '../../../schema/codec'
import { ModuleActor } from '../../container/module-actor'
import type { Modules } from '../../container/modules'

const TAG = 'CursorActor'
const RETRY_MS = 15_000

const kinds = {
  received: { key: 0, name: 'Received', call: MessageReceived },
  read: { key: 1, name: 'Read', call: MessageRead },
} as const

interface Cursor {
  /** The service knows up to here, and is to know up to there. */
  readonly confirmed: number
  readonly wanted: number
}

const StoredCursor = struct('Cursor', { peer: i64(1), confirmed: ms(2), wanted: ms(3) })
const StoredTable = struct('CursorTable', { cursors: list(bytes(1)) })

export type CursorMessage = { readonly type: 'Mark'; readonly peer: Peer; readonly date: number }

/** Tells the service how far each conversation was read, or received: one request at a time for each, always for the latest date. */
export class CursorActor extends ModuleActor<CursorMessage> {
  private readonly cursors: Map<bigint, Cursor>
  /** Those that the service has to be told of. */
  private readonly open: Set<bigint>
  private readonly busy = new Set<bigint>()
  private readonly kind: (typeof kinds)[keyof typeof kinds]

  constructor(
    modules: Modules,
    kind: keyof typeof kinds,
    private readonly store: CachedKeyValueStore,
  ) {
    super(modules)
    this.kind = kinds[kind]
    this.cursors = readTable(store.get(this.kind.key))
    this.open = new Set([...this.cursors].flatMap(([id, { confirmed, wanted }]) => (confirmed < wanted ? [id] : [])))
  }

  override onStart(): void {
    for (const id of this.cursors.keys()) void this.send(id)
  }

  onReceive({ peer, date }: CursorMessage): void {
    const id = uniqueId(peer)
    const { confirmed, wanted } = this.cursors.get(id) ?? { confirmed: 0, wanted: 0 }
    if (date <= wanted) return
    this.set(id, { confirmed, wanted: date })
    void this.send(id)
  }

  private async send(id: bigint): Promise<void> {
    const peer = peerFromUniqueId(id)
    for (;;) {
      const { confirmed, wanted } = this.cursors.get(id)!
      const outPeer = this.outPeer(peer)
      if (confirmed >= wanted || this.busy.has(id) || !outPeer) return
      this.busy.add(id)
      try {
        await this.request(this.kind.call({ peer: outPeer, date: wanted }))
        this.busy.delete(id)
        this.set(id, { confirmed: wanted, wanted: this.cursors.get(id)!.wanted })
      } catch (failure) {
        this.busy.delete(id)
        logDebug(TAG, `OnError for ${this.kind.name} cursorpeerId:${peer.peerId} date:${wanted}: ${asError(failure).message}`)
        // The next mark goes out at once, or the same one at the next start. What came meanwhile has its turn soon.
        if (this.cursors.get(id)!.wanted > wanted) this.schedule(() => void this.send(id), RETRY_MS)
        return
      }
    }
  }

  private set(id: bigint, cursor: Cursor): void {
    this.cursors.set(id, cursor)
    // What the service knows needs no keeping; a mark costs the same with two thousand conversations as with two.
    if (cursor.confirmed < cursor.wanted) this.open.add(id)
    else this.open.delete(id)
    const cursors = [...this.open].map((peer) => encode(StoredCursor, StoredCursor({ peer, ...this.cursors.get(peer)! })))
    this.store.put(this.kind.key, encode(StoredTable, StoredTable({ cursors })))
  }
}

function readTable(data: Uint8Array | null): Map<bigint, Cursor> {
  const read = <T>(work: () => T, missing: T): T => {
    try {
      return work()
    } catch (failure) {
      logError(TAG, failure)
      return missing
    }
  }
  const entries = read(() => (data ? decode(StoredTable, data).cursors : []), [])
  return new Map(
    entries.flatMap((entry) =>
      read((): [bigint, Cursor][] => {
        const { peer, confirmed, wanted } = decode(StoredCursor, entry)
        return [[peer, { confirmed, wanted }]]
      }, []),
    ),
  )
}
