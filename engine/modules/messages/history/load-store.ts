import { Dexie, type Table } from 'dexie'
import { type Peer, uniqueId } from '../../../model/peer'
import { logError } from '../../../runtime/log'

/** Which messages of a conversation to load. */
export interface HistoryFilter {
  readonly mode: 'FORWARD' | 'BACKWARD' | 'BOTH'
  /** Where to begin, when nothing was loaded before. */
  readonly startDate?: bigint | undefined
  readonly justArchive?: boolean
  readonly loadChildren?: boolean
  readonly parentIds?: readonly bigint[] | undefined
  readonly dataTypes?: readonly string[] | undefined
  readonly notDataTypes?: readonly string[] | undefined
  readonly randomIds?: readonly bigint[] | undefined
}

/** How far a load has come. */
export interface LoadRecord {
  readonly id?: number
  readonly conductorId: bigint | null
  readonly messageCount: number | undefined
  readonly loadedCount: number
  /** The date reached; none before the first page. */
  readonly cursor: bigint | undefined
  readonly isComplete: boolean
}

export interface LoadStore {
  find(peer: Peer, filter: HistoryFilter): Promise<LoadRecord | null>
  /** Comes to the record's id. */
  save(peer: Peer, filter: HistoryFilter, record: LoadRecord): Promise<number | undefined>
  deleteForPeer(peer: Peer): Promise<void>
}

const NO_CURSOR = -(2n ** 63n)

interface Row {
  id?: number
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
  JSON.stringify([...[justArchive, loadChildren], ...[parentIds, dataTypes, notDataTypes, randomIds].map((list) => list.toSorted())])

const write = (peer: Peer, filter: HistoryFilter, { id, conductorId, messageCount, loadedCount, cursor, isComplete }: LoadRecord): Row => ({
  ...(id !== undefined && { id }),
  conductorId: String(conductorId ?? ''),
  peerUniqueId: String(uniqueId(peer)),
  messageCount: String(messageCount ?? 0),
  loadedCount: String(loadedCount),
  ...filterOf(filter),
  lastLoadedFlag: String(cursor ?? NO_CURSOR),
  isLoadCompleted: flag(isComplete),
})

const read = (row: Row & { id: number }): LoadRecord => ({
  id: row.id,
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
  const database = new Dexie('tavrune_sharecode')
  database.version(1).stores({
    load_history:
      '++id, conductorId, peerUniqueId, messageCount, loadedCount, justArchive, parentIds, dataTypes, notDataTypes, loadChildren, randomIds, lastLoadedFlag, isLoadCompleted',
  })
  const table: Table<Row & { id: number }, number, Row> = database.table('load_history')
  const rows = (peer: Peer) => table.where('peerUniqueId').equals(String(uniqueId(peer)))
  const safe = async <T>(work: () => PromiseLike<T>, missing: T): Promise<T> => {
    try {
      return await work()
    } catch (failure) {
      logError('HistoryLoads', failure)
      return missing
    }
  }
  return {
    find: (peer, filter) => safe(async () => newest((await rows(peer).toArray()).filter((row) => keyOf(row) === filterKey(filter))), null),
    save: (peer, filter, record) => safe<number | undefined>(() => table.put(write(peer, filter, record)), record.id),
    deleteForPeer: (peer) => safe(async () => void (await rows(peer).delete()), undefined),
  }
}

/** For programs without databases; it forgets with them. */
export function memoryLoadStore(): LoadStore {
  const rows = new Map<number, Row & { id: number }>()
  let last = 0
  const of = (peer: Peer) => [...rows.values()].filter(({ peerUniqueId }) => peerUniqueId === String(uniqueId(peer)))
  return {
    async find(peer, filter) {
      return newest(of(peer).filter((row) => keyOf(row) === filterKey(filter)))
    },
    async save(peer, filter, record) {
      const id = record.id ?? ++last
      rows.set(id, { ...write(peer, filter, record), id })
      return id
    },
    async deleteForPeer(peer) {
      for (const { id } of of(peer)) rows.delete(id)
    },
  }
}

function newest(rows: readonly (Row & { id: number })[]): LoadRecord | null {
  const [first] = rows.toSorted((a, b) => (BigInt(a.lastLoadedFlag) < BigInt(b.lastLoadedFlag) ? 1 : -1))
  return first ? read(first) : null
}
