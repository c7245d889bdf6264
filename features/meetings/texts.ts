import type { IntlShape } from 'react-intl'
import { formatDate, formatDateByLocale, localizeDigits } from '../../app/texts'

const HOUR = 60

/** "1 hour, 30 minutes" in the language's own words; empty for none. */
export function durationText(intl: IntlShape, minutes: number): string {
  const part = (value: number, unit: 'hour' | 'minute') =>
    value > 0 && intl.formatNumber(value, { style: 'unit', unit, unitDisplay: 'long' })
  const parts = [part(Math.floor(minutes / HOUR), 'hour'), part(minutes % HOUR, 'minute')].filter((text) => text !== false)
  return localizeDigits(intl.formatList(parts, { type: 'unit' }))
}

export const dayText = (time: number): string => formatDateByLocale(time, 'dddd, D MMMM YYYY', 'dddd، jD jMMMM jYYYY')
export const clockText = (time: number): string => localizeDigits(formatDate(time, 'HH:mm'))

/** When a meeting begins and, where its length is known, ends. */
export const spanText = (start: number, minutes: number): string =>
  minutes > 0 ? `${clockText(start)} – ${clockText(start + minutes * 60_000)}` : clockText(start)
