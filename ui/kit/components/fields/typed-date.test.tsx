// @vitest-environment jsdom
import { CalendarDate } from '@internationalized/date'
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { LANGUAGE_KEY, latinDigits, localizeDigits } from '../../../../app/texts'
import { show } from '../../testing'
import { DateField, type DateFieldProps } from './DateField'
import { TimeField } from './TimeField'
import { formatOf, isPart, type Part, partsOfDay, partsOfTime, write } from './typed-date'

afterEach(cleanup)

/**
 * One mock serves all the tests. The loops clear it after each round, so that its last call tells
 * of that round's submit and not of an earlier one.
 */
const saved = vi.fn()
/**
 * Holds the value as a form around the field would, and hands it to the mock on submit. What is
 * saved is therefore what the field last reported, not what its text says.
 */
const Day = ({ at, ...props }: Partial<DateFieldProps> & { at: number | null }) => {
  const [value, setValue] = useState(at)
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        saved(value)
      }}
    >
      <DateField {...props} label="When" value={value} onChange={setValue} />
    </form>
  )
}
const Hour = () => {
  // Minutes since midnight: 510 is 8 * 60 + 30, or 08:30.
  const [value, setValue] = useState<number | null>(510)
  return <TimeField label="When" value={value} onChange={setValue} />
}

const field = () => document.querySelector('input')!
/**
 * Digits are made Latin, so that one expected text can be written the same way for each language.
 */
const shown = () => latinDigits(field().value)
/**
 * The caret is set before the click, because its position decides the part at which typing begins.
 */
const press = (caret: number) => {
  field().focus()
  field().setSelectionRange(caret, caret)
  fireEvent.click(field())
}
/** Each key does to the text what a browser does. */
function type(keys: string) {
  // Text and selection are read anew for each key, as the field may have rewritten its text and
  // moved the selection after the last one.
  for (const key of keys) {
    const { value, selectionStart, selectionEnd } = field()
    const [start, end] = [selectionStart!, selectionEnd!]
    const caret = start + 1
    fireEvent.change(field(), {
      target: { value: value.slice(0, start) + key + value.slice(end), selectionStart: caret, selectionEnd: caret },
    })
  }
}
/**
 * Like Backspace: a bare caret takes the character before it, a selection goes as a whole.
 */
function erase() {
  const { value, selectionStart, selectionEnd } = field()
  const start = selectionStart === selectionEnd ? selectionStart! - 1 : selectionStart!
  fireEvent.change(field(), {
    target: { value: value.slice(0, start) + value.slice(selectionEnd!), selectionStart: start, selectionEnd: start },
  })
}
const leave = () => fireEvent.blur(field())

/**
 * Takes months from 1 and gives local time in milliseconds, which is the form of the field's
 * value.
 */
const at = (year: number, month: number, day: number, hour = 0, minute = 0) => new Date(year, month - 1, day, hour, minute).getTime()

// 25 Aban 1405 is 16 November 2026, and 1 Dey 1405 the 22nd of December.
const BEFORE = at(2026, 12, 22, 15, 30)
/**
 * Both name the same day, so one expected value, the local midnight below, does for each language.
 */
const DATES = { fa: ['1405', '08', '25'], other: ['2026', '11', '16'] } as const
const DAY = at(2026, 11, 16)

test.each(['fa', 'ar', 'en', 'tr'])('in "%s" a date is the one that was typed, wherever and however one begins', (language) => {
  localStorage.setItem(LANGUAGE_KEY, language)
  const [year, month, day] = language === 'fa' ? DATES.fa : DATES.other
  const typings = [
    [year, month, day].join('/'),
    localizeDigits([day, month, year].join('.')),
    localizeDigits([year, month, day].join('')),
    [day, month, year].join(''),
  ]
  // Failures are gathered instead of thrown, so that one run lists each combination that went
  // wrong.
  const wrong: string[] = []
  for (const hasTime of [false, true]) {
    const format = formatOf(hasTime ? 'moment' : 'day')
    // Written out only to learn where the parts stand. One more than a part's start puts the caret
    // inside it.
    const places = write({ year: '1405', month: '10', day: '01', hour: '15', minute: '30' }, format).places
    for (const from of ['empty', ...places.keys()] as const)
      for (const typed of typings) {
        show(<Day at={from === 'empty' ? null : BEFORE} hasTime={hasTime} />)
        press(from === 'empty' ? 0 : places.get(from as Part)![0] + 1)
        type(typed)
        fireEvent.submit(field().form!)
        // Typing a date keeps the time that stood there, even when it began at the hour or minute:
        // 15:30 adds 55,800,000 ms to midnight. From an empty field a date alone means midnight.
        const expected = hasTime && from !== 'empty' ? DAY + (15 * 60 + 30) * 60_000 : DAY
        if (saved.mock.lastCall?.[0] !== expected) wrong.push(`${hasTime ? 'day and time' : 'day'}, ${from}: ${typed} became ${shown()}`)
        saved.mockClear()
        cleanup()
      }
  }
  expect(wrong).toEqual([])
})

