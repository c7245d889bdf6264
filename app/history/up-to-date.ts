import { useEffect, useState } from 'react'
import type { LoadFilterModel } from '../../api'
import { useConnection } from '../account/live'
import { mustBeOnline, whenOnline } from '../account/online'
import { BusyStore, useIsBusy, whenHandled } from '../bridge/busy'
import { whenItemsKept } from '../features/group-items'
import type { UiPeer } from '../peers/peer'
import { loadWhole, useLoadStatus } from './load-status'

/** Milliseconds. Shorter gaps aren't shown. */
const PATIENCE = 400

/**
 * Whether a group is loaded whole and has caught up: sums over less are wrong. Starts the load if the group was never opened. Without a
 * connection the answer is 'yes', since nothing newer can be had; a bar on the screen says so.
 */
export function useUpToDate(peer: UiPeer): 'loading' | 'catching up' | 'yes' | 'failed' {
  const status = useLoadStatus(peer, { loadMode: 'forward' })
  // Also when the group has to be loaded anew.
  const isUnknown = status === null
  // biome-ignore lint/correctness/useExhaustiveDependencies: as said
  useEffect(() => {
    loadWhole(peer).catch((error) => console.warn('Not everything could be loaded', error))
  }, [peer, isUnknown])
  const isSyncing = useConnection() === 'updating'
  const isBusy = useIsBusy(peer.key)
  const isBehind = isSyncing || isBusy
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    // Delayed at both ends: many changes come in several pages, with short gaps between them.
    const timer = setTimeout(() => setLate(isBehind), PATIENCE)
    return () => clearTimeout(timer)
  }, [isBehind])
  if (!status?.loadComplete) return status?.loadFailed ? 'failed' : 'loading'
  return isLate ? 'catching up' : 'yes'
}

/** Resolves once all that a group holds is here and in its tables; rejects without a connection. */
export async function whenUpToDate(peer: UiPeer, filters?: LoadFilterModel): Promise<void> {
  mustBeOnline()
  await loadWhole(peer, filters)
  await whenOnline()
  do {
    await whenHandled()
    await whenItemsKept()
  } while (BusyStore.getState().has(peer.key))
}
