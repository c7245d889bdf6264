import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { Chat } from '../../../app/chat/chat'
import { useSelected } from '../../../app/state'
import { isWrittenIn, wasKey } from '../../kit/page/hands'

/** The step of the browser's history at which a message field was drawn last. */
let drawnAt: unknown = null

/** Behind what stands there: browsers begin before a draft. */
function focusAtEnd(field: HTMLTextAreaElement | null): void {
  field?.focus({ preventScroll: true })
  field?.setSelectionRange(field.value.length, field.value.length)
}

/**
 * The field has the focus when its conversation opens and when an answer or edit begins: once, so that whoever has gone elsewhere
 * since goes on typing there.
 */
export function useComposerFocus(chat: Chat, field: RefObject<HTMLTextAreaElement | null>, isTouch: boolean): void {
  useEffect(() => {
    const step = history.state?.key ?? location.hash
    // After a start, and where only the field is new, somebody may be typing elsewhere already; whoever leaves for a conversation is done there.
    const isWriting = (drawnAt === null || drawnAt === step) && isWrittenIn(document.activeElement)
    // Arrow keys lead on to the next tab.
    const isBusy = isWriting || (wasKey() && document.activeElement?.role === 'tab')
    drawnAt = step
    // On a touch screen this would bring up the keyboard before anybody wants to write.
    if (!isTouch && !isBusy && chat.compose.getState().autoFocus) focusAtEnd(field.current)
  }, [chat, field, isTouch])

  // An edit has a field of its own; who was typing goes on in the one that takes its place, without losing a key press.
  const editId = useSelected(chat.compose, ({ editMessage }) => editMessage?.rid ?? null)
  const lastEditId = useRef(editId)
  useLayoutEffect(() => {
    if (lastEditId.current === editId) return
    lastEditId.current = editId
    focusAtEnd(field.current)
  }, [editId, field])

  useEffect(() => {
    let last = chat.compose.getState()
    return chat.compose.subscribe(() => {
      const { editMessage, replySource, replyId } = chat.compose.getState()
      const isEdit = editMessage !== null && editMessage.rid !== last.editMessage?.rid
      // An answer that came back with its draft isn't the person's doing.
      const isReply = replySource !== null && replySource.rid !== last.replySource?.rid && replySource.rid !== last.replyId
      last = { ...last, editMessage, replySource, replyId }
      if (!isEdit && !isReply) return
      // After the menu or dialog in which it was chosen has given the focus back.
      setTimeout(() => field.current?.focus({ preventScroll: true }), 50)
    })
  }, [chat, field])
}
