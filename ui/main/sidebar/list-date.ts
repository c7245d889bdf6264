import { formatDateByLocale } from '../../../app/texts'

const DAY = 86_400_000

const yearOf = (time: number | Date) => formatDateByLocale(time, 'YYYY', 'jYYYY')

/**
 * When the last message came, as short as it can be told: the time today, the weekday this week, else the date. `today` is when the day
 * began.
 */
export function listDate(date: Date, today: number): string {
  const days = Math.round((today - new Date(date).setHours(0, 0, 0, 0)) / DAY)
  if (days <= 0) return formatDateByLocale(date, 'HH:mm', 'HH:mm')
  if (days < 7) return formatDateByLocale(date, 'ddd', 'dddd')
  if (days < 180 || yearOf(today) === yearOf(date)) return formatDateByLocale(date, 'D MMM', 'jD jMMMM')
  return formatDateByLocale(date, 'D MMM YYYY', 'jYYYY/jM/jD')
}
