/*
 * Checks how stretches of history merge, grow with a new message and are found by date, on small
 * numbers in place of real times.
 */
import { expect, test } from 'vitest'
import { join, newestPiece, type Pieces, pieceAt, receive } from './pieces'

const END = Number.POSITIVE_INFINITY
const of = (...dates: [from: number, to: number][]): Pieces => dates.map(([from, to]) => ({ from, to }))
const two = of([10, 20], [40, END])

// Neighbours merge without overlapping: 21 to 39 meets 10 to 20 because 20 + 1 is not below 21,
// and the endless piece because 40 - 1 is not above 39.
test.each([
  ['the first one', of(), [5, 9], of([5, 9])],
  ['apart from the others', two, [25, 30], of([10, 20], [25, 30], [40, END])],
  ['touching an older one', two, [20, 30], of([10, 30], [40, END])],
  ['touching a newer one', two, [30, 40], of([10, 20], [30, END])],
  ['beginning and ending just beside others', two, [21, 39], of([10, END])],
  ['closing a gap', two, [20, 40], of([10, END])],
  ['inside another', two, [12, 13], two],
  ['around others', of([10, 20], [25, 30], [40, 50]), [5, 35], of([5, 35], [40, 50])],
  ['back to the first message', two, [-END, 10], of([-END, 20], [40, END])],
] as const)('a stretch %s', (_, pieces, [from, to], expected) => expect(join(pieces, { from, to })).toEqual(expected))

test('what is written now belongs to the newest piece, also where there was none', () => {
  expect(receive(two, 99)).toEqual(two)
  expect(receive(two, 39)).toEqual(of([10, 20], [39, END]))
  // The closed piece stays apart, since whatever lies between 20 and 99 may be missing here.
  expect(receive(of([10, 20]), 99)).toEqual(of([10, 20], [99, END]))
  expect(newestPiece(two)).toEqual({ from: 40, to: END })
  // Infinity lies only in a piece without an end.
  expect(newestPiece(of([10, 20]))).toBeNull()
  expect([15, 20, 21, 40].map((date) => pieceAt(two, date)?.from)).toEqual([10, 10, undefined, 40])
})
