/*
 * Keeps what is being written in one chat: a new message, the edit of an older one, and the
 * message being answered. The reducer takes the message list's actions besides the composer's own,
 * because messages that load or change there also affect the reply. A draft knows the message it
 * answers only by id, so replyId waits until an action brings the message itself, which then
 * stands in replySource.
 */
import type { JsDraft } from '../../api'
import type { UiMessage } from '../messages/message'
import type { MessageListAction } from './message-list'

export interface ComposerState {
  /** A new message being written. Stays while an older one is edited. */
  text: string
  editText: string
  editMessage: UiMessage | null
  replySource: UiMessage | null
  /** The message that a loaded draft answers, until the list with it is there. */
  replyId: string | null
  autoFocus: boolean
}

export type ComposerAction =
  | { type: 'COMPOSE_CLEAN' }
  | { type: 'COMPOSE_TYPING'; text: string }
  | { type: 'EMOJI_INSERT'; text: string; caretPosition: number; emoji: string }
  | { type: 'DRAFT_LOAD'; draft: JsDraft }
  | { type: 'COMPOSE_TOGGLE_AUTO_FOCUS'; isEnable: boolean }
  | { type: 'COMPOSE_REPLY_OPEN'; message: UiMessage }
  | { type: 'COMPOSE_REPLY_CANCEL' }

export const emptyComposer: ComposerState = { text: '', editText: '', editMessage: null, replySource: null, replyId: null, autoFocus: true }

/** What its writer can change of a message: the text, or the words below a file. */
export const writtenText = ({ content }: Pick<UiMessage, 'content'>): string =>
  content.content === 'text' ? content.text : 'caption' in content ? (content.caption?.text ?? '') : ''

/**
 * While editMessage is set, typing goes to editText, so the unsent new message in text outlasts
 * the edit.
 */
const write = (state: ComposerState, text: string): ComposerState => (state.editMessage ? { ...state, editText: text } : { ...state, text })

export function reduceComposer(state: ComposerState, action: ComposerAction | MessageListAction): ComposerState {
  switch (action.type) {
    // Everything is reset, autoFocus to true as well, so a draft has to be loaded after
    // BIND_DIALOG_PEER, not before.
    case 'COMPOSE_CLEAN':
    case 'BIND_DIALOG_PEER':
    case 'UNBIND_DIALOG_PEER':
      return emptyComposer
    case 'COMPOSE_TYPING':
      return write(state, action.text)
    case 'EMOJI_INSERT': {
      const { text, caretPosition, emoji } = action
      // The action's text replaces what was stored: 'abcd' with the caret at 2 becomes 'ab', the
      // emoji, then 'cd'.
      return write(state, text.slice(0, caretPosition) + emoji + text.slice(caretPosition))
    }
    case 'MESSAGES_EDIT_START': {
      return { ...state, editMessage: action.message, editText: writtenText(action.message) }
    }
    case 'MESSAGES_EDIT_END':
      return state.editMessage ? { ...state, editText: '', editMessage: null } : state
    case 'DRAFT_LOAD':
      return { ...state, text: action.draft.draft, replyId: action.draft.rid || null }
    case 'MESSAGES_CHANGED':
    case 'MESSAGES_ADDED': {
      const replySource = state.replyId ? action.messages.find(({ rid }) => rid === state.replyId) : undefined
      return replySource ? { ...state, replySource, replyId: null } : state
    }
    case 'SINGLE_MESSAGE_CHANGED':
      // The answer quotes it as it is now.
      return state.replySource?.rid === action.rid ? { ...state, replySource: { ...state.replySource, ...action.parts } } : state
    case 'COMPOSE_TOGGLE_AUTO_FOCUS':
      return state.autoFocus === action.isEnable ? state : { ...state, autoFocus: action.isEnable }
    case 'COMPOSE_REPLY_OPEN':
      // Clearing replyId keeps a draft's message that loads later from replacing this choice.
      return { ...state, replySource: action.message, replyId: null }
    case 'COMPOSE_REPLY_CANCEL':
      // replyId goes too, or messages that load later could bring the cancelled reply back.
      return state.replySource || state.replyId ? { ...state, replySource: null, replyId: null } : state
    default:
      return state
  }
}
