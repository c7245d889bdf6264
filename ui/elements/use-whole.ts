import { useEffect } from 'react'
import { loadWhole, useLoadStatus } from '../../app/history/load-status'
import type { UiPeer } from '../../app/peers/peer'

/** Brings in all that a group holds, also of one that wasn't opened here yet, and tells whether it is here. */
export function useWhole(peer: UiPeer): { isWhole: boolean; isLoading: boolean } {
  const status = useLoadStatus(peer, { loadMode: 'forward' })
  useEffect(() => {
    loadWhole(peer).catch((error) => console.warn('Not everything could be loaded', error))
  }, [peer])
  const isWhole = status?.loadComplete ?? false
  return { isWhole, isLoading: !isWhole && !status?.loadFailed }
}
