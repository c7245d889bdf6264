import { clockDigits, formatDate, formatDateByLocale, formatText, localizeDigits } from '../../app/texts'
import type { Sheet } from './sheets'

/** "Thursday 31 December 2026 at 14:05". */
export const momentText = (time: number): string =>
  `${formatDateByLocale(time, 'dddd D MMMM YYYY', 'dddd jD jMMMM jYYYY')} ${formatText('moment.at')} ${localizeDigits(formatDate(time, 'HH:mm'))}`

/** "1 hour 4 minute 30 second". */
export function durationText(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000))
  const hours = Math.floor(seconds / 3600)
  const minutes = Math.floor(seconds / 60) % 60
  const part = (count: number, name: string) => `${localizeDigits(count)} ${formatText(`moment.${name}`)}`
  return [hours > 0 && part(hours, 'hour'), seconds >= 60 && part(minutes, 'minute'), part(seconds % 60, 'second')]
    .filter(Boolean)
    .join(' ')
}

/** "2 day 4 hour 11 min 5 second": only what is there. */
export function leftText(milliseconds: number): string {
  const seconds = Math.max(0, Math.ceil(milliseconds / 1000))
  const parts: [number, string][] = [
    [Math.floor(seconds / 86_400), 'day'],
    [Math.floor(seconds / 3600) % 24, 'hour'],
    [Math.floor(seconds / 60) % 60, 'min'],
    [seconds % 60, 'sec'],
  ]
  return parts
    .filter(([count]) => count > 0)
    .map(([count, name]) => `${localizeDigits(count)} ${formatText(`modals.examCorrection.time.${name}`)}`)
    .join(' ')
}

/** "04:30", from an hour on "01:04:30". */
export function clockText(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000))
  const hours = seconds >= 3600 ? [Math.floor(seconds / 3600)] : []
  return clockDigits(...hours, Math.floor(seconds / 60) % 60, seconds % 60)
}

export const statusId = ({ status, adminPassed }: Pick<Sheet, 'status' | 'adminPassed'>): string =>
  `exam.submission.status.${status === 2 ? `2.${adminPassed}` : status}`
