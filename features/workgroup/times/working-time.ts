import { clockDigits } from '../../../app/texts'
import { readTime } from '../../../ui/elements/form/element'
import type { TimeTrack } from '../items'

/** A working time as its editor shows it. Times of day are minutes after midnight. */
export interface WorkingTime {
  /** A time within the day. */
  day: number
  entrance: number | null
  leaving: number | null
  /** Minutes of other work in between. */
  miscellaneous: number
  description: string
}

export const minutesOfDay = (time: number): number => new Date(time).getHours() * 60 + new Date(time).getMinutes()
export const atMinutes = (day: number, minutes: number): number => new Date(day).setHours(0, minutes, 0, 0)

export function timeOf(track: TimeTrack | undefined, now: number): WorkingTime {
  const [start, end] = [readTime(track?.start_date), readTime(track?.end_date)]
  return {
    day: new Date(start ?? now).setHours(0, 0, 0, 0),
    entrance: start === null ? null : minutesOfDay(start),
    leaving: end === null ? null : minutesOfDay(end),
    miscellaneous: track?.miscellaneous_duration ?? 0,
    description: track?.description ?? '',
  }
}

/**
 * Minutes between two instants. The times of day that a clock abroad shows for them may lie the other way round. Where another program
 * left one out, or swapped them, nobody knows how long it was: it must not spoil the sum of the others.
 */
export function minutesOf({ start_date, end_date }: Pick<TimeTrack, 'start_date' | 'end_date'>): number {
  const [start, end] = [readTime(start_date), readTime(end_date)]
  return start === null || end === null ? 0 : Math.max(0, Math.round((end - start) / 60_000))
}

/** What is wrong with a working time, by field: the last part of a message id. Times that are stored, and stay, are right. */
export function mistakesOf({ day, entrance, leaving, miscellaneous }: WorkingTime, now: number, stored?: TimeTrack | null) {
  if (stored) return { entrance: null, leaving: null, miscellaneous: miscellaneous > minutesOf(stored) ? 'miscellaneous' : null }
  const isSwapped = entrance !== null && leaving !== null && entrance > leaving
  /** In the night in which the clock is changed, more or fewer than it shows. */
  const length = () => (atMinutes(day, leaving!) - atMinutes(day, entrance!)) / 60_000
  const isFuture = (minutes: number | null) => minutes !== null && atMinutes(day, minutes) > now
  return {
    entrance: entrance === null ? 'required' : isSwapped ? 'startTime' : isFuture(entrance) ? 'maximumEnter' : null,
    leaving: leaving === null ? 'required' : isSwapped ? 'endTime' : isFuture(leaving) ? 'maximumLeave' : null,
    miscellaneous: entrance !== null && leaving !== null && !isSwapped && miscellaneous > length() ? 'miscellaneous' : null,
  }
}

export const trackOf = ({ day, entrance, leaving, miscellaneous, description }: WorkingTime) => ({
  start_date: String(atMinutes(day, entrance!)),
  end_date: String(atMinutes(day, leaving!)),
  miscellaneous_duration: miscellaneous,
  description,
})

/** Sums in minutes over the days from one to another, both included. */
export function totalsOf(tracks: readonly TimeTrack[], from: number, until: number) {
  const start = new Date(from).setHours(0, 0, 0, 0)
  const end = new Date(until).setHours(23, 59, 59, 999)
  let operating = 0
  let miscellaneous = 0
  for (const track of tracks) {
    const time = Number(track.start_date)
    if (!(time >= start && time <= end)) continue
    const minutes = minutesOf(track)
    operating += minutes
    miscellaneous += Math.min(minutes, Math.max(0, track.miscellaneous_duration))
  }
  return { operating, miscellaneous, net: operating - miscellaneous }
}

/** "126:05". */
export function hoursText(minutes: number): string {
  const whole = Math.abs(minutes)
  return `${minutes < 0 ? '-' : ''}${clockDigits(Math.floor(whole / 60), whole % 60)}`
}
