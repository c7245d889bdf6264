import { MessagesDB } from '../messages/database'
import { request } from '../own-requests'
import type { UiPeer } from '../peers/peer'

/** More the service doesn't take in one request. */
const MOST_AT_ONCE = 500

/** The own user has seen these very messages. This device knows at once, the others as soon as the service can be told. */
export async function markSeen(peer: UiPeer, rids: readonly string[]): Promise<void> {
  const note = () => MessagesDB(peer.key).updateMessages(rids, { isSeenByMe: true })
  void note()
  for (let at = 0; at < rids.length; at += MOST_AT_ONCE) await request('seenMessages', [peer, rids.slice(at, at + MOST_AT_ONCE)])
  // The service tells the other devices alone, and what was loaded before it knew says otherwise.
  await note()
}
