import { useState } from 'react'
import { useLoadStatus } from '../../../app/history/load-status'
import type { UiPeer } from '../../../app/peers/peer'

/**
 * How far the open group's history is on this device. A failed load counts as done: what is there is all there is to show. It
 * stays done, for every opening looks for news once more, and nobody should see that.
 */
export function useGroupLoad(peer: UiPeer): { isDone: boolean; progress: number } {
  const load = useLoadStatus(peer)
  const isDone = Boolean(load && (load.loadComplete || load.loadFailed) && !load.isLoading)
  const [doneKey, setDoneKey] = useState<string | null>(null)
  if (isDone && doneKey !== peer.key) setDoneKey(peer.key)
  return { isDone: isDone || doneKey === peer.key, progress: load?.loadProgress ?? 0 }
}
