// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { NoticeStore } from '../../../app/notices'
import { useRequest } from './request'

/**
 * No dialog context is put around it, so unmounting is what turns the failure into a notice.
 */
function Dialog({ work }: { work: () => Promise<void> }) {
  const { error, run } = useRequest('Not saved', work)
  return (
    <button type="button" onClick={() => void run()}>
      {error ? 'failed' : 'save'}
    </button>
  )
}

test('what fails is said in the dialog, and by a notice where that was closed meanwhile', async () => {
  let refuse = () => {}
  // Each press makes a new promise and points `refuse` at it, so one call rejects the latest try.
  const work = () => new Promise<void>((_, reject) => (refuse = () => reject(new Error('refused'))))
  const { unmount } = render(<Dialog work={work} />)
  const notices = () => NoticeStore.getState().map(({ textId }) => textId)
  act(() => screen.getByText('save').click())
  await act(async () => refuse())
  screen.getByText('failed')
  expect(notices()).toEqual([])
  act(() => screen.getByText('failed').click())
  unmount()
  // Unmounting has set `isDrawn` to false, so the `catch` of `run` calls `tell` instead of
  // `setError`.
  await act(async () => refuse())
  expect(notices()).toEqual(['common.simpleError'])
})
