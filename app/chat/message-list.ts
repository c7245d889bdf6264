import type { JsConversationState } from '../../api'
import type { Extent } from '../messages/database'
import type { UiMessage } from '../messages/message'
import type { SelectedMessage } from '../modals'
import { equal } from '../state'

export type Way = 'older' | 'newer'

export interface MessageListState {
  /** The discussion of an item: each of its messages is marked as seen by itself. */
  isThread: boolean
  /** Oldest first. */
  messages: readonly UiMessage[]
  count: number
  /** The first list has arrived. */
  isLoaded: boolean
  extent: Extent
  /** The service has been asked for what lies beyond the piece that is on the device. */
  loading: Way | null
  /** It could not be had. */
  hasFailed: boolean
  /** Where the unread messages began when the conversation was opened, or when its reader was last away. */
  unreadId: string | null
  isUnreadFixed: boolean
  editId: string | null
  selected: readonly SelectedMessage[]
  /** Up to when the other side received and read, and the own user read; seconds. */
  receiveDate: number
  readDate: number
  readByMeDate: number
  /** Messages of others after that, whether they are here or not. */
  unreadCount: number
  /** The user asked for the newest messages: with them all before counts as read, also what isn't here. */
  isNewestChosen: boolean
}

export type MessageListAction =
  | { type: 'BIND_DIALOG_PEER'; conversation: JsConversationState | null; unreadCount?: number; isThread?: boolean }
  | { type: 'UNBIND_DIALOG_PEER' }
  | { type: 'MESSAGES_CHANGED'; messages: readonly UiMessage[]; extent: Extent }
  /** Some more, oldest first, and those among them and beyond them that have just been written. */
  | { type: 'MESSAGES_ADDED'; messages: readonly UiMessage[]; extent: Extent; news: readonly UiMessage[] }
  | { type: 'SINGLE_MESSAGE_CHANGED'; rid: string; parts: Partial<UiMessage> }
  | { type: 'MESSAGES_REMOVED'; rids: readonly string[] }
  | { type: 'MESSAGES_LOADING'; way: Way | null; hasFailed: boolean }
  | { type: 'MESSAGES_READ'; receiveDate?: number; readDate?: number; readByMeDate?: number; unreadCount?: number }
  | { type: 'MESSAGES_MARK_ALL_READ' }
  | { type: 'MESSAGES_MISSED'; rid: string }
  | { type: 'MESSAGES_CHOOSE_NEWEST' }
  | { type: 'MESSAGES_TOGGLE_SELECTED'; selectedSource: SelectedMessage }
  | { type: 'MESSAGES_CLEAR_SELECTED' }
  | { type: 'MESSAGES_EDIT_START'; message: UiMessage }
  | { type: 'MESSAGES_EDIT_END' }

const NOWHERE: Extent = { piece: { from: Number.POSITIVE_INFINITY, to: Number.POSITIVE_INFINITY }, hasOlder: false, hasNewer: false }

export const emptyList: MessageListState = {
  isThread: false,
  messages: [],
  count: 0,
  isLoaded: false,
  extent: NOWHERE,
  loading: null,
  hasFailed: false,
  unreadId: null,
  isUnreadFixed: false,
  editId: null,
  selected: [],
  receiveDate: 0,
  readDate: 0,
  readByMeDate: 0,
  unreadCount: 0,
  isNewestChosen: false,
}

/** All but how far the own user has read: that changes with every message, and the rows don't show it. */
export const listedPart = ({ readByMeDate: _date, unreadCount: _count, ...listed }: MessageListState) => listed

type Place = Pick<MessageListState, 'extent'>

/** Nothing was written before the first of these messages, or after the last. */
export const isBeginning = ({ extent }: Place): boolean => !extent.hasOlder && extent.piece.from === Number.NEGATIVE_INFINITY
export const isNewest = ({ extent }: Place): boolean => !extent.hasNewer && extent.piece.to === Number.POSITIVE_INFINITY

/** The list reaches over the place of a message that isn't in it: somebody has deleted it. */
export function isGone(state: MessageListState, { rid, sortDate }: UiMessage): boolean {
  const { messages, isLoaded } = state
  if (!isLoaded || messages.some((message) => message.rid === rid)) return false
  const from = isBeginning(state) ? Number.NEGATIVE_INFINITY : (messages[0]?.sortDate ?? Number.POSITIVE_INFINITY)
  const to = isNewest(state) ? Number.POSITIVE_INFINITY : (messages.at(-1)?.sortDate ?? Number.NEGATIVE_INFINITY)
  return from <= sortDate && sortDate <= to
}

/** The conversation has no messages at all. */
export const isBlank = (state: MessageListState): boolean => state.isLoaded && state.count === 0 && isBeginning(state)

/**
 * Nothing unread lies before the list: it reaches back to the last message that was read, or holds as many as are unread. That is all
 * there is without a connection.
 */
const followsRead = (state: MessageListState): boolean => {
  const { extent, readByMeDate, unreadCount, messages } = state
  if (readByMeDate === 0 || extent.piece.from <= readByMeDate * 1000 + 1) return true
  return (
    unreadCount > 0 && isNewest(state) && messages.filter(({ isOut, sortDate }) => !isOut && sortDate > readByMeDate).length >= unreadCount
  )
}

/** The service keeps one date up to which everything counts as read, so it may only move when nothing unread is passed over. */
export const mayMarkRead = (state: MessageListState): boolean => followsRead(state) || (state.isNewestChosen && isNewest(state))

