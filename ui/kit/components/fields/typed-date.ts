import { CalendarDate, GregorianCalendar, getLocalTimeZone, PersianCalendar, toCalendar, today } from '@internationalized/date'
import { searchText } from '../../../../api/search'
import { getLanguage, isJalali, isRtl, JALALI_MONTHS, latinDigits, localizeDigits } from '../../../../app/texts'

// How a date or time is read that somebody types: from any of its parts on, year first or day first, with any digits and signs.

export type Part = 'year' | 'month' | 'day' | 'hour' | 'minute'
/** Latin digits of each part that is there. */
export type Parts = Partial<Record<Part, string>>

const YEAR_FIRST: readonly Part[] = ['year', 'month', 'day']
const DAY_FIRST: readonly Part[] = ['day', 'month', 'year']
const TIME: readonly Part[] = ['hour', 'minute']
const MOST = { month: 12, day: 31, hour: 23, minute: 59 }

export interface Format {
  /** The order in which the parts are typed. */
  order: readonly Part[]
  /** As they stand in the field, which runs from left to right in every language, with the signs between them. */
  shown: readonly (Part | string)[]
}

/** Persian begins with the year. Arabic begins with the day on the right, Turkish has points. */
export function formatOf(kind: 'day' | 'moment' | 'time'): Format {
  const time = ['hour', ':', 'minute']
  if (kind === 'time') return { order: TIME, shown: time }
  const sign = getLanguage() === 'tr' ? '.' : '/'
  const [first, second, third] = isRtl() ? YEAR_FIRST : DAY_FIRST
  const day = [first!, sign, second!, sign, third!]
  const order = getLanguage() === 'fa' ? YEAR_FIRST : DAY_FIRST
  if (kind === 'day') return { order, shown: day }
  return { order: [...order, ...TIME], shown: isRtl() ? [...time, '   ', ...day] : [...day, '   ', ...time] }
}

const isTime = (part: Part | null | undefined) => part === 'hour' || part === 'minute'
export const isPart = (piece: string): piece is Part => piece === 'year' || piece in MOST

/** The text of the field and where each part stands in it. */
export function write(parts: Parts, { shown }: Format): { text: string; places: Map<Part, [start: number, end: number]> } {
  const places = new Map<Part, [number, number]>()
  let text = ''
  for (const piece of shown) {
    const start = text.length
    text += isPart(piece) ? localizeDigits(parts[piece] ?? (piece === 'year' ? '––––' : '––')) : piece
    if (isPart(piece)) places.set(piece, [start, text.length])
  }
  return { text, places }
}

/** The first digits of years that people mean; "25" is none. */
const YEAR_BEGINS = /^(1[2-4]|1[89]|2[01])/

/** How many of the digits belong to the part; 0 if it can't begin with them. Where more than two follow in one go, a part has two. */
function lengthOf(part: Part, digits: string, isLoose: boolean): number {
  if (part === 'year') return digits.length > 2 && YEAR_BEGINS.test(digits) ? 4 : 2
  const two = digits.slice(0, 2)
  if (two === '00') return isTime(part) ? 2 : 0
  if (Number(two) <= MOST[part]) return 2
  return isLoose ? 1 : 0
}

// Arabic writes one letter behind the time. Behind a year it means something else.
const MORNING = /(?<!\p{L})(?:a\.?m|öö)(?!\p{L})|ق\.?\s?ظ|قبل|بامداد|صباح|(?<=:\d\d\s?)ص(?!\p{L})|öğleden önce/iu
const AFTERNOON = /(?<!\p{L})(?:p\.?m|ös)(?!\p{L})|بعد|عصر|ب\.?\s?ظ|مساء|(?<=:\d\d\s?)م(?!\p{L})|akşam|öğleden sonra/iu
const NIGHT = /شب|ليل|لیل|gece/i

/** "2:30 pm" is 14:30, and "12:30 am" 0:30. "Nine at night" is 21:00, but "two at night" is 2:00. */
function onWholeClock(parts: Parts, typed: string): Parts {
  if (!parts.hour) return parts
  const hour = Number(parts.hour)
  const isNight = NIGHT.test(typed)
  if (hour === 12 && (isNight || MORNING.test(typed))) return { ...parts, hour: '00' }
  return hour < 12 && (AFTERNOON.test(typed) || (isNight && hour > 5)) ? { ...parts, hour: String(hour + 12) } : parts
}

