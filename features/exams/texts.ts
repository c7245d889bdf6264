import { clockDigits, durationText, formatDate, formatDateByLocale, formatText, localizeDigits } from '../../app/texts'
import type { ExamDefinition } from './definition'
import { latenessOf } from './scores'
import type { Sheet } from './sheets'

/** "Thursday 31 December 2026 at 14:05". */
export const momentText = (time: number): string =>
  `${formatDateByLocale(time, 'dddd D MMMM YYYY', 'dddd jD jMMMM jYYYY')} ${formatText('moment.at')} ${localizeDigits(formatDate(time, 'HH:mm'))}`

/**
 * How long an attempt took. Whoever had no network at the end sends his answers afterwards: then by how much they came too late, since
 * the service knows nothing else.
 */
export function takenText(definition: ExamDefinition, sheet: Pick<Sheet, 'startTime' | 'endTime'>): string {
  const lateness = latenessOf(definition, sheet)
  if (lateness > 0) return formatText('exam.submission.late', { duration: durationText(lateness) })
  const { startTime, endTime } = sheet
  return endTime === null || endTime < startTime ? '' : durationText(endTime - startTime)
}

/** "04:30", from an hour on "01:04:30". */
export function clockText(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000))
  const hours = seconds >= 3600 ? [Math.floor(seconds / 3600)] : []
  return clockDigits(...hours, Math.floor(seconds / 60) % 60, seconds % 60)
}

export const statusId = ({ status, adminPassed }: Pick<Sheet, 'status' | 'adminPassed'>): string =>
  `exam.submission.status.${status === 2 ? `2.${adminPassed}` : status}`
