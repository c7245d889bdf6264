/*
 * Explains the need for the camera before the browser's own question comes up. The caller hands
 * over the function that asks, and the one button closes the dialog and then calls it. Closing the
 * dialog in another way asks for nothing.
 */
import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import { CameraIcon } from '../../kit/icons'
import type { DialogProps } from '../../main/modals/dialog'

declare module '../../../app/modals' {
  // Merges into the app's list of dialogs, from which DialogProps<'cameraPermission'> below takes
  // its properties. A caller has to pass onClick when it opens this dialog.
  interface Modals {
    /** `onClick` asks the browser for the camera. */
    cameraPermission: { onClick(): void }
  }
}

/** Says what the camera is for before the browser asks. */
export default function CameraPermissionModal({ isOpen, onClose, onClick }: DialogProps<'cameraPermission'>) {
  const intl = useIntl()
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.cameraPermission.modalTitle"
      testId="camera-permission"
      foot={
        <Button
          variant="contained"
          fullWidth
          autoFocus
          onPress={() => {
            // Closes before asking, so the explanation is already dismissed when the caller's
            // function starts.
            onClose()
            onClick()
          }}
        >
          {intl.formatMessage({ id: 'modals.cameraPermission.button' })}
        </Button>
      }
    >
      <CameraIcon color="primary" className="mx-auto mb-3 w-12" />
      <Typography variant="body2" align="center" className="leading-7">
        {intl.formatMessage({ id: 'modals.cameraPermission.content' })}
      </Typography>
    </ModalFrame>
  )
}