/** The same numbers below `end` at each run. */
function drawn(seed: number) {
  // Each number comes from the last by multiplying and taking the remainder, and the products stay
  // small enough to be exact. The seed must not be 0, or the state would stay 0.
  let state = seed
  return (end: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % end
  }
}

/** The numbers as they stand in the field, each in its place. */
function partsShown(kind: 'day' | 'moment'): Record<Part, number> {
  // Numbers are matched to parts by position alone. A part that still shows dashes yields no
  // number and shifts those after it, and a part left over at the end becomes NaN, so a
  // half-filled field fails the comparison.
  const numbers = shown().match(/\d+/g) ?? []
  return Object.fromEntries(
    formatOf(kind)
      .shown.filter(isPart)
      .map((part, at) => [part, Number(numbers[at])]),
  ) as Record<Part, number>
}

test.each(['fa', 'ar', 'en', 'tr'])('in "%s" the field shows what was typed, and that is saved', (language) => {
  localStorage.setItem(LANGUAGE_KEY, language)
  const draw = drawn(7)
  const wrong: string[] = []
  for (let count = 0; count < 160; count++) {
    const kind = count % 2 ? 'moment' : 'day'
    // A day that the month lacks becomes its last, so a drawn 31 in April is the 30th. What is
    // meant is read from the finished date, not from the drawn numbers.
    const day = new CalendarDate(2025 + draw(4), 1 + draw(12), 1 + draw(31))
    const [hour, minute] = kind === 'moment' ? [draw(24), draw(60)] : [0, 0]
    const meant = at(day.year, day.month, day.day, hour, minute)
    const parts = { ...partsOfDay(day), ...partsOfTime(hour, minute) }
    const { order } = formatOf(kind)
    // The order is the one in which this language types the parts. For a day alone nothing is left
    // for the time.
    const [first, second, third, ...time] = order.map((part) => parts[part]!)
    const hasSigns = draw(2) === 0
    // There are three signs but four draws: the index 3 gives an empty string, so the date's
    // digits then run together while the time still stands apart with its colon.
    const keys = hasSigns
      ? [[first, second, third].join('/.-'.charAt(draw(4))), ...(time.length > 0 ? [time.join(':')] : [])].join(' ')
      : [first, second, third, ...time].join('')
    // The digit set changes with count % 3 and the kind with count % 2, so each set meets both
    // kinds.
    const typed = keys.replace(/\d/g, (digit) => [digit, '۰۱۲۳۴۵۶۷۸۹'[Number(digit)]!, '٠١٢٣٤٥٦٧٨٩'[Number(digit)]!][count % 3]!)
    // Null begins in an empty field, anything else inside that part of a filled one.
    const from = [null, ...order][draw(order.length + 1)]!
    show(<Day at={from ? BEFORE : null} hasTime={kind === 'moment'} />)
    // Any parts would do here: a year takes four places and the others two, whether digits or
    // dashes stand there.
    press(from ? write(partsOfDay(day), formatOf(kind)).places.get(from)![0] + 1 : 0)
    type(typed)
    const stands = partsShown(kind)
    // Checked before the submit, so that a right value behind a wrong text is caught as well.
    const isShown = order.every((part) => stands[part] === Number(parts[part]))
    fireEvent.submit(field().form!)
    const result = saved.mock.lastCall?.[0]
    if (!isShown || result !== meant)
      wrong.push(`${kind}, ${from ?? 'empty'}: ${typed} showed ${JSON.stringify(stands)}, saved ${new Date(result)}`)
    saved.mockClear()
    cleanup()
  }
  expect(wrong).toEqual([])
})

