import { Api, type QuoteArg } from '../../api'
import { markPending } from '../bridge/pending'
import { MessagesDB } from '../messages/database'
import { isOnItsWay, toUiMessage, type UiMessage } from '../messages/message'
import type { SelectedMessage } from '../modals'
import { forgetRequests } from '../own-requests'
import { type UiPeer, userPeer } from '../peers/peer'
import { Bus, createStore, type Store } from '../state'
import { react, saveEdit } from './changes'
import { createSending } from './chat-sending'
import { type ComposerAction, type ComposerState, emptyComposer, reduceComposer, writtenText } from './composer'
import { keepEdit, loadDraft, loadEdit, saveDraft } from './drafts'
import {
  emptyList,
  getLastOwnTextMessage,
  isGone,
  type MessageListAction,
  type MessageListState,
  reduceMessages,
  type Way,
} from './message-list'
import { type OpenList, openList } from './open-list'

/** Where messages are read and written: a conversation, or the discussion of one of its items. */
export interface ChatTarget {
  peer: UiPeer
  /** The item under discussion. */
  parentId?: string | null
  /** Everybody in the group sees the discussion. Otherwise only its two sides do. */
  isPublic?: boolean | null
  /** The other side of a discussion that isn't public. */
  receiverId?: number | null
  /** Only some may know that anything is written there: nobody is told. */
  isQuiet?: boolean
}

export type MessageFilter = (messages: readonly UiMessage[]) => readonly UiMessage[]

interface HowToOpen {
  hasLongHistory?: boolean
  unreadCount?: number
  isShown?: boolean
}

type ReadDates = Omit<Extract<MessageListAction, { type: 'MESSAGES_READ' }>, 'type'>

const keyOf = ({ peer, parentId, receiverId }: ChatTarget): string => `${peer.key} ${parentId ?? ''} ${receiverId ?? ''}`

const SAVE_DRAFT_AFTER = 500

export type Chat = ReturnType<typeof createChat>

const openChats = new Set<Chat>()

/** Stores the drafts of all open chats before the page is closed. */
function keepAllDrafts(): void {
  for (const chat of openChats) chat.keepDraft()
}
globalThis.addEventListener?.('pagehide', keepAllDrafts)

/** Where that is written to now; none once it was closed. */
export const chatAt = (target: ChatTarget): Chat | undefined => [...openChats].find((chat) => chat.isAt(target))

/**
 * The message list, the composer and the commands of one conversation or discussion. The open conversation has one, and so has each
 * open discussion: nothing typed in one can end up in another.
 */
