/*
 * Turns the data of a payment request into a card with its facts, a QR code and a button. The
 * reference ties these together: it is a row of its own, the content of the code and what the
 * opened modal receives. Amounts and dates pass through numberOf before askedAmount and
 * payableDays put them into words. Without a message the card is a mere display and has no button.
 */
import { Suspense } from 'react'
import { useIntl } from 'react-intl'
import type { UiMessage } from '../../../../app/messages/message'
import { openModal } from '../../../../app/modals'
import { capital, localizeDigits } from '../../../../app/texts'
import { askedAmount, payableDays } from '../../../elements/payment-request'
import { Button } from '../../../kit/components/Button'
import { lazyUnit } from '../../../kit/lazy-unit'
import { EmojiText } from '../../../kit/text/EmojiText'
import { MessageText } from '../../text/MessageText'
import { type CardData, lineOf, numberOf } from './data'

/**
 * Loaded by a dynamic import, so the QR library isn't a static import of this module. The named
 * export is wrapped as a default one, the shape lazy components are loaded in. The Suspense around
 * it has no fallback: the white box keeps its fixed size and stays empty until the code is there.
 */
const QrCode = lazyUnit(async () => ({ default: (await import('qrcode.react')).QRCodeSVG }))

/** A request to pay: what for, how much and until when. */
export function VoucherMessageView({ data, message }: { data: CardData; message?: UiMessage }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const reference = lineOf(data.reference)
  // A currency without a known name gives a single space instead of the bare text id.
  const currency = intl.formatMessage({ id: `modals.currencySelect.currencies.${lineOf(data.currency)}`, defaultMessage: ' ' })
  // Anything but a list counts as no amounts, and entries that aren't numbers are dropped rather
  // than taken as zero: ['500', 'x', 700] becomes [500, 700].
  const amounts = (Array.isArray(data.amounts) ? data.amounts : []).map(numberOf).filter((amount) => amount !== null)
  const price = askedAmount(amounts, numberOf(data.minAmount), numberOf(data.maxAmount), currency)
  // Rows with an empty value are filtered out at the end, so a request without a reference has no
  // reference row. The price falls back to a text saying that it is open, which keeps its row in
  // place. The names complete the text ids of the labels.
  const rows = [
    ['reference', localizeDigits(reference)],
    ['validDateRange', payableDays(numberOf(data.fromEffectiveDate), numberOf(data.toEffectiveDate))],
    ['price', price || capital(text('modals.wallet.voucherPayment.indeterminate'))],
  ].filter(([, value]) => value)
  // Whoever sent the request gets its details, the receiving side gets the payment; the label of
  // the button follows the same test and has to stay in step.
  const action = message?.isOut ? 'voucherDetails' : 'voucherPayment'
  return (
    <div className="w-72 max-w-full py-1">
      <div className="flex gap-3">
        <div className="min-w-0 flex-1">
          <div className="font-bold leading-6 [overflow-wrap:anywhere]">
            <bdi>
              <EmojiText text={lineOf(data.name)} />
            </bdi>
          </div>
          <dl className="mt-1 text-sm leading-5">
            {rows.map(([name, value]) => (
              <div key={name} className="mb-1.5">
                <dt className="text-(--quiet) text-xs leading-4">{capital(text(`modals.wallet.voucherPayment.${name}`))}</dt>
                <dd className="[overflow-wrap:anywhere]">{value}</dd>
              </div>
            ))}
          </dl>
        </div>
        {reference && (
          <span className="size-[102px] shrink-0 rounded-lg bg-white p-1.5">
            <Suspense>
              <QrCode value={reference} size={90} aria-hidden="true" />
            </Suspense>
          </span>
        )}
      </div>
      {lineOf(data.description) && <MessageText text={lineOf(data.description)} className="w-fit max-w-full text-sm leading-5" />}
      {message && (
        <Button
          variant="contained"
          size="small"
          className="mt-2 w-full"
          data-testid="voucher"
          onPress={() => openModal(action, { reference })}
        >
          {text(message.isOut ? 'wallet.viewVoucher' : 'wallet.payment')}
        </Button>
      )}
    </div>
  )
}
