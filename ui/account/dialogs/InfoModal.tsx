/*
 * Shows one message in a small modal without a header, with a single OK button that takes the
 * focus, so Enter puts it away. The message is also the accessible name, since no title names the
 * dialog.
 */
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import type { DialogProps } from '../../main/modals/dialog'

/** Something to read and put away, for somebody who has asked for it. What comes by itself is told by `tellAtLength`. */
export default function InfoModal({ isOpen, onClose, textId, text = '' }: DialogProps<'info'>) {
  const intl = useIntl()
  // A textId wins over text. The translated message goes through capital, ready text is shown as
  // it came, and with neither the message is empty.
  const message = textId ? capital(intl.formatMessage({ id: textId })) : text
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      noHeader
      width="xs"
      fullScreenBelow="never"
      aria-label={message}
      testId="info-modal"
      className="max-w-[380px]"
      foot={
        <Button variant="contained" autoFocus onPress={onClose} className="min-w-20">
          {intl.formatMessage({ id: 'button.ok' })}
        </Button>
      }
    >
      <Typography variant="body1" className="whitespace-pre-line pt-4 leading-7">
        {message}
      </Typography>
    </ModalFrame>
  )
}
