/*
 * Holds the amount and description for the charge, transfer and withdraw forms, and leaves the
 * sending itself to their `send`. A submit passes the checks here, then runs `send` through
 * useRequest, whose error comes back as the notice on top. The caller learns the amount while it
 * is typed only if its children are a function. The list from usePayments tells a request that
 * still waits for the person's consent from one that is really being paid.
 */
import { type FormEvent, type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsWalletAccount } from '../../../api'
import { compareNumbers } from '../../../app/texts'
import { SendButton } from '../../../ui/elements/SendButton'
import { Failure } from '../../../ui/kit/components/Failure'
import { NumberField } from '../../../ui/kit/components/fields/NumberField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFoot } from '../../../ui/kit/components/ModalFrame'
import { useUnsaved } from '../../../ui/kit/hooks/layers'
import { useRequest } from '../../../ui/kit/hooks/request'
import { balanceText, currencyId, failureText } from '../accounts'
import { usePayments } from '../payments'

export interface MoneyFormProps {
  account: JsWalletAccount
  /** Some of it is missing yet. */
  isIncomplete?: boolean
  /** More can't be sent than what is there. */
  isLimited?: boolean
  hasDescription?: boolean
  submitTextId: string
  /**
   * Gets the amount as typed and the description trimmed. A rejection is shown above the fields;
   * resolving without having sent anything shows nothing and leaves the form as it is.
   */
  send: (amount: string, description: string) => Promise<void>
  /** Above the amount. */
  children?: ReactNode | ((amount: string) => ReactNode)
}

/** An amount, what it is for, and a button that is pressed once. */
export function MoneyForm({ account, isIncomplete, isLimited, hasDescription, submitTextId, send, children }: MoneyFormProps) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [amount, setAmount] = useState('')
  const [description, setDescription] = useState('')
  // Keeps the mistake of an untouched field quiet until the first submit.
  const [wasTried, setTried] = useState(false)
  const { isBusy, error: refusal, run } = useRequest('The wallet refused', () => send(amount, description.trim()))
  // Not while the person is still being asked whether to send it.
  const isPaid = usePayments().some((payment) => payment.amount === amount && !payment.isLost)
  // Without isLimited a running request is enough. With it, a payment of this very amount has to
  // be listed too, so while the question is open the button doesn't look busy and what was typed
  // still counts as unsaved.
  const isUnderWay = isBusy && (isPaid || !isLimited)
  // What is being sent goes on without its dialog.
  useUnsaved(!isUnderWay && (amount !== '' || description !== ''))
  const currency = text(currencyId(account.currencyCode))
  // With a balance of 500, an amount of 700 compares above 0 and is reported while typing; 500
  // itself passes.
  const isTooMuch = Boolean(isLimited) && compareNumbers(amount, account.balance) > 0
  const error = compareNumbers(amount, 0) <= 0 ? 'modals.transaction.errors.number' : isTooMuch ? 'wallet.errors.NOT_ENOUGH_AMOUNT' : null
  const submit = (event: FormEvent) => {
    event.preventDefault()
    setTried(true)
    // This tests isBusy, not isUnderWay: a second Enter while the question is open must not start
    // another request.
    if (!error && !isIncomplete && !isBusy) void run()
  }
  return (
    <form noValidate onSubmit={submit} className="flex min-h-0 flex-1 flex-col">
      <div className="min-h-0 flex-1 overflow-y-auto px-6 pt-3">
        <Failure error={refusal} textId={failureText(refusal)} className="pb-3" />
        {typeof children === 'function' ? children(amount) : children}
        <NumberField
          labelId="wallet.amount"
          value={amount}
          onChange={setAmount}
          groupBy={3}
          unit={currency}
          hint={isLimited && `${text('modals.wallet.voucherPayment.balance')}: ${balanceText(account.balance)} ${currency}`}
          error={error && text(error)}
          showError={wasTried || isTooMuch}
          required
          // First comes who gets it.
          autoFocus={!isIncomplete}
          testId="wallet-amount"
        />
        {hasDescription && (
          <TextField
            labelId="modals.transaction.description"
            value={description}
            onChange={setDescription}
            lines={2}
            testId="wallet-description"
          />
        )}
      </div>
      <ModalFoot>
        {isUnderWay && isLimited && <p className="min-w-0 flex-1 text-typo-secondary text-xs leading-5">{text('wallet.noWayBack')}</p>}
        <SendButton type="submit" textId={submitTextId} isBusy={isUnderWay} disabled={isIncomplete} data-testid="wallet-submit" />
      </ModalFoot>
    </form>
  )
}
