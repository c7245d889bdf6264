/*
 * Lets the user pay a voucher from the wallet account that fits its currency. The outer dialog
 * loads voucher and accounts side by side and mounts the payment form only when both are there.
 * The form checks the amount, asks whether the voucher was paid before, and hands the transfer to
 * the shared payments module. A tracking code becomes a receipt, which takes the place of the
 * form; a failure makes the outer dialog read the voucher again.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsVoucher, type JsWalletAccount } from '../../../api'
import { serviceNow } from '../../../app/account/service-time'
import { compareNumbers, dateText, localizeDigits } from '../../../app/texts'
import { SendButton } from '../../../ui/elements/SendButton'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { Failure } from '../../../ui/kit/components/Failure'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { NumberField, problemOfNumber } from '../../../ui/kit/components/fields/NumberField'
import { LongList } from '../../../ui/kit/components/LongList'
import { ModalFoot, ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { useRequest } from '../../../ui/kit/hooks/request'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { balanceText, canPay, currencyId, failureText, moneyText, useAccounts } from '../accounts'
import { Done, type Receipt } from '../actions/Done'
import { ALL, isCancelled, loadTransactions } from '../lists/transactions'
import { usePay, usePayments } from '../payments'
import { VoucherFacts } from './VoucherFacts'

const TEXTS = 'modals.wallet.voucherPayment'

/** Whether anybody can pay it now. */
const isOpenNow = ({ stateType, maximumUsage, consumptionCount, fromEffectiveDate, toEffectiveDate }: JsVoucher): boolean =>
  stateType === 'ACTIVE' &&
  (maximumUsage === null || Number(consumptionCount) < Number(maximumUsage)) &&
  serviceNow() >= Number(fromEffectiveDate ?? 0) &&
  serviceNow() <= Number(toEffectiveDate ?? Number.POSITIVE_INFINITY)

/** Pays what somebody asked for. */
export default function VoucherPaymentModal({ isOpen, onClose, reference }: DialogProps<'voucherPayment'>) {
  const intl = useIntl()
  const accounts = useAccounts()
  const voucher = useQuery({ queryKey: ['getVoucher', reference], queryFn: () => Api.getVoucher(reference), staleTime: 0 })
  // Once this is set, the receipt replaces the form, so the same dialog offers no second payment.
  const [receipt, setReceipt] = useState<Receipt | null>(null)
  // The first account that can pay and has the currency of the voucher. It is also undefined while
  // either query is still loading.
  const account = accounts.data?.find((one) => canPay(one) && one.currencyCode === voucher.data?.currency)
  const error = voucher.error ?? accounts.error
  // Counts as missing only after both answers are in; otherwise the dialog would report a missing
  // wallet while it is still loading. An error takes precedence over this in the text below.
  const isMissing = Boolean(accounts.data && voucher.data && !account)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      isBare
      titleFormattedMessageId={`${TEXTS}.modalTitle`}
      testId="voucher-payment-modal"
    >
      {receipt ? (
        <Done receipt={receipt} onClose={onClose} />
      ) : voucher.data && account ? (
        <Payment voucher={voucher.data} account={account} onDone={setReceipt} onRefused={() => void voucher.refetch()} />
      ) : (
        <EmptyScreen
          isBusy={!error && !isMissing}
          text={(error || isMissing) && intl.formatMessage({ id: error ? failureText(error) : 'wallet.errors.WALLET_NOT_FOUND' })}
        />
      )}
    </ModalFrame>
  )
}

/** The last time that somebody has paid it from his account, or null. */
const useEarlierPayment = (accountNumber: string, reference: string) =>
  useQuery({
    queryKey: ['getWalletTransactions', accountNumber, reference],
    // Cancelled transactions are passed over, so they don't count as an earlier payment. The null
    // matters: react-query treats undefined, which find gives for no match, as a failed query.
    queryFn: async () => {
      const { transactions } = await loadTransactions(accountNumber, { ...ALL, groups: ['OUT'], voucherReference: reference }, 0, 10)
      return transactions.find(({ stateCode }) => !isCancelled(stateCode)) ?? null
    },
    staleTime: 0,
  })

/**
 * Mounted only with a voucher and a matching account at hand, so its hooks can use both without
 * checks for null.
 */
