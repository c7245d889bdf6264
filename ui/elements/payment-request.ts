import { capital, decimalText, formatDateByLocale, formatText, numberText } from '../../app/texts'

/** More amounts than these are told by the least and the greatest. */
const MOST_AMOUNTS = 20

/** "10,000 to 50,000", in the words of the language. Nothing when neither end is known. */
function rangeText(texts: string, from: string | null, until: string | null, values?: Record<string, string>): string {
  if (!from && !until) return ''
  return capital(formatText(`${texts}.${from && until ? 'both' : from ? 'from' : 'until'}`, { from, until, ...values }))
}

/** The amounts that a request for payment takes: one of a few, or any within its limits. Nothing where anybody pays what he likes. */
export function askedAmount(amounts: readonly unknown[], least: unknown, most: unknown, currency: string): string {
  const sorted = amounts.map(decimalText).sort((a, b) => Number(a) - Number(b))
  if (sorted.length > 0 && sorted.length <= MOST_AMOUNTS)
    return `${sorted.map((amount) => numberText(amount)).join(' / ')} ${currency}`.trim()
  const limit = (value: unknown) => (value === null || value === undefined ? null : numberText(decimalText(value)))
  return rangeText('wallet.limits', limit(least ?? sorted[0]), limit(most ?? sorted.at(-1)), { currency }).trim()
}

/** When it can be paid. */
export function payableDays(from: number | null, until: number | null): string {
  const day = (time: number | null) => time && formatDateByLocale(time, 'YYYY/MM/DD', 'jYYYY/jMM/jDD')
  return rangeText('moment.days', day(from) || null, day(until) || null)
}
