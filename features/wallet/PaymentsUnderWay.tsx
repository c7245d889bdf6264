/*
 * Lists the payments that usePayments gives, each as waiting or lost. A waiting one shows a clock
 * and can't be dismissed here; a lost one shows an error icon and a close button, which hands its
 * rid to forgetPayment.
 */
import { useIntl } from 'react-intl'
import { IconButton } from '../../ui/kit/components/IconButton'
import { ClockIcon, CloseIcon, ErrorIcon } from '../../ui/kit/icons'
import { factsOf, forgetPayment, usePayments } from './payments'

/** Money that nobody has confirmed yet, and what didn't leave. */
export function PaymentsUnderWay() {
  const intl = useIntl()
  const payments = usePayments()
  // An empty list would still take up its padding in the wallet, so nothing at all is drawn.
  if (payments.length === 0) return null
  return (
    <ul className="flex shrink-0 flex-col gap-2 px-6 py-3" data-testid="wallet-under-way">
      {payments.map((payment) => (
        <li
          key={payment.rid}
          className="flex items-center gap-3 rounded-lg bg-background-backgroundLight px-3 py-2 text-sm text-typo-primary leading-6"
        >
          {payment.isLost ? <ErrorIcon color="error" className="w-5 shrink-0" /> : <ClockIcon color="secondary" className="w-5 shrink-0" />}
          <span className="min-w-0 flex-1">
            {intl.formatMessage({ id: payment.isLost ? 'wallet.notPaid' : 'wallet.underWay' }, factsOf(payment))}
          </span>
          {payment.isLost && (
            <IconButton
              size="small"
              color="secondary"
              aria-label={intl.formatMessage({ id: 'button.close' })}
              onPress={() => forgetPayment(payment.rid)}
            >
              <CloseIcon className="w-4" />
            </IconButton>
          )}
        </li>
      ))}
    </ul>
  )
}
