import { getLanguage, isJalali } from '../../app/texts'
import { conventionsOf } from './calendar'

const formats = new Map<string, Intl.DateTimeFormat>()

function write(time: number, locale: string, options: Intl.DateTimeFormatOptions): string {
  const key = `${locale} ${JSON.stringify(options)}`
  let format = formats.get(key)
  if (!format) formats.set(key, (format = new Intl.DateTimeFormat(locale, options)))
  return format.format(time)
}

/** A date in the calendar of the workspace's month, which is the Islamic one in Arabic. */
export const monthText = (time: number, options: Intl.DateTimeFormatOptions): string =>
  write(time, conventionsOf(getLanguage()).locale, options)

/** A date as everywhere else. */
const dateText = (time: number, options: Intl.DateTimeFormatOptions): string =>
  getLanguage() === 'ar' ? write(time, 'ar-u-nu-arab', options) : monthText(time, options)

/** "Thursday 10 Dey 1405": the ready form puts the year first in Persian. */
export function longDay(time: number): string {
  const part = (options: Intl.DateTimeFormatOptions) => dateText(time, options)
  if (!isJalali()) return part({ weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' })
  return [
    part({ weekday: 'long' }),
    part({ day: 'numeric' }),
    part({ month: 'long' }),
    part({ year: 'numeric' }).replace(/[^\p{N}].*$/u, ''),
  ].join(' ')
}

/** The day chosen in the month; where that has another calendar, in both. */
export const chosenDay = (time: number): string =>
  getLanguage() === 'ar' ? `${longDay(time)} – ${monthText(time, { day: 'numeric', month: 'long' })}` : longDay(time)

export const shortDay = (time: number): string => dateText(time, { day: 'numeric', month: 'long' })
export const clock = (time: number): string => dateText(time, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
