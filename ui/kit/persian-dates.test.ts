/*
 * Checks the word order that importing persian-dates patches into DateFormatter.prototype: for a
 * month with its year, then with the day, then with the weekday.
 */
import { DateFormatter } from '@internationalized/date'
import { expect, test } from 'vitest'
import './persian-dates'

test('calendars read Persian dates aloud as people say them', () => {
  const read = (options: Intl.DateTimeFormatOptions) =>
    new DateFormatter('fa-IR-u-ca-persian', { month: 'long', year: 'numeric', ...options }).format(new Date(2027, 0, 5, 12))
  expect([read({}), read({ day: 'numeric' }), read({ day: 'numeric', weekday: 'long' })]).toEqual([
    'دی ۱۴۰۵',
    '۱۵ دی ۱۴۰۵',
    'سه‌شنبه ۱۵ دی ۱۴۰۵',
  ])
})
