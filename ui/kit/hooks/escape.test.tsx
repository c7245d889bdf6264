// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react'
import { useRef } from 'react'
import { expect, test, vi } from 'vitest'
import { useEscape } from './escape'
import '../testing'
import { useLayer } from './layers'

function Selection({ end, hasDialog }: { end: () => void; hasDialog: boolean }) {
  useEscape(end)
  useLayer(hasDialog, { close() {}, dialog: useRef(null) })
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
  unmount()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(end).toHaveBeenCalledTimes(1)
})
