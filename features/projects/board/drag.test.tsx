// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { type Dragged, useDragSource, useDropTarget } from './drag'

const dropped = vi.fn()
const task: Dragged = { kind: 'task', rid: '7' }
function Board() {
  const source = useDragSource(task, true)
  // Takes tasks alone and gives 3 as the edge wherever the pointer is, so that the same 3 has to
  // reach the drop handler.
  const list = useDropTarget(
    ({ kind }) => kind === 'task',
    () => 3,
    dropped,
  )
  return (
    <>
      <b {...source.props} />
      <ul {...list.props}>
        <li />
      </ul>
    </>
  )
}

test('a task may be let go of as soon as it is over a card, before the pointer moves on', () => {
  const { container } = render(<Board />)
  const [card, inList] = [container.querySelector('b')!, container.querySelector('li')!]
  const dataTransfer = { setData: () => {} }
  // Whoever takes it says so by preventing what the browser would do.
  expect(fireEvent.dragEnter(inList, { dataTransfer })).toBe(true)
  // Before this event nothing is held as dragged, which is why the same dragEnter was left to the
  // browser above.
  fireEvent.dragStart(card, { dataTransfer })
  expect(fireEvent.dragEnter(inList, { dataTransfer })).toBe(false)
  fireEvent.drop(inList, { dataTransfer })
  expect(dropped).toHaveBeenCalledWith(task, 3)
})
