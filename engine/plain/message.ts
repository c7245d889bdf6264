/*
 * Turns messages of the engine, with their quotes and reactions, into the plain objects of the
 * API. The way in is `toMessage`: it sends the reactions through `toReaction` and a quote, when
 * there is one, through `toQuote`. Both `toMessage` and `toQuote` hand the peer of the
 * conversation on to `toContent`, so a quote is rendered for the place where it is shown, not for
 * the one it came from.
 */
import { longText } from '../../api/exact-json'
import type { JsMessage, JsMessageState, JsQuote, JsReaction } from '../../api/types'
import type { MessageState } from '../model/enums'
import { isForward, isOnServer, type Message, type MessageQuote, type MessageReaction } from '../model/message'
import type { Peer } from '../model/peer'
import { toContent } from './content'
import type { PlainContext } from './context'
import { toExt } from './ext'
import { toJsPeer, toUserInfo } from './peer-info'

/**
 * `'SENT'` becomes `'sent'`. The cast is needed because `toLowerCase` gives a plain `string`; with
 * it the compiler still checks that each engine state in lower case belongs to `JsMessageState`.
 */
export const toState = (state: MessageState): JsMessageState => state.toLowerCase() as Lowercase<MessageState>

/**
 * `isOwnSet` depends on who asks: users `[2, 1]` give true for own uid 1. `uids` is the same array
 * as the reaction's, not a copy.
 */
export const toReaction = (context: PlainContext, { code, users }: MessageReaction): JsReaction => ({
  reaction: code,
  uids: users,
  isOwnSet: users.includes(context.ownUid),
})

/** A sender whom the engine doesn't know shows under the name that the quote brought along. */
export const toQuote = (context: PlainContext, quote: MessageQuote, peer: Peer): JsQuote => ({
  rid: longText(quote.rid),
  sender: toUserInfo(context, quote.uid, quote.senderName),
  content: toContent(context, quote.content, quote.uid, peer),
  peer: quote.peer ? toJsPeer(quote.peer) : null,
  isRemoved: quote.removed,
  isForward: isForward(quote),
})

/** `peer` is the conversation in which the message stands. */
export const toMessage = (context: PlainContext, message: Message, peer: Peer): JsMessage => ({
  rid: longText(message.rid),
  sortKey: String(message.sortDate),
  sender: toUserInfo(context, message.senderId),
  isOut: message.senderId === context.ownUid,
  date: context.texts.formatTime(message.date),
  fullDate: new Date(message.date),
  state: toState(message.messageState),
  isOnServer: isOnServer(message),
  content: toContent(context, message.content, message.senderId, peer),
  reactions: message.reactions.map((reaction) => toReaction(context, reaction)),
  sortDate: message.date / 1000,
  quote: message.quote ? toQuote(context, message.quote, peer) : null,
  parentId: message.parentId === undefined ? null : longText(message.parentId),
  isSeen: message.seenAt !== undefined,
  isSeenByMe: message.seenByMeAt !== undefined,
  isArchived: message.archived,
  ext: toExt(message.ext),
  views: String(message.views ?? 0),
})
