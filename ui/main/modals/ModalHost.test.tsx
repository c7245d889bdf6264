// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { act, cleanup, configure, fireEvent, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { applyOperations, type JsWalletAccount } from '../../../api'
import { ask, closeAllModals, closeModal, ModalStore, openModal } from '../../../app/modals'
import { NoticeStore } from '../../../app/notices'
import { getMessages, loadTexts } from '../../../app/texts'
import { show } from '../../kit/testing'
import { takeKept } from './kept'
import { ModalHost } from './ModalHost'

// Dialogs and tables are fetched on first use, on a machine that may be busy.
configure({ asyncUtilTimeout: 10_000 })

beforeAll(() => loadTexts('en'))
// The dialogs live in a store outside React, so unmounting alone would leave them open for the
// next test.
afterEach(() => {
  act(closeAllModals)
  cleanup()
})

/**
 * ModalHost reads the address with useLocation, which throws outside a router.
 */
const host = (
  <MemoryRouter>
    <ModalHost />
  </MemoryRouter>
)

test('a dialog opened from a dialog lies on top, and Escape closes one at a time', async () => {
  const answered = vi.fn()
  show(host, getMessages())
  // The promise of ask is the thing watched here: it must settle once, with false, when its own
  // dialog is dismissed.
  act(() => void ask({ id: 'modals.confirm.deleteSubsystem', values: { name: 'Pine', type: 'project' } }).then(answered))
  // The kind of group is a word of the language, not its code.
  await screen.findByText('Delete «Pine» project?')
  act(() => openModal('info', { text: 'Read this' }))
  await screen.findByText('Read this')

  fireEvent.keyDown(document.activeElement!, { key: 'Escape' })
  await waitFor(() => expect(screen.queryByText('Read this')).toBeNull())
  // The first Escape reached only the upper dialog; the question below is still unanswered.
  expect(answered).not.toHaveBeenCalled()
  // The next Escape is sent to the focused element, so focus has to be back inside the question
  // first.
  await waitFor(() => expect(screen.getByTestId('confirm-modal').contains(document.activeElement)).toBe(true))
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' })
  await waitFor(() => expect(answered).toHaveBeenCalledExactlyOnceWith(false))
})

test('a dialog that is not built yet says so and leaves nothing open', async () => {
  show(host, getMessages())
  // The cast lets a name through for which no dialog is registered; the host then shows a notice
  // and closes the entry again.
  act(() => openModal('unknown' as 'settings'))
  await waitFor(() => expect(NoticeStore.getState().map(({ textId }) => textId)).toContain('willBeImplementedSoon'))
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a late answer is for the dialog that waited for it: it closes no other, and a refusal brings back what was typed', async () => {
  let answer = (_reference: string) => {}
  let refuse = (_reason: Error) => {}
  applyOperations({
    getWalletAccounts: async () => [{ accountNumber: '1', currencyCode: 'IRR', balance: '5', typeCode: 'WAL_BAL' } as JsWalletAccount],
    // Each call replaces both callbacks, so answer and refuse settle the latest request. Lunch has
    // to be answered before Dinner is sent.
    createVoucher: () =>
      new Promise((resolve, reject) => {
        answer = resolve
        refuse = reject
      }),
    bindUpdateProcessor: () => ({ unbind() {} }),
    bindConnectState: () => ({ unbind() {} }),
  })
  show(host, getMessages())
  const begin = async (title: string) => {
    act(() => openModal('walletActions', {}))
    fireEvent.change(await screen.findByTestId('voucher-title'), { target: { value: title } })
    fireEvent.change(screen.getByTestId('voucher-amount'), { target: { value: '5000' } })
  }
  // The dialog closes while its request is still pending, so the outcome arrives when another
  // opening of the same name is on the screen.
  const sendAndClose = () => {
    fireEvent.click(screen.getByTestId('voucher-create'))
    act(() => closeModal('walletActions'))
  }
  await begin('Lunch')
  sendAndClose()
  await begin('Dinner')
  // This settles Lunch while Dinner is open. Closing compares the opening, not just the name, so
  // Dinner stays.
  await act(async () => answer('1'))
  expect(ModalStore.getState().walletActions!.isOpen).toBe(true)

  sendAndClose()
  await begin('Supper')
  // Now Dinner's request fails while Supper is being written: Dinner is kept to wait, and Supper
  // remains in front.
  await act(async () => refuse(new Error('refused')))
  // It waits for the dialog that is being written in, also when the page goes before that is done.
  const titles = (await takeKept()).map(({ written }) => (written.get('terms')!.typed as { terms: { title: string } }).terms.title)
  // Lunch is absent because it succeeded. Sorting makes the check independent of the order in
  // which they were kept.
  expect(titles.sort()).toEqual(['Dinner', 'Supper'])
  expect(screen.getByTestId('voucher-title')).toHaveProperty('value', 'Supper')
  // Whoever goes on with the one finds the other in its place.
  const goOn = () => fireEvent.click(screen.getByRole('button', { name: 'Continue' }))
  goOn()
  await screen.findByDisplayValue('Dinner')
  goOn()
  await screen.findByDisplayValue('Supper')
})
