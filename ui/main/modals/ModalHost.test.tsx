// @vitest-environment jsdom
import { act, cleanup, configure, fireEvent, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { ask, closeAllModals, openModal } from '../../../app/modals'
import { NoticeStore } from '../../../app/notices'
import { getMessages, loadTexts } from '../../../app/texts'
import { show } from '../../kit/testing'
import { ModalHost } from './ModalHost'

// Dialogs and tables are fetched on first use, on a machine that may be busy.
configure({ asyncUtilTimeout: 10_000 })

beforeAll(() => loadTexts('en'))
afterEach(() => {
  act(closeAllModals)
  cleanup()
})

const host = (
  <MemoryRouter>
    <ModalHost />
  </MemoryRouter>
)

test('a dialog opened from a dialog lies on top, and Escape closes one at a time', async () => {
  const answered = vi.fn()
  show(host, getMessages())
  act(() => void ask({ id: 'modals.confirm.deleteSubsystem', values: { name: 'Pine', type: 'project' } }).then(answered))
  // The kind of group is a word of the language, not its code.
  await screen.findByText('Delete «Pine» project?')
  act(() => openModal('info', { text: 'Read this' }))
  await screen.findByText('Read this')

  fireEvent.keyDown(document.activeElement!, { key: 'Escape' })
  await waitFor(() => expect(screen.queryByText('Read this')).toBeNull())
  expect(answered).not.toHaveBeenCalled()
  await waitFor(() => expect(screen.getByTestId('confirm-modal').contains(document.activeElement)).toBe(true))
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' })
  await waitFor(() => expect(answered).toHaveBeenCalledExactlyOnceWith(false))
})

test('a dialog that is not built yet says so and leaves nothing open', async () => {
  show(host, getMessages())
  act(() => openModal('unknown' as 'settings'))
  await waitFor(() => expect(NoticeStore.getState().map(({ textId }) => textId)).toContain('willBeImplementedSoon'))
  expect(screen.queryByRole('dialog')).toBeNull()
})
