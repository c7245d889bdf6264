import { useLoadStatus } from '../../../app/history/load-status'
import type { UiPeer } from '../../../app/peers/peer'

/** How far the open group's history is on this device. A failed load counts as done: what is there is all there is to show. */
export function useGroupLoad(peer: UiPeer): { isDone: boolean; progress: number } {
  const load = useLoadStatus(peer, { loadMode: 'forward' })
  return { isDone: Boolean(load && (load.loadComplete || load.loadFailed) && !load.isLoading), progress: load?.loadProgress ?? 0 }
}
