import { formatDate, getLanguage, LANGUAGE_LOCALES, localizeDigits } from '../../../app/texts'
import type { SheetCell } from './spreadsheet'

/** A moment as three cells: the date, the day of the week and the time of day. */
export function momentCells(time: number): [date: string, day: string, clock: string] {
  const locale = LANGUAGE_LOCALES[getLanguage()]
  const day = new Intl.DateTimeFormat(locale, { weekday: 'long' }).format(time)
  return [new Intl.DateTimeFormat(locale).format(time), day, localizeDigits(formatDate(time, 'HH:mm'))]
}

/**
 * What was typed into a number field, as a number that can be added up. Codes that begin with a zero stay as they are, and so does what is
 * longer than a spreadsheet's numbers.
 */
export const numberCell = (typed: string): SheetCell =>
  /^-?(0|[1-9]\d*)(\.\d+)?$/.test(typed) && typed.replace(/\D/g, '').length <= 15 ? Number(typed) : typed
