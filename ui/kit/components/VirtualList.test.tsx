// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { show } from '../testing'
import { rowAt, startsOf } from './row-places'
import { VirtualList } from './VirtualList'

// Without this the list of an earlier test would still be in the page, and `getByTestId` throws
// when it finds two.
afterEach(cleanup)

// Heights of 60, 40 and 20 put the rows at 0, 60 and 100. A row owns its first pixel, and places
// outside the list go to the nearest row.
test.each([
  [-50, 0],
  [0, 0],
  [59, 0],
  [60, 1],
  [99, 1],
  [100, 2],
  [5000, 2],
])('at %i px stands row %i', (place, row) => {
  expect(
    rowAt(
      startsOf(3, (index) => [60, 40, 20][index]!),
      place,
    ),
  ).toBe(row)
})

test('a list of any length draws what is in sight and asks for more near its end', () => {
  const more = vi.fn()
  const items = Array.from({ length: 50_000 }, (_, index) => index)
  show(
    <VirtualList items={items} keyOf={(item) => item} rowHeight={50} onEndReached={more} testId="list">
      {(item) => <span>{item}</span>}
    </VirtualList>,
  )
  const area = screen.getByTestId('list')
  // jsdom lays nothing out and would report a height of 0.
  Object.defineProperty(area, 'clientHeight', { value: 600 })
  // At 50 px each this is row 20000. With the default margin of 400 px, rows 19992 to 20020 are
  // drawn, 29 in all.
  area.scrollTop = 1_000_000
  fireEvent.scroll(area)
  expect(screen.getAllByRole('listitem').length).toBeLessThan(40)
  expect(screen.getByText('20000')).toBeTruthy()
  expect(more).not.toHaveBeenCalled()
  area.scrollTop = 50_000 * 50 - 600
  fireEvent.scroll(area)
  expect(screen.getByText('49999')).toBeTruthy()
  expect(more).toHaveBeenCalled()
})

test('rows that come further up leave those in sight where they are; another order begins where it was', () => {
  const draw = (items: readonly number[]) => (
    <VirtualList items={items} keyOf={(item) => item} rowHeight={50} testId="list">
      {(item) => <span>{item}</span>}
    </VirtualList>
  )
  const items = Array.from({ length: 1000 }, (_, index) => index)
  const { rerender } = show(draw(items))
  const area = screen.getByTestId('list')
  // This is 10 px into row 100. Three rows added above push it down by 150 px, hence 5160.
  area.scrollTop = 5010
  fireEvent.scroll(area)
  rerender(draw([-3, -2, -1, ...items]))
  expect(area.scrollTop).toBe(5160)
  // Row 100 is now followed by 99 and not 101, so the list counts as another one and the scroll
  // position isn't corrected.
  rerender(draw([...items].reverse()))
  expect(area.scrollTop).toBe(5160)
})
