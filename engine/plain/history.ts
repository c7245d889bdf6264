/*
 * Converts the state of a history load to the record that is stored and back. Numbers of 64 bits
 * are stored as decimal texts and flags as 1 or 0. The direction of loading isn't stored:
 * historyFromPlain works it out from the peer each time, with the caller's lookup of group types.
 */
import { parseLong } from '../../api/exact-json'
import type { JsLoadHistoryRecord, LongText } from '../../api/types'
import type { GroupType } from '../model/enums'
import { peerFromUniqueId } from '../model/peer'

/** How far a history load got, as its stored record tells it. */
export interface HistoryLoadRecord {
  /**
   * Undefined until the record has an id; the stored form then leaves the member out altogether.
   */
  readonly recordId: bigint | undefined
  readonly conductorId: bigint | undefined
  readonly peerUniqueId: bigint
  /**
   * A missing count is stored as "0" and comes back as 0, not as undefined.
   */
  readonly messageCount: number | undefined
  readonly loadedCount: number | undefined
  readonly justArchive: boolean
  readonly parentIds: readonly bigint[]
  readonly dataTypes: readonly string[]
  readonly notDataTypes: readonly string[]
  readonly loadChildren: boolean
  readonly randomIds: readonly bigint[]
  /** The cursor: a date that can reach both ends of 64 bits. */
  readonly lastLoadedFlag: bigint | undefined
  readonly loadCompleted: boolean
  readonly mode: 'FORWARD' | 'BACKWARD'
}

/**
 * The lowest signed number of 64 bits, -9223372036854775808. It is stored when there is no cursor
 * yet, and read back as this number.
 */
const EARLIEST = -(1n << 63n)

/** Flags are 1 or 0, so that the database can index them. */
export const toHistoryRecord = (state: Omit<HistoryLoadRecord, 'mode'>): JsLoadHistoryRecord => ({
  ...(state.recordId !== undefined && { id: String(state.recordId) }),
  conductorId: String(state.conductorId ?? ''),
  peerUniqueId: String(state.peerUniqueId),
  messageCount: String(state.messageCount ?? 0),
  loadedCount: String(state.loadedCount ?? 0),
  justArchive: state.justArchive ? 1 : 0,
  parentIds: state.parentIds.map(String),
  dataTypes: state.dataTypes,
  notDataTypes: state.notDataTypes,
  loadChildren: state.loadChildren ? 1 : 0,
  randomIds: state.randomIds.map(String),
  lastLoadedFlag: String(state.lastLoadedFlag ?? EARLIEST),
  isLoadCompleted: state.loadCompleted ? 1 : 0,
})

/** Groups that carry work load from their beginning on, conversations from their end. */
export function historyFromPlain(record: JsLoadHistoryRecord, groupType: (gid: number) => GroupType | undefined): HistoryLoadRecord {
  const peerUniqueId = need(record.peerUniqueId)
  const peer = peerFromUniqueId(peerUniqueId)
  // Stays undefined for a user and for a group that the lookup doesn't know. Both then load
  // backward, as GROUP and CHANNEL do.
  const type = peer.peerType === 'GROUP' ? groupType(peer.peerId) : undefined
  return {
    recordId: record.id === undefined ? undefined : need(record.id),
    conductorId: parseLong(record.conductorId) ?? undefined,
    peerUniqueId,
    messageCount: Number(need(record.messageCount)),
    loadedCount: Number(need(record.loadedCount)),
    justArchive: !!record.justArchive,
    parentIds: (record.parentIds ?? []).map(need),
    dataTypes: record.dataTypes ?? [],
    notDataTypes: record.notDataTypes ?? [],
    loadChildren: !!record.loadChildren,
    randomIds: (record.randomIds ?? []).map(need),
    lastLoadedFlag: parseLong(record.lastLoadedFlag) ?? undefined,
    loadCompleted: !!record.isLoadCompleted,
    mode: type === undefined || type === 'GROUP' || type === 'CHANNEL' ? 'BACKWARD' : 'FORWARD',
  }
}

/**
 * For members that a record can't do without: one unreadable id in a list makes the whole reading
 * throw.
 */
function need(value: LongText | number): bigint {
  const long = parseLong(value)
  if (long === null) throw new Error(`Not a number: ${value}`)
  return long
}
