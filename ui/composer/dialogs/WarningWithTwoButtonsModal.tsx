import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import type { DialogProps } from '../../main/modals/dialog'
import { WarningFrame } from './WarningFrame'

/** A warning with a choice. Its opener closes it, or goes on to the next step. */
export default function WarningWithTwoButtonsModal({
  isOpen,
  onClose,
  warningText,
  icon,
  handleClick,
  handleClose,
}: DialogProps<'warningWithTwoButtons'>) {
  const intl = useIntl()
  return (
    <WarningFrame
      isOpen={isOpen}
      onClose={onClose}
      icon={icon}
      text={warningText}
      testId="warning-choice-modal"
      buttons={
        <>
          {/* Without an answer of its own, "cancel" means what it says. */}
          <Button color="secondary" autoFocus onPress={handleClose ?? onClose} className="px-4">
            {intl.formatMessage({ id: 'button.cancel' })}
          </Button>
          <Button variant="contained" onPress={handleClick} className="min-w-24">
            {intl.formatMessage({ id: 'button.ok' })}
          </Button>
        </>
      }
    />
  )
}
