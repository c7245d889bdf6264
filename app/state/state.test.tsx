// @vitest-environment jsdom
import { act, render } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { Bus } from './bus'
import { follow } from './follow'
import { createStore } from './store'
import { useSelected } from './use-store'

type Count = { type: 'ADD'; by: number } | { type: 'OTHER' }
const counter = () =>
  createStore<{ sum: number }, Count>({
    initial: { sum: 0 },
    // OTHER gives back the very same object, so a store can tell that nothing changed and its
    // listeners stay silent.
    reduce: (state, action) => (action.type === 'ADD' ? { sum: state.sum + action.by } : state),
  })

test('when a dispatch returns, all stores hold their new state and all listeners have run', () => {
  const bus = new Bus<Count>()
  const [first, second] = [bus.register(counter()), bus.register(counter())]
  const seen: number[] = []
  // The listener sits on the first store but reads the second: were listeners run before every
  // store had reduced, it would see 0 here instead of 2.
  first.subscribe(() => seen.push(second.getState().sum))
  bus.dispatch({ type: 'ADD', by: 2 })
  expect(seen).toEqual([2])
  bus.dispatch({ type: 'OTHER' })
  expect(seen).toEqual([2])
})

test('a dispatch from a reducer is refused, one from a listener goes through', () => {
  const bus = new Bus<Count>()
  const store = bus.register(counter())
  // Without this flag the listener would answer its own dispatch without end. With it the sum goes
  // 0, 1, 2.
  let isFirst = true
  store.subscribe(() => {
    if (isFirst) {
      isFirst = false
      bus.dispatch({ type: 'ADD', by: 1 })
    }
  })
  bus.dispatch({ type: 'ADD', by: 1 })
  expect(store.getState().sum).toBe(2)

  // Registered after the counter, so the counter has already taken the action when this reducer
  // throws.
  bus.register(
    createStore<number, Count>({
      initial: 0,
      reduce: (state) => {
        bus.dispatch({ type: 'OTHER' })
        return state
      },
    }),
  )
  expect(() => bus.dispatch({ type: 'ADD', by: 1 })).toThrow('while ADD was being reduced')
  // The refused dispatch isn't rolled back: the counter went from 2 to 3 before the second store's
  // reducer threw.
  expect(store.getState().sum).toBe(3)
})

type Listed = { list: { id: number }[]; other: number }
const listed = createStore<Listed, { type: string }>({
  initial: { list: [{ id: 1 }], other: 0 },
  // SAME builds a new list with equal content and changes a field that the view doesn't select, so
  // comparing by reference would render again.
  reduce: (state, { type }) => (type === 'SAME' ? { list: [{ id: 1 }], other: state.other + 1 } : { ...state, list: [{ id: 2 }] }),
})
let renders = 0
function View({ add }: { add: number }) {
  renders++
  const ids = useSelected(listed, ({ list }) => list.map(({ id }) => id + add))
  const count = useSelected(listed, (state) => state.list.length)
  return `${ids.join()} ${count}`
}

test('a component renders again only when what it shows has changed', () => {
  const { container, rerender } = render(<View add={0} />)
  act(() => listed.dispatch({ type: 'SAME' }))
  expect(renders).toBe(1)
  act(() => listed.dispatch({ type: 'CHANGE' }))
  expect([renders, container.textContent]).toEqual([2, '2 1'])
  // The store stands still here and only the selector's closure changes: 2 + 10 must give 12, not
  // the earlier selection.
  rerender(<View add={10} />)
  expect(container.textContent).toBe('12 1')
})

test('what took work to read is followed on for some minutes, and read anew after that', () => {
  vi.useFakeTimers()
  let deliver: (value: number) => void = () => {}
  const unbind = vi.fn()
  const bind = vi.fn((next: typeof deliver) => {
    deliver = next
    return { unbind }
  })
  const store = follow(
    bind,
    () => 0,
    () => true,
  )
  // Subscribes and leaves at once, which starts the five minutes of lingering. The value delivered
  // next arrives while nobody listens and is still kept.
  store.subscribe(() => {})()
  deliver(5)
  vi.advanceTimersByTime(60_000)
  // Coming back after one minute cancels the pending end, so the hour that follows neither unbinds
  // nor binds a second time.
  const leave = store.subscribe(() => {})
  vi.advanceTimersByTime(3_600_000)
  expect([store.getState(), bind.mock.calls.length, unbind.mock.calls.length]).toEqual([5, 1, 0])
  leave()
  vi.advanceTimersByTime(3_600_000)
  // The end has dropped the 5, so the state is asked from the second argument again, which gives
  // 0.
  expect([store.getState(), unbind.mock.calls.length]).toEqual([0, 1])
  vi.useRealTimers()
})
