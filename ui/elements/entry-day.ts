import { readTime } from './form/element'

// An entry belongs to the day on which it was written down, also for who reads it where another day has begun. Its date is a moment, as all
// programs write it; beside it stands by how many minutes the writer's clock was ahead of UTC, and for which date that was said: a program
// that doesn't know this changes the date alone.

const aheadBy = (time: number): number => -new Date(time).getTimezoneOffset()

export const writtenAt = (time: number): { transaction_date: string; transaction_clock: string } => ({
  transaction_date: String(time),
  transaction_clock: `${time} ${aheadBy(time)}`,
})

/** The moment at which the clock here shows what the writer's showed; null for none. */
export function timeHere(item: { transaction_date: string; transaction_clock: string }): number | null {
  const time = readTime(item.transaction_date)
  if (!time) return null
  const [date, minutes] = item.transaction_clock.split(' ')
  const ahead = date === item.transaction_date ? Number(minutes) : Number.NaN
  if (!(Math.abs(ahead) <= 24 * 60) || ahead === aheadBy(time)) return time
  const there = new Date(time + ahead * 60_000)
  const day = new Date(there.getUTCFullYear(), there.getUTCMonth(), there.getUTCDate())
  return day.setHours(there.getUTCHours(), there.getUTCMinutes(), there.getUTCSeconds(), there.getUTCMilliseconds())
}
