import { expect, test } from 'vitest'
import { listDate } from './list-date'

// The brand's language is Persian.
test.each([
  { today: '2027-12-20', date: '2027-12-20T09:05', text: '09:05' },
  { today: '2027-12-20', date: '2027-12-19T23:50', text: 'یکشنبه' },
  { today: '2027-12-20', date: '2027-09-20T10:00', text: '29 شهریور' },
  // The same year for the west, but last year's Esfand.
  { today: '2027-12-20', date: '2027-03-20T10:00', text: '1405/12/29' },
])('on $today a message of $date says $text', ({ today, date, text }) => {
  expect(
    listDate(new Date(date), new Date(`${today}T00:00`).getTime()).replace(/[۰-۹]/g, (digit) => String(digit.charCodeAt(0) - 1776)),
  ).toBe(text)
})
