import { type CalendarDate, createCalendar, type DateValue, endOfMonth, getLocalTimeZone, startOfMonth } from '@internationalized/date'
import { dayIn } from '../../app/texts/calendar'

export type CalendarName = 'persian' | 'islamic-umalqura' | 'gregory'

interface Conventions {
  locale: string
  calendar: CalendarName
  firstDay: 'mon' | 'sat'
  /** The day off, 0 for Sunday. */
  restDay: number
}

const GREGORIAN: Conventions = { locale: 'en-GB-u-ca-gregory', calendar: 'gregory', firstDay: 'mon', restDay: 0 }
const CONVENTIONS: Readonly<Record<string, Conventions>> = {
  fa: { locale: 'fa-IR-u-ca-persian', calendar: 'persian', firstDay: 'sat', restDay: 5 },
  ar: { locale: 'ar-SA-u-ca-islamic-umalqura-nu-arab', calendar: 'islamic-umalqura', firstDay: 'sat', restDay: 5 },
  tr: { ...GREGORIAN, locale: 'tr-TR-u-ca-gregory' },
}

/** How those who speak a language count months and weeks. */
export const conventionsOf = (language: string): Conventions => CONVENTIONS[language] ?? GREGORIAN

export const dayOf = (time: number, calendar: CalendarName = 'gregory', zone = getLocalTimeZone()): CalendarDate =>
  dayIn(time, createCalendar(calendar), zone)

export const startOf = (day: DateValue, zone = getLocalTimeZone()): number => day.toDate(zone).getTime()

export interface Span {
  from: number
  /** The last moment of it. */
  to: number
}

export function dayAround(time: number, zone = getLocalTimeZone()): Span {
  const day = dayOf(time, 'gregory', zone)
  return { from: startOf(day, zone), to: startOf(day.add({ days: 1 }), zone) - 1 }
}

/** The month in which a moment lies, its last day whole. */
export function monthAround(time: number, calendar: CalendarName, zone = getLocalTimeZone()): Span {
  const day = dayOf(time, calendar, zone)
  return { from: startOf(startOfMonth(day), zone), to: startOf(endOfMonth(day).add({ days: 1 }), zone) - 1 }
}

/** Other programs have written seconds where milliseconds belong. Null for no date. */
export function normalizeEpochMs(value: unknown): number | null {
  const time = value === null || value === undefined || value === '' ? Number.NaN : Number(value)
  if (!Number.isFinite(time) || time <= 0) return null
  return time < 1e12 ? time * 1000 : time
}

export const isIn = ({ from, to }: Span, time: number | null): time is number => time !== null && time >= from && time <= to
