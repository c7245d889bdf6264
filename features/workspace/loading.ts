import { useMemo } from 'react'
import type { JsGroup } from '../../api'
import { loadIdOf } from '../../app/history/load-id'
import { getDialogStatus, type LoadRecord, LoadStore, loadWhole } from '../../app/history/load-status'
import { groupPeer, type UiPeer } from '../../app/peers/peer'
import { useSelected } from '../../app/state'

const TOGETHER = 5

let last: Promise<void> = Promise.resolve()

const FORWARD = { loadMode: 'forward' } as const
const recordOf = (peer: UiPeer): LoadRecord | null => getDialogStatus(peer, loadIdOf(peer, FORWARD).id)

/**
 * Loads groups whole, a few at a time, one request after the other. Those that are here already cost nothing. `retryFailed` says
 * whether those are tried again whose last load failed.
 */
export function loadMany(peers: readonly UiPeer[], together = TOGETHER, retryFailed = true): Promise<void> {
  last = last.then(async () => {
    const wanted = retryFailed ? peers : peers.filter((peer) => !recordOf(peer)?.loadFailed)
    for (let at = 0; at < wanted.length; at += together)
      await Promise.allSettled(wanted.slice(at, at + together).map((peer) => loadWhole(peer)))
  })
  return last
}

export type SyncState = 'complete' | 'loading' | 'failed' | 'needed'

export function syncStateOf(records: readonly (Pick<LoadRecord, 'isLoading' | 'loadComplete' | 'loadFailed'> | null)[]): SyncState {
  if (records.some((record) => record?.isLoading)) return 'loading'
  if (records.every((record) => record?.loadComplete)) return 'complete'
  return records.some((record) => record?.loadFailed) ? 'failed' : 'needed'
}

/** Whether everything of the groups is on this device. */
export function useWorkspaceSync(groups: readonly JsGroup[]): { state: SyncState; load(): void } {
  const peers = useMemo(() => groups.map(({ id }) => groupPeer(id)), [groups])
  const state = useSelected(LoadStore, (loads) => syncStateOf(peers.map((peer) => loads[peer.id]?.[loadIdOf(peer, FORWARD).id] ?? null)))
  return { state, load: () => void loadMany(peers) }
}