// Where one begins, what is typed, and what stands there afterwards.
test.each<[string, Part | 'beside' | 'empty', string, string]>([
  ['fa', 'day', '12', '1405/10/12'],
  ['fa', 'beside', '12', '1405/10/12'],
  ['en', 'beside', '5', '05/12/2026'],
  ['fa', 'day', '25/8', '1405/08/25'],
  ['fa', 'year', '25/8', '1405/08/25'],
  ['fa', 'month', '1/5', '1405/01/05'],
  ['fa', 'empty', '84/6/31', '1384/06/31'],
  ['fa', 'empty', '25/8/05', '1405/08/25'],
  ['fa', 'empty', '2027/03/25', '1406/01/05'],
  ['en', 'day', '05/01/1406', '25/03/2027'],
  ['en', 'empty', '582027', '05/08/2027'],
  ['en', 'year', '28', '22/12/2028'],
  ['tr', 'empty', '5.8.27', '05.08.2027'],
  ['fa', 'empty', 'تاریخ: ۵-۱-۱۴۰۵', '1405/01/05'],
])('in "%s" at the %s, "%s" leaves %s', (language, from, typed, expected) => {
  localStorage.setItem(LANGUAGE_KEY, language)
  show(<Day at={from === 'empty' ? null : BEFORE} />)
  const { places } = write({}, formatOf('day'))
  // "beside" is the outer edge next to the year: 0 in "1405/10/01" and 10 in "22/12/2026". Typing
  // there begins at the day, as the rows with "12" and "5" expect.
  press(from === 'empty' ? 0 : from === 'beside' ? (language === 'fa' ? 0 : 10) : places.get(from)![0] + 1)
  type(typed)
  leave()
  expect(shown()).toBe(expected)
})

// In the first row the digits are dealt out from the day on: 12 is the day, 08 the hour and 00 the
// minute, while year and month stay. In the third a colon can't follow a day, so "08:30" goes to
// the time although typing began at the day.
test.each<[string, Part, string, string]>([
  ['fa', 'day', '120800', '08:00   1405/10/12'],
  ['fa', 'minute', '08:30', '08:30   1405/10/01'],
  ['fa', 'day', '08:30', '08:30   1405/10/01'],
  ['en', 'day', '25/8/2027 9:05', '25/08/2027   09:05'],
  ['en', 'day', '25/8/2027 2:30 pm', '25/08/2027   14:30'],
  ['en', 'day', '25/8/2027 12:30 AM', '25/08/2027   00:30'],
  ['ar', 'day', '١٤/١/٢٠٢٧ ٢:٣٠ م', '14:30   2027/01/14'],
  ['ar', 'day', '١٤/١/٢٠٢٧ م ٢:٣٠', '02:30   2027/01/14'],
  ['ar', 'day', '١٤/١/٢٠٢٧ ١٢:٣٠ ص', '00:30   2027/01/14'],
  ['ar', 'day', '١٤/١/٢٠٢٧ ٩:٠٠ ليلًا', '21:00   2027/01/14'],
  ['tr', 'day', '14.01.2027 14.30', '14.01.2027   14:30'],
  ['tr', 'day', '14.01.2027 2:30 ÖS', '14.01.2027   14:30'],
])('in "%s" at the %s of a day and time, "%s" leaves %s', (language, from, typed, expected) => {
  localStorage.setItem(LANGUAGE_KEY, language)
  show(<Day at={BEFORE} hasTime />)
  press(write({}, formatOf('moment')).places.get(from)![0] + 1)
  type(typed)
  leave()
  expect(shown()).toBe(expected)
})

// A whole time counts as one wherever it was begun: "0945" at the minute has two digits too many
// for that part and is read from the hour on. "15" fits the minute, so the hour 8 stays.
test.each([
  ['hour', '9:45', '09:45'],
  ['minute', '9:45', '09:45'],
  ['minute', '0945', '09:45'],
  ['hour', '۹.۴۵', '09:45'],
  ['minute', '9/45', '09:45'],
  ['minute', '15', '08:15'],
  ['hour', '۷:۳۰ عصر', '19:30'],
  ['hour', '۹:۳۰ شب', '21:30'],
  ['hour', '۲:۳۰ شب', '02:30'],
  ['hour', '12:30 pm', '12:30'],
  ['hour', '۱۲:۳۰ شب', '00:30'],
] as const)('a time typed at its %s, "%s", is %s', (from, typed, expected) => {
  localStorage.setItem(LANGUAGE_KEY, 'fa')
  show(<Hour />)
  // In "08:30" the hour takes 0 to 2 and the minute 3 to 5.
  press(from === 'hour' ? 1 : 4)
  type(typed)
  leave()
  expect(shown()).toBe(expected)
})

