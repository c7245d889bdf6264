// @vitest-environment jsdom
import { act, cleanup, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setTexts } from '../../app/texts'
import { show } from '../kit/testing'
import { LoadingScreen } from './LoadingScreen'

beforeEach(() => {
  setTexts({ locale: 'en', appName: '', messages: {} }, 'en')
  vi.useFakeTimers()
})
afterEach(() => {
  // Unmounting comes first, while the fake clock still stands, so the screen's cleanups clear the
  // same fake timers that they set.
  cleanup()
  vi.useRealTimers()
})

test('the bar moves while pages come quickly; only where nothing comes for two minutes something is said to be wrong', () => {
  const screenAt = (progress: number) => <LoadingScreen progress={progress} />
  const { rerender } = show(screenAt(0), {})
  const isAlarmed = () => screen.queryByRole('alert') !== null
  // Five minutes, a page every 400 ms.
  for (let page = 1; page <= 750; page++) {
    rerender(screenAt(page / 10))
    act(() => void vi.advanceTimersByTime(400))
  }
  // 750 steps of 400 ms make 300 seconds, well past the two-minute limit, yet each step began the
  // wait anew. The last one brought 750 / 10 = 75.
  expect([Number(screen.getByRole('progressbar').getAttribute('aria-valuenow')), isAlarmed()]).toEqual([75, false])
  // The last page came 400 ms earlier, so its wait ends within this step.
  act(() => void vi.advanceTimersByTime(120_000))
  expect(isAlarmed()).toBe(true)
  rerender(screenAt(76))
  expect(isAlarmed()).toBe(false)
})