function Payment({
  voucher,
  account,
  onDone,
  onRefused,
}: {
  voucher: JsVoucher
  account: JsWalletAccount
  onDone: (receipt: Receipt) => void
  /** It may have been closed or used up since it was read. */
  onRefused: () => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const { amounts, minAmount, maxAmount, reference, name, currency: currencyCode, tenant, username, maximumUsage } = voucher
  // The pay button stays disabled while this is pending, so that wasPaid is known before pay is
  // called. If the query fails, the button is released and the payment counts as a first one.
  const earlier = useEarlierPayment(account.accountNumber, reference)
  // Where the amount is settled, the dialog itself is the question.
  const pay = usePay({ isAsked: amounts.length === 0, wasPaid: Boolean(earlier.data) })
  // A single offered amount is settled at once; with none or several the field starts empty. The
  // initial value is read on the first render only, so reading the voucher again after a failure
  // keeps what was typed.
  const [amount, setAmount] = useState(amounts.length === 1 ? amounts[0]! : '')
  const currency = text(currencyId(currencyCode))
  // Only typed text is examined; offered amounts are taken as numbers. The comparisons below wait
  // for this, so typed text that is no number never reaches them.
  const isNumber = amounts.length > 0 || !problemOfNumber(amount)
  // Paying the whole balance is allowed: with a balance of 5, an amount of 5 passes and 6 is too
  // much.
  const isTooMuch = isNumber && compareNumbers(amount, account.balance) > 0
  const isClosed = !isOpenNow(voucher)
  const isBelow = isNumber && compareNumbers(amount, minAmount ?? 0) < 0
  // Without a maximum there is no upper limit, while a missing minimum counts as 0.
  const isAbove = isNumber && Boolean(maxAmount) && compareNumbers(amount, maxAmount!) > 0
  const limit = (id: string, value: string | null) => intl.formatMessage({ id: `formValidation.${id}` }, { value: moneyText(value ?? 0) })
  // Both limits are inclusive: between 4 and 30, the amounts 4 and 30 pass, while 3 is below and
  // 31 above. Zero is refused even where no minimum is set.
  const isRight = isNumber && compareNumbers(amount, 0) > 0 && !isBelow && !isAbove && !isTooMuch
  const { isBusy, error, run } = useRequest('The voucher was not paid', async () => {
    // The rid comes from pay and has to travel with the transfer, since a payment whose answer was
    // lost is looked up by it. The name of the voucher stands in when the username is empty.
    const paid = pay({ target: reference, name: username || name, amount, currencyCode }, (rid) =>
      Api.transferByQRCode(tenant, username, amount, reference, name, rid),
    )
    // A side branch that reads the voucher again. It doesn't swallow the failure: the await on the
    // next line still throws it, and useRequest passes it on for display.
    paid.catch(onRefused)
    const trackingCode = await paid
    // On null there is no receipt and the dialog stays as it is.
    if (trackingCode !== null) onDone({ textId: `${TEXTS}.success`, trackingCode, amount, currencyCode, description: name })
  })
  // Not while the person is still being asked.
  const isUnderWay = usePayments().some((payment) => payment.target === reference && !payment.isLost) && isBusy
  // The button looks busy only when the payment is under way, but its handler checks isBusy, so a
  // second press during the question does nothing. Of several messages one is shown: a failed
  // request first, then a closed voucher, then a balance that is too small.
  return (
    <>
      <div className="min-h-0 flex-1 overflow-y-auto px-6 pt-4">
        <VoucherFacts
          voucher={voucher}
          more={[
            ['modals.wallet.walletActions.bodies.transfer.recipient', username],
            [
              'modals.wallet.voucherDetails.consumptionsCount',
              maximumUsage && localizeDigits(`${voucher.consumptionCount ?? 0}/${maximumUsage}`),
            ],
            [`${TEXTS}.balance`, `${balanceText(account.balance)} ${currency}`],
          ]}
        />
        {earlier.data && (
          <p role="status" className="mb-3 rounded-lg bg-background-backgroundLight px-4 py-3 text-sm leading-6" data-testid="paid-before">
            {intl.formatMessage({ id: 'wallet.paidBefore' }, { date: dateText(earlier.data.date) })}
          </p>
        )}
        {amounts.length > 1 && (
          <LongList items={amounts}>
            {(offered) => (
              <RadioField
                labelId={`${TEXTS}.price`}
                options={offered.map((id) => ({ id, label: `${moneyText(id)} ${currency}` }))}
                value={amount}
                onChange={(chosen) => setAmount(chosen ?? '')}
                testId="voucher-payment-amount"
              />
            )}
          </LongList>
        )}
        {amounts.length === 0 && (
          <NumberField
            labelId="wallet.amount"
            value={amount}
            onChange={setAmount}
            groupBy={3}
            unit={currency}
            error={
              isBelow && amount !== ''
                ? limit('numberShouldBeGreaterThanOrEqual', minAmount)
                : isAbove
                  ? limit('numberShouldBeLessThanOrEqual', maxAmount)
                  : null
            }
            required
            autoFocus
            className="pt-3"
            testId="voucher-payment-amount"
          />
        )}
        <Failure
          error={error ?? (isClosed || isTooMuch)}
          textId={error ? failureText(error) : isClosed ? `${TEXTS}.closed` : 'wallet.errors.NOT_ENOUGH_AMOUNT'}
          className="pt-3"
        />
      </div>
      <ModalFoot>
        {isUnderWay && <p className="min-w-0 flex-1 text-typo-secondary text-xs leading-5">{text('wallet.noWayBack')}</p>}
        <SendButton
          textId={`${TEXTS}.pay`}
          isBusy={isUnderWay}
          disabled={!isRight || isClosed || earlier.isPending}
          onPress={() => !isBusy && void run()}
          data-testid="voucher-pay"
        />
      </ModalFoot>
    </>
  )
}
