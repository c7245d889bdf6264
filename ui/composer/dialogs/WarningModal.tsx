/*
 * Shows a warning with one button, which closes it and then runs the opener's optional callback.
 */
import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import type { DialogProps } from '../../main/modals/dialog'
import { WarningFrame } from './WarningFrame'

/** Something to know before going on. */
export default function WarningModal({ isOpen, onClose, warningText, icon, iconColor, onClick }: DialogProps<'warning'>) {
  const intl = useIntl()
  // Only the button comes here. The frame gets the plain `onClose`, so a warning dismissed through
  // the frame doesn't run `onClick`.
  const close = () => {
    onClose()
    onClick?.()
  }
  return (
    <WarningFrame
      isOpen={isOpen}
      onClose={onClose}
      icon={icon}
      iconColor={iconColor}
      text={warningText}
      testId="warning-modal"
      buttons={
        <Button variant="contained" autoFocus onPress={close} className="min-w-24">
          {intl.formatMessage({ id: 'button.close' })}
        </Button>
      }
    />
  )
}