/**
 * Gives what was typed to these parts in turn; null if it doesn't fit them. A sign ends a part, and must be one that belongs there. With
 * `isLoose` a digit that can't begin a number of two stands alone: "582027" is the 5th of August.
 */
function divide(typed: string, order: readonly Part[], isLoose = false): Parts | null {
  const parts: Parts = {}
  let next = 0
  let isSplit = false
  let sign = ''
  for (const piece of typed.match(/\d+|\D+/g) ?? []) {
    if (!/\d/.test(piece)) {
      sign = piece
      continue
    }
    if (next > 0) {
      const [before, after] = order.slice(next - 1)
      if (/[/.-]/.test(sign) && (isSplit || isTime(before) || isTime(after))) return null
      if (sign.includes(':') && before !== 'hour') return null
    }
    isSplit = false
    for (let left = piece; left !== ''; next++) {
      const part = order[next]
      const length = part ? lengthOf(part, left, isLoose) : 0
      if (!part || length === 0) return null
      parts[part] = left.slice(0, length)
      left = left.slice(length)
      if (left === '') continue
      isSplit = true
      // A year of two digits can't be told from the beginning of one with four, unless a whole time follows a day and month.
      if (part === 'year' && length === 2 && next > 0 && !(next === 2 && left.length === 4)) return null
    }
  }
  return next === 0 ? null : onWholeClock(parts, typed)
}

const isWhole = ({ year, month, day, hour, minute }: Parts) =>
  year?.length === 4 && Number(month) > 0 && Number(day) > 0 && (!hour || minute?.length === 2)

/** From this year on it is one of the Gregorian calendar. */
const GREGORIAN_FROM = 1700

/** A text that is a date or time by itself, wherever one began to type it. The field's own order counts before any other. */
function readWhole(typed: string, { order }: Format, isLoose: boolean): Parts | null {
  if (!order.includes('year')) {
    const parts = divide(typed, TIME, isLoose)
    return parts?.minute?.length === 2 ? parts : null
  }
  const time = order.slice(3)
  const days = order[0] === 'year' ? [YEAR_FIRST, DAY_FIRST] : [DAY_FIRST, YEAR_FIRST]
  const timeFirst = isLoose ? [] : days.map((day) => [...time, ...day])
  for (const all of [...days.map((day) => [...day, ...time]), ...timeFirst]) {
    const parts = divide(typed, all, isLoose)
    if (parts && isWhole(parts)) return parts
  }
  return null
}

/** What a text means that stands in the field alone and isn't whole. */
function readHalf(typed: string, { order }: Format): Parts | null {
  if (!order.includes('year')) return divide(typed, TIME) ?? divide(typed, TIME, true)
  const time = order.slice(3)
  const own = divide(typed, order)
  const other = divide(typed, [...(order[0] === 'year' ? DAY_FIRST : YEAR_FIRST), ...time])
  if (!own || !other) return own ?? other ?? (time.length > 0 ? divide(typed, time, true) : null)
  if (order[0] !== 'year' || own.year!.length === 4) return own
  // "25/08" is a day and its month; so is the beginning of "25/08/05", for the year 1425 is far away.
  const isNear = ({ year = '' }: Parts) => Math.abs(yearOf(year) - presentYear()) <= 10
  return own.day && (isNear(own) || !isNear(other)) ? own : other
}

const calendarOf = (isPersian = isJalali()) => (isPersian ? new PersianCalendar() : new GregorianCalendar())
const presentYear = (isPersian?: boolean) => toCalendar(today(getLocalTimeZone()), calendarOf(isPersian)).year
const YEARS_AHEAD = 20

/** "05" is 1405, and "84" 1384: a year of two digits is the nearest one that isn't far ahead. */
function yearOf(digits: string, isPersian?: boolean): number {
  if (digits.length > 2) return Number(digits)
  const present = presentYear(isPersian)
  const year = present - (present % 100) + Number(digits)
  return year > present + YEARS_AHEAD ? year - 100 : year
}

/** The day that the parts name, or the month's last; the year tells its calendar. */
export function dayOf({ year = '', month, day }: Parts): CalendarDate {
  const number = yearOf(year)
  const calendar = number < GREGORIAN_FROM ? new PersianCalendar() : new GregorianCalendar()
  return new CalendarDate(calendar, number, Number(month), Number(day))
}

const two = (value: number) => String(value).padStart(2, '0')

