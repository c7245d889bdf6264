// @vitest-environment jsdom
import { act, createEvent, fireEvent, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { applyOperations, type JsDialog } from '../../../api'
import { getMessages, loadTexts } from '../../../app/texts'
import { show } from '../../kit/testing'
import { RecentList } from './RecentList'

// The fake clock would otherwise stay on after the test, also when it fails half-way.
afterEach(() => vi.useRealTimers())

test('a long press selects; a short one opens, also where a busy page hears of its end late', async () => {
  await loadTexts('en')
  const bound = () => ({ unbind() {} })
  applyOperations({ getUid: () => 1, getGroup: () => null, getUser: () => null, bindGroup: bound, bindUser: bound, bindTyping: bound })
  const anna = { peer: { type: 'user', id: 2, key: 'u2' }, title: 'Anna' }
  const dialog = { peer: anna, type: 'private', text: 'Hello', date: '', counter: 0, parentId: null } as unknown as JsDialog
  const open = vi.fn()
  show(
    <MemoryRouter>
      <RecentList rows={[{ kind: 'dialog', key: 'u2', dialog }]} open={open} networkName="" />
    </MemoryRouter>,
    getMessages(),
  )
  const row = screen.getByTestId('recent-item')
  // Only now, after the texts have been awaited in real time. The list sets its timer at the
  // press, so that one already runs on the fake clock.
  vi.useFakeTimers()
  const press = (heldFor: number) => {
    // The list measures a press by the events' own time stamps, so these are set by hand, apart
    // from the clock.
    const at = (kind: 'pointerDown' | 'pointerUp', timeStamp: number) => {
      const event = createEvent[kind](row, { button: 0 })
      Object.defineProperty(event, 'timeStamp', { value: timeStamp })
      fireEvent(row, event)
    }
    at('pointerDown', 1000)
    // Past the 400 ms of the list in both cases: even the short press is selected for a moment,
    // and its end has to undo that.
    act(() => void vi.advanceTimersByTime(500))
    at('pointerUp', 1000 + heldFor)
    fireEvent.click(row)
    return [open.mock.calls.length, row.getAttribute('aria-selected')]
  }
  // After 80 ms the selection is taken back and the click opens. After 500 ms it stays and the
  // click is ignored, so the count remains 1.
  expect(press(80)).toEqual([1, 'false'])
  expect(press(500)).toEqual([1, 'true'])
})
