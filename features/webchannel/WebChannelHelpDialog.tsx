/*
 * Shows a short help text about web channels and offers a PDF guide for download. The frame and
 * the cancel button close the dialog through onClose, while the download button runs a function
 * outside the component and leaves the dialog open.
 */
import { useIntl } from 'react-intl'
import { webChannelGuide } from '../../app/brand/guide'
import { Button } from '../../ui/kit/components/Button'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { Typography } from '../../ui/kit/components/Typography'
import type { DialogProps } from '../../ui/main/modals/dialog'

function download(): void {
  // The link never becomes part of the document: clicking it in memory is enough to start the
  // download.
  const link = document.createElement('a')
  link.href = webChannelGuide
  // Browsers follow this file name for addresses of the same origin, blob: and data:, not for a
  // guide on another origin.
  link.download = 'web-channel-help.pdf'
  link.click()
}

/** Many sites refuse to be shown inside another page; the guide tells their keepers what to change. */
export default function WebChannelHelpDialog({ isOpen, onClose }: DialogProps<'webChannelHelp'>) {
  const intl = useIntl()
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="never"
      titleFormattedMessageId="webChannel.help"
      testId="web-channel-help"
      foot={
        <>
          <Button color="secondary" onPress={onClose} className="px-4">
            {intl.formatMessage({ id: 'button.cancel' })}
          </Button>
          <Button variant="contained" autoFocus onPress={download} data-testid="web-channel-guide">
            {intl.formatMessage({ id: 'button.download' })}
          </Button>
        </>
      }
    >
      <Typography variant="body2" className="leading-7">
        {intl.formatMessage({ id: 'webChannel.helpMessage' })}
      </Typography>
    </ModalFrame>
  )
}
