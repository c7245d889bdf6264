// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { closeModal, ModalStore } from '../modals'
import { openLatePage } from './late-page'

test('a page whose address came late opens at once or, where the browser keeps it back, with another press', async () => {
  // A plain object takes the place of the new window, so that the cut of its opener can be read
  // back.
  const page = { opener: window }
  const open = vi.spyOn(window, 'open').mockReturnValue(page as unknown as Window)
  expect(await openLatePage('https://pay.example/1')).toBe(true)
  expect(page.opener).toBe(null)
  expect(open).toHaveBeenLastCalledWith('https://pay.example/1', '_blank')

  open.mockReturnValue(null)
  const late = openLatePage('https://pay.example/2')
  ModalStore.getState().confirm!.onConfirm()
  expect(await late).toBe(true)
  expect(open).toHaveBeenLastCalledWith('https://pay.example/2', '_blank', expect.anything())

  const unwanted = openLatePage('https://pay.example/3')
  closeModal('confirm')
  expect(await unwanted).toBe(false)
  // One call for the first address, two for the second (kept back, then opened by the press) and
  // one for the third, where closing the question ends it.
  expect(open).toHaveBeenCalledTimes(4)
})
