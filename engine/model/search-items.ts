import type * as api from '../schema'
import { decode, encode, i64, of, str, struct } from '../schema/codec'
import { type Avatar, restoreAvatar, StoredAvatar, storeAvatar } from './avatar'
import type { Content } from './content/content'
import { contentFromApi } from './content/factory'
import { type Peer, peerFromApi, restorePeer, StoredPeer, storePeer } from './peer'

/** An entry of the list in which users and groups are found by their titles. */
export interface PeerSearchItem {
  readonly peer: Peer
  readonly sortKey: bigint
  readonly avatar: Avatar | undefined
  readonly title: string
}

const StoredItem = struct('PeerSearchItem', { peer: of(1, StoredPeer), sortKey: i64(2), avatar: of(3, StoredAvatar).opt, title: str(4) })
export const encodePeerSearchItem = (item: PeerSearchItem): Uint8Array =>
  encode(StoredItem, StoredItem({ ...item, peer: storePeer(item.peer), avatar: storeAvatar(item.avatar) }))
export function decodePeerSearchItem(bytes: Uint8Array): PeerSearchItem {
  const { peer, sortKey, avatar, title } = decode(StoredItem, bytes)
  return { peer: restorePeer(peer), sortKey, avatar: restoreAvatar(avatar), title }
}

/** A message that the service found. */
export interface MessageSearchHit {
  readonly peer: Peer
  readonly rid: bigint
  readonly date: number
  readonly senderId: number
  readonly content: Content
}

export const messageSearchHit = ({ peer, rid, date, senderId, content }: api.MessageSearchResult): MessageSearchHit => ({
  peer: peerFromApi(peer),
  rid,
  date,
  senderId,
  content: contentFromApi(content),
})

export interface TextRange {
  readonly start: number
  readonly length: number
}

/** A member who fits what is typed after "@". */
export interface MentionFilterResult {
  readonly uid: number
  /** "@" and the nick, or the name of somebody without one. */
  readonly mentionText: string
  readonly mentionMatches: readonly TextRange[]
  readonly secondText: string | undefined
  readonly secondMatches: readonly TextRange[] | undefined
  readonly isNick: boolean
}
