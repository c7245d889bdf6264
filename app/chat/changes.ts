import { MessagesDB } from '../messages/database'
import { isSameReaction, type UiMessage, withOwnReaction, withText } from '../messages/message'
import { tell } from '../notices'
import { keepWritten, request } from '../own-requests'
import { tellRefusal } from '../refusals'
import type { Store } from '../state'
import type { ChatTarget } from './chat'
import { type ComposerAction, type ComposerState, writtenText } from './composer'
import { editKey, keepEdit } from './drafts'
import type { MessageListAction, MessageListState } from './message-list'

/** An open chat, as far as changing its messages needs it. */
interface Place {
  readonly messages: Store<MessageListState>
  readonly compose: Store<ComposerState>
  dispatch(action: MessageListAction | ComposerAction): void
  here(): ChatTarget
  /** Since it was opened, the chat has not been closed. */
  isOpen(at: ChatTarget): boolean
  /** It may have been opened again. */
  isAt(at: ChatTarget): boolean
  /** Ends the edit of a message that is no longer there. */
  forgetGone(): void
}

/** Saves the edit under way. It shows at once; if the service refuses it, the edit is open again with what was written. */
export async function saveEdit({ compose, dispatch, here, isOpen, isAt, forgetGone }: Place, text: string): Promise<void> {
  const at = here()
  const message = compose.getState().editMessage
  if (!message) return
  dispatch({ type: 'MESSAGES_EDIT_END' })
  keepEdit(at, null)
  const show = (content: UiMessage['content']) =>
    isOpen(at) && dispatch({ type: 'SINGLE_MESSAGE_CHANGED', rid: message.rid, parts: { content } })
  show(withText(message.content, text))
  const written = { key: editKey(at), text: JSON.stringify({ message, text }), words: text, from: [writtenText(message)] }
  try {
    if (message.content.content === 'text') await request('editMessage', [at.peer, message.rid, text], written)
    else await request('editDocumentMessage', [at.peer, message, text], written)
  } catch (error) {
    console.error('An edit was refused', error)
    show(message.content)
    // Its conversation may have been opened again meanwhile.
    MessagesDB(at.peer.key).drawAgain(message.rid)
    // It waits until its conversation is opened again.
    if (!isAt(at)) return keepWritten(written)
    // Another edit is open where this one would be: its text can only be read and copied.
    if (compose.getState().editMessage) return tellRefusal({ textId: 'message.notSent', words: text })
    tell('message.notSent')
    dispatch({ type: 'MESSAGES_EDIT_START', message })
    dispatch({ type: 'COMPOSE_TYPING', text })
    forgetGone()
  }
}

/** Gives a reaction, or takes the own one back. It shows at once, and goes again if the service refuses it. */
export async function react({ messages, dispatch, here }: Place, { rid, reactions: given }: UiMessage, chosen: string): Promise<void> {
  const { peer } = here()
  const current = () => messages.getState().messages.find((message) => message.rid === rid)?.reactions ?? given
  const show = (isSet: boolean) =>
    dispatch({ type: 'SINGLE_MESSAGE_CHANGED', rid, parts: { reactions: withOwnReaction(current(), emoji, isSet) } })
  const present = current().find(({ reaction }) => isSameReaction(reaction, chosen))
  const [emoji, isSet] = [present?.reaction ?? chosen, !present?.isOwnSet]
  show(isSet)
  try {
    await request(isSet ? 'addReaction' : 'removeReaction', [peer, rid, emoji])
  } catch (error) {
    console.error('A reaction was refused', error)
    tell('message.notSent')
    show(!isSet)
    MessagesDB(peer.key).drawAgain(rid)
  }
}
