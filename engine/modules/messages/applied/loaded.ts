import { isOnServer, type Message } from '../../../model/message'
import type { Peer } from '../../../model/peer'
import { logDebug } from '../../../runtime/log'
import type { Modules } from '../../container/modules'
import { isStrayCallNote } from './incoming'
import { onMessageSent } from './outgoing'

export interface Loaded {
  readonly messages: readonly Message[]
  /** The newest own messages that the other side has received, and read; 0: none. */
  readonly receivedDate: number
  readonly readDate: number
  /** The conversation is here from its first message to its last. */
  readonly isWhole: boolean
}

/** A page of history. */
export function onChatHistoryLoaded(modules: Modules, peer: Peer, { messages, receivedDate, readDate, isWhole }: Loaded): void {
  logDebug('RouterActor', 'History Loaded')
  const { chats, dialogs } = modules.messages
  const me = modules.auth.myUid
  const kept = messages.filter((message) => !isStrayCallNote(modules, peer, message))
  // The page may overtake the answer to an own message.
  for (const { rid, date } of kept) {
    const known = chats.get(peer, rid)
    if (known && !isOnServer(known)) onMessageSent(modules, peer, rid, date)
  }
  modules.listeners.notifyEvent(peer, { kind: 'messageload', messages: kept })
  chats.put(peer, kept)
  const state = chats.state(peer)
  const others = kept.filter(({ senderId }) => senderId !== me).map(({ sortDate }) => sortDate)
  // An older page knows older dates.
  const outReadDate = Math.max(state.outReadDate, readDate)
  const outReceiveDate = Math.max(state.outReceiveDate, receivedDate, readDate)
  chats.change(peer, {
    inMaxMessageDate: Math.max(state.inMaxMessageDate, ...others),
    outReadDate,
    outReceiveDate,
    isLoaded: state.isLoaded || isWhole,
  })
  // The updates that tell of them may be still to come, and are no news then.
  if (outReceiveDate > state.outReceiveDate) dialogs.raise(peer, outReceiveDate, false)
  if (outReadDate > state.outReadDate) dialogs.raise(peer, outReadDate, true)
}
