import type {
  Base64Text,
  ContentArg,
  JsBotCommand,
  JsContent,
  JsDraft,
  JsMention,
  JsMessageViews,
  LongArg,
  LongText,
  MessageViewsArg,
  OptionalLong,
  PeerArg,
} from '../types'

/** A click in the page, as the browser or React reports it. */
export interface LinkClick {
  target: EventTarget | null
  preventDefault(): void
}

/** Promises reject with a `JsError`. A rid or date that is no number throws at once. */
export interface MessageOperations {
  /** `revoke` deletes for everyone. Kept over restarts until the server agrees; only then the message disappears. */
  deleteMessage: (peer: PeerArg, rids: LongArg | readonly LongArg[], revoke?: boolean) => void
  /** What was deleted here, and the server doesn't know of yet. */
  waitingDeletions: () => readonly LongText[]
  archiveMessages: (peer: PeerArg, rids: readonly LongArg[]) => void
  unarchiveMessages: (peer: PeerArg, rids: readonly LongArg[]) => void
  /** Marks single items as seen. */
  seenMessages: (peer: PeerArg, rids: readonly LongArg[]) => Promise<void>
  /** Marks the conversation as read up to a date in epoch milliseconds; null does nothing. */
  readMessages: (peer: PeerArg, date: LongArg | null, unreadCount?: number) => void
  addReaction: (peer: PeerArg, rid: LongArg, emoji: string) => Promise<void>
  removeReaction: (peer: PeerArg, rid: LongArg, emoji: string) => Promise<void>
  loadViews: (peer: PeerArg, messages: readonly MessageViewsArg[]) => Promise<readonly JsMessageViews[]>
  /** Null for a text that holds no stored content. */
  contentFromBase64: (text: Base64Text) => JsContent | null
  loadDraft: (peer: PeerArg) => JsDraft
  loadDraftWithParentId: (peer: PeerArg, parentId: LongArg) => JsDraft
  /** The empty text clears the draft; null leaves it as it is. */
  saveDraft: (peer: PeerArg, draft: string | null, rid?: OptionalLong, parentId?: OptionalLong) => void
  /** Null when nothing fits. */
  findMentions: (gid: number, query?: string) => readonly JsMention[] | null

  // ---- For other programs: no screen calls these.

  addLike: (peer: PeerArg, rid: LongArg) => Promise<void>
  removeLike: (peer: PeerArg, rid: LongArg) => Promise<void>
  addDislike: (peer: PeerArg, rid: LongArg) => Promise<void>
  removeDislike: (peer: PeerArg, rid: LongArg) => Promise<void>
  contentToBase64: (content: ContentArg) => Base64Text | null
  /** Null when nothing fits. */
  findBotCommands: (uid: number, prefix: string) => readonly JsBotCommand[] | null
  /** HTML made from the text of others: clean it before it is shown. */
  renderMarkdown: (text: string) => string
  /** Opens the clicked link in the system's browser, or sends the text of a "send:" link to the open conversation. */
  handleLinkClick: (event: LinkClick) => void
}