/** How many messages of others are left when somebody has read up to a date. */
export function unreadAfter(state: MessageListState, date: number): number {
  const { messages, readByMeDate, unreadCount } = state
  const others = (from: number, to: number) => messages.filter(({ isOut, sortDate }) => !isOut && sortDate > from && sortDate <= to).length
  // Everything after the date is here and can be counted; otherwise only the service knows what lies beyond.
  if (isNewest(state) && messages[0] && (messages[0].sortDate <= date || isBeginning(state))) return others(date, Number.POSITIVE_INFINITY)
  return Math.max(0, unreadCount - others(readByMeDate, date))
}

export function reduceMessages(state: MessageListState, action: MessageListAction): MessageListState {
  switch (action.type) {
    case 'BIND_DIALOG_PEER': {
      const { receiveDate = 0, readDate = 0, readByMeDate = 0 } = action.conversation ?? {}
      return { ...emptyList, isThread: action.isThread ?? false, receiveDate, readDate, readByMeDate, unreadCount: action.unreadCount ?? 0 }
    }
    case 'UNBIND_DIALOG_PEER':
      return emptyList
    case 'MESSAGES_CHANGED':
      return findUnread(withMessages({ ...state, isLoaded: true, extent: action.extent }, keepSame(state.messages, action.messages)))
    case 'MESSAGES_ADDED': {
      const { messages, extent, news } = action
      const unread = news.filter(({ isOut, sortDate }) => !isOut && sortDate > state.readByMeDate).length
      // Sending a message marks everything before it as read.
      const isNewestChosen = state.isNewestChosen || news.some((message) => message.state === 'pending')
      const next = { ...state, extent, unreadCount: state.unreadCount + unread, isNewestChosen }
      return findUnread(messages.length > 0 ? withMessages(next, mergeInto(state.messages, messages)) : next)
    }
    case 'SINGLE_MESSAGE_CHANGED':
      return changeOne(state, action.rid, action.parts)
    case 'MESSAGES_REMOVED': {
      const isLeft = ({ rid }: UiMessage) => !action.rids.includes(rid)
      const messages = state.messages.filter(isLeft)
      const selected = state.selected.filter(({ message }) => isLeft(message))
      return messages.length === state.count && selected.length === state.selected.length
        ? state
        : withMessages({ ...state, selected }, messages)
    }
    case 'MESSAGES_LOADING':
      return { ...state, loading: action.way, hasFailed: action.hasFailed }
    case 'MESSAGES_READ': {
      const { type: _, readByMeDate, unreadCount, ...others } = action
      // What this device has told comes back from the service, perhaps after it has told more.
      if (readByMeDate === undefined || readByMeDate < state.readByMeDate) return { ...state, ...others }
      return { ...state, ...others, readByMeDate, unreadCount: unreadCount ?? state.unreadCount }
    }
    case 'MESSAGES_MARK_ALL_READ':
      return { ...state, unreadId: null }
    case 'MESSAGES_MISSED':
      return { ...state, unreadId: action.rid }
    case 'MESSAGES_CHOOSE_NEWEST':
      return { ...state, isNewestChosen: true }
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

const withMessages = (state: MessageListState, messages: readonly UiMessage[]): MessageListState => ({
  ...state,
  messages,
  count: messages.length,
})

/** Where the unread messages began at the opening. Once found it stays, so that what arrives later doesn't move the view. */
function findUnread(state: MessageListState): MessageListState {
  if (state.isUnreadFixed || state.messages.length === 0) return state
  const index = followsRead(state) ? firstUnread(state) : -1
  return { ...state, unreadId: state.messages[index]?.rid ?? null, isUnreadFixed: true }
}

const isUnseen = ({ isOut, isSeenByMe }: UiMessage): boolean => !isOut && !isSeenByMe

/** Where the unread messages begin for a list that shows only some: null when none of those is unread. */
export function unreadAmong(shown: readonly UiMessage[], { messages, unreadId, isThread }: MessageListState): string | null {
  const first = messages.find(({ rid }) => rid === unreadId)
  const isUnread = (message: UiMessage) => (isThread ? isUnseen(message) : !message.isOut && message.sortDate >= first!.sortDate)
  return (first && shown.find(isUnread)?.rid) ?? null
}

/**
 * Index of the oldest unread message of another; -1 for none. An own message says nothing of those before it: it may have been
 * written without a connection.
 */
function firstUnread(state: MessageListState): number {
  const { messages, readByMeDate, unreadCount, isThread } = state
  if (isThread) return messages.findIndex(isUnseen)
  if (readByMeDate > 0) return messages.findIndex(({ isOut, sortDate }) => !isOut && sortDate > readByMeDate)
  if (unreadCount === 0 || !isNewest(state)) return -1
  // Where nobody has told a date, the number tells, and the last answer.
  const sent = messages.filter((message) => message.state !== 'pending')
  const first = Math.max(sent.findLastIndex(({ isOut }) => isOut) + 1, sent.length - unreadCount)
  return first < sent.length ? first : -1
}

function changeOne(state: MessageListState, rid: string, parts: Partial<UiMessage>): MessageListState {
  const at = state.messages.findIndex((message) => message.rid === rid)
  if (at < 0) return state // outside of what is shown
  const changed = { ...state.messages[at]!, ...parts }
  const isMoved = parts.sortDate !== undefined && parts.sortDate !== state.messages[at]!.sortDate
  const messages = isMoved ? insert(state.messages.toSpliced(at, 1), changed) : state.messages.with(at, changed)
  const selected = state.selected.map((entry) => (entry.message.rid === rid ? { ...entry, message: changed } : entry))
  return { ...state, messages, selected }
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