export function createChat() {
  const bus = new Bus<MessageListAction | ComposerAction>()
  const messages: Store<MessageListState> = bus.register(createStore({ initial: emptyList, reduce: reduceMessages }))
  const compose: Store<ComposerState> = bus.register(createStore({ initial: emptyComposer, reduce: reduceComposer }))
  const { dispatch } = bus

  const startEdit = (message: UiMessage) => dispatch({ type: 'MESSAGES_EDIT_START', message })

  let target: ChatTarget | null = null
  let list: OpenList | null = null
  let isLazy = false
  let filter: MessageFilter | undefined
  let draftDue: ReturnType<typeof setTimeout> | undefined
  /** How far was read before the list is there: it begins with what was unread when the place was opened. */
  let readBefore: ReadDates | null = null
  /** What was refused, and went with the whole conversation. */
  let refused: readonly string[] = []

  const here = (): ChatTarget => {
    if (!target) throw new Error('No conversation is open here')
    return target
  }

  const isAt = (place: ChatTarget): boolean => target !== null && keyOf(target) === keyOf(place)

  const keepDraft = () => {
    clearTimeout(draftDue)
    if (!target) return
    const { text, replySource, replyId, editMessage, editText } = compose.getState()
    saveDraft(target, text, replySource?.rid ?? replyId)
    // One that nothing was written in would only take up the next message.
    if (editMessage) keepEdit(target, editText === writtenText(editMessage) ? null : { message: editMessage, text: editText })
  }
  const keepDraftSoon = () => {
    clearTimeout(draftDue)
    draftDue = setTimeout(keepDraft, SAVE_DRAFT_AFTER)
  }

  function close(): void {
    if (!target) return
    keepDraft()
    openChats.delete(chat)
    list?.close()
    list = null
    target = null
    dispatch({ type: 'UNBIND_DIALOG_PEER' })
  }

  /**
   * Begins to show the target, at the first message after `readByMeDate` that is unread. `hasLongHistory`: the list holds a part of it,
   * and more comes as it is scrolled to; otherwise it holds all. `isShown` is false where the list may stay unseen.
   */
  function open(next: ChatTarget, { hasLongHistory = false, unreadCount = 0, isShown = true }: HowToOpen = {}): void {
    close()
    refused = []
    readBefore = null
    target = next
    isLazy = hasLongHistory
    openChats.add(chat)
    dispatch({ type: 'BIND_DIALOG_PEER', conversation: Api.getConversation(next.peer), unreadCount, isThread: Boolean(next.parentId) })
    dispatch({ type: 'DRAFT_LOAD', draft: loadDraft(next) })
    void findReply(next)
    const edit = loadEdit(next)
    if (edit) {
      startEdit(edit.message)
      dispatch({ type: 'COMPOSE_TYPING', text: edit.text })
    }
    if (isShown) showList()
  }

  /** Fills the list, where `open` was told that nothing shows it yet. Of its messages only those are drawn that `given` lets through. */
  function showList(given?: MessageFilter): void {
    filter = given
    if (!target || list) return
    list = openList(target, isLazy, messages, dispatch, {
      lose: forget,
      empty: (gone) => (refused = gone.flatMap((one) => (one.state === 'error' ? writtenText(one) : []))),
    })
    const shown = list
    void shown.ready.then(() => {
      if (list === shown && readBefore) dispatch({ type: 'MESSAGES_READ', ...readBefore })
    })
  }

  /** The message that a draft answers may stand far from where the list opens. */
  async function findReply(at: ChatTarget): Promise<void> {
    const { replyId } = compose.getState()
    if (!replyId) return
    const [row] = await MessagesDB(at.peer.key).getMessages([replyId])
    if (row && target === at && compose.getState().replyId === replyId) dispatch({ type: 'COMPOSE_REPLY_OPEN', message: toUiMessage(row) })
  }

  /** What is being answered or edited was deleted, perhaps by somebody else. */
  function forget(isLost: (message: UiMessage) => boolean): void {
    const { replySource, editMessage, text, editText } = compose.getState()
    if (replySource && isLost(replySource)) cancelReply()
    if (!editMessage || !isLost(editMessage)) return
    cancelEdit()
    if (editText === writtenText(editMessage)) return
    // What was rewritten of it stays with its writer.
    dispatch({ type: 'COMPOSE_TYPING', text: [text, editText].filter(Boolean).join('\n') })
    keepDraftSoon()
  }

  const clean = () => {
    dispatch({ type: 'COMPOSE_CLEAN' })
    keepDraft()
  }

  function cancelEdit(): void {
    dispatch({ type: 'MESSAGES_EDIT_END' })
    keepEdit(here(), null)
  }

  function cancelReply(): void {
    dispatch({ type: 'COMPOSE_REPLY_CANCEL' })
    keepDraftSoon()
  }

  const place = {
    messages,
    compose,
    dispatch,
    here,
    isAt,
    clean,
    keepDraft,
    isOpen: (at: ChatTarget) => target === at,
    forgetGone: () => forget((message) => isGone(messages.getState(), message)),
  }

  const chat = {
    messages,
    compose,
    target: () => target,
    /** Whether this is still the place that something was begun in. */
    isAt,
    open,
    showList,
    close,
    /** Adds messages at one end of the list. */
    loadMore: (way: Way): void => void list?.history?.loadMore(way),
    /** Shows the newest messages. With them all before counts as read. */
    toNewest: async (): Promise<boolean> => list?.history?.toNewest() ?? true,
    /** Gives up a jump that is still loading: the reader has scrolled meanwhile. */
    stay: (): void => list?.history?.stay(),
    /** Shows the list around a message. False when there is no such message, or when it can't be had now. */
    toMessage: async (rid: string): Promise<boolean> =>
      messages.getState().messages.some((message) => message.rid === rid) || ((await list?.history?.toMessage(rid)) ?? false),
    ...createSending(place),
    saveEdit: (text = compose.getState().editText): Promise<void> => saveEdit(place, text),
    react: (message: UiMessage, emoji: string): Promise<void> => react(place, message, emoji),
    startEdit,
    cancelEdit,
    /** For somebody who can't write here any more: all that was being written, and what was refused, stands in the composer as one text. */
    gatherWritten(): void {
      const { text, editText, editMessage } = compose.getState()
      const edited = editMessage && editText !== writtenText(editMessage) ? editText : ''
      const words = [...refused, text, edited].filter(Boolean).join('\n\n')
      refused = []
      if (editMessage) cancelEdit()
      if (words === text) return
      dispatch({ type: 'COMPOSE_TYPING', text: words })
      keepDraft()
    },
    /** Begins to edit the newest own message of this list, if it is a text. */
    editLastMessage(): void {
      const { messages: all } = messages.getState()
      const last = getLastOwnTextMessage(filter?.(all) ?? all, Api.getUid())
      if (last) startEdit(last)
    },

    /** What stands in the composer after a key press; tells the others that the user types. */
    type(text: string): void {
      const { peer, isPublic, receiverId, isQuiet } = here()
      // The whole group would be told.
      const isForSome = isPublic === false || receiverId || isQuiet
      if (text && !compose.getState().editMessage && !isForSome) Api.onTyping(peer)
      dispatch({ type: 'COMPOSE_TYPING', text })
      keepDraftSoon()
    },
    insertEmoji(text: string, caretPosition: number, emoji: string): void {
      dispatch({ type: 'EMOJI_INSERT', text, caretPosition, emoji })
      keepDraftSoon()
    },
    clean,
    keepDraft,
    openReply(message: UiMessage): void {
      dispatch({ type: 'COMPOSE_REPLY_OPEN', message })
      keepDraftSoon()
    },
    cancelReply,
    /** Off while something else takes the keyboard. */
    toggleAutoFocus: (isEnable: boolean) => dispatch({ type: 'COMPOSE_TOGGLE_AUTO_FOCUS', isEnable }),

    toggleSelected: (message: UiMessage) => dispatch({ type: 'MESSAGES_TOGGLE_SELECTED', selectedSource: { message, peer: here().peer } }),
    clearSelected: () => dispatch({ type: 'MESSAGES_CLEAR_SELECTED' }),
    markAllRead: () => dispatch({ type: 'MESSAGES_MARK_ALL_READ' }),
    /** From this message on more has arrived than the reader can have seen. */
    markMissed: (rid: string) => dispatch({ type: 'MESSAGES_MISSED', rid }),
    /** Up to when each side has read, in seconds. */
    setRead(dates: ReadDates): void {
      if (list) dispatch({ type: 'MESSAGES_READ', ...dates })
      else readBefore = { ...readBefore, ...dates }
    },
  }
  return chat
}

/** It stays in the list, faint, until the service has agreed. */
export function deleteMessage(peer: UiPeer, rid: string, isForBoth: boolean): void {
  markPending([rid], 'delete')
  forgetRequests(rid)
  Api.deleteMessage(peer, rid, isForBoth)
}

/** Sends a message on to another conversation, with its origin. Throws for one that can't be. */
export function forwardMessage(to: UiPeer, { message, peer }: SelectedMessage): void {
  const { quote, content, rid, sender } = message
  if (isOnItsWay(message)) throw new Error('The file is not on the server yet')
  // A message that was forwarded before keeps its first origin. Where that may not be known, the service has it from the message itself.
  // A channel speaks for itself, as in its own posts.
  const group = peer.type === 'group' ? Api.getGroup(peer.id) : null
  const writer = group?.type === 'channel' ? { peer: userPeer(0), title: group.name } : sender
  const first = { sender: quote?.isForward ? (quote.sender ?? { peer: userPeer(0), title: quote.senderName }) : writer }
  const origin: QuoteArg = quote?.isForward && quote.peer?.id ? { ...first, peer: quote.peer, rid: quote.rid } : { ...first, peer, rid }
  Api.forwardMessage(to, content, { ...origin, content: null })
}
