import { type FormEvent, type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsWalletAccount } from '../../../api'
import { Button } from '../../../ui/kit/components/Button'
import { NumberField } from '../../../ui/kit/components/fields/NumberField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFoot } from '../../../ui/kit/components/ModalFrame'
import { Typography } from '../../../ui/kit/components/Typography'
import { currencyId, failureText, moneyText } from '../accounts'

export interface MoneyFormProps {
  account: JsWalletAccount
  /** Some of it is missing yet. */
  isIncomplete?: boolean
  /** More can't be sent than what is there. */
  isLimited?: boolean
  hasDescription?: boolean
  submitTextId: string
  send: (amount: string, description: string) => Promise<void>
  /** Above the amount. */
  children?: ReactNode
}

/** An amount, what it is for, and a button that is pressed once. */
export function MoneyForm({ account, isIncomplete, isLimited, hasDescription, submitTextId, send, children }: MoneyFormProps) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [amount, setAmount] = useState('')
  const [description, setDescription] = useState('')
  const [wasTried, setTried] = useState(false)
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  const currency = text(currencyId(account.currencyCode))
  const isTooMuch = Boolean(isLimited) && Number(amount) > Number(account.balance)
  const error = !(Number(amount) > 0) ? 'modals.transaction.errors.number' : isTooMuch ? 'wallet.errors.NOT_ENOUGH_AMOUNT' : null
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    setTried(true)
    if (error || isIncomplete || isBusy) return
    setBusy(true)
    setFailure(null)
    try {
      await send(amount, description.trim())
    } catch (refusal) {
      console.error('The wallet refused', refusal)
      setFailure(failureText(refusal))
    } finally {
      setBusy(false)
    }
  }
  return (
    <form noValidate onSubmit={(event) => void submit(event)} className="flex min-h-0 flex-1 flex-col">
      <div className="min-h-0 flex-1 overflow-y-auto px-6 pt-3">
        {failure && (
          <Typography role="alert" variant="body2" color="error" className="pb-3">
            {text(failure)}
          </Typography>
        )}
        {children}
        <NumberField
          labelId="wallet.amount"
          value={amount}
          onChange={setAmount}
          groupBy={3}
          maxLength={15}
          unit={currency}
          hint={isLimited && `${text('modals.wallet.voucherPayment.balance')}: ${moneyText(account.balance)} ${currency}`}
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
        <Button type="submit" variant="contained" isBusy={isBusy} disabled={isIncomplete} data-testid="wallet-submit">
          <span className="inline-block first-letter:uppercase">{text(submitTextId)}</span>
        </Button>
      </ModalFoot>
    </form>
  )
}
