import { useState } from 'react'
import { getLanguage, LANGUAGE_LOCALES, localizeDigits } from '../../../app/texts'
import { cx } from '../../../ui/kit/components/cx'
import { amountText } from '../currency'
import { axisEnd } from './reports'

/** A bar for each month reaches from `low` (zero or below) to `high`. */
export interface Bars {
  id: string
  title: string
  color: string
  low: readonly number[]
  high: readonly number[]
}

const total = (values: readonly number[], month: number | null): number =>
  month === null ? values.reduce((sum, value) => sum + value, 0) : values[month]!

/** Sums by month. The names below tell the whole year, or the month that the pointer or keyboard is on. */
export function MonthBars({
  series,
  months,
  currency,
  name,
}: {
  series: readonly Bars[]
  months: readonly string[]
  currency: string
  name: string
}) {
  const [month, setMonth] = useState<number | null>(null)
  const hasLow = series.some(({ low }) => low.some((value) => value < 0))
  const end = axisEnd(Math.max(...series.flatMap(({ low, high }) => [...high, ...low.map(Math.abs)])))
  const steps = hasLow ? [1, 0.5, 0, -0.5, -1] : [1, 0.75, 0.5, 0.25, 0]
  const bottom = hasLow ? -end : 0
  const place = (value: number) => `${((value - bottom) / (end - bottom)) * 100}%`
  const short = new Intl.NumberFormat(LANGUAGE_LOCALES[getLanguage()], { notation: 'compact', maximumFractionDigits: 2 })
  return (
    <figure aria-label={name} className="flex min-h-0 flex-col gap-4" data-testid="month-bars">
      <div className="overflow-x-auto pb-2">
        <div className="flex min-w-160 gap-2 pt-3">
          <div aria-hidden="true" className="relative h-64 w-16 shrink-0 text-end text-typo-secondary text-xs">
            {steps.map((step) => (
              <span
                key={step}
                className="absolute end-0 translate-y-1/2 whitespace-nowrap"
                style={{ bottom: place(step * end) }}
                dir="auto"
              >
                {localizeDigits(short.format(step * end))}
              </span>
            ))}
          </div>
          <div className="relative h-64 flex-1">
            {steps.map((step) => (
              <span
                key={step}
                className={cx('absolute inset-x-0 border-t', step === 0 ? 'border-field' : 'border-dividerBorder')}
                style={{ bottom: place(step * end) }}
              />
            ))}
            <div className="absolute inset-0 flex">
              {months.map((label, index) => (
                <button
                  key={label}
                  type="button"
                  aria-label={`${label}: ${series.map((one) => `${one.title} ${amountText(one.high[index]! - one.low[index]!)}`).join(', ')}`}
                  onPointerEnter={() => setMonth(index)}
                  onPointerLeave={() => setMonth(null)}
                  onFocus={() => setMonth(index)}
                  onBlur={() => setMonth(null)}
                  className={cx(
                    'relative flex h-full min-w-0 flex-1 cursor-default items-stretch justify-center gap-px rounded-md px-1 outline-offset-[-2px]',
                    month === index && 'bg-[color-mix(in_oklab,var(--color-text-primary)_6%,transparent)]',
                  )}
                >
                  {series.map(({ id, color, low, high }) => (
                    <span key={id} className="relative max-w-4 flex-1">
                      <span
                        className="absolute inset-x-0 rounded-sm"
                        style={{ backgroundColor: color, bottom: place(low[index]!), top: `calc(100% - ${place(high[index]!)})` }}
                      />
                    </span>
                  ))}
                  <span
                    className={cx(
                      'absolute inset-x-0 top-full truncate pt-1.5 text-center text-xs',
                      month === index ? 'font-medium text-typo-primary' : 'text-typo-secondary',
                    )}
                  >
                    {label}
                  </span>
                </button>
              ))}
            </div>
          </div>
        </div>
        <div className="h-7" />
      </div>
      <figcaption className="flex flex-wrap justify-center gap-x-6 gap-y-2 text-sm text-typo-primary">
        {series.map(({ id, title, color, low, high }) => {
          const [income, expense] = [total(high, month), Math.abs(total(low, month))]
          return (
            <span key={id} className="flex items-center gap-2">
              <span className="size-3 shrink-0 rounded-full" style={{ backgroundColor: color }} />
              <bdi className="first-letter:uppercase">{title}</bdi>
              <span className="text-typo-secondary">
                {hasLow ? `${amountText(income)} / ${amountText(expense)}` : amountText(income)} {currency}
              </span>
            </span>
          )
        })}
      </figcaption>
    </figure>
  )
}