/** The parts of a day in the calendar of the page. */
export function partsOfDay(date: CalendarDate): Parts {
  const { year, month, day } = toCalendar(date, calendarOf())
  return { year: String(year).padStart(4, '0'), month: two(month), day: two(day) }
}

export const partsOfTime = (hour: number, minute: number): Parts => ({ hour: two(hour), minute: two(minute) })

/** What isn't there yet. "0" begins a month or day, and "140" a year. */
export const missing = (parts: Parts, order: readonly Part[]): Part[] =>
  order.filter((part) => {
    const digits = parts[part] ?? ''
    return digits === '' || digits.length === 3 || (!isTime(part) && Number(digits) === 0 && part !== 'year')
  })

/** No further digit belongs to the part. */
const isFull = (part: Part, digits: string) =>
  digits.length === (part === 'year' ? 4 : 2) || (part !== 'year' && Number(digits) * 10 > MOST[part])
const isFinished = (parts: Parts) => Object.entries(parts).every(([part, digits]) => isFull(part as Part, digits))

// A part of a date that stands there is typed anew, and the next ones after it. What isn't meant so stands in the field alone, as it was
// typed, until the field is left.

export interface Typing {
  before: Parts
  /** The part at which the person began; none in an empty field. */
  from: Part | null
  typed: string
}

export interface View {
  text: string
  /** The part that the next digit goes to, and where it stands. */
  part?: Part
  place?: [start: number, end: number]
  /** The next digit replaces it. */
  isSelected?: boolean
}

interface Reading {
  parts: Parts
  /** They take the places of those that stood there, from the chosen one on. */
  isInPlace?: boolean
  /** It may go on in any way. */
  isHalf?: boolean
}

/** The one reading of what is typed: for what the field shows, and for what is saved. */
function readingOf({ from, typed: signs }: Typing, format: Format): Reading | null {
  // "8.30" is how Turks write a time, and a number pad has no colon. Beside a date it would be one, but not behind it.
  const typed = signs.replace(
    format.order === TIME ? /(?<=\d)[/.,-](?=\d)/g : /(?<=\d[/.-]\d+\s+(?:\p{L}+\s+)?\d\d?)\.(?=\d\d?(?!\d))/gu,
    ':',
  )
  const rest = from && format.order.slice(format.order.indexOf(from))
  for (const isLoose of [false, true]) {
    const inPlace = rest && divide(typed, rest, isLoose)
    const whole = readWhole(typed, format, isLoose)
    // Begun at the year, "25/08" needn't mean the year 25, and "20270930" is a date even where only the time follows the year.
    const isOther = from === 'year' && (inPlace?.month ? inPlace.year!.length < 4 : whole)
    if (inPlace && !isOther) return { parts: inPlace, isInPlace: true }
    if (whole) return { parts: whole }
  }
  const parts = (isTime(from) ? divide(typed, TIME, true) : null) ?? readHalf(typed, format)
  return parts && { parts, isHalf: true }
}

export function viewOf(typing: Typing, format: Format): View {
  const { before, from, typed } = typing
  const reading: Reading | null = typed === '' ? { parts: {}, isInPlace: true } : readingOf(typing, format)
  const parts = reading?.parts ?? {}
  if (!from || !reading?.isInPlace) {
    // Once all is there, it shows how it was read.
    const all = finishedParts(typing, format)
    if (!all) return { text: localizeDigits(typed) }
    const { text } = write(all, format)
    return { text, place: [text.length, text.length] }
  }
  const { text, places } = write({ ...before, ...parts }, format)
  const last = format.order.findLast((part) => part in parts)
  const next = last && format.order[format.order.indexOf(last) + 1]
  const isPast = last && next && (/\D$/.test(typed) || isFull(last, parts[last]!))
  const part = isPast ? next : (last ?? from)
  return { text, part, place: places.get(part)!, isSelected: !last || Boolean(isPast) }
}

