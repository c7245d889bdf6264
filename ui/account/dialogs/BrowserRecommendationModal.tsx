/*
 * Recommends a browser in a small dialog with a single button. That button and the frame's own way
 * of closing go through the same function, which stores that the advice was dismissed and then
 * closes. The code that opens the dialog is not concerned here: this one merely leaves the mark.
 */
import { useIntl } from 'react-intl'
import { writeStored } from '../../../app/storage/local'
import { Button } from '../../kit/components/Button'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import type { DialogProps } from '../../main/modals/dialog'
import { DISMISSED } from '../../main/shell/host-messages'

/** The program runs in every browser, and best in one family of them. Told once. */
export default function BrowserRecommendationModal({ isOpen, onClose }: DialogProps<'browserRecommendation'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Passed to the frame in place of onClose. With the bare onClose, closing without the button
  // would leave no mark.
  const dismiss = () => {
    writeStored(DISMISSED, 'true')
    onClose()
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={dismiss}
      width="xs"
      fullScreenBelow="never"
      titleFormattedMessageId="modals.browserRecommendation.modalTitle"
      testId="browser-recommendation"
      foot={
        <Button variant="contained" onPress={dismiss} className="min-w-20">
          {text('button.ok')}
        </Button>
      }
    >
      <Typography variant="body2" className="leading-7">
        {text('modals.browserRecommendation.description')}
      </Typography>
    </ModalFrame>
  )
}
