/*
 * Shows a short form of the message that a new text refers to, with a button to let go of it.
 * `isEdit` decides the icon, the test id and the title: a fixed one for an edit, the sender's name
 * for a reply. The state stays with the parent, which learns of the cancel press through
 * `onClose`.
 */
import { FormattedMessage, useIntl } from 'react-intl'
import type { UiMessage } from '../../../app/messages/message'
import { MessageContent } from '../../conversation/content/MessageContent'
import { IconButton } from '../../kit/components/IconButton'
import { CloseIcon, EditIcon, ReplyIcon } from '../../kit/icons'
import { EmojiText } from '../../kit/text/EmojiText'

/** The message that is being answered or edited, above the field. */
export function SourceBox({ message, isEdit, onClose }: { message: UiMessage; isEdit: boolean; onClose: () => void }) {
  const intl = useIntl()
  // The capital letter matters: JSX would take a lower-case name for an HTML tag and not for the
  // component held in the variable.
  const Drawing = isEdit ? EditIcon : ReplyIcon
  return (
    <div className="flex items-center gap-3 ps-4 pe-2 pt-2" data-testid={isEdit ? 'edit-source' : 'reply-source'}>
      <Drawing color="primary" className="w-5 shrink-0" />
      <div className="min-w-0 max-w-160 border-primary border-s-2 ps-2.5 text-sm leading-5">
        <bdi className="block truncate font-medium text-primary">
          {isEdit ? <FormattedMessage id="compose.editTitle" /> : <EmojiText text={message.sender.title} />}
        </bdi>
        <div className="text-typo-secondary [&_span>bdi]:line-clamp-1">
          <MessageContent content={message.content} message={message} isSource />
        </div>
      </div>
      <IconButton
        size="small"
        className="ms-auto"
        aria-label={intl.formatMessage({ id: 'button.cancel' })}
        preventFocusOnPress
        onPress={onClose}
      >
        <CloseIcon />
      </IconButton>
    </div>
  )
}
