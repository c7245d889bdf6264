import { Api, type LoadFilterModel } from '../../api'
import { groupPeer, isGroupPeer, peerFromKey, type UiPeer } from '../peers/peer'
import { createValue, useSelected } from '../state'
import { onDatabaseLost } from '../storage/database'
import { readStoredJson, writeStored } from '../storage/local'
import { loadIdOf } from './load-id'

export { loadIdOf } from './load-id'

/** How far one history load got. Outlives the page, so that a finished load isn't started again. */
export interface LoadRecord {
  /** The load's id, under the name that the engine has for it. */
  conductorId: string
  isLoading: boolean
  loadComplete: boolean
  loadFailed: boolean
  /** It was complete once. Loads that follow only look for news. */
  wasComplete?: boolean
  /** 0 to 100. */
  loadProgress: number
  filterHash?: string
  loadingParams?: { filters: LoadFilterModel; loadFull: boolean }
}

/** All that a conversation holds, but for its archive. */
export const IN_USE = { loadMode: 'forward' } as const satisfies LoadFilterModel
/** The service sends it only to who asks for it. */
export const ARCHIVE = { justArchive: true, loadMode: 'forward' } as const satisfies LoadFilterModel

type Loads = Readonly<Record<string, Readonly<Record<string, LoadRecord>>>>

const STORED = 'dialogs-status-data'
const STORE_EVERY = 1000
/** Single messages are asked for anew each time. */
const withoutSingles = (_: string, value: Partial<LoadRecord> | null) => (value?.loadingParams?.filters.randomIds ? undefined : value)

/** Groups stand under their bare number; a user with the same number must not share their record. */
const placeOf = (peer: UiPeer): string => (isGroupPeer(peer) ? String(peer.id) : peer.key)

/** These are the same for all groups. */
const [IN_USE_ID, ARCHIVE_ID] = [IN_USE, ARCHIVE].map((part) => loadIdOf(groupPeer(0), part).id) as [string, string]

/** What an earlier version had loaded whole, which knew no archive, is shown until the service can be asked for that, too. */
function withArchive(records: Loads[string]): Loads[string] {
  const record = records[IN_USE_ID]
  if (!record?.loadComplete || record.wasComplete || records[ARCHIVE_ID]) return records
  return { ...records, [ARCHIVE_ID]: { ...record, conductorId: ARCHIVE_ID, loadComplete: false, wasComplete: true } }
}

/** What the last run left. A load that went with its page hasn't failed: whoever needs it begins it anew. */
function lastRun(): Loads {
  const stored = readStoredJson<Loads>(STORED, {})
  const finished = (record: LoadRecord) => (record.isLoading ? { ...record, isLoading: false } : record)
  return Object.fromEntries(
    Object.entries(stored).map(([place, records]) => [
      place,
      withArchive(Object.fromEntries(Object.entries(records ?? {}).map(([id, record]) => [id, finished(record)]))),
    ]),
  )
}

/** By conversation and by the load's id. */
export const LoadStore = createValue(lastRun())

/** The databases may have been emptied since this file was loaded. */
export const recallLoads = (): void => void LoadStore.set(lastRun())

// Progress comes many times a second; the storage gets it at intervals, and the end at once.
let due: ReturnType<typeof setTimeout> | undefined
function store(isUrgent: boolean): void {
  if (isUrgent) {
    clearTimeout(due)
    due = undefined
    writeStored(STORED, JSON.stringify(LoadStore.getState(), withoutSingles))
  } else due ??= setTimeout(() => store(true), STORE_EVERY)
}

function change(peer: UiPeer, record: LoadRecord, isUrgent = true): void {
  const loads = LoadStore.getState()
  const place = placeOf(peer)
  LoadStore.set({ ...loads, [place]: { ...loads[place], [record.conductorId]: record } })
  store(isUrgent)
}

export const getDialogStatus = (peer: UiPeer, loadId: string): LoadRecord | null => LoadStore.getState()[placeOf(peer)]?.[loadId] ?? null

/** Whether all that a load asks for was on this device once. */
export const wasLoaded = (record: LoadRecord | null): boolean => !!record && (record.wasComplete || record.loadComplete)

const known = (peer: UiPeer, loadId: string): LoadRecord =>
  getDialogStatus(peer, loadId) ?? { conductorId: loadId, isLoading: false, loadComplete: false, loadFailed: false, loadProgress: 0 }

