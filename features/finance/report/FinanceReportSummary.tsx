/*
 * Sums a list of transactions into income, expense and balance, and draws them as a doughnut
 * beside three rows of totals. Amounts stay decimal strings while they are added up and become
 * numbers only for the shares of the doughnut. The doughnut and the rows share one state, the id
 * being pointed at, so that pointing at either marks the matching part of the other.
 */
import { useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { capital, commaText, percentText, sumNumbers } from '../../../app/texts'
import { Doughnut } from '../../../ui/elements/Doughnut'
import { cx } from '../../../ui/kit/components/cx'
import type { Transaction, TransactionDirection } from '../book'
import { amountText, currencyName, getChartNumberPrecision, getCurrency } from '../currency'

/**
 * Picks the amounts of one direction and adds them as strings, without a detour through floating
 * point numbers.
 */
const sumOf = (transactions: readonly Transaction[], direction: TransactionDirection): string =>
  sumNumbers(transactions.flatMap(({ type, amount }) => (type === direction ? [amount] : [])))

/** A share that is nearly all, or nearly nothing, doesn't read as if the other were none. */
export function shareText(value: number, whole: number, decimals: number): string {
  // The whole must be above zero, or the division gives no usable number. With no decimals the
  // step is 1: 999 of 1000 is 99.9, which would round to 100, so it reads as more than 99, and 1
  // of 1000 is 0.1, which reads as less than 1. Exact values of 0 and 100 pass through unchanged.
  const percent = (value / whole) * 100
  const step = 10 ** -decimals
  const rounded = Number(percent.toFixed(decimals))
  if (percent < 100 && rounded === 100) return `>${percentText(100 - step, decimals)}`
  return percent > 0 && rounded === 0 ? `<${percentText(step, decimals)}` : percentText(percent, decimals)
}

/** What came in, what went out, and what is left. */
export function FinanceReportSummary({ transactions, group }: { transactions: readonly Transaction[]; group: JsGroup }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Holds IN, OUT or null; with null no row is faded.
  const [pointed, setPointed] = useState<string | null>(null)
  const [income, expense] = useMemo(() => [sumOf(transactions, 'IN'), sumOf(transactions, 'OUT')] as const, [transactions])
  // An empty list has no summary; the table shows its own text for that case.
  if (transactions.length === 0) return null
  // Subtracts by adding the negated expense: 500 and 200 become 500 and -200, which leaves 300. An
  // expense that already has a minus loses it instead, since two signs in front wouldn't be a
  // number.
  const balance = sumNumbers([income, expense.startsWith('-') ? expense.slice(1) : `-${expense}`])
  const whole = Number(income) + Number(expense)
  const decimals = getChartNumberPrecision(group)
  // Called only when the whole is above zero, which shareText depends on.
  const slice = (id: TransactionDirection, amount: string, color: string) => ({
    id,
    value: Number(amount),
    color: `var(--color-${color})`,
    textColor: `var(--color-${color}-contrast-text)`,
    // Set apart, so that the sign stays behind the number.
    text: `\u2066${shareText(Number(amount), whole, decimals)}\u2069`,
  })
  // The ids IN and OUT must match those of the slices, as pointing goes by id. The balance has no
  // slice, so pointing at its row sets null and fades nothing.
  const rows = [
    { id: 'IN', name: text('finance.income'), amount: amountText(income), color: 'text-success' },
    { id: 'OUT', name: text('finance.expense'), amount: amountText(expense), color: 'text-error' },
    { id: 'balance', name: text('finance.cash'), amount: amountText(balance), color: 'text-info' },
  ]
  return (
    <section className="flex flex-wrap items-center justify-center gap-5 px-4 py-4 tablet:gap-8" data-testid="finance-summary">
      {whole > 0 && (
        <div className="size-30 shrink-0 tablet:size-40">
          <Doughnut
            slices={[slice('IN', income, 'success'), slice('OUT', expense, 'error')]}
            fontSize={decimals > 1 ? 15 : 18}
            pointed={pointed}
            onPoint={setPointed}
            name={commaText([text('finance.income'), text('finance.expense')])}
          />
        </div>
      )}
      <dl className="min-w-0 max-w-80 flex-1 basis-44">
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
            <dt className="text-sm text-typo-secondary">{capital(name)}</dt>
            <dd
              className={cx('truncate font-bold text-lg tabular-nums leading-6 rtl:tablet:min-w-44', color)}
              data-testid={`finance-total-${id}`}
            >
              <span dir="ltr">{amount}</span>&nbsp;<span className="font-normal text-sm">{text(currencyName(getCurrency(group)))}</span>
            </dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
