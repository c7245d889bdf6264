import { useEffect, useState } from 'react'
import type { LoadFilterModel } from '../../api'
import { useConnection } from '../account/live'
import { isOnline } from '../account/online'
import { BusyStore, useIsBusy } from '../bridge/busy'
import { whenHandled } from '../bridge/events'
import { whenItemsKept } from '../features/group-items'
import { whenOnline } from '../features/items'
import type { UiPeer } from '../peers/peer'
import { loadWhole, useLoadStatus } from './load-status'

/** What lasts no longer than this is no reason for a mark. */
const PATIENCE = 400

/**
 * Whether all that a group holds is here: sums over less are wrong. Brings it in, also where the group wasn't opened before. Without a
 * connection it is as much up to date as it can be; a bar says so.
 */
export function useUpToDate(peer: UiPeer): 'loading' | 'catching up' | 'yes' | 'failed' {
  const status = useLoadStatus(peer, { loadMode: 'forward' })
  useEffect(() => {
    loadWhole(peer).catch((error) => console.warn('Not everything could be loaded', error))
  }, [peer])
  const isSyncing = useConnection() === 'updating'
  const isBusy = useIsBusy(peer.key)
  const isBehind = isSyncing || isBusy
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    // Ends late as well: a backlog comes in pieces.
    const timer = setTimeout(() => setLate(isBehind), PATIENCE)
    return () => clearTimeout(timer)
  }, [isBehind])
  if (!status?.loadComplete) return status?.loadFailed ? 'failed' : 'loading'
  return isLate ? 'catching up' : 'yes'
}

export class Offline extends Error {
  override readonly name = 'Offline'
}

/** Resolves once all that a group holds is here and in its tables; rejects without a connection. */
export async function whenUpToDate(peer: UiPeer, filters?: LoadFilterModel): Promise<void> {
  if (!isOnline()) throw new Offline('There is no connection')
  await loadWhole(peer, filters)
  await whenOnline()
  do {
    await whenHandled()
    await whenItemsKept()
  } while (BusyStore.getState().has(peer.key))
}
