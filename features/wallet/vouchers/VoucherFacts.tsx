import { QRCodeSVG } from 'qrcode.react'
import { useIntl } from 'react-intl'
import type { JsVoucher } from '../../../api'
import { formatDateByLocale, localizeDigits } from '../../../app/texts'
import { LongText } from '../../../ui/kit/text/LongText'
import { currencyId, moneyText } from '../accounts'
import { Facts } from '../Facts'

const TEXTS = 'modals.wallet.voucherPayment'

/** More amounts than these are told by the least and the greatest. */
const MOST_AMOUNTS = 20

const day = (time: string) => formatDateByLocale(Number(time), 'YYYY/MM/DD', 'jYYYY/jMM/jDD')

/** "from 10,000 until 50,000", of amounts or of times. Nothing when neither end is known. */
function useRange() {
  const intl = useIntl()
  const end = (id: string, value: string | null) => value && `${intl.formatMessage({ id })} ${value}`
  return (from: string | null, until: string | null) => [end('moment.from', from), end('moment.until', until)].filter(Boolean).join(' ')
}

/** What somebody should know before paying a voucher. */
export function VoucherFacts({ voucher, more = [] }: { voucher: JsVoucher; more?: readonly (readonly [string, string | null])[] }) {
  const intl = useIntl()
  const range = useRange()
  const currency = intl.formatMessage({ id: currencyId(voucher.currency) })
  const { amounts, minAmount, maxAmount, fromEffectiveDate, toEffectiveDate, reference } = voucher
  const money = (amount: string | null) => amount && `${moneyText(amount)} ${currency}`
  const sorted = [...amounts].sort((a, b) => Number(a) - Number(b))
  const price =
    sorted.length === 1
      ? money(sorted[0]!)
      : sorted.length > 1 && sorted.length <= MOST_AMOUNTS
        ? `${sorted.map(moneyText).join(' / ')} ${currency}`
        : range(money(minAmount ?? sorted[0] ?? null), money(maxAmount ?? sorted.at(-1) ?? null)) ||
          intl.formatMessage({ id: `${TEXTS}.indeterminate` })
  return (
    <>
      <div className="flex items-center gap-4 pb-4">
        <div className="min-w-0 flex-1">
          <h3 className="font-bold text-lg text-typo-primary leading-7">
            <bdi>
              <LongText text={voucher.name} />
            </bdi>
          </h3>
          <p className="whitespace-pre-line text-sm text-typo-secondary leading-6">
            <bdi>
              <LongText text={voucher.description} />
            </bdi>
          </p>
        </div>
        <span className="shrink-0 rounded-lg bg-white p-2">
          <QRCodeSVG value={reference} size={96} />
        </span>
      </div>
      <Facts
        facts={[
          [`${TEXTS}.price`, price],
          [`${TEXTS}.reference`, localizeDigits(reference)],
          [`${TEXTS}.validDateRange`, range(fromEffectiveDate && day(fromEffectiveDate), toEffectiveDate && day(toEffectiveDate))],
          ...more,
        ]}
      />
    </>
  )
}
