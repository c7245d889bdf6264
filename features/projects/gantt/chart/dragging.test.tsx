// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { show } from '../../../../ui/kit/testing'
import { GanttChart } from './GanttChart'
import type { GanttOptions } from './options'
import type { PopupContent } from './popup'
import type { Span } from './tasks'

// Without this the bars of an earlier test would stay in the page, and looking one up by its test
// id would find several.
afterEach(cleanup)
// jsdom has no pointer capture, so calling it would throw.
Element.prototype.setPointerCapture = () => {}
HTMLCanvasElement.prototype.getContext = () => null

/**
 * Months count from 0, so 4 is May.
 */
const day = (date: number) => new Date(2026, 4, date).getTime()
const tasks = [
  { id: 'a', name: 'Dig', start: day(4), end: day(10), progress: 20, dependencies: [] },
  { id: 'b', name: 'Plant', start: day(11), end: day(12), progress: 0, dependencies: [{ id: 'a', type: 2 }] },
]

/**
 * With `isFixed` both handlers for changes are left out, and that alone makes the chart fixed.
 */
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
  // The press may begin on a grip, but moving and releasing happen on the bar. The click at the
  // end is what a browser sends after a release, so a drag has to be told from a press.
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
  // The tasks given to the chart never change here, so every drag starts again from the 4th to the
  // 10th.
  const moved = () =>
    [...onDatesChange.mock.lastCall![0]].map(([id, { start, end }]) => [id, new Date(start).getDate(), new Date(end - 1).getDate()])
  drag(bar, 50)
  expect(moved()).toEqual([
    ['a', 6, 12],
    ['b', 13, 14],
  ])
  // Moving an end leaves the followers alone, so b is missing from the map.
  drag(bar.querySelector('[data-grip=end]')!, -40)
  expect(moved()).toEqual([['a', 4, 8]])
  drag(bar.querySelector('[data-grip=progress]')!, 70)
  expect(onProgressChange).toHaveBeenCalledExactlyOnceWith('a', 70)
  expect(onPress).not.toHaveBeenCalled()
  // Two px are too little for a drag, so this click counts as a press and the dates are handed
  // over no third time.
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
  // A bar that can't be dragged can still be pressed.
  drag(bar, 0)
  expect(onPress).toHaveBeenCalledOnce()
})

test('a chart tells what its maker wants of a bar, with a button of his own; what cannot be drawn is written down', async () => {
  // However busy the machine is, the second press comes soon.
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(5000)
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const [onPress, onDoublePress, onAction] = [vi.fn(), vi.fn(), vi.fn()]
  const broken = { ...tasks[0]!, id: 'c', name: 'Lost', start: null }
  const wrong = { ...tasks[0]!, id: 'd', name: 'Wrong', invalid: true }
  const popup: PopupContent = ({ task, set_title, add_action }) => {
    // Dig covers seven days, of which the 5th and 6th are ignored: 5 + 2.
    set_title(`${task.actual_duration} + ${task.ignored_duration}`)
    add_action('Ask', ({ id }) => onAction(id))
  }
  const options: Partial<GanttOptions> = { infinite_padding: false, language: 'en', popup, ignore: [new Date(day(5)), new Date(day(6))] }
  show(
    <GanttChart
      {...{ onPress, onDoublePress, options, mode: 'Day', onModeChange() {}, side: () => null, corner: null }}
      tasks={[...tasks, broken, wrong]}
    />,
  )
  // Other messages may be logged too, so only those about tasks are compared. The task marked
  // invalid gets no bar and no message either.
  expect(log.mock.calls.filter(([text]) => String(text).includes('task'))).toEqual([['task "c" doesn\'t have a start date']])
  expect(screen.queryByTestId('gantt-bar-Wrong')).toBeNull()
  fireEvent.click(screen.getByTestId('gantt-bar-Dig'))
  screen.getByText('5 + 2')
  fireEvent.click(screen.getByRole('button', { name: 'Ask' }))
  fireEvent.click(screen.getByTestId('gantt-bar-Dig'))
  // Two clicks on the bar make one press and one double press, not two presses.
  expect([onPress, onDoublePress, onAction].map((called) => called.mock.calls)).toEqual([[['a']], [['a']], [['a']]])
  vi.restoreAllMocks()
})
