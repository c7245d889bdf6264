/*
 * Draws amounts by month as bars on a shared scale, with a caption that tells the sums in figures.
 * The scale is worked out first from the largest amount, and grid lines, axis labels and bars are
 * then placed by the same function, so they can't drift apart. Pointing at or focusing a month
 * sets the one piece of state, and the caption changes from the sums of the year to that month's
 * amounts.
 */
import { useState } from 'react'
import { asRead } from '../../../api/direction'
import { commaText, getLanguage, LANGUAGE_LOCALES, localizeDigits, sumNumbers } from '../../../app/texts'
import { cx } from '../../../ui/kit/components/cx'
import { amountText } from '../currency'
import { axisEnd } from './reports'

/** Two amounts for each month: a bar reaches from what lies below zero to what lies above it. */
export interface Bars {
  id: string
  title: string
  color: string
  /**
   * One decimal string for each month, in the order of the month names, as both are read by the
   * same index.
   */
  above: readonly string[]
  /**
   * Given as positive sizes and drawn downwards. Leaving it out of all series keeps zero at the
   * bottom.
   */
  below?: readonly string[]
}

/** Sums by month. The names below tell the whole year, or the month that the pointer or keyboard is on. */
export function MonthBars({
  series,
  months,
  year,
  currency,
  name,
}: {
  series: readonly Bars[]
  /**
   * Also the React keys of the buttons, so no two names may be equal.
   */
  months: readonly string[]
  year: string
  currency: string
  name: string
}) {
  // The index of a month, from 0, or null for the whole year; compare it with null, since 0 is the
  // first month.
  const [month, setMonth] = useState<number | null>(null)
  // A single series with a lower part is enough to move zero to the middle for all of them.
  const hasBelow = series.some(({ below }) => below)
  // One end serves both directions: with 300 above and 500 below it is worked out from 500, so
  // equal amounts have equal length on either side of zero.
  const end = axisEnd(Math.max(...series.flatMap(({ above, below = [] }) => [...above, ...below].map(Number))))
  const steps = hasBelow ? [1, 0.5, 0, -0.5, -1] : [1, 0.75, 0.5, 0.25, 0]
  const bottom = hasBelow ? -end : 0
  // Turns an amount into a height in percent of the plot. With an end of 1000 and both directions,
  // 500 lies at 1500 of 2000, so 75%, and zero at 50%; without a lower part, 500 lies at 50%.
  const place = (value: number) => `${((value - bottom) / (end - bottom)) * 100}%`
  const short = new Intl.NumberFormat(LANGUAGE_LOCALES[getLanguage()], { notation: 'compact', maximumFractionDigits: 2 })
  // Gives one amount, or two with a slash between them when there is a lower part. For null it
  // adds up the months, otherwise it reads the one at that index.
  const amounts = ({ above, below }: Bars, at: number | null) =>
    [above, below].flatMap((values) => (values ? [amountText(at === null ? sumNumbers(values) : values[at]!)] : [])).join(' / ')
  // Each bar is held by its two ends: with an end of 1000, 500 above and 200 below, it reaches
  // from 40% to 75% of the height. The axis is hidden from screen readers, as every button already
  // tells its month's amounts in its label.
  return (
    <figure aria-label={name} className="flex min-h-80 flex-1 flex-col gap-4" data-testid="month-bars">
      <div className="flex min-h-0 flex-1 gap-2 pt-3 pb-16 tablet:pb-8">
        <div aria-hidden="true" className="relative w-14 shrink-0 text-end text-typo-secondary text-xs tablet:w-16">
          {steps.map((step) => (
            <span key={step} className="absolute end-0 translate-y-1/2 whitespace-nowrap" style={{ bottom: place(step * end) }} dir="auto">
              {localizeDigits(short.format(step * end))}
            </span>
          ))}
        </div>
        <div className="relative flex-1">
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
                aria-label={`${label}: ${commaText(series.map((one) => `${one.title} ${amounts(one, index)}`))}`}
                onPointerEnter={() => setMonth(index)}
                onPointerLeave={() => setMonth(null)}
                onFocus={() => setMonth(index)}
                onBlur={() => setMonth(null)}
                className={cx(
                  'relative flex h-full min-w-0 flex-1 cursor-default items-stretch justify-center gap-px rounded-md px-0.5 outline-offset-[-2px] tablet:px-1',
                  month === index && 'bg-[color-mix(in_oklab,var(--color-text-primary)_6%,transparent)]',
                )}
              >
                {series.map(({ id, color, above, below }) => (
                  <span key={id} className="relative max-w-4 flex-1">
                    <span
                      className="absolute inset-x-0 rounded-sm"
                      style={{
                        backgroundColor: color,
                        bottom: place(-Number(below?.[index] ?? 0)),
                        top: `calc(100% - ${place(Number(above[index]))})`,
                      }}
                    />
                  </span>
                ))}
                <span
                  className={cx(
                    // On a phone a month is narrower than its name.
                    'absolute top-full max-h-16 truncate pt-1.5 text-center text-xs max-tablet:[writing-mode:vertical-rl] tablet:inset-x-0',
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
      <figcaption className="flex shrink-0 flex-wrap justify-center gap-x-6 gap-y-2 text-sm text-typo-primary">
        <span className="w-full text-center font-medium">{month === null ? year : months[month]}</span>
        {series.map((one) => (
          <span key={one.id} className="flex items-center gap-2">
            <span className="size-3 shrink-0 rounded-full" style={{ backgroundColor: one.color }} />
            <bdi>{asRead(one.title)}</bdi>
            <span className="text-typo-secondary">
              {amounts(one, month)} {currency}
            </span>
          </span>
        ))}
      </figcaption>
    </figure>
  )
}
