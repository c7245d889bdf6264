import { forwardMessage } from '../../../app/chat/chat'
import type { SelectedMessage } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { useChat } from '../../conversation/chat-context'
import type { DialogProps } from '../../main/modals/dialog'
import { RecipientsDialog } from './RecipientsDialog'
import type { Recipient } from './recipients'

/** Sends messages on to other conversations. */
export default function ForwardModal({ isOpen, onClose, selectedMessages }: DialogProps<'forward'>) {
  const chat = useChat()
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
      onSend={(chosen) => forward(selectedMessages, chosen)}
    />
  )
}

/** Everything to the first, then everything to the next. A message that can't travel, such as one of a newer program, keeps no other back. */
function forward(messages: readonly SelectedMessage[], to: readonly Recipient[]): void {
  let hasFailed = false
  // In the order in which they were said, whichever was pressed first.
  const inOrder = [...messages].sort((a, b) => a.message.fullDate.getTime() - b.message.fullDate.getTime())
  for (const { peer } of to)
    for (const message of inOrder)
      try {
        forwardMessage(peer, message)
      } catch (error) {
        console.error('A message could not be forwarded', error)
        hasFailed = true
      }
  if (hasFailed) tell('message.notSent')
}
