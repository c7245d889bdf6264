import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { localizeDigits } from '../../../app/texts'
import { Doughnut } from '../../../ui/elements/Doughnut'
import { cx } from '../../../ui/kit/components/cx'
import type { Transaction, TransactionDirection } from '../book'
import { amountText, currencyName, getChartNumberPrecision, getCurrency } from '../currency'

export const sumOf = (transactions: readonly Transaction[], direction: TransactionDirection): number =>
  transactions.reduce((sum, { type, amount }) => (type === direction ? sum + amount : sum), 0)

/** What came in, what went out, and what is left. */
export function FinanceReportSummary({ transactions, group }: { transactions: readonly Transaction[]; group: JsGroup }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [pointed, setPointed] = useState<string | null>(null)
  if (transactions.length === 0) return null
  const income = sumOf(transactions, 'IN')
  const expense = sumOf(transactions, 'OUT')
  const balance = income - expense
  const decimals = getChartNumberPrecision(group)
  const slice = (id: TransactionDirection, value: number, color: string) => ({
    id,
    value,
    color: `var(--color-${color})`,
    textColor: `var(--color-${color}-contrast-text)`,
    // Set apart, so that the sign stays behind the number.
    text: `\u2066${localizeDigits(((value / (income + expense)) * 100).toFixed(decimals))}%\u2069`,
  })
  const rows = [
    { id: 'IN', name: text('finance.income'), amount: amountText(income), color: 'text-success' },
    { id: 'OUT', name: text('finance.expense'), amount: amountText(expense), color: 'text-error' },
    { id: 'balance', name: text('finance.cash'), amount: amountText(balance), color: 'text-info' },
  ]
  return (
    <section className="flex items-center justify-center gap-5 px-4 py-4 tablet:gap-8" data-testid="finance-summary">
      {income + expense > 0 && (
        <div className="size-30 shrink-0 tablet:size-40">
          <Doughnut
            slices={[slice('IN', income, 'success'), slice('OUT', expense, 'error')]}
            fontSize={decimals > 1 ? 15 : 18}
            pointed={pointed}
            onPoint={setPointed}
            name={`${text('finance.income')}, ${text('finance.expense')}`}
          />
        </div>
      )}
      <dl className="min-w-0 max-w-80 flex-1">
        {rows.map(({ id, name, amount, color }) => (
          <div
            key={id}
            onPointerEnter={() => setPointed(id === 'balance' ? null : id)}
            onPointerLeave={() => setPointed(null)}
            className={cx(
              'border-dividerBorder py-2 transition-opacity last:border-t tablet:flex tablet:items-baseline tablet:justify-between tablet:gap-4',
              pointed !== null && pointed !== id && 'opacity-50',
            )}
          >
            <dt className="text-sm text-typo-secondary first-letter:uppercase">{name}</dt>
            <dd className={cx('truncate font-bold text-lg leading-6', color)} data-testid={`finance-total-${id}`}>
              <span dir="ltr">{amount}</span>&nbsp;<span className="font-normal text-sm">{text(currencyName(getCurrency(group)))}</span>
            </dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
