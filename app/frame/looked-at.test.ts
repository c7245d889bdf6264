// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { IDLE_AFTER } from '../../api/idle'
import { isInSight, onSight } from './looked-at'

afterEach(() => void vi.useRealTimers())

test('on a computer that was left on nothing counts as read until somebody is back at it', () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  const look = vi.fn()
  const end = onSight(look)
  // Moves touchedAt onto the faked clock; the module took it from the real one when it was loaded.
  window.dispatchEvent(new Event('mousemove'))
  vi.advanceTimersByTime(IDLE_AFTER - 1)
  expect(isInSight()).toBe(true)
  vi.advanceTimersByTime(1)
  expect(isInSight()).toBe(false)
  look.mockClear()
  for (let move = 0; move < 3; move++) window.dispatchEvent(new Event('mousemove'))
  // Only the first move finds nobody there and runs look; it renews touchedAt, so the other two
  // run nothing.
  expect([isInSight(), look.mock.calls.length]).toEqual([true, 1])
  end()
})
