import type {
  JsArchivedDialog,
  JsConversationState,
  JsMessage,
  LoadFilterModel,
  LongArg,
  MessageArg,
  OptionalLong,
  PeerArg,
} from '../types'

/** Promises reject with a `JsError`. A rid, date or conductor id that is no number throws at once. */
export interface ChatOperations {
  deleteChat: (peer: PeerArg) => Promise<void>
  clearChat: (peer: PeerArg) => Promise<void>
  /**
   * After a deletion: this is the newest message that the service has now, so the conversation list shows it, whatever stood there. One that
   * the service doesn't have changes nothing; the line says "sent". What it resolves with means nothing.
   */
  dialogLastMessage: (peer: PeerArg, message: MessageArg | null, unreadCount?: number) => Promise<unknown>
  /** `json` names the message: `{"rid": …, "date": …}`. Rejects where the own user may not pin. */
  pinMessage: (peer: PeerArg, json: string) => Promise<void>
  unpinMessage: (peer: PeerArg) => Promise<void>
  loadPinnedMessage: (peer: PeerArg, rid: LongArg, date: LongArg) => Promise<JsMessage>
  /** The messages and the progress arrive as entity events that carry the conductor id. */
  loadMoreHistory: (peer: PeerArg, filter: LoadFilterModel | null, loadFull?: boolean, conductorId?: OptionalLong) => void
  /** The interface has lost what it held of the conversation: its messages are loaded and delivered anew. */
  reloadChat: (peer: PeerArg) => Promise<void>
  onConversationOpen: (peer: PeerArg) => void
  onConversationClosed: (peer: PeerArg) => void
  getConversation: (peer: PeerArg) => JsConversationState
  /** From now on the engine follows this peer's presence, and loads what it lacks of them. */
  onUserVisible: (peer: PeerArg) => void
  /** The own user is typing here. */
  onTyping: (peer: PeerArg) => void

  // ---- For other programs: no screen calls these.

  favoriteChat: (peer: PeerArg) => Promise<void>
  unfavoriteChat: (peer: PeerArg) => Promise<void>
  archiveChat: (peer: PeerArg) => Promise<void>
  /** The first page. A call made while another one loads replaces it; the earlier promise rejects. */
  loadArchivedDialogs: () => Promise<readonly JsArchivedDialog[]>
  loadMoreArchivedDialogs: () => Promise<readonly JsArchivedDialog[]>
  /** The JSON that was pinned; null without one. */
  getRawJsonPinnedMessage: (peer: PeerArg) => string | null
  /** Without a conductor id every load of the conversation ends. */
  cancelLoadChat: (peer: PeerArg, conductorId?: OptionalLong) => void
}
