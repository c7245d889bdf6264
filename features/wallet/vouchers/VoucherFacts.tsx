/*
 * Draws the facts that both voucher dialogs have in common, with the rows of the caller appended
 * after its own. It keeps no state and loads nothing: the voucher comes in already read.
 */
import { QRCodeSVG } from 'qrcode.react'
import { useIntl } from 'react-intl'
import type { JsVoucher } from '../../../api'
import { capital, localizeDigits } from '../../../app/texts'
import { MessageText } from '../../../ui/conversation/text/MessageText'
import { askedAmount, payableDays } from '../../../ui/elements/payment-request'
import { LongText } from '../../../ui/kit/text/LongText'
import { currencyId } from '../accounts'
import { Facts } from '../Facts'

const TEXTS = 'modals.wallet.voucherPayment'

/** What somebody should know before paying a voucher. */
export function VoucherFacts({ voucher, more = [] }: { voucher: JsVoucher; more?: readonly (readonly [string, string | null])[] }) {
  const intl = useIntl()
  // The reference is used twice: unchanged in the QR code, so that a scanner gets the real value,
  // and with localized digits in the row meant for reading. A date that is null reaches
  // payableDays as 0.
  const { amounts, minAmount, maxAmount, fromEffectiveDate, toEffectiveDate, reference } = voucher
  // When this comes back empty, the price row falls back to the "indeterminate" text, so it is not
  // left blank.
  const price = askedAmount(amounts, minAmount, maxAmount, intl.formatMessage({ id: currencyId(voucher.currency) }))
  return (
    <>
      <div className="flex items-center gap-4 pb-4">
        <div className="min-w-0 flex-1">
          <h3 className="font-bold text-lg text-typo-primary leading-7">
            <bdi>
              <LongText text={voucher.name} />
            </bdi>
          </h3>
          <MessageText text={voucher.description} className="w-fit max-w-full text-sm text-typo-secondary leading-6" />
        </div>
        <span className="shrink-0 rounded-lg bg-white p-2">
          <QRCodeSVG value={reference} size={96} aria-hidden="true" />
        </span>
      </div>
      <Facts
        facts={[
          [`${TEXTS}.price`, price || capital(intl.formatMessage({ id: `${TEXTS}.indeterminate` }))],
          [`${TEXTS}.reference`, localizeDigits(reference)],
          [`${TEXTS}.validDateRange`, payableDays(Number(fromEffectiveDate), Number(toEffectiveDate))],
          ...more,
        ]}
      />
    </>
  )
}
