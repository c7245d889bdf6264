import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { conversation } from '../../../app/chat/conversation'
import { useCurrentPeer } from '../../../app/chat/dialogs'
import type { UiMessage } from '../../../app/messages/message'
import { isHidden, isTalk } from '../../../app/messages/talk'
import { allows, isGuest } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { isGroupPeer } from '../../../app/peers/peer'
import { ComposeSection } from '../../composer/compose/section'
import { IconButton } from '../../kit/components/IconButton'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { EyeIcon, EyeOffIcon } from '../../kit/icons'
import type { DialogProps } from '../../main/modals/dialog'
import { MessagesSection } from '../list/MessagesSection'

/** What people said to each other, without the group's items and without the discussions about them. */
export const onlyTalk = (messages: readonly UiMessage[]): readonly UiMessage[] =>
  messages.filter((message) => !message.parentId && (message.content.content === 'service' || isTalk(message)))

/** With its items, as far as this person may read them. */
const all = (messages: readonly UiMessage[]): readonly UiMessage[] => messages.filter((message) => !isHidden(message))

/** A project may leave all talk to its administrators. */
export const canWriteIn = (group: JsGroup): boolean =>
  group.canEditAdmins || (!isGuest(group) && allows(group, 'meta-project-guest-can-send-message'))

/** The conversation of a group whose page shows its work. */
export default function DialogRootChatModal({ isOpen, onClose }: DialogProps<'rootChat'>) {
  const intl = useIntl()
  const peer = useCurrentPeer()
  const group = useGroup(peer && isGroupPeer(peer) ? peer.id : null)
  const [showsItems, setShowsItems] = useState(false)
  const close = () => {
    conversation.clearSelected()
    onClose()
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={close}
      width="md"
      fullScreenBelow="sm"
      height="min(900px, 92vh)"
      titleFormattedMessageId="message.rootChat"
      testId="root-chat"
      isBare
      foot={null}
      actions={
        <IconButton
          size="small"
          color={showsItems ? 'primary' : 'secondary'}
          aria-pressed={showsItems}
          aria-label={intl.formatMessage({ id: 'message.showItems' })}
          data-testid="root-chat-items"
          onPress={() => setShowsItems(!showsItems)}
        >
          {showsItems ? <EyeIcon /> : <EyeOffIcon />}
        </IconButton>
      }
    >
      {peer && (
        <div className="mt-3 flex min-h-0 flex-1 flex-col">
          <MessagesSection key={String(showsItems)} filter={showsItems ? all : onlyTalk} onLeave={close} />
          {(!group || canWriteIn(group)) && <ComposeSection target={{ peer }} hasSelectionBar />}
        </div>
      )}
    </ModalFrame>
  )
}
