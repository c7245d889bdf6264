/*
 * Runs blurPixels on small RGBA pictures and looks at the same arrays afterwards, as it changes
 * them in place.
 */
import { expect, test } from 'vitest'
import { blurPixels } from './blur'

test('a blur spreads what is in a picture, leaves an even one alone, and can take out its colour', () => {
  const even = new Uint8ClampedArray(4 * 6 * 5).fill(90)
  blurPixels(even, 6, 5, 3)
  expect(even.every((value) => value === 90)).toBe(true)

  // Everything is transparent black but for one opaque red pixel at 4, 4, so any red elsewhere has
  // spread from there.
  const dot = new Uint8ClampedArray(4 * 9 * 9)
  dot.set([255, 0, 0, 255], 4 * (4 * 9 + 4))
  const grey = dot.slice()
  blurPixels(dot, 9, 9, 2)
  const red = (x: number, y: number) => dot[4 * (y * 9 + x)]!
  expect([red(4, 4) < 255, red(4, 4) > 0, red(3, 4) > 0, red(0, 0)]).toEqual([true, true, true, 0])
  // The copy was taken before the first blur, so this call too starts from pure red.
  blurPixels(grey, 9, 9, 1, 0)
  const [r, g, b] = grey.slice(4 * (4 * 9 + 4))
  expect([r === g, g === b]).toEqual([true, true])
})
