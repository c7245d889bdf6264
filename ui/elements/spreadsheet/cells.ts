import { formatDate, getLanguage, isJalali, LANGUAGE_LOCALES, localizeDigits } from '../../../app/texts'
import type { SheetCell } from './spreadsheet'

/**
 * A day, and its time where `clock` is its pattern, that is read as the same one in every country: "7/11/2026" is in July in some and in
 * November in others. It sorts right as a text, too, which Jalali dates are to spreadsheets.
 */
export const dateCell = (time: number, clock = ''): string =>
  isJalali() ? localizeDigits(formatDate(time, `jYYYY/jMM/jDD${clock}`)) : formatDate(time, `YYYY-MM-DD${clock}`)

const clockCell = (time: number): string => (isJalali() ? localizeDigits(formatDate(time, 'HH:mm')) : formatDate(time, 'HH:mm'))

/** A moment as three cells: the date, the day of the week and the time of day. */
export function momentCells(time: number): [date: string, day: string, clock: string] {
  const locale = LANGUAGE_LOCALES[getLanguage()]
  const day = new Intl.DateTimeFormat(locale, { weekday: 'long' }).format(time)
  return [dateCell(time), day, clockCell(time)]
}

/**
 * What was typed into a number field, as a number that can be added up. Codes that begin with a zero stay as they are, and so does what is
 * longer than a spreadsheet's numbers.
 */
export const numberCell = (typed: string): SheetCell =>
  /^-?(0|[1-9]\d*)(\.\d+)?$/.test(typed) && typed.replace(/\D/g, '').length <= 15 ? Number(typed) : typed
