import { useEffect, useState } from 'react'
import { useConnection } from '../account/live'
import { mustBeOnline, useOnline, whenOnline } from '../account/online'
import { BusyStore, useIsBusy, whenHandled } from '../bridge/busy'
import { whenItemsKept } from '../features/group-items'
import type { UiPeer } from '../peers/peer'
import { ARCHIVE, IN_USE, loadAll, useLoadStatus, wasLoaded } from './load-status'

// Whether a group was whole on this device once. Sums, reports and exports ask this, and whoever wants to know if something was deleted:
// what isn't here may only be on its way.

/** Milliseconds. Shorter gaps aren't shown. */
const PATIENCE = 400

/** The same for what is shown meanwhile. */
export const fetchAll = (peer: UiPeer): void => void loadAll(peer).catch((error) => console.warn('Not everything could be loaded', error))

/**
 * Whether all of a group was here once, and has caught up. Starts the load if the group was never opened. Without a connection what was
 * whole once stays so, since nothing newer can be had; a bar on the screen says that. `part`: a board does without the archive.
 */
export function useUpToDate(peer: UiPeer | null, part: 'all' | 'in use' = 'all'): 'loading' | 'catching up' | 'yes' {
  const inUse = useLoadStatus(peer, IN_USE)
  const archive = useLoadStatus(peer, ARCHIVE)
  // Also when the group has to be loaded anew.
  const isUnknown = inUse === null || archive === null
  const isOnline = useOnline()
  // biome-ignore lint/correctness/useExhaustiveDependencies: as said, and once more with each new connection
  useEffect(() => void (peer && fetchAll(peer)), [peer?.key, isUnknown, isOnline])
  const isWhole = wasLoaded(inUse) && (part === 'in use' || wasLoaded(archive))
  // What is shown stays while a group is loaded anew.
  const [shown, setShown] = useState('')
  if (peer && isWhole && shown !== peer.key) setShown(peer.key)
  const isSyncing = useConnection() === 'updating'
  const isBusy = useIsBusy(peer?.key ?? '')
  const isBehind = isSyncing || isBusy
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    // Delayed at both ends: many changes come in several pages, with short gaps between them.
    const timer = setTimeout(() => setLate(isBehind), PATIENCE)
    return () => clearTimeout(timer)
  }, [isBehind])
  if (!isWhole && shown !== peer?.key) return 'loading'
  return isLate ? 'catching up' : 'yes'
}

/** How far the load is for which a screen waits. */
export function useLoading(peer: UiPeer): { progress: number; hasFailed: boolean } {
  const inUse = useLoadStatus(peer, IN_USE)
  const archive = useLoadStatus(peer, ARCHIVE)
  // Without a connection it goes on by itself later.
  const hasFailed = useOnline() && [inUse, archive].some((load) => load?.loadFailed)
  return { progress: inUse?.loadProgress ?? 0, hasFailed }
}

/** Resolves once all that a group holds is here and in its tables; rejects without a connection. */
export async function whenUpToDate(peer: UiPeer): Promise<void> {
  mustBeOnline()
  await loadAll(peer)
  await whenOnline()
  do {
    await whenHandled()
    await whenItemsKept()
  } while (BusyStore.getState().has(peer.key))
}
