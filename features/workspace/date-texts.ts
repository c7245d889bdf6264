import { getLanguage, isRtl } from '../../app/texts'
import { conventionsOf } from './calendar'

const formats = new Map<string, Intl.DateTimeFormat>()

/** A date in the calendar and digits of the language. */
export function dateText(time: number, options: Intl.DateTimeFormatOptions): string {
  const { locale } = conventionsOf(getLanguage())
  const key = `${locale} ${JSON.stringify(options)}`
  let format = formats.get(key)
  if (!format) formats.set(key, (format = new Intl.DateTimeFormat(locale, options)))
  return format.format(time)
}

/** "Thursday 10 Dey 1405": the ready form puts the year first in Persian. */
export function longDay(time: number): string {
  const part = (options: Intl.DateTimeFormatOptions) => dateText(time, options)
  if (!isRtl()) return part({ weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' })
  return [
    part({ weekday: 'long' }),
    part({ day: 'numeric' }),
    part({ month: 'long' }),
    part({ year: 'numeric' }).replace(/[^\p{N}].*$/u, ''),
  ].join(' ')
}
export const shortDay = (time: number): string => dateText(time, { day: 'numeric', month: 'long' })
export const clock = (time: number): string => dateText(time, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
