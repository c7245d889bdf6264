// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { hearLiveUpdate, serviceNow, useServiceNow } from './service-time'

const NOON = Date.UTC(2026, 0, 1, 12)
const HOUR = 3_600_000

// The computer's clock starts at 13:00 while the service says 12:00, so in both tests the own
// clock is an hour ahead.
beforeEach(() => void vi.useFakeTimers({ now: NOON + HOUR }))
afterEach(() => void vi.useRealTimers())

test('after a sleep, in which the page counts nothing, the service is asked for its time', () => {
  let service = NOON
  const tell = () => hearLiveUpdate(`{"headerKey":7,"updateDate":${service}}`)
  // As the engine does, which thinks that somebody is there.
  let isVisible = true
  // Tells the time only on the change from hidden to visible, so the page has to report hidden
  // first.
  const onAppVisible = () => {
    if (!isVisible) tell()
    isVisible = true
  }
  applyOperations({ onAppVisible, onAppHidden: () => (isVisible = false) } as unknown as Operations)
  tell()
  const { result } = renderHook(useServiceNow)
  // The own clock is an hour ahead.
  expect([serviceNow(), result.current]).toEqual([NOON, NOON])

  service += 2 * HOUR
  // Moves the date but not `performance.now()`: the gap between them jumps by two hours, and
  // `tick` takes more than two seconds for a sleep.
  vi.setSystemTime(Date.now() + 2 * HOUR)
  act(() => void vi.advanceTimersByTime(2000))
  expect(result.current).toBeGreaterThanOrEqual(NOON + 2 * HOUR)
})

test('a start without a network goes by the gap between the clocks, until the service tells a newer one', async () => {
  const startAgain = async () => {
    vi.resetModules()
    return import('./service-time')
  }
  ;(await startAgain()).hearLiveUpdate(`{"headerKey":7,"updateDate":${Date.now() - HOUR}}`)
  // A fresh module has no `start`, so this answer rests on the stored gap of -3600000.
  const next = await startAgain()
  expect(next.serviceNow()).toBe(Date.now() - HOUR)

  // Somebody has set the computer's clock right in the meantime.
  next.hearLiveUpdate(`{"headerKey":7,"updateDate":${Date.now()}}`)
  // The last module knows the time only through storage, so the new gap of 0 has to be there.
  expect([next.serviceNow(), (await startAgain()).serviceNow()]).toEqual([Date.now(), Date.now()])
})
