import { dayHere, isKeptDay } from '../../app/texts'

const DAY = 86_400_000
/** So far from its beginning a calendar can count. */
const FARTHEST = 8.64e15

export const isTime = (time: number): boolean => Math.abs(time) <= FARTHEST

export const startOfDay = (time: number): number => new Date(time).setHours(0, 0, 0, 0)

export const endOfDay = (time: number): number => new Date(time).setHours(23, 59, 59, 999)

/** Until when a date holds: what is due on a day has until its end. */
export const endOf = (date: number): number => (isKeptDay(date) ? endOfDay(dayHere(date)) : date)

/** The same time of day, so many days later: not every day has 24 hours. */
export const addDays = (time: number, days: number): number => {
  const date = new Date(time)
  return date.setDate(date.getDate() + days)
}

/** Whole days from the day of one time to that of another. */
export const daysBetween = (from: number, to: number): number => Math.round((startOfDay(to) - startOfDay(from)) / DAY)
