import { Api, type JsConversationState } from '../../api'
import type { UiMessage } from '../messages/message'
import type { SelectedMessage } from '../modals'
import { equal } from '../state'

/** Why the list changed: the view keeps or moves its place by it. */
type ChangeReason =
  | 'UNKNOWN'
  /** Messages were added at the end. */
  | 'PUSH'
  /** Older messages were added at the start. */
  | 'UNSHIFT'
  | 'UPDATE'

export interface MessageListState {
  /** Oldest first. */
  messages: readonly UiMessage[]
  count: number
  firstId: string | null
  lastId: string | null
  changeReason: ChangeReason
  /** The first list has arrived. */
  isLoaded: boolean
  /** The device holds no older messages: the next ones come from the service. */
  isAllRendered: boolean
  /** Where the unread messages began when the conversation was opened. */
  unreadId: string | null
  isUnreadFixed: boolean
  editId: string | null
  selected: readonly SelectedMessage[]
  /** Up to when the other side received and read, and the own user read; seconds. */
  receiveDate: number
  readDate: number
  readByMeDate: number
  /** `readByMeDate` as it was when the conversation was opened. */
  unreadReadByMeDate: number
  /** How many messages were unread then, as the service counts them. */
  unreadCount: number
  initialLoadConductorId: string | null
  loadMoreConductorId: string | null
}

export type MessageListAction =
  | { type: 'BIND_DIALOG_PEER'; conductorId: string | null; conversation: JsConversationState | null; unreadCount?: number }
  | { type: 'UNBIND_DIALOG_PEER' }
  | { type: 'MESSAGES_CHANGED'; messages: readonly UiMessage[]; isWhole: boolean }
  /** Some more, oldest first. */
  | { type: 'MESSAGES_ADDED'; messages: readonly UiMessage[]; isWhole: boolean }
  | { type: 'SINGLE_MESSAGE_CHANGED'; randomId: string; messageUpdatedParts: Partial<UiMessage>; isUpdate: boolean }
  | { type: 'MESSAGES_READ'; receiveDate?: number; readDate?: number; readByMeDate?: number }
  | { type: 'MESSAGES_MARK_ALL_READ' }
  | { type: 'MESSAGES_SET_LOAD_MORE_CONDUCTOR'; conductorId: string }
  | { type: 'MESSAGES_TOGGLE_SELECTED'; selectedSource: SelectedMessage }
  | { type: 'MESSAGES_CLEAR_SELECTED' }
  | { type: 'MESSAGES_EDIT_START'; message: UiMessage }
  | { type: 'MESSAGES_EDIT_END' }

export const emptyList: MessageListState = {
  messages: [],
  count: 0,
  firstId: null,
  lastId: null,
  changeReason: 'UNKNOWN',
  isLoaded: false,
  isAllRendered: false,
  unreadId: null,
  isUnreadFixed: false,
  editId: null,
  selected: [],
  receiveDate: 0,
  readDate: 0,
  readByMeDate: 0,
  unreadReadByMeDate: 0,
  unreadCount: 0,
  initialLoadConductorId: null,
  loadMoreConductorId: null,
}

export function reduceMessages(state: MessageListState, action: MessageListAction): MessageListState {
  switch (action.type) {
    case 'BIND_DIALOG_PEER': {
      const { receiveDate = 0, readDate = 0, readByMeDate = 0 } = action.conversation ?? {}
      const dates = { receiveDate, readDate, readByMeDate, unreadReadByMeDate: readByMeDate }
      return { ...emptyList, ...dates, unreadCount: action.unreadCount ?? 0, initialLoadConductorId: action.conductorId }
    }
    case 'UNBIND_DIALOG_PEER':
      return emptyList
    case 'MESSAGES_CHANGED':
      return findUnread(
        withMessages({ ...state, isLoaded: true, isAllRendered: action.isWhole }, keepSame(state.messages, action.messages)),
      )
    case 'MESSAGES_ADDED':
      return findUnread(withMessages({ ...state, isAllRendered: action.isWhole }, mergeInto(state.messages, action.messages)))
    case 'SINGLE_MESSAGE_CHANGED':
      return changeOne(state, action.randomId, action.messageUpdatedParts, action.isUpdate)
    case 'MESSAGES_READ': {
      const { type: _, ...dates } = action
      return { ...state, ...dates, changeReason: 'UPDATE' }
    }
    case 'MESSAGES_MARK_ALL_READ':
      return { ...state, unreadId: null, isUnreadFixed: true }
    case 'MESSAGES_SET_LOAD_MORE_CONDUCTOR':
      return { ...state, loadMoreConductorId: action.conductorId }
    case 'MESSAGES_TOGGLE_SELECTED': {
      const { rid } = action.selectedSource.message
      const others = state.selected.filter(({ message }) => message.rid !== rid)
      return { ...state, selected: others.length < state.selected.length ? others : [...others, action.selectedSource] }
    }
    case 'MESSAGES_CLEAR_SELECTED':
      return state.selected.length === 0 ? state : { ...state, selected: [] }
    case 'MESSAGES_EDIT_START':
      return { ...state, editId: action.message.rid }
    case 'MESSAGES_EDIT_END':
      return state.editId === null ? state : { ...state, editId: null }
    default:
      return state
  }
}

