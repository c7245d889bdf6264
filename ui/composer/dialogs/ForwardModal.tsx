import { useEffect, useRef } from 'react'
import { forwardMessage } from '../../../app/chat/chat'
import { MessagesDB } from '../../../app/messages/database'
import { toUiMessage } from '../../../app/messages/message'
import { withOwnRequests } from '../../../app/messages/own-changes'
import type { SelectedMessage } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { useChat } from '../../conversation/chat-context'
import type { DialogProps } from '../../main/modals/dialog'
import { RecipientsDialog } from './RecipientsDialog'
import type { Recipient } from './recipients'

/** Sends messages on to other conversations. */
export default function ForwardModal({ isOpen, onClose, selectedMessages }: DialogProps<'forward'>) {
  const chat = useChat()
  const newest = useNewest(selectedMessages)
  const close = () => {
    chat.clearSelected()
    onClose()
  }
  return (
    <RecipientsDialog
      isOpen={isOpen}
      onClose={close}
      titleId="main.filterMessage"
      sendId="button.send"
      withSavedMessages
      testId="forward-modal"
      onSend={(chosen) => {
        const isAll = forward(newest.current, chosen)
        if (!isAll || newest.current.length < selectedMessages.length) tell('message.notSent')
      }}
    />
  )
}

/** The messages as they are by now: while recipients are chosen, a writer may correct one or take it back. */
function useNewest(selected: readonly SelectedMessage[]) {
  const newest = useRef(selected)
  useEffect(() => {
    const ends = [...new Set(selected.map(({ peer }) => peer.key))].map((key) =>
      MessagesDB(key).watch((written) => {
        if (written === 'all') return
        newest.current = newest.current.flatMap((one) => {
          const row = one.peer.key === key ? written.get(one.message.rid) : undefined
          return row ? { ...one, message: withOwnRequests(toUiMessage(row)) } : row === null ? [] : one
        })
      }),
    )
    return () => {
      for (const end of ends) end()
    }
  }, [selected])
  return newest
}

/**
 * Everything to the first, then everything to the next. A message that can't travel, such as one of a newer program, keeps no other back;
 * false when there was one.
 */
function forward(messages: readonly SelectedMessage[], to: readonly Recipient[]): boolean {
  let isAll = true
  // In the order in which they were said, whichever was pressed first.
  const inOrder = [...messages].sort((a, b) => a.message.fullDate.getTime() - b.message.fullDate.getTime())
  for (const { peer } of to)
    for (const message of inOrder)
      try {
        forwardMessage(peer, message)
      } catch (error) {
        console.error('A message could not be forwarded', error)
        isAll = false
      }
  return isAll
}
