/*
 * Shows one message in a small modal without a header; with no title to name the dialog, the
 * message is its accessible name too. LoginPage holds the open state and sets it when the SMS
 * request is refused with PHONE_NUMBER_BANNED.
 */
import { useIntl } from 'react-intl'
import { getMessages } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { EmojiText } from '../../kit/text/EmojiText'

/** The service refuses this number. A brand may say why and where to turn to. */
export default function BannedNumberDialog({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  const intl = useIntl()
  // With || an empty supportMessage falls back to the translated text, just as a missing one does.
  const message = getMessages().supportMessage || intl.formatMessage({ id: 'login.errors.numberBanned' })
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      noHeader
      width="xs"
      aria-label={message}
      testId="banned-number"
      foot={
        <Button onPress={onClose} className="font-bold">
          {intl.formatMessage({ id: 'button.close' })}
        </Button>
      }
    >
      <p className="py-4 text-center text-base leading-7">
        <EmojiText text={message} filters={['emoji', 'br', 'simple_markdown']} />
      </p>
    </ModalFrame>
  )
}
