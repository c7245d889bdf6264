// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { show } from '../../../../ui/kit/testing'
import { GanttChart } from './GanttChart'
import type { Span } from './tasks'

afterEach(cleanup)
Element.prototype.setPointerCapture = () => {}
HTMLCanvasElement.prototype.getContext = () => null

const day = (date: number) => new Date(2026, 4, date).getTime()
const tasks = [
  { id: 'a', name: 'Dig', start: day(4), end: day(10), progress: 20, dependencies: [] },
  { id: 'b', name: 'Plant', start: day(11), end: day(12), progress: 0, dependencies: [{ id: 'a', type: 2 }] },
]

function open(isFixed = false) {
  const [onPress, onDatesChange, onProgressChange] = [vi.fn(), vi.fn<(spans: ReadonlyMap<string, Span>) => void>(), vi.fn()]
  show(
    <GanttChart
      tasks={tasks}
      mode="Week"
      onModeChange={() => {}}
      onPress={onPress}
      side={() => null}
      corner={null}
      {...(!isFixed && { onDatesChange, onProgressChange })}
    />,
  )
  const bar = screen.getByTestId('gantt-bar-Dig')
  const drag = (from: Element, dx: number) => {
    fireEvent.pointerDown(from, { clientX: 100, button: 0 })
    fireEvent.pointerMove(bar, { clientX: 100 + dx })
    fireEvent.pointerUp(bar, { clientX: 100 + dx })
    fireEvent.click(bar)
  }
  return { bar, drag, onPress, onDatesChange, onProgressChange }
}

test('a bar is dragged by whole days with what follows it, or its end, or its progress; a press opens the task', () => {
  const { bar, drag, onPress, onDatesChange, onProgressChange } = open()
  const moved = () =>
    [...onDatesChange.mock.lastCall![0]].map(([id, { start, end }]) => [id, new Date(start).getDate(), new Date(end - 1).getDate()])
  drag(bar, 50)
  expect(moved()).toEqual([
    ['a', 6, 12],
    ['b', 13, 14],
  ])
  drag(bar.querySelector('[data-grip=end]')!, -40)
  expect(moved()).toEqual([['a', 4, 8]])
  drag(bar.querySelector('[data-grip=progress]')!, 70)
  expect(onProgressChange).toHaveBeenCalledExactlyOnceWith('a', 70)
  expect(onPress).not.toHaveBeenCalled()
  drag(bar, 2)
  expect(onPress).toHaveBeenCalledExactlyOnceWith('a')
  expect(onDatesChange).toHaveBeenCalledTimes(2)
})

test('without anybody to take the changes nothing can be dragged', () => {
  const { bar, drag, onPress } = open(true)
  const { left } = bar.style
  fireEvent.pointerDown(bar, { clientX: 100, button: 0 })
  fireEvent.pointerMove(bar, { clientX: 300 })
  expect([bar.style.left, bar.querySelector('[data-grip]')]).toEqual([left, null])
  drag(bar, 0)
  expect(onPress).toHaveBeenCalledOnce()
})