/** A message that didn't change stays the same record, so that its row isn't drawn again. */
function keepSame(old: readonly UiMessage[], messages: readonly UiMessage[]): readonly UiMessage[] {
  if (old.length === 0) return messages
  const known = new Map(old.map((message) => [message.rid, message]))
  return messages.map((message) => {
    const before = known.get(message.rid)
    return before && equal(before, message) ? before : message
  })
}

function mergeInto(messages: readonly UiMessage[], more: readonly UiMessage[]): readonly UiMessage[] {
  const arrived = new Map(more.map((message) => [message.rid, message]))
  const kept = messages.map((message) => {
    const again = arrived.get(message.rid)
    if (!again) return message
    arrived.delete(message.rid)
    return equal(message, again) ? message : again
  })
  const all = [...arrived.values(), ...kept]
  // Mostly the new ones are all older, and this finds nothing to do.
  return all.sort((a, b) => a.sortDate - b.sortDate)
}

function withMessages(state: MessageListState, messages: readonly UiMessage[]): MessageListState {
  const first = messages[0]?.rid ?? null
  const last = messages.at(-1)?.rid ?? null
  const left = state.selected.length > 0 ? new Set(messages.map(({ rid }) => rid)) : null
  return {
    ...state,
    messages,
    count: messages.length,
    firstId: first,
    lastId: last,
    changeReason: reasonOf(state, messages, first, last),
    selected: left ? state.selected.filter(({ message }) => left.has(message.rid)) : state.selected,
  }
}

function reasonOf(old: MessageListState, messages: readonly UiMessage[], first: string | null, last: string | null): ChangeReason {
  if (old.messages.length === 0 || messages.length === 0) return 'UNKNOWN'
  if (first !== old.firstId && messages.some(({ rid }) => rid === old.firstId)) return 'UNSHIFT'
  return first === old.firstId && last !== old.lastId && messages.length > old.messages.length ? 'PUSH' : 'UPDATE'
}

/**
 * Where the unread messages began at the opening. Once found it stays, so that what arrives later doesn't move the view; only
 * while everything shown is unread, older messages that are loaded may be unread too.
 */
function findUnread(state: MessageListState): MessageListState {
  if (state.isUnreadFixed || state.messages.length === 0) return state
  const index = firstUnread(state, Api.getUid())
  return { ...state, unreadId: state.messages[index]?.rid ?? null, isUnreadFixed: index !== 0 }
}

function firstUnread({ messages, unreadReadByMeDate, unreadCount }: MessageListState, uid: number): number {
  if (unreadReadByMeDate > 0 || unreadCount === 0) return findUnreadIndex(messages, unreadReadByMeDate, uid)
  // What was read on another device has no date on this one: the number tells.
  const tail = findUnreadIndex(messages, Number.MIN_VALUE, uid)
  return tail < 0 ? tail : Math.max(tail, messages.length - unreadCount)
}

/** Index of the oldest message of the unread tail; -1 for none. The own user's answer ends it, as does a read message. */
export function findUnreadIndex(messages: readonly UiMessage[], readDate: number, uid: number): number {
  if (readDate === 0) return -1
  const lastRead = messages.findLastIndex((message) => message.sender.peer.id === uid || message.sortDate <= readDate)
  return lastRead === messages.length - 1 ? -1 : lastRead + 1
}

function changeOne(state: MessageListState, rid: string, parts: Partial<UiMessage>, isUpdate: boolean): MessageListState {
  const at = state.messages.findIndex((message) => message.rid === rid)
  if (at < 0) {
    if (isUpdate) return state // older than what is shown
    return withMessages(state, insert(state.messages, parts as UiMessage)) // a new message comes whole
  }
  const changed = { ...state.messages[at]!, ...parts }
  const isMoved = parts.sortDate !== undefined && parts.sortDate !== state.messages[at]!.sortDate
  const messages = isMoved ? insert(state.messages.toSpliced(at, 1), changed) : state.messages.with(at, changed)
  const selected = state.selected.map((entry) => (entry.message.rid === rid ? { ...entry, message: changed } : entry))
  return {
    ...state,
    messages,
    selected,
    firstId: messages[0]!.rid,
    lastId: messages.at(-1)!.rid,
    changeReason: 'UPDATE',
  }
}

function insert(messages: readonly UiMessage[], message: UiMessage): readonly UiMessage[] {
  const before = messages.findLastIndex(({ sortDate }) => sortDate <= message.sortDate)
  return messages.toSpliced(before + 1, 0, message)
}

/** An own message: sent, then received and read by the other side. */
export function getDisplayState(message: UiMessage, uid: number, receiveDate: number, readDate: number): UiMessage['state'] {
  if (message.sender.peer.id !== uid) return 'unknown'
  if (!message.isOut || message.state !== 'sent') return message.state
  if (message.sortDate <= readDate) return 'read'
  return message.sortDate <= receiveDate ? 'received' : 'sent'
}

/** The newest own message if it is a text: what "edit the last message" means. */
export function getLastOwnTextMessage(messages: readonly UiMessage[], uid: number): UiMessage | null {
  const last = messages.findLast(({ sender }) => sender.peer.id === uid)
  return last?.content.content === 'text' && last.state !== 'error' ? last : null
}
