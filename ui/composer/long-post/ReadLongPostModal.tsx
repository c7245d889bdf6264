/*
 * Shows one long post in full in a dialog: title, writer, date, body and, where there is one, its
 * source. The message given at opening is only a starting point; useMessageNow is asked for its
 * present state, and everything drawn comes from that where it exists. Deleting goes through a
 * second dialog, which gets this one's onClose to call afterwards.
 */
import { useIntl } from 'react-intl'
import type { UiMessage, UiSender } from '../../../app/messages/message'
import { openModal } from '../../../app/modals'
import type { UiPeer } from '../../../app/peers/peer'
import { capital, formatDateByLocale, localizeDigits } from '../../../app/texts'
import { canDelete } from '../../conversation/actions/message-actions'
import { sourceOf } from '../../conversation/content/cards/people-and-places'
import { EntityLink } from '../../conversation/text/EntityLink'
import { useMessageNow } from '../../conversation/use-message-now'
import { useRight } from '../../groups/right'
import { Avatar } from '../../kit/components/Avatar'
import { IconButton } from '../../kit/components/IconButton'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { DeleteIcon } from '../../kit/icons'
import { EmojiText } from '../../kit/text/EmojiText'
import type { DialogProps } from '../../main/modals/dialog'
import { LongPostBody } from './LongPostBody'

/**
 * Adds this dialog's arguments to the shared list of modals, which gives
 * DialogProps<'readLongPost'> its message and peer. The key has to match the one under which
 * dialogs.ts loads the component.
 */
declare module '../../../app/modals' {
  interface Modals {
    /** A long post in full. */
    readLongPost: { message: UiMessage; peer: UiPeer }
  }
}

/** Of what was sent on it is whoever said it first; from some channels only their name is known. */
const writerOf = ({ quote, sender }: UiMessage): Pick<UiSender, 'title' | 'avatar' | 'placeholder'> =>
  quote?.isForward ? (quote.sender ?? { title: quote.senderName, avatar: null, placeholder: 'blue' }) : sender

export default function ReadLongPostModal({ isOpen, onClose, message: opened, peer }: DialogProps<'readLongPost'>) {
  const intl = useIntl()
  const now = useMessageNow(peer, opened)
  // Gets onClose together with whether there still is a current message. This hook, like those
  // above, has to stay before the early return below, or the number of hooks would differ between
  // renders.
  useRight(now !== null, onClose, false)
  // When now is null the message from opening is still drawn, so the dialog doesn't go blank.
  const message = now ?? opened
  // The current content may be of another kind than at opening. The check also narrows the type,
  // so that title, body and imageMap can be read below.
  if (message.content.content !== 'longpost') return null
  // A null updateDate means that no mark for an edit is shown behind the date.
  const { fullDate, updateDate } = message
  const { title, body, imageMap } = message.content
  // Without a source the closing paragraph is left out; a source without a link is written as
  // plain text.
  const { source, sourceLink } = sourceOf(message.content)
  // For a forwarded post this is the quoted sender, or just a name with a blue placeholder and no
  // avatar, while the date shown remains the message's own.
  const sender = writerOf(message)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="md"
      fullScreenBelow="md"
      height="min(900px, 92vh)"
      titleFormattedMessageId="modals.longPost.modalTitle"
      testId="read-long-post"
      actions={
        canDelete(message, peer) && (
          <IconButton
            size="small"
            color="secondary"
            aria-label={intl.formatMessage({ id: 'message.delete' })}
            onPress={() => openModal('deleteMessage', { peer, message, afterDelete: onClose })}
          >
            <DeleteIcon className="w-5" />
          </IconButton>
        )
      }
    >
      <article data-formatted="" className="mx-auto w-full max-w-[68ch] pb-8">
        <h1 dir="auto" className="mt-2 font-bold text-2xl text-typo-primary leading-10 [overflow-wrap:anywhere]">
          <EmojiText text={title} />
        </h1>
        <div className="mt-3 mb-6 flex items-center gap-3">
          <Avatar src={sender.avatar} name={sender.title} placeholder={sender.placeholder} />
          <span className="min-w-0 text-sm">
            <bdi className="block truncate text-typo-primary leading-5">
              <EmojiText text={sender.title} />
            </bdi>
            <time className="block text-typo-secondary text-xs leading-5">
              {localizeDigits(formatDateByLocale(fullDate, 'D MMMM YYYY HH:mm', 'jD jMMMM jYYYY HH:mm'))}
              {updateDate !== null && ` · ${intl.formatMessage({ id: 'message.edited' })}`}
            </time>
          </span>
        </div>
        <LongPostBody html={body ?? ''} imageMap={imageMap} className="text-base" />
        {source && (
          <p className="mt-6 border-dividerBorder border-t pt-4 text-sm text-typo-secondary">
            {capital(intl.formatMessage({ id: 'modals.longPost.source' }))}:{' '}
            {sourceLink ? (
              <EntityLink address={sourceLink} words={source} className="text-primary hover:underline">
                {source}
              </EntityLink>
            ) : (
              source
            )}
          </p>
        )}
      </article>
    </ModalFrame>
  )
}
