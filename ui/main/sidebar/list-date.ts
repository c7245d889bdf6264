import { formatDateByLocale } from '../../../app/texts'

const DAY = 86_400_000

const startOfDay = (time: number) => new Date(time).setHours(0, 0, 0, 0)

/** When the last message came, as short as it can be told: the time today, the weekday this week, else the date. */
export function listDate(date: Date, now: number): string {
  const days = Math.round((startOfDay(now) - startOfDay(date.getTime())) / DAY)
  if (days <= 0) return formatDateByLocale(date, 'HH:mm', 'HH:mm')
  if (days < 7) return formatDateByLocale(date, 'ddd', 'dddd')
  if (new Date(now).getFullYear() === date.getFullYear() || days < 180) return formatDateByLocale(date, 'D MMM', 'jD jMMMM')
  return formatDateByLocale(date, 'D MMM YYYY', 'jYYYY/jM/jD')
}
