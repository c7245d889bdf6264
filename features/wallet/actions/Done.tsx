/*
 * Shows the receipt once a payment has a tracking code, and closes the whole dialog with its one
 * button. The forms fill a Receipt with raw values; numbers and currency are put into the person's
 * language here, while drawing.
 */
import { useIntl } from 'react-intl'
import { capital, localizeDigits } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { ModalFoot } from '../../../ui/kit/components/ModalFrame'
import { SuccessIcon } from '../../../ui/kit/icons'
import { currencyId, moneyText } from '../accounts'
import { Facts } from '../Facts'

/** What is left to know when money has moved. */
export interface Receipt {
  /**
   * Id of the headline message, which gets the formatted amount without its currency as `amount`.
   */
  textId: string
  trackingCode: string
  /**
   * As it was typed into the form; moneyText formats it for both the headline and the facts.
   */
  amount: string
  /**
   * A code, not a name: currencyId makes a message id of it.
   */
  currencyCode: string
  description: string
}

const TEXTS = 'modals.wallet.trackingCode'

export function Done({ receipt, onClose }: { receipt: Receipt; onClose: () => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const { textId, trackingCode, amount, currencyCode, description } = receipt
  return (
    <>
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto px-6 pt-8" data-testid="wallet-receipt">
        <SuccessIcon color="success" className="w-14 self-center" />
        <p role="status" className="mt-3 mb-6 text-center font-medium text-base text-typo-primary">
          {capital(intl.formatMessage({ id: textId }, { amount: moneyText(amount) }))}
        </p>
        <Facts
          facts={[
            [`${TEXTS}.trackingCode`, localizeDigits(trackingCode)],
            [`${TEXTS}.amount`, `${moneyText(amount)} ${text(currencyId(currencyCode))}`],
            [`${TEXTS}.description`, description],
          ]}
        />
      </div>
      <ModalFoot>
        <Button variant="contained" autoFocus onPress={onClose} data-testid="wallet-receipt-ok">
          {text('button.ok')}
        </Button>
      </ModalFoot>
    </>
  )
}
