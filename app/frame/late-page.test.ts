// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { closeModal, ModalStore } from '../modals'
import { openLatePage } from './late-page'

test('a page whose address came late opens with another press, since browsers would keep it back', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const activation = { isActive: true }
  Object.defineProperty(navigator, 'userActivation', { value: activation })
  expect(await openLatePage('https://pay.example/1')).toBe(true)
  expect(open).toHaveBeenCalledTimes(1)

  activation.isActive = false
  const late = openLatePage('https://pay.example/2')
  expect(open).toHaveBeenCalledTimes(1)
  ModalStore.getState().confirm!.onConfirm()
  expect(await late).toBe(true)
  expect(open).toHaveBeenLastCalledWith('https://pay.example/2', '_blank', expect.anything())

  const unwanted = openLatePage('https://pay.example/3')
  closeModal('confirm')
  expect(await unwanted).toBe(false)
  expect(open).toHaveBeenCalledTimes(2)
})
