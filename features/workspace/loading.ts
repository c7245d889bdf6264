import { useMemo } from 'react'
import type { JsGroup } from '../../api'
import { loadIdOf } from '../../app/history/load-id'
import { ARCHIVE, IN_USE, type LoadRecord, LoadStore, loadWhole, wasLoaded } from '../../app/history/load-status'
import { groupPeer, type UiPeer } from '../../app/peers/peer'
import { useSelected } from '../../app/state'

const TOGETHER = 5
/** The archives after everything that is shown; other tasks may have their dates from there. */
const PARTS = [IN_USE, ARCHIVE]

let last: Promise<void> = Promise.resolve()

/** Loads groups whole, a few at a time, one request after the other. Those that are here already cost nothing. */
function loadMany(peers: readonly UiPeer[]): void {
  last = last.then(async () => {
    for (const part of PARTS)
      for (let at = 0; at < peers.length; at += TOGETHER)
        await Promise.allSettled(peers.slice(at, at + TOGETHER).map((peer) => loadWhole(peer, part)))
  })
}

export type SyncState = 'complete' | 'loading' | 'failed' | 'needed'

/** What was whole once stays so while it is looked through for news. */
export function syncStateOf(records: readonly (LoadRecord | null)[]): SyncState {
  if (records.every(wasLoaded)) return 'complete'
  if (records.some((record) => record?.isLoading)) return 'loading'
  return records.some((record) => record?.loadFailed) ? 'failed' : 'needed'
}

/** Whether everything of the groups is on this device. */
export function useWorkspaceSync(groups: readonly JsGroup[]): { state: SyncState; load(): void } {
  const peers = useMemo(() => groups.map(({ id }) => groupPeer(id)), [groups])
  const parts = useMemo(() => peers.flatMap((peer) => PARTS.map((part) => ({ gid: peer.id, id: loadIdOf(peer, part).id }))), [peers])
  const state = useSelected(LoadStore, (loads) => syncStateOf(parts.map(({ gid, id }) => loads[gid]?.[id] ?? null)))
  return { state, load: () => loadMany(peers) }
}
