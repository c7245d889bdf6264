import { describe, expect, test } from 'vitest'
import { newerWindow, newestWindow, olderWindow, rangeOf, windowAround } from './window'

const messages = (count: number, from = 0) => Array.from({ length: count }, (_, index) => ({ sortDate: from + index + 1 }))

describe('the drawn part of a long list', () => {
  const all = messages(10_000)

  test('opens at the end, or at the first unread message with some before it', () => {
    expect(rangeOf(all, newestWindow(all))).toEqual([9960, 10_000])
    expect(rangeOf(all, newestWindow(all, 9000))).toEqual([8975, 10_000])
    expect(rangeOf(all, newestWindow(all, 9990))).toEqual([9960, 10_000])
    expect(rangeOf([], newestWindow([]))).toEqual([0, 0])
  })

  test('new messages belong to it while it stands at the end, older ones that are loaded do not', () => {
    const window = newestWindow(all)
    expect(rangeOf([...all, { sortDate: 20_000 }], window)).toEqual([9960, 10_001])
    expect(rangeOf([...messages(50, -50), ...all], window)).toEqual([10_010, 10_050])
  })

  test('a way to the top and back never draws more than 300 and leaves nothing out', () => {
    let window = newestWindow(all)
    const seen = new Set<number>()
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
