/*
 * Checks the window functions on made-up lists whose dates run upward by one, so that in the list
 * of 10,000 the row at index i has date i + 1. Each window is turned back into indexes by rangeOf,
 * since dates alone don't tell how many rows are drawn.
 */
import { describe, expect, test } from 'vitest'
import { newerWindow, newestWindow, olderWindow, rangeOf, trimmedWindow, windowAround } from './window'

const messages = (count: number, from = 0) => Array.from({ length: count }, (_, index) => ({ sortDate: from + index + 1 }))

describe('the drawn part of a long list', () => {
  const all = messages(10_000)

  test('at the end it stays as small as it was, however many arrive', () => {
    expect(rangeOf([], newestWindow([]))).toEqual([0, 0])
    let window = newestWindow(all)
    for (let count = 10_000; count < 12_000; count += 7) {
      // Rows pile up from index 9960 until there are more than 300. At 10,266 messages there are
      // 306, and the trim keeps the newest 268, so it isn't needed again at the next arrival.
      window = trimmedWindow(messages(count), window, true)
      const [start, end] = rangeOf(messages(count), window)
      expect([end, end - start <= 300]).toEqual([count, true])
    }
    // Who reads further up keeps the rows around him.
    expect(rangeOf(all, trimmedWindow(all, { from: 9001, to: Number.POSITIVE_INFINITY }, false))[0]).toBe(9000)
  })

  test('new messages belong to it while it stands at the end, older ones that are loaded do not', () => {
    const window = newestWindow(all)
    expect(rangeOf([...all, { sortDate: 20_000 }], window)).toEqual([9960, 10_001])
    expect(rangeOf([...messages(50, -50), ...all], window)).toEqual([10_010, 10_050])
  })

  test('a first message that is sent stays in it, though the service dates it earlier', () => {
    // With 7 as its lower bound the window would lose the row now dated 6.
    expect(rangeOf([{ sortDate: 6 }], newestWindow([{ sortDate: 7, state: 'pending' }]))).toEqual([0, 1])
  })

  test('a way to the top and back never draws more than 300 and leaves nothing out', () => {
    let window = newestWindow(all)
    const seen = new Set<number>()
    // Each step goes back 16 rows. The last one starts from index 8 and is held at 0.
    for (let next: typeof window | null = window; next; next = olderWindow(all, window)) {
      window = next
      const [start, end] = rangeOf(all, window)
      expect(end - start).toBeLessThanOrEqual(300)
      for (let index = start; index < end; index++) seen.add(index)
    }
    expect(rangeOf(all, window)[0]).toBe(0)
    expect(seen.size).toBe(10_000)
    for (let next: typeof window | null = window; next; next = newerWindow(all, window)) {
      const [, before] = rangeOf(all, window)
      window = next
      const [start, end] = rangeOf(all, window)
      expect(end - start).toBeLessThanOrEqual(300)
      // A start beyond the previous end would mean rows that were skipped.
      expect(start).toBeLessThanOrEqual(before)
    }
    expect(window.to).toBe(Number.POSITIVE_INFINITY)
  })

  test('a jump moves it; messages of one date stay together', () => {
    expect(rangeOf(all, windowAround(all, 10))).toEqual([0, 60])
    expect(rangeOf(all, windowAround(all, 9980))).toEqual([9930, 10_000])
    const same = Array.from({ length: 400 }, () => ({ sortDate: 7 }))
    expect(rangeOf(same, windowAround(same, 200))).toEqual([0, 400])
  })
})
