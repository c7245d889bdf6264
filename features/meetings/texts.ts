import { formatDate, formatDateByLocale, localizeDigits } from '../../app/texts'

export const dayText = (time: number): string => formatDateByLocale(time, 'dddd, D MMMM YYYY', 'dddd، jD jMMMM jYYYY')
export const clockText = (time: number): string => localizeDigits(formatDate(time, 'HH:mm'))

/** When a meeting begins and, where its length is known, ends. */
export const spanText = (start: number, minutes: number): string =>
  minutes > 0 ? `${clockText(start)} – ${clockText(start + minutes * 60_000)}` : clockText(start)
