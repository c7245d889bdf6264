// @vitest-environment jsdom
import { screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { show } from '../../ui/kit/testing'
import { Countdown } from './run-pages'

/**
 * The mocked hook reads this variable at each call, so the loop below moves the clock simply by
 * counting it up.
 */
let now = 0
vi.mock('../../app/account/service-time', async (original) => ({ ...(await original<object>()), useServiceNow: () => now }))

test('a screen reader hears twice that the time of an exam runs out, and nothing else', () => {
  const messages = { 'exam.countdown.remainingTime': 'Remaining time' }
  const until = 600_000
  const { rerender } = show(<Countdown until={until} />, messages)
  const heard: string[] = []
  // Ten-second steps land exactly on both announcements: at 300,000 ms five minutes are left, at
  // 540,000 ms one.
  for (now = 0; now <= until; now += 10_000) {
    rerender(<Countdown until={until} />)
    const said = screen.getByTestId('exam-countdown').previousElementSibling!.textContent!
    // Repeated text counts once, as a screen reader announces changes.
    if (said !== heard.at(-1)) heard.push(said)
  }
  expect(heard).toEqual(['', 'Remaining time ۰۵:۰۰', 'Remaining time ۰۱:۰۰', ''])
})