export function setDialogLoadProgress(peer: UiPeer, loaded: number, total: number, loadId: string): void {
  const loadProgress = Math.min(100, (loaded / (total || 1)) * 100)
  change(peer, { ...known(peer, loadId), loadComplete: false, loadFailed: false, loadProgress }, false)
}

export const completeDialogLoad = (peer: UiPeer, loadId: string): void =>
  change(peer, { ...known(peer, loadId), loadComplete: true, wasComplete: true, isLoading: false, loadFailed: false, loadProgress: 100 })

export const failDialogLoad = (peer: UiPeer, loadId: string): void =>
  change(peer, { ...known(peer, loadId), loadComplete: false, isLoading: false, loadFailed: true })

/** The conversation's messages are gone: what was loaded of it no longer counts. */
export function forgetDialogLoads(peer: UiPeer): void {
  const { [placeOf(peer)]: _, ...others } = LoadStore.getState()
  LoadStore.set(others)
  store(true)
}

/** Asks the engine for messages. They arrive in the conversation's database, the progress under the load's id. */
export function startHistoryLoad(
  peer: UiPeer,
  filters: LoadFilterModel = { loadMode: 'backward' },
  loadFull = false,
): { peer: UiPeer; conductorId: string } {
  const { id: conductorId, hash: filterHash } = loadIdOf(peer, filters)
  change(peer, {
    ...(wasLoaded(getDialogStatus(peer, conductorId)) && { wasComplete: true }),
    conductorId,
    filterHash,
    isLoading: true,
    loadComplete: false,
    loadFailed: false,
    loadProgress: 0,
    loadingParams: { filters, loadFull },
  })
  try {
    Api.loadMoreHistory(peer, filters, loadFull, conductorId)
  } catch (error) {
    console.error('The history load could not be started', error)
    failDialogLoad(peer, conductorId)
  }
  return { peer, conductorId }
}

onDatabaseLost((name) => {
  const peer = peerFromKey(name)
  if (!peer) return
  const loads = Object.values(LoadStore.getState()[placeOf(peer)] ?? {})
  Api.reloadChat(peer).then(
    () => {
      // Somebody may be looking at what was here whole.
      for (const { loadingParams } of loads) if (loadingParams?.loadFull) startHistoryLoad(peer, loadingParams.filters, true)
    },
    (error) => console.error(`The messages of ${name} can't be loaded anew`, error),
  )
})

/** Loads a conversation whole, as the views of items need it. */
export const fullLoadDialog = (peer: UiPeer) => startHistoryLoad(peer, IN_USE, true)

/** Resolves once all messages that the filters name are on this device; rejects when they could not be loaded. */
export async function loadWhole(peer: UiPeer, filters: LoadFilterModel = IN_USE): Promise<void> {
  const { id } = loadIdOf(peer, filters)
  const status = () => getDialogStatus(peer, id)
  if (status()?.loadComplete) return
  if (!status()?.isLoading) startHistoryLoad(peer, filters, true)
  await new Promise<void>((resolve) => {
    const end = LoadStore.subscribe(() => check())
    const check = () => {
      if (status()?.isLoading) return
      end()
      resolve()
    }
    check()
  })
  if (!status()?.loadComplete) throw new Error('The messages could not be loaded')
}

/** Loads all that a group holds, the archive last: nobody sees it at first. What is here already costs nothing. */
export async function loadAll(peer: UiPeer): Promise<void> {
  await loadWhole(peer)
  await loadWhole(peer, ARCHIVE)
}

/** Asks the service for one message, wherever it lies: only what isn't in the archive either was deleted. */
export async function loadOne(peer: UiPeer, rid: string): Promise<void> {
  // On a full disk each counts as failed, though the message is here until the page ends.
  let failure: unknown
  for (const part of [IN_USE, ARCHIVE]) {
    const filters = { ...part, randomIds: [rid] }
    startHistoryLoad(peer, filters, true)
    await loadWhole(peer, filters).catch((error) => (failure = error))
  }
  if (failure) throw failure
}

/** How far a load is; null for none. */
const useLoadRecord = (peer: UiPeer | null | undefined, loadId: string | null | undefined): LoadRecord | null =>
  useSelected(LoadStore, (loads) => (peer && loadId ? (loads[placeOf(peer)]?.[loadId] ?? null) : null))

/** The load of a conversation that these filters name. */
export const useLoadStatus = (peer: UiPeer | null | undefined, filters: LoadFilterModel = IN_USE): LoadRecord | null =>
  useLoadRecord(peer, peer ? loadIdOf(peer, filters).id : null)