/** What somebody made of the field's text with a key, a phone's keyboard or by pasting. */
export function typeOn(typing: Typing, view: View, text: string): Typing {
  const { part, place, isSelected } = view
  if (!part || !place) {
    if (text === '') return NOTHING
    const isLonger = text.startsWith(view.text)
    return { ...typing, typed: isLonger ? typing.typed + plain(text.slice(view.text.length)) : plain(text) }
  }
  const [start, end] = place
  const rest = view.text.length - end
  const isThere = text.length >= start + rest && text.startsWith(view.text.slice(0, start)) && text.endsWith(view.text.slice(end))
  if (!isThere) return { ...NOTHING, typed: plain(text) }
  const middle = text.slice(start, text.length - rest)
  const stood = isSelected ? '' : view.text.slice(start, end)
  if (middle.length > stood.length && middle.startsWith(stood))
    return { ...typing, typed: typing.typed + plain(middle.slice(stood.length)) }
  if (!stood.startsWith(middle)) return { ...NOTHING, typed: plain(text) }
  if (typing.typed !== '') return { ...typing, typed: typing.typed.slice(0, -1) }
  const { [part]: _, ...before } = typing.before
  return Object.keys(before).length === 0 ? NOTHING : { ...typing, before }
}

export const NOTHING: Typing = { before: {}, from: null, typed: '' }

/** False for the 31st of February. */
export const isThere = (parts: Parts): boolean => !parts.day || dayOf(parts).day === Number(parts.day)

/** What is typed among what stands there. A new month may not have the day of the last one: then it is its last. */
function among(before: Parts, typed: Parts, { order }: Format): Parts {
  const all = { ...before, ...typed }
  return typed.day || !all.day || missing(all, order).length > 0 ? all : { ...all, ...partsOfDay(dayOf(all)) }
}

/** What stands there in the end; null if it can't be read. */
export function partsOf(typing: Typing, format: Format): Parts | null {
  if (typing.typed === '') return typing.before
  // Letter by letter no name can be told before it is whole.
  const reading = readingOf({ ...typing, typed: withoutNames(typing.typed) }, format)
  return reading && among(typing.before, reading.parts, format)
}

/** The same as soon as no further digit can make it another date. */
export function finishedParts(typing: Typing, format: Format): Parts | null {
  const reading: Reading | null = typing.typed === '' ? { parts: {} } : readingOf(typing, format)
  if (!reading || reading.isHalf || !isFinished(reading.parts)) return null
  const all = among(typing.before, reading.parts, format)
  return missing(all, format.order).length === 0 && isThere(all) ? all : null
}

/** What months are called here, in English and in the language of the page, in full and cut short. Arabic has two sets of names. */
function monthNames(): Map<string, [number: number, isPersian: boolean]> {
  const names = new Map(JALALI_MONTHS.map((name, index) => [searchText(name), [index + 1, true]]))
  for (const language of ['en', getLanguage(), ...(getLanguage() === 'ar' ? ['ar-IQ'] : [])])
    for (const month of ['long', 'short'] as const) {
      const format = new Intl.DateTimeFormat(`${language}-u-ca-gregory`, { month })
      for (let index = 0; index < 12; index++) names.set(searchText(format.format(new Date(2026, index, 15))), [index + 1, false])
    }
  return names as Map<string, [number, boolean]>
}

/** "15-Mar-26" and "March 15, 2026" as "15/3/2026": office programs write so, and pages, too. */
function withoutNames(text: string): string {
  const words = [...text.matchAll(/[\p{L}\p{M}]{2,}/gu)]
  if (words.length === 0 || !/\d/.test(text)) return text
  const names = monthNames()
  for (const { 0: word, index } of words) {
    const pair = /^\p{L}+ \p{L}+/u.exec(text.slice(index))?.[0] ?? word
    const name = names.has(searchText(pair)) ? pair : word
    const [month, isPersian] = names.get(searchText(name)) ?? []
    if (!month) continue
    const [before, after] = [text.slice(0, index), text.slice(index + name.length)]
    // The day stands behind the name where the year stands before it, or nothing.
    const isDayFirst = /(?<!\d)\d\d?\D*$/.test(before)
    const [day, rest] = isDayFirst ? [before, after] : [/\d+/.exec(after)?.[0] ?? '', before + after.replace(/\d+/, '')]
    // The year is one of the name's calendar, not of the page's.
    const year = rest.replace(/^\D*(\d+)/, (_, digits) => String(yearOf(digits, isPersian)))
    return `${day.replace(/\D+$/, '')}/${month}/${year}`
  }
  return text
}

/** Signs as people write them, without what can't be seen. */
const plain = (text: string): string =>
  withoutNames(
    latinDigits(text)
      .replace(/[\u200c-\u200f\u202a-\u202e\u2066-\u2069]/g, '')
      .replace(/٫/g, '.')
      .replace(/،/g, ',')
      // Spreadsheets copy seconds along.
      .replace(/(?<=\d:\d\d):\d\d(?!\d)/, ''),
  )
