/*
 * Confirms the deletion of several selected messages, which may come from different conversations.
 * It first drops those that can't be deleted, then derives the question, the offer to delete for
 * both sides and the note from the rest, and leaves the drawing to DeleteDialog. Once confirmed,
 * the messages are deleted one after another and the selection is cleared.
 */
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { deleteMessage } from '../../../app/chat/chat'
import { conversation } from '../../../app/chat/conversation'
import type { SelectedMessage } from '../../../app/modals'
import { isGroupPeer } from '../../../app/peers/peer'
import { localizeDigits } from '../../../app/texts'
import { canDelete } from '../../conversation/actions/message-actions'
import type { DialogProps } from '../../main/modals/dialog'
import { DeleteDialog } from './DeleteDialog'

/**
 * In milliseconds, like the difference of the getTime values it is compared with. A message
 * exactly this old is already too old.
 */
const DAY = 24 * 60 * 60 * 1000

/** Own messages to somebody else can be taken back for a day. */
const canDeleteForBoth = (messages: readonly SelectedMessage[], uid: number, now: number): boolean =>
  messages.every(
    ({ peer, message }) =>
      !isGroupPeer(peer) && peer.id !== uid && message.sender.peer.id === uid && now - message.fullDate.getTime() < DAY,
  )

export default function DeleteMultipleMessagesModal({ isOpen, onClose, messages: selected }: DialogProps<'deleteMultipleMessages'>) {
  const intl = useIntl()
  // Everything below must use this list and not the selection, or the question would promise
  // something else than what is deleted. With five selected and two of them not deletable, the
  // question names 3 of 5 and three are deleted.
  const messages = selected.filter(({ message, peer }) => canDelete(message, peer))
  const question =
    messages.length < selected.length
      ? intl.formatMessage(
          { id: 'modals.deleteMultipleMessages.onlySome' },
          { count: localizeDigits(messages.length), all: localizeDigits(selected.length) },
        )
      : intl.formatMessage({ id: 'modals.deleteMultipleMessages.doYouWant' }, { count: messages.length })
  return (
    <DeleteDialog
      isOpen={isOpen}
      onClose={onClose}
      question={question}
      forBothId={canDeleteForBoth(messages, Api.getUid(), Date.now()) ? 'modals.deleteMultipleMessages.forBoth' : null}
      noteId={
        messages.some(({ peer }) => isGroupPeer(peer)) ? 'modals.deleteMessage.informForAll' : 'modals.deleteMultipleMessages.justForYou'
      }
      onDelete={(isForBoth) => {
        // Each message goes with its own peer, since no single conversation holds for the whole
        // list.
        for (const { peer, message } of messages) deleteMessage(peer, message.rid, isForBoth)
        // Those of a discussion leave its selection as they go.
        conversation.clearSelected()
      }}
    />
  )
}
