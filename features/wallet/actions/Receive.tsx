/*
 * Collects the terms of a voucher, checks them with mistakesOf and has the service create it. The
 * whole form is one terms object that `change` updates; the chosen price and expiration types
 * decide which fields are drawn, while the values of undrawn fields stay in the terms. On submit
 * voucherOf turns the terms into the arguments of Api.createVoucher, and the finished voucher is
 * either sent to the peer or opened in its own details. The last request is remembered, so that
 * trying again after a failure can pick up a voucher that was made after all.
 */
import { type FormEvent, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsWalletAccount } from '../../../api'
import { serviceNow } from '../../../app/account/service-time'
import { openModal } from '../../../app/modals'
import { isGroupPeer, type UiPeer } from '../../../app/peers/peer'
import { equal } from '../../../app/state'
import { SendButton } from '../../../ui/elements/SendButton'
import { useName } from '../../../ui/elements/use-name'
import { Button } from '../../../ui/kit/components/Button'
import { Failure } from '../../../ui/kit/components/Failure'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { NumberField } from '../../../ui/kit/components/fields/NumberField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFoot } from '../../../ui/kit/components/ModalFrame'
import { useUnsaved } from '../../../ui/kit/hooks/layers'
import { useRequest } from '../../../ui/kit/hooks/request'
import { AddIcon, DeleteIcon } from '../../../ui/kit/icons'
import { currencyId, refreshWallet } from '../accounts'
import { madeSince, sendVoucher } from '../vouchers/sending'
import { EMPTY, type ExpirationType, mistakesOf, type PriceType, type VoucherTerms, voucherOf } from './voucher-terms'

const TEXTS = 'modals.wallet.walletActions.bodies.receive'
/**
 * Also the order in which the choices are listed. Every id is the last part of a message id, so a
 * new type needs a text of its own.
 */
const PRICE_TYPES: PriceType[] = ['fixed', 'determinate', 'indeterminate']
const EXPIRATION_TYPES: ExpirationType[] = ['once', 'unlimited', 'limited']

