import type { GroupTypeName } from './groups'
import type { JsMessageState } from './messages'
import type { JsPeerInfo } from './peers'
import type { JsonText, LongArg } from './values'

/** One row of the conversation list. */
export interface JsDialog {
  peer: JsPeerInfo
  /** The last message in one line. */
  text: string
  /** Title of the group below this one from which the last message comes. */
  header: string | null
  /** Ready to show; empty for a conversation without messages. */
  date: string
  fullDate: Date
  sender: JsPeerInfo | null
  showSender: boolean
  state: JsMessageState
  /** Unread messages, those of groups below this one included. */
  counter: number
  parentId: number | null
  type: GroupTypeName
  isNotificationsEnabled: boolean
  accessInParent: boolean
  shortName: string | null
  isMentioned: boolean
  rawDialog: JsonText
}

export interface JsArchivedDialog {
  peer: JsPeerInfo
  counter: number
}

/** How far a conversation was received and read. Dates in seconds, with a fraction. */
export interface JsConversationState {
  isLoaded: boolean
  receiveDate: number
  readDate: number
  readByMeDate: number
}

/** Which messages a history load asks for. */
export interface LoadFilterModel {
  /** "backward" when absent. */
  loadMode?: 'backward' | 'forward' | 'both'
  /** Where to begin, in epoch milliseconds, whatever was loaded before. Without it a load goes on where the last one ended. */
  lastLoadedMessageDate?: LongArg | null
  justArchive?: boolean
  /** Also messages that stand under an item. */
  loadChildren?: boolean
  parentIds?: readonly LongArg[] | null
  /** Only items of these kinds. */
  dataTypes?: readonly string[] | null
  notDataTypes?: readonly string[] | null
  randomIds?: readonly LongArg[] | null
}

export interface JsCounter {
  counter: number
}

/** Who is typing, ready to show; null while nobody is. */
export interface JsTyping {
  typing: string | null
}

/** `forgotten`: the service doesn't know this login any more, so nothing comes or goes until the person logs in again. */
export type ConnectState = 'connecting' | 'updating' | 'online' | 'forgotten'
