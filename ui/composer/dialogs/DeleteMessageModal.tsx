import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { deleteMessage } from '../../../app/chat/chat'
import { isGroupPeer } from '../../../app/peers/peer'
import { MessageContent } from '../../conversation/content/MessageContent'
import { Excerpt } from '../../kit/components/Excerpt'
import type { DialogProps } from '../../main/modals/dialog'
import { DeleteDialog } from './DeleteDialog'

export default function DeleteMessageModal({ isOpen, onClose, peer, message, afterDelete }: DialogProps<'deleteMessage'>) {
  const intl = useIntl()
  const uid = Api.getUid()
  // The chat with oneself has no other side, and a message of a group is gone for all its members.
  const isForBothPossible = !isGroupPeer(peer) && peer.id !== uid && message.sender.peer.id === uid
  // A payment or a task among the messages isn't one to those who read it.
  const isItem = message.content?.content === 'json'
  return (
    <DeleteDialog
      isOpen={isOpen}
      onClose={onClose}
      question={intl.formatMessage({ id: isItem ? 'modals.confirm.deleteItem' : 'modals.deleteMessage.doYouWant' })}
      forBothId={isForBothPossible ? 'modals.deleteMessage.forBoth' : null}
      noteId={isGroupPeer(peer) ? 'modals.deleteMessage.informForAll' : 'modals.deleteMessage.justForYou'}
      onDelete={(isForBoth) => {
        deleteMessage(peer, message.rid, isForBoth)
        afterDelete?.()
      }}
    >
      {/* On a phone its menu has covered it. */}
      <Excerpt>
        <MessageContent content={message.content} message={message} isSource />
      </Excerpt>
    </DeleteDialog>
  )
}
