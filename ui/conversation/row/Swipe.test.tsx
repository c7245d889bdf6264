// @vitest-environment jsdom
import { act, createEvent, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { Swipe } from './Swipe'

// The clock runs 600 ms in both presses, so the hold timer of 500 ms fires each time. Only the
// time stamps differ: after 80 ms the end calls onHold again and undoes the selection, after 600
// ms it stands.
test('a finger that stays selects; one that went up at once does not, though a busy page hears of it late', () => {
  vi.useFakeTimers()
  let isSelected = false
  const toggle = () => void (isSelected = !isSelected)
  render(
    <Swipe onReply={() => {}} onHold={toggle}>
      Hello
    </Swipe>,
  )
  const touch = (kind: 'touchStart' | 'touchEnd', timeStamp: number) => {
    const event = createEvent[kind](screen.getByText('Hello'), { touches: [{ clientX: 5, clientY: 5 }] })
    // An event's timeStamp has only a getter, so an own property has to cover it.
    Object.defineProperty(event, 'timeStamp', { value: timeStamp })
    fireEvent(screen.getByText('Hello'), event)
  }
  const press = (heldFor: number) => {
    touch('touchStart', 1000)
    act(() => void vi.advanceTimersByTime(600))
    touch('touchEnd', 1000 + heldFor)
    return isSelected
  }
  expect(press(80)).toBe(false)
  expect(press(600)).toBe(true)
  vi.useRealTimers()
})
