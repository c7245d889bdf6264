/*
 * Tells the user that a charge went through, and drops the remembered charge when the dialog is
 * left.
 */
import { useIntl } from 'react-intl'
import { Button } from '../../ui/kit/components/Button'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { SuccessIcon } from '../../ui/kit/icons'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { forgetCharge } from './charges'

/**
 * Common start of two message ids; with '.success' it gives
 * 'modals.wallet.walletChargeSuccess.success'.
 */
const TEXTS = 'modals.wallet.walletChargeSuccess'

export default function WalletChargeSuccessModal({ isOpen, onClose }: DialogProps<'walletChargeSuccess'>) {
  const intl = useIntl()
  // Shared by the frame and the OK button, so forgetCharge runs whichever of them closes the
  // dialog. Passing onClose straight to the frame would leave the charge remembered.
  const close = () => {
    forgetCharge()
    onClose()
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={close}
      width="xs"
      fullScreenBelow="never"
      titleFormattedMessageId={`${TEXTS}.modalTitle`}
      testId="wallet-charge-success"
      foot={
        <Button variant="contained" autoFocus onPress={close} data-testid="wallet-charge-success-ok">
          {intl.formatMessage({ id: 'button.ok' })}
        </Button>
      }
    >
      <SuccessIcon color="success" className="mt-2 w-14 self-center" />
      <p role="status" className="mt-3 text-center font-medium text-base text-typo-primary">
        {intl.formatMessage({ id: `${TEXTS}.success` })}
      </p>
    </ModalFrame>
  )
}
