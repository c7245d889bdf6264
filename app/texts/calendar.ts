import {
  type Calendar,
  type CalendarDate,
  fromAbsolute,
  GregorianCalendar,
  getLocalTimeZone,
  PersianCalendar,
  toCalendar,
  toCalendarDate,
} from '@internationalized/date'
import { isJalali } from './dates'

// Apart from the other texts: the first page needs no calendar.

/** In which the page shows and takes dates. */
const usual = (): Calendar => (isJalali() ? new PersianCalendar() : new GregorianCalendar())

/** The day of a time. */
export const dayIn = (time: number, calendar = usual(), zone = getLocalTimeZone()): CalendarDate =>
  toCalendar(toCalendarDate(fromAbsolute(time, zone)), calendar)
