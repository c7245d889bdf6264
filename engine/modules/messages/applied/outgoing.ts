import { isForward, isOnServer, type Message, removedQuote } from '../../../model/message'
import type { Peer } from '../../../model/peer'
import type { Modules } from '../../container/modules'

// What the conversation shows of an own message: on its way, sent, or failed.

/** Shows a message that was just written. One-way messages are meant for the service alone and aren't shown. */
export function onOutgoingMessage(modules: Modules, peer: Peer, written: Message): void {
  if (written.isOneWay) return
  const { chats } = modules.messages
  // What it answers may have been deleted while it was written.
  const isAnswer = written.quote && !isForward(written.quote)
  const message = isAnswer && chats.isGone(peer, written.quote.rid) ? { ...written, quote: removedQuote } : written
  chats.put(peer, [message])
  modules.listeners.notifyEvent(peer, { kind: 'messagesend', message })
  modules.messages.dialogs.onPending(peer, message)
}

/** The service has it, since this date. */
export function onMessageSent(modules: Modules, peer: Peer, rid: bigint, date: number): void {
  const { chats, dialogs, sender } = modules.messages
  sender.send({ type: 'Sent', peer, rid })
  chats.noteTold(peer, [{ rid }])
  const message = chats.get(peer, rid)
  if (!message || isOnServer(message)) return
  const sent: Message = { ...message, sortDate: date, date, messageState: 'SENT' }
  chats.put(peer, [sent])
  modules.listeners.notifyEvent(peer, { kind: 'messagesent', message: sent })
  chats.change(peer, { lastSentDate: Math.max(date, chats.state(peer).lastSentDate) })
  dialogs.onMessage(peer, sent)
}

export function onMessageError(modules: Modules, peer: Peer, rid: bigint): void {
  const { chats } = modules.messages
  const message = chats.get(peer, rid)
  if (message?.messageState !== 'PENDING') return
  const failed: Message = { ...message, messageState: 'ERROR' }
  chats.put(peer, [failed])
  modules.listeners.notifyEvent(peer, { kind: 'messageerror', message: failed })
  // Otherwise the list of conversations would go on showing it as being sent.
  modules.messages.replaceTop(peer, [rid])
}
