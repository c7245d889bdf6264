/*
 * Puts one value through seven readers at once, so a row names only the results that differ from
 * the empty ones, and a surprise in any other reader fails too.
 */
import { expect, test } from 'vitest'
import { flag, list, long, number, people, record, text, timeOrNull } from './read'

const READERS = { text, number, long, timeOrNull, flag, list, record }
const EMPTY = { text: '', number: 0, long: '', timeOrNull: null, flag: false, list: [], record: {} }

test.each<[unknown, Partial<Record<keyof typeof EMPTY, unknown>>]>([
  [undefined, {}],
  [null, {}],
  ['', {}],
  [0, { text: '0' }],
  ['0', { text: '0' }],
  ['1e999', { text: '1e999', long: '1e999' }],
  [1e300, { text: '1e+300', number: 1e300, long: '1e+300' }],
  ['9007199254740993', { text: '9007199254740993', number: 9007199254740992, long: '9007199254740993' }],
  [12, { text: '12', number: 12, long: '12', timeOrNull: 12 }],
  ['true', { text: 'true', long: 'true', flag: true }],
  [[5], { list: [5] }],
  [{ a: 1 }, { record: { a: 1 } }],
])('%j is read the same way everywhere', (value, read) => {
  const found = Object.fromEntries(Object.entries(READERS).map(([name, reader]) => [name, reader(value)]))
  expect(found).toEqual({ ...EMPTY, ...read })
})

test('people are whole numbers above 0, each once', () => {
  // Each entry is read as a number first: "3" meets 3 in the set, while "x", null and [4] become 0
  // and are filtered out with -1 and 2.5.
  expect(people([3, '3', 'x', -1, 0, 2.5, null, [4], '7'])).toEqual([3, 7])
})
