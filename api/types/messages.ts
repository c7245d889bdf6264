import type { JsContent } from './contents'
import type { JsExtMap } from './ext'
import type { JsPeer, JsPeerInfo, PeerArg } from './peers'
import type { LongArg, LongText } from './values'

export type JsMessageState = 'pending' | 'sent' | 'error' | 'received' | 'read' | 'unknown'

export interface JsMessage {
  /** The message's own id, chosen at random by its sender. */
  rid: LongText
  sortKey: LongText
  sender: JsPeerInfo
  isOut: boolean
  /** The time of day, ready to show. */
  date: string
  fullDate: Date
  state: JsMessageState
  isOnServer: boolean
  content: JsContent | null
  reactions: readonly JsReaction[]
  /** Seconds, with a fraction. */
  sortDate: number
  quote: JsQuote | null
  /** The item under whose discussion the message stands. */
  parentId: LongText | null
  isSeen: boolean
  isSeenByMe: boolean
  isArchived: boolean
  ext: JsExtMap | null
  views: LongText
}

/** What the engine reads of a message that it is handed back. */
export interface MessageArg extends Pick<JsMessage, 'rid' | 'sortKey' | 'fullDate' | 'isSeen' | 'isSeenByMe' | 'isArchived'> {
  sender: { peer: PeerArg }
  state: string
  content: ContentArg | null
  reactions?: readonly Pick<JsReaction, 'reaction' | 'uids'>[] | null
  quote?: QuoteArg | null
  parentId?: LongArg | null
  views?: LongArg | null
}

/** A content from the engine, or the interface's own record of it: the engine reads the members that its kind needs. */
export type ContentArg = JsContent | { content: JsContent['content'] }

export interface JsReaction {
  /** The emoji. */
  reaction: string
  uids: readonly number[]
  /** The own user is among them. */
  isOwnSet: boolean
}

export interface JsQuote {
  rid: LongText
  sender: JsPeerInfo
  content: JsContent | null
  peer: JsPeer | null
  /** The quoted message was deleted. */
  isRemoved: boolean
  /** A forward rather than an answer: the quote then carries no content of its own. */
  isForward: boolean
}

/** What the engine reads of a quote. */
export interface QuoteArg {
  peer: PeerArg | null
  rid: LongArg
  sender: { peer: PeerArg; title: string } | null
  content?: ContentArg | null
}

export interface JsMessageViews {
  rid: LongText
  date: LongText
  views: number
}

export interface MessageViewsArg {
  rid: LongArg
  date: LongArg
  views: number
}

/** Each member is the empty text when absent. */
export interface JsDraft {
  draft: string
  /** The message that the draft answers. */
  rid: LongText
  parentId: LongText
}

/** A member who fits what is being typed after "@". */
export interface JsMention {
  peer: JsPeerInfo
  mentionText: string
  mentionMatches: readonly TextRange[]
  secondText: string | null
  secondMatches: readonly TextRange[]
  isNick: boolean
}

export interface TextRange {
  start: number
  length: number
}

export interface JsBotCommand {
  command: string
  description: string
}

/** A message found by its text or kind. */
export interface JsMessageResult {
  rid: LongText
  sender: JsPeerInfo
  /** Ready to show. */
  date: string
  content: JsContent | null
}

export interface JsDialogSearchPage {
  count: number
  items: readonly JsDialogSearchItem[]
}

export interface JsDialogSearchItem {
  rid: LongText
  sender: JsPeerInfo
  parentId: LongText | null
  messageType: string
  date: number
  content: string
  contentType: string
}