// The name of the month decides the calendar, not the language of the page: "15-Mar-26" is turned
// into 1404/12/24 on a Persian page, and a Persian date into 15/03/2026 on an English one.
test.each([
  ['en', 'day', '15 March 2026', '15/03/2026'],
  ['en', 'day', 'March 5, 2026', '05/03/2026'],
  ['en', 'day', '15-Mar-26', '15/03/2026'],
  ['en', 'day', '۲۴ اسفند ۱۴۰۴', '15/03/2026'],
  ['en', 'moment', 'Sunday, 15 March 2026, 09:30', '15/03/2026   09:30'],
  ['fa', 'day', '۲۴ اسفند ۱۴۰۴', '1404/12/24'],
  ['fa', 'day', '24 اسفند 04', '1404/12/24'],
  ['fa', 'day', '15-Mar-26', '1404/12/24'],
  ['tr', 'day', '15 Ağustos 2026 Cumartesi', '15.08.2026'],
  ['ar', 'day', '١٥ مارس ٢٠٢٦', '2026/03/15'],
  ['ar', 'moment', '١٤/٠١/٢٠٢٧ ٠٢:٣٠:٠٠ م', '14:30   2027/01/14'],
  ['ar', 'moment', 'الخميس، ١٤ يناير ٢٠٢٧ في ٢:٣٠\u202fم', '14:30   2027/01/14'],
  ['tr', 'moment', '14.01.2027 14:30:00', '14.01.2027   14:30'],
  ['fa', 'moment', '۱۴۰۵/۱۰/۲۴،\u200f ۱۴:۳۰:۰۰', '14:30   1405/10/24'],
  ['fa', 'moment', '۱۴۰۵ دی ۲۴, پنجشنبه ساعت ۱۴:۳۰', '14:30   1405/10/24'],
  ['ar', 'moment', '١٤ كانون الثاني ٢٠٢٧ في ٢:٣٠ م', '14:30   2027/01/14'],
  ['fa', 'moment', 'پنجشنبه ۲۴ دی ۱۴۰۵ ساعت ۲:۳۰ بعدازظهر', '14:30   1405/10/24'],
])('in "%s" a pasted %s "%s" is %s', (language, kind, pasted, expected) => {
  localStorage.setItem(LANGUAGE_KEY, language)
  // With the whole text selected, what stood there before must not show through, so both
  // beginnings have to give the same result.
  for (const at of [null, BEFORE]) {
    show(<Day at={at} hasTime={kind === 'moment'} />)
    field().focus()
    field().select()
    fireEvent.change(field(), { target: { value: pasted } })
    leave()
    expect(shown()).toBe(expected)
    cleanup()
  }
})

test.each([
  ['fa', 'day', '۱۵ خرداد ۱۴۰۵', '1405/03/15'],
  ['en', 'day', '15 March 2026', '15/03/2026'],
  ['en', 'day', 'March 5, 2012', '05/03/2012'],
  ['tr', 'moment', '14 Ocak 2027 14.30', '14.01.2027   14:30'],
  ['tr', 'moment', '14 Şubat 2027 saat 9.15', '14.02.2027   09:15'],
  ['ar', 'moment', '١٥ مارس ٢٠٢٦ ٢:٣٠ م', '14:30   2026/03/15'],
])('in "%s" a %s typed letter by letter, "%s", is %s', (language, kind, typed, expected) => {
  localStorage.setItem(LANGUAGE_KEY, language)
  for (const at of [null, BEFORE]) {
    show(<Day at={at} hasTime={kind === 'moment'} />)
    field().focus()
    field().select()
    // Each key passes through the field by itself here, so the text has to outlast the stages in
    // which it is no date yet, such as the lone "M" of "March 5, 2012".
    type(typed)
    leave()
    expect(shown()).toBe(expected)
    cleanup()
  }
})

