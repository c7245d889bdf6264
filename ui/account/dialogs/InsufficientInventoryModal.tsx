/*
 * Tells that the wallet can't cover a price and offers two ways on: cancel, or open the wallet's
 * actions at charging. The charge button goes through openWalletActions and doesn't call onClose
 * itself. The price is formatted by numberText, and localizeDigits then runs over the whole
 * finished sentence.
 */
import { useIntl } from 'react-intl'
import { localizeDigits, numberText } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import type { DialogProps } from '../../main/modals/dialog'
import { openWalletActions } from './wallet'

/**
 * The dialog adds its own props to the shared Modals interface, which is how the price gets its
 * type in DialogProps<'insufficientInventory'> below.
 */
declare module '../../../app/modals' {
  interface Modals {
    /** `price`: in Rials. */
    insufficientInventory: { price: number | string }
  }
}

/** The wallet does not hold what something costs. */
export default function InsufficientInventoryModal({ isOpen, onClose, price }: DialogProps<'insufficientInventory'>) {
  const intl = useIntl()
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      noHeader
      width="xs"
      fullScreenBelow="never"
      testId="insufficient-inventory"
      aria-label={intl.formatMessage({ id: 'button.chargeWallet' })}
      foot={
        <>
          <Button color="secondary" onPress={onClose} className="px-4">
            {intl.formatMessage({ id: 'button.cancel' })}
          </Button>
          <Button variant="contained" autoFocus onPress={() => openWalletActions('charge')}>
            {intl.formatMessage({ id: 'button.chargeWallet' })}
          </Button>
        </>
      }
    >
      <Typography variant="body1" className="pt-4 leading-7">
        {localizeDigits(intl.formatMessage({ id: 'modals.insufficientInventory.content' }, { value: numberText(price) }))}
      </Typography>
    </ModalFrame>
  )
}
