import { Dexie, type Table } from 'dexie'
import { type Peer, uniqueId } from '../../../model/peer'
import { logError } from '../../../runtime/log'

/** Which messages of a conversation to load. */
export interface HistoryFilter {
  readonly mode: 'FORWARD' | 'BACKWARD' | 'BOTH'
  /** Begins here, whatever was loaded before, and leaves no record. */
  readonly startDate?: bigint | undefined
  readonly justArchive?: boolean
  readonly loadChildren?: boolean
  readonly parentIds?: readonly bigint[] | undefined
  readonly dataTypes?: readonly string[] | undefined
  readonly notDataTypes?: readonly string[] | undefined
  readonly randomIds?: readonly bigint[] | undefined
}

/** How far a load has come. */
export interface HistoryLoadState {
  readonly conductorId: bigint | null
  readonly messageCount: number | undefined
  readonly loadedCount: number
  /** The date reached; none before the first page. */
  readonly cursor: bigint | undefined
  readonly isComplete: boolean
}

export interface LoadStore {
  find(peer: Peer, filter: HistoryFilter): Promise<HistoryLoadState | null>
  save(peer: Peer, filter: HistoryFilter, record: HistoryLoadState): Promise<void>
  deleteForPeer(peer: Peer): Promise<void>
}

const NO_CURSOR = -(2n ** 63n)

interface Row {
  conductorId: string
  peerUniqueId: string
  messageCount: string
  loadedCount: string
  justArchive: 0 | 1
  parentIds: string[]
  dataTypes: string[]
  notDataTypes: string[]
  loadChildren: 0 | 1
  randomIds: string[]
  lastLoadedFlag: string
  isLoadCompleted: 0 | 1
}

type StoredRow = Row & { readonly id: number }

const flag = (value: boolean | undefined) => (value ? 1 : 0)

const filterOf = (filter: HistoryFilter) =>
  ({
    justArchive: flag(filter.justArchive),
    parentIds: (filter.parentIds ?? []).map(String),
    dataTypes: [...(filter.dataTypes ?? [])],
    notDataTypes: [...(filter.notDataTypes ?? [])],
    loadChildren: flag(filter.loadChildren),
    randomIds: (filter.randomIds ?? []).map(String),
  }) satisfies Partial<Row>

/** The same for all loads that continue each other. The direction follows from the conversation, so it isn't part of it. */
export const filterKey = (filter: HistoryFilter): string => keyOf(filterOf(filter))

const keyOf = ({ justArchive, parentIds, dataTypes, notDataTypes, loadChildren, randomIds }: ReturnType<typeof filterOf>): string =>
  JSON.stringify([justArchive, loadChildren, ...[parentIds, dataTypes, notDataTypes, randomIds].map((list) => list.toSorted())])

const write = (
  peer: Peer,
  filter: HistoryFilter,
  { conductorId, messageCount, loadedCount, cursor, isComplete }: HistoryLoadState,
): Row => ({
  conductorId: String(conductorId ?? ''),
  peerUniqueId: String(uniqueId(peer)),
  messageCount: String(messageCount ?? 0),
  loadedCount: String(loadedCount),
  ...filterOf(filter),
  lastLoadedFlag: String(cursor ?? NO_CURSOR),
  isLoadCompleted: flag(isComplete),
})

/** Nothing else is stored under this name, whatever it says. */
const DATABASE = 'tavrune_sharecode'

const read = (row: Row): HistoryLoadState => ({
  conductorId: row.conductorId ? BigInt(row.conductorId) : null,
  messageCount: Number(row.messageCount) || undefined,
  loadedCount: Number(row.loadedCount),
  cursor: BigInt(row.lastLoadedFlag) === NO_CURSOR ? undefined : BigInt(row.lastLoadedFlag),
  isComplete: row.isLoadCompleted === 1,
})

/**
 * The records stand beside the interface's messages, in databases that are emptied together: a record says that the interface has what
 * was loaded. A database that fails costs nothing but loading the same messages again.
 */
export function databaseLoadStore(): LoadStore {
  const database = new Dexie(DATABASE)
  database.version(1).stores({
    load_history:
      '++id, conductorId, peerUniqueId, messageCount, loadedCount, justArchive, parentIds, dataTypes, notDataTypes, loadChildren, randomIds, lastLoadedFlag, isLoadCompleted',
  })
  const table: Table<StoredRow, number, Row> = database.table('load_history')
  const rows = (peer: Peer) => table.where('peerUniqueId').equals(String(uniqueId(peer)))
  const find = async (peer: Peer, filter: HistoryFilter) =>
    (await rows(peer).toArray())
      .filter((row) => keyOf(row) === filterKey(filter))
      .reduce<StoredRow | null>((one, other) => (one && BigInt(one.lastLoadedFlag) > BigInt(other.lastLoadedFlag) ? one : other), null)
  const safe = async <T>(work: () => PromiseLike<T>, missing: T): Promise<T> => {
    try {
      return await work()
    } catch (failure) {
      logError('HistoryLoads', failure)
      return missing
    }
  }
  return {
    find: (peer, filter) =>
      safe(async () => {
        const row = await find(peer, filter)
        return row && read(row)
      }, null),
    save: (peer, filter, record) =>
      safe(async () => {
        await database.transaction('rw', table, async () => {
          const known = await find(peer, filter)
          await table.put({ ...write(peer, filter, record), ...(known && { id: known.id }) })
        })
      }, undefined),
    deleteForPeer: (peer) => safe(async () => void (await rows(peer).delete()), undefined),
  }
}

/** For programs without databases; it forgets with them. */
export function memoryLoadStore(): LoadStore {
  const chats = new Map<bigint, Map<string, HistoryLoadState>>()
  return {
    find: async (peer, filter) => chats.get(uniqueId(peer))?.get(filterKey(filter)) ?? null,
    async save(peer, filter, record) {
      const records = chats.get(uniqueId(peer)) ?? new Map()
      chats.set(uniqueId(peer), records.set(filterKey(filter), record))
    },
    deleteForPeer: async (peer) => void chats.delete(uniqueId(peer)),
  }
}
