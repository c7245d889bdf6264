import { bool, decode, encode, i32, i64, list, ms, of, struct } from '../schema/codec'
import { type Peer, restorePeer, StoredPeer, storePeer } from './peer'

/** How far a conversation has been loaded, received and read. Dates are those of messages. */
export interface ConversationState {
  readonly peer: Peer
  readonly isLoaded: boolean
  readonly isEmpty: boolean
  readonly unreadCount: number
  readonly inMaxMessageDate: number
  /** The own user has read up to here. */
  readonly inReadDate: number
  /** The other side has read and received up to here. */
  readonly outReadDate: number
  readonly outReceiveDate: number
  /** The latest own message that the service confirmed. */
  readonly lastSentDate: number
  /** Deleted messages that the unread count holds no longer. Their deletion may be told again, also to a start after a sudden end. */
  readonly uncounted: readonly bigint[]
  /** Others' messages that came while somebody had the conversation open: how many, from which date on. They count when he leaves. */
  readonly heldBack: number
  readonly heldFrom: number
}

/** The service has told the count itself, and tells from here on what was deleted after that. */
export const NONE_UNCOUNTED: readonly bigint[] = []

/** What is known of a conversation that nothing is known of. */
export const newConversationState = (peer: Peer): ConversationState => ({
  peer,
  isLoaded: false,
  isEmpty: true,
  unreadCount: 0,
  inMaxMessageDate: 0,
  inReadDate: 0,
  outReadDate: 0,
  outReceiveDate: 0,
  lastSentDate: 0,
  uncounted: NONE_UNCOUNTED,
  heldBack: 0,
  heldFrom: 0,
})

const Stored = struct('ConversationState', {
  peer: of(1, StoredPeer),
  isLoaded: bool(2),
  isEmpty: bool(3),
  unreadCount: i32(4),
  inMaxMessageDate: ms(5),
  inReadDate: ms(6),
  outReadDate: ms(7),
  outReceiveDate: ms(8),
  lastSentDate: ms(9),
  uncounted: list(i64(10)),
  heldBack: i32(11),
  heldFrom: ms(12),
})
export const encodeConversationState = (state: ConversationState): Uint8Array =>
  encode(Stored, Stored({ ...state, peer: storePeer(state.peer) }))
export function decodeConversationState(bytes: Uint8Array): ConversationState {
  const { $: _, peer, ...state } = decode(Stored, bytes)
  const uncounted = state.uncounted.length > 0 ? state.uncounted : NONE_UNCOUNTED
  return { ...state, peer: restorePeer(peer), uncounted }
}