test('digits typed over another part than the chosen one stay there', () => {
  localStorage.setItem(LANGUAGE_KEY, 'fa')
  show(<Day at={BEFORE} hasTime />)
  press(1)
  // As a second press does that comes quickly.
  field().setSelectionRange(3, 5)
  // In "15:30" the places 3 to 5 are the minutes. The 45 must land there and leave 15 alone,
  // although the press had chosen the hour.
  type('45')
  leave()
  expect(shown()).toBe('15:45   1405/10/01')
})

test.each([
  ['fa', 'empty', '1405/12/30'],
  ['en', 'day', '29/02/2027'],
])('in "%s" a day that its month does not have is refused: at the %s, "%s"', (language, place, typed) => {
  localStorage.setItem(LANGUAGE_KEY, language)
  show(<Day at={place === 'empty' ? null : BEFORE} />)
  press(0)
  type(typed)
  leave()
  screen.getByText('This month has no such day')
  // The text stays as it was typed instead of moving to the month's last day: the day itself was
  // typed here, so it isn't replaced by another.
  expect(shown()).toBe(typed)
  fireEvent.submit(field().form!)
  expect(saved).not.toHaveBeenCalled()
})

test('a month chosen anew takes its last day where it has not the one of the last month', () => {
  localStorage.setItem(LANGUAGE_KEY, 'en')
  show(<Day at={at(2027, 1, 31)} />)
  press(4)
  // The caret at 4 is inside the month of "31/01/2027". No month begins with 2 and has a second
  // digit, so February is complete at once, and the 31 that was left standing becomes 28.
  type('2')
  leave()
  expect(shown()).toBe('28/02/2027')
})

test('half a date says what is missing, stays to be seen, and is not saved', () => {
  localStorage.setItem(LANGUAGE_KEY, 'en')
  show(<Day at={null} />)
  press(0)
  type('25')
  // While somebody still types, nothing is reported missing; that waits until the field is left.
  expect(screen.queryByText(/Missing/)).toBeNull()
  leave()
  expect(screen.getByText('Missing: month and year')).toBeTruthy()
  fireEvent.submit(field().form!)
  expect([saved.mock.calls, shown()]).toEqual([[], '25'])
  // Goes on behind the "25" that stayed, so that the whole is read as 25/8/2027.
  type('/8/2027')
  fireEvent.submit(field().form!)
  expect(saved).toHaveBeenCalledWith(at(2027, 8, 25))
})

test.each([
  ['25', true, '25/'],
  ['02152027', false, '02152027'],
])('after "%s" Tab leads to the next part: %s', (typed, isNext, then) => {
  localStorage.setItem(LANGUAGE_KEY, 'en')
  show(<Day at={null} />)
  press(0)
  type(typed)
  // The event gives false when its default was prevented, so true means that the field used Tab
  // itself and added the sign. "02152027" fits neither order of day, month and year, and Tab keeps
  // its usual effect.
  expect([!fireEvent.keyDown(field(), { key: 'Tab' }), shown()]).toEqual([isNext, then])
})

test('a part that is rubbed out is missing; a date that is rubbed out is none', () => {
  localStorage.setItem(LANGUAGE_KEY, 'en')
  show(<Day at={BEFORE} />)
  press(1)
  // Nothing has been typed yet, so one key takes the whole day away and not just its last digit.
  erase()
  leave()
  expect([shown(), screen.getByText(/Missing/).textContent]).toEqual(['––/12/2026', 'Missing: day'])
  // Ten places are the whole of "––/12/2026". Once that is gone the value is null, which may be
  // saved, unlike a date with a part missing.
  field().setSelectionRange(0, 10)
  erase()
  fireEvent.submit(field().form!)
  expect(saved).toHaveBeenLastCalledWith(null)
})

test('what a phone composes counts once it is finished', () => {
  localStorage.setItem(LANGUAGE_KEY, 'fa')
  show(<Day at={BEFORE} />)
  press(10)
  fireEvent.compositionStart(field())
  // The first text is only a stage with half a day in it. The day 12 has to come from what stands
  // there when composing ends.
  for (const value of ['۱۴۰۵/۱۰/۱', '۱۴۰۵/۱۰/۱۲']) fireEvent.input(field(), { target: { value }, isComposing: true })
  fireEvent.compositionEnd(field())
  leave()
  expect(shown()).toBe('1405/10/12')
})
