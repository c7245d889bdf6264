// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react'
import { useRef } from 'react'
import { expect, test, vi } from 'vitest'
import { useEscape } from './escape'
import '../testing'
import { useLayer } from './layers'

function Selection({ end, hasDialog }: { end: () => void; hasDialog: boolean }) {
  // Stands before the layer in this component, but that doesn't matter: whether something covers
  // the page is asked at the key press, not when the listener is added.
  useEscape(end)
  // The ref stays empty, yet the layer counts as covering the page, since having a `dialog` ref at
  // all is enough for that.
  useLayer(hasDialog, { close() {}, dialog: useRef(null) })
  // Stops the key on its way up, so `end` can be reached only by a listener that hears it on the
  // way down.
  return (
    <button type="button" onKeyDown={(event) => event.stopPropagation()}>
      keeps its keys
    </button>
  )
}

test('Escape ends what is on the page, but a dialog above it first', () => {
  const end = vi.fn()
  const { container, rerender, unmount } = render(<Selection end={end} hasDialog />)
  const button = container.querySelector('button')!
  fireEvent.keyDown(button, { key: 'Escape' })
  expect(end).not.toHaveBeenCalled()
  rerender(<Selection end={end} hasDialog={false} />)
  fireEvent.keyDown(button, { key: 'a' })
  fireEvent.keyDown(button, { key: 'Escape' })
  expect(end).toHaveBeenCalledTimes(1)
  // The listener must go with the component: the Escape after this leaves the count at 1.
  unmount()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(end).toHaveBeenCalledTimes(1)
})

function Discussion({ end, onKeyDown }: { end: () => void; onKeyDown: () => void }) {
  const dialog = useRef<HTMLDivElement>(null)
  const bar = useRef<HTMLDivElement>(null)
  useLayer(true, { close() {}, dialog })
  // The bar lies within the open dialog, so that dialog doesn't count as covering it and Escape
  // gets through to `end`.
  useEscape(end, bar)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: as dialogs do
    <div ref={dialog} onKeyDown={onKeyDown}>
      <div ref={bar} />
    </div>
  )
}

test('what is shown in a dialog ends before it', () => {
  const [end, close] = [vi.fn(), vi.fn()]
  const { container } = render(<Discussion end={end} onKeyDown={close} />)
  fireEvent.keyDown(container.firstElementChild!, { key: 'Escape' })
  // One call and none: the key is stopped at the window, before the dialog's own handler could
  // hear it and close as well.
  expect([end.mock.calls.length, close.mock.calls.length]).toEqual([1, 0])
})
