/*
 * Checks readDate by flattening each result into one line of text, with null for what must be
 * refused.
 */
import { expect, test } from 'vitest'
import { readDate } from './date-keys'

// Persian 1405 is no leap year: day 30 of month 12 would become 29, hence null.
test.each([
  ['1405/1/5', '1405 1 5 persian'],
  ['تاریخ: ۵-۱-۱۴۰۵', '1405 1 5 persian'],
  ['٢٠٢٦/٠٣/٢٥ ٩:٣٠', '2026 3 25 gregory 9:30'],
  ['31.12.2026', '2026 12 31 gregory'],
  ['1405/12/30', null],
  ['1405/13/1', null],
  ['5/1/5', null],
  ['12345', null],
  ['', null],
])('"%s" is read as %s', (written, expected) => {
  const date = readDate(written)
  const time = date && 'hour' in date ? ` ${date.hour}:${date.minute}` : ''
  expect(date && `${date.year} ${date.month} ${date.day} ${date.calendar.identifier}${time}`).toBe(expected)
})
