/*
 * Checks where a text is cut, mostly by the lengths of its pieces; white space dropped at a cut is
 * missing from their sum.
 */
import { expect, test } from 'vitest'
import { textParts } from './text-parts'

const x = (length: number) => 'x'.repeat(length)
const lengths = (text: string) => textParts(text).map(({ length }) => length)

// A break counts from 4096 - 512 = 3584 on. One at 3583 is passed over, and the blank at 3583 + 1
// + 116 = 3700 is taken.
test.each([
  ['a short text stays whole', x(4095), [4095]],
  ['without a place to cut it is cut at the limit', x(5000), [4096, 904]],
  ['a text of exactly the limit is one message', x(4096), [4096]],
  ['a line break near the end is the place', `${x(4000)}\n  ${x(997)}`, [4000, 997]],
  ['the earliest line break that counts', `${x(3584)}\n${x(1000)}`, [3584, 1000]],
  ['a line break too early gives way to a blank', `${x(3583)}\n${x(116)} ${x(1000)}`, [3700, 1000]],
  ['the empty first cell of a row stays', `${x(4000)}\n\t12\t${x(500)}`, [4000, 504]],
  ['white space alone makes no message', `${x(4000)}\n${' '.repeat(500)}`, [4000]],
])('%s', (_, text, expected) => expect(lengths(text)).toEqual(expected))

// The emoji's two halves would fall on either side of 4096.
test('no character is cut in two', () => {
  const [first, rest] = textParts(`${x(4095)}😀 end`)
  expect([first!.length, rest]).toEqual([4095, '😀 end'])
})
