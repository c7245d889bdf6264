import { Suspense } from 'react'
import { useIntl } from 'react-intl'
import type { UiMessage } from '../../../../app/messages/message'
import { openModal } from '../../../../app/modals'
import { formatDateByLocale, localizeDigits, numberText } from '../../../../app/texts'
import { Button } from '../../../kit/components/Button'
import { lazyUnit } from '../../../kit/lazy-unit'
import { EmojiText } from '../../../kit/text/EmojiText'
import { type CardData, lineOf, numberOf } from './data'

const QrCode = lazyUnit(async () => ({ default: (await import('qrcode.react')).QRCodeSVG }))

/** A request to pay: what for, how much and until when. */
export function VoucherMessageView({ data, message }: { data: CardData; message?: UiMessage }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const reference = lineOf(data.reference)
  const date = (value: unknown) => {
    const time = numberOf(value)
    return time ? localizeDigits(formatDateByLocale(time, 'YYYY/MM/DD', 'jYYYY/jMM/jDD')) : null
  }
  const currency = intl.formatMessage({ id: `modals.currencySelect.currencies.${lineOf(data.currency)}`, defaultMessage: ' ' })
  const money = (value: number | null) => (value === null ? null : `${numberText(value)} ${currency}`.trim())
  const range = (from: string | null, until: string | null) =>
    [from && `${text('moment.from')} ${from}`, until && `${text('moment.until')} ${until}`].filter(Boolean).join(' ')

  const amounts = (Array.isArray(data.amounts) ? data.amounts : []).map(numberOf).filter((amount) => amount !== null)
  const price =
    amounts.length === 1
      ? money(amounts[0]!)
      : amounts.length > 1
        ? range(money(Math.min(...amounts)), money(Math.max(...amounts)))
        : range(money(numberOf(data.minAmount)), money(numberOf(data.maxAmount))) || text('modals.wallet.voucherPayment.indeterminate')
  const rows = [
    ['reference', localizeDigits(reference)],
    ['validDateRange', range(date(data.fromEffectiveDate), date(data.toEffectiveDate))],
    ['price', price],
  ].filter(([, value]) => value)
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
                <dt className="text-(--quiet) text-xs leading-4 first-letter:uppercase">{text(`modals.wallet.voucherPayment.${name}`)}</dt>
                <dd className="[overflow-wrap:anywhere]">{value}</dd>
              </div>
            ))}
          </dl>
        </div>
        {reference && (
          <span className="size-[102px] shrink-0 rounded-lg bg-white p-1.5">
            <Suspense>
              <QrCode value={reference} size={90} />
            </Suspense>
          </span>
        )}
      </div>
      {lineOf(data.description) && (
        <div className="text-sm leading-5 [overflow-wrap:anywhere]">
          <bdi>
            <EmojiText text={lineOf(data.description)} />
          </bdi>
        </div>
      )}
      {message && (
        <Button
          variant="contained"
          size="small"
          className="mt-2 w-full"
          data-testid="voucher"
          onPress={() => openModal(action, { reference })}
        >
          <span className="first-letter:uppercase">{text(message.isOut ? 'wallet.viewVoucher' : 'wallet.payment')}</span>
        </Button>
      )}
    </div>
  )
}
