import { Api } from '../../../api'
import { MessagesDB } from '../../../app/messages/database'
import type { UiMessage } from '../../../app/messages/message'
import type { UiPeer } from '../../../app/peers/peer'

const FRESH_FOR = 60_000

/** Keeps the view counters of a channel's messages up to date while they are in view. Each is asked for once a minute at most. */
export function createChannelViews(peer: UiPeer) {
  const askedAt = new Map<string, number>()
  return (visible: readonly UiMessage[]): void => {
    const now = Date.now()
    const stale = visible.filter(({ rid, state }) => state !== 'pending' && now - (askedAt.get(rid) ?? 0) >= FRESH_FOR)
    if (stale.length === 0) return
    for (const { rid } of stale) askedAt.set(rid, now)
    Api.loadViews(
      peer,
      stale.map(({ rid, sortKey }) => ({ rid, date: sortKey, views: 0 })),
    ).then(
      (counters) => {
        for (const { rid, views } of counters) void MessagesDB(peer.key).updateMessageViews(rid, views)
      },
      (error) => console.warn('The view counters could not be loaded', error),
    )
  }
}
