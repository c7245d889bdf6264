// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useEscape } from './escape'

test('Escape ends what is on the page, but a dialog above it first', () => {
  const end = vi.fn()
  const Selection = ({ hasDialog }: { hasDialog: boolean }) => {
    useEscape(end)
    return (
      <>
        <button type="button" onKeyDown={(event) => event.stopPropagation()}>
          keeps its keys
        </button>
        {hasDialog && <div role="dialog" />}
      </>
    )
  }
  const { container, rerender, unmount } = render(<Selection hasDialog />)
  const button = container.querySelector('button')!
  fireEvent.keyDown(button, { key: 'Escape' })
  expect(end).not.toHaveBeenCalled()
  rerender(<Selection hasDialog={false} />)
  fireEvent.keyDown(button, { key: 'a' })
  fireEvent.keyDown(button, { key: 'Escape' })
  expect(end).toHaveBeenCalledTimes(1)
  unmount()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(end).toHaveBeenCalledTimes(1)
})