/** Asks others for money: a voucher that can be shared and paid. */
export function Receive({
  account: { accountNumber, currencyCode },
  onClose,
  peer,
}: {
  account: JsWalletAccount
  onClose: () => void
  /** The conversation that the voucher is for. */
  peer?: UiPeer | undefined
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const named = useName()
  // In a group everybody is asked: after one payment all others would be turned away.
  const [first] = useState(() => (peer && isGroupPeer(peer) ? { ...EMPTY, expirationType: 'unlimited' as const } : EMPTY))
  // `first` is both the starting value and what the unsaved check compares with, which is why it
  // is worked out once and held in state.
  const [terms, setTerms] = useKept<VoucherTerms>('terms', first)
  /** What was asked for, and when. After a lost answer the voucher is there already. */
  const [asked, setAsked] = useKept<{ terms: VoucherTerms; at: number } | null>('asked', null)
  const [wasTried, setTried] = useState(false)
  /** Whoever adds a price goes on by writing it. */
  const [hasAdded, setAdded] = useState(false)
  // Merges into the newest terms rather than those of the last drawing, so two changes in a row
  // don't undo each other.
  const change = (changes: Partial<VoucherTerms>) => setTerms((before) => ({ ...before, ...changes }))
  // Worked out anew on every drawing; a key with a falsy value means that there is no mistake.
  const mistakes = mistakesOf(terms)
  // The props that a field needs to report its mistake. The mistakes are message ids and get
  // translated here; the error is handed over at once but stays hidden until the first submit.
  const problem = (name: keyof typeof mistakes) => ({ error: mistakes[name] && text(mistakes[name]!), showError: wasTried })
  const money = { groupBy: 3, unit: text(currencyId(currencyCode)) } as const
  const { priceType, prices, expirationType } = terms

  const { isBusy, error, run } = useRequest('The voucher was not made', async () => {
    // Only unchanged terms count as another try. Whoever alters the title after a failure wants a
    // different voucher, and gets one without any search for the former.
    const isAgain = asked !== null && equal(asked.terms, terms)
    // Noted before the request goes out, so the note outlives a failure. Another try leaves the
    // time alone: asked first at 10:00 and again at 10:05, the search still begins at 10:00 and
    // covers the voucher of the first try. The time comes from serviceNow, since it is compared
    // with when vouchers were made.
    if (!isAgain) setAsked({ terms, at: serviceNow() })
    const order = voucherOf(terms, currencyCode, accountNumber)
    // On another try a voucher found by madeSince is used as it is; if there is none, or this is
    // the first try, a new one is created. Without the search, a lost answer would leave two
    // vouchers with the same terms. The same path serves when creating went well but sendVoucher
    // failed: the next press can find the voucher and send that.
    const reference = (isAgain && (await madeSince(asked.at, order[0], accountNumber))) || (await Api.createVoucher(...order))
    // Comes before the sending, so the wallet is refreshed even if the message to the conversation
    // then fails.
    refreshWallet()
    // Awaited before closing: a failure here keeps the dialog open with its error and with the
    // terms still filled in.
    if (peer) await sendVoucher(peer, reference)
    onClose()
    // Without a conversation the voucher has gone to nobody yet, so its details open in place of
    // this form.
    if (!peer) openModal('voucherDetails', { reference })
  })
  // Compared with `first` and not with EMPTY: in a group the form starts out as 'unlimited', and
  // leaving it untouched must not count as a change.
  useUnsaved(!isBusy && !equal(terms, first))
  const submit = (event: FormEvent) => {
    event.preventDefault()
    setTried(true)
    // Looks at every mistake, also those of fields that aren't drawn. mistakesOf therefore has to
    // pass over what the chosen types hide, or the button would do nothing and show no reason.
    if (!isBusy && !Object.values(mistakes).some(Boolean)) void run()
  }
  return (
    <form noValidate onSubmit={submit} className="flex min-h-0 flex-1 flex-col">
      <div className="min-h-0 flex-1 overflow-y-auto px-6 pt-2">
        <p className="pb-4 text-sm text-typo-secondary">{text(`${TEXTS}.description`)}</p>
        <Failure error={error} textId={`${TEXTS}.errors.createVoucher`} className="pb-3" />
        <TextField
          labelId={`${TEXTS}.title`}
          value={terms.title}
          onChange={(title) => change({ title })}
          {...problem('title')}
          required
          autoFocus
          testId="voucher-title"
        />
        <RadioField<PriceType>
          labelId="wallet.amount"
          options={PRICE_TYPES.map((id) => ({ id, label: named(`${TEXTS}.priceType.${id}`) }))}
          value={priceType}
          onChange={(type) => type && change({ priceType: type })}
          testId="voucher-price"
        />
        {priceType === 'fixed' && (
          <NumberField
            {...money}
            labelId={`${TEXTS}.fixedPrice`}
            value={terms.fixedPrice}
            onChange={(fixedPrice) => change({ fixedPrice })}
            {...problem('fixedPrice')}
            required
            testId="voucher-amount"
          />
        )}
        {priceType === 'indeterminate' && (
          <div className="flex gap-3">
            <NumberField
              {...money}
              labelId={`${TEXTS}.minPrice`}
              value={terms.minPrice}
              onChange={(minPrice) => change({ minPrice })}
              className="flex-1"
            />
            <NumberField
              {...money}
              labelId={`${TEXTS}.maxPrice`}
              value={terms.maxPrice}
              onChange={(maxPrice) => change({ maxPrice })}
              {...problem('maxPrice')}
              className="flex-1"
            />
          </div>
        )}
        {priceType === 'determinate' && (
          <div className="pb-3">
            {prices.map((price, index) => (
              <div key={index} className="flex items-start gap-1">
                <NumberField
                  {...money}
                  label={`${text(`${TEXTS}.fixedPrice`)} ${intl.formatNumber(index + 1)}`}
                  value={price}
                  onChange={(next) => change({ prices: prices.with(index, next) })}
                  // One notice for all of them, below the last.
                  {...(index === prices.length - 1 && problem('prices'))}
                  autoFocus={hasAdded}
                  className="flex-1"
                />
                {prices.length > 2 && (
                  <IconButton
                    className="mt-7"
                    color="secondary"
                    aria-label={text('button.delete')}
                    onPress={() => change({ prices: prices.toSpliced(index, 1) })}
                  >
                    <DeleteIcon className="w-5" />
                  </IconButton>
                )}
              </div>
            ))}
            <Button
              startIcon={<AddIcon className="w-5" />}
              onPress={() => {
                // Set together with the new row, so its field is already drawn with autoFocus on.
                // Before the first press the rows leave the focus where it is.
                setAdded(true)
                // The new row is empty and goes last, which also moves the common notice down to
                // it. Rows can be deleted from three upwards, so deleting never leaves fewer than
                // two: of ['5', '10', ''] one may go, of ['5', '10'] none.
                change({ prices: [...prices, ''] })
              }}
              data-testid="voucher-newPrice"
            >
              {text('button.add')}
            </Button>
          </div>
        )}
        <RadioField<ExpirationType>
          labelId={`${TEXTS}.expiration`}
          options={EXPIRATION_TYPES.map((id) => ({ id, label: named(`${TEXTS}.expirationType.${id}`) }))}
          value={expirationType}
          onChange={(type) => type && change({ expirationType: type })}
          testId="voucher-expiration"
        />
        {expirationType === 'limited' && (
          <>
            <div className="flex gap-3">
              <DateField labelId={`${TEXTS}.from`} value={terms.from} onChange={(from) => change({ from })} className="flex-1" />
              <DateField
                labelId={`${TEXTS}.until`}
                value={terms.until}
                onChange={(until) => change({ until })}
                {...problem('until')}
                className="flex-1"
              />
            </div>
            <NumberField
              labelId={`${TEXTS}.maxPayment`}
              hint={text(`${TEXTS}.maxPaymentHint`)}
              value={terms.maxPayment}
              onChange={(maxPayment) => change({ maxPayment })}
              maxDigits={9}
            />
          </>
        )}
        <TextField
          labelId="modals.transaction.description"
          value={terms.description}
          onChange={(description) => change({ description })}
          lines={2}
          testId="voucher-description"
        />
      </div>
      <ModalFoot>
        <SendButton
          type="submit"
          textId="modals.wallet.walletsList.bodies.wallet.newVoucher"
          isBusy={isBusy}
          data-testid="voucher-create"
        />
      </ModalFoot>
    </form>
  )
}
