import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createReadMarking } from './read-marking'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('reading is told once a pause, and only forwards', () => {
  const tell = vi.fn()
  const marking = createReadMarking(tell)
  for (const date of [11, 12, 13]) marking.see(date, 10, 20 - date)
  vi.advanceTimersByTime(199)
  expect(tell).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(tell.mock.calls).toEqual([[13, 7]])
  marking.see(12, 10, 8)
  marking.see(14, 15, 6)
  vi.runAllTimers()
  expect(tell).toHaveBeenCalledTimes(1)
  marking.see(16, 10, 4)
  marking.end()
  expect(tell).toHaveBeenLastCalledWith(16, 4)
})

test('what could not be told is tried three times, then with the next message', () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const tell = vi.fn(() => {
    throw new Error('closed')
  })
  const marking = createReadMarking(tell)
  marking.see(11, 10, 0)
  vi.advanceTimersByTime(200 + 1000 + 1999)
  expect(tell).toHaveBeenCalledTimes(2)
  vi.runAllTimers()
  expect(tell).toHaveBeenCalledTimes(3)
  marking.see(11, 10, 0)
  vi.runAllTimers()
  expect(tell).toHaveBeenCalledTimes(6)
})
