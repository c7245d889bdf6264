// @vitest-environment jsdom
import { cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations } from '../../api'
import { closeAllModals, ModalStore } from '../../app/modals'
import { dismissNotice, NoticeStore } from '../../app/notices'
import { setTexts } from '../../app/texts'
import { checkPayments, forgetPayment, usePay, usePayments } from './payments'

const lunch = { target: 'u2', name: 'Daniel', amount: '1000', currencyCode: 'IRR' }
/**
 * An error without a tag. As the move it is a lost answer; as the service's reply it makes
 * askService give undefined, so the payment stays in the store.
 */
const silence = () => Promise.reject(new Error('no answer'))
/**
 * The tag by which askService knows that nothing was recorded, and gives null.
 */
const unknown = () => Promise.reject({ tag: 'NOT_FOUND', message: '' })

/**
 * Goes on counting through the tests, so two payments share an id only if usePay reused it.
 */
let lastRid = 0
/**
 * Sets what the service says when it is asked about a payment. A test calls it again midway to let
 * the service come back with an answer.
 */
const serve = (getWalletTransaction: () => Promise<never>) =>
  applyOperations({
    createRandomId: () => `${++lastRid}`,
    preferencesGetString: () => null,
    preferencesPutString: () => {},
    getWalletTransaction,
  })

/** Somebody opens a dialog to pay from. */
const open = (options?: Parameters<typeof usePay>[0]) => renderHook(() => usePay(options))
/**
 * The text id of the question that is open now. It can be read right after a call that isn't
 * awaited, because usePay gets as far as asking without waiting for anything.
 */
const question = () => {
  const { confirm } = ModalStore.getState()
  return confirm?.isOpen ? (confirm.textID as { id: string }).id : undefined
}

beforeAll(() => setTexts({ locale: 'en', appName: '', messages: {} }, 'en'))
beforeEach(() => serve(silence))
// Payments and notices live in stores outside the components. A lunch left without an answer would
// make the next test's lunch look like a second one and raise a question.
afterEach(() => {
  for (const { rid } of renderHook(usePayments).result.current) forgetPayment(rid)
  for (const { id } of NoticeStore.getState()) dismissNotice(id)
  closeAllModals()
  cleanup()
})

test('who presses again because no answer came pays once: under the same id, and without a question', async () => {
  const { result } = open()
  const move = vi.fn(silence)
  // Both presses come from one hook. The first leaves the payment in the store under the id that
  // the hook remembers, so the second finds it as its own and takes that id again.
  for (let times = 0; times < 2; times++) await expect(result.current(lunch, move)).rejects.toThrow('no answer')
  // The id is the argument of the move, so equal arguments mean equal ids.
  expect(move.mock.calls[0]).toEqual(move.mock.calls[1])
  expect(question()).toBeUndefined()
})

// The columns are the title, what differs from the first payment, what the service says of the
// first one in between, and whether a question is expected.
test.each<[string, Partial<typeof lunch>, (() => Promise<never>) | undefined, boolean]>([
  ['the same', {}, undefined, true],
  ['the same, of which the service knows nothing', {}, unknown, false],
  ['another amount', { amount: '2000' }, undefined, false],
  ['somebody else', { target: 'u3' }, undefined, false],
  ['another currency', { currencyCode: 'USD' }, undefined, false],
])('a payment is on its way, and somebody pays %s', async (_, changes, known, isAsked) => {
  await expect(open().result.current(lunch, silence)).rejects.toThrow('no answer')
  if (known) {
    serve(known)
    // The service doesn't know the first payment, so it is marked as lost, and usePay passes over
    // lost ones when it looks for an equal.
    await checkPayments()
  }
  const move = vi.fn(async () => '4711')
  // A second dialog has no id of its own yet, so an equal payment counts as somebody paying again.
  // The call isn't awaited, since it may be waiting for the answer to the question.
  const paid = open().result.current({ ...lunch, ...changes }, move)
  expect(question()).toBe(isAsked ? 'wallet.payAgain' : undefined)
  // Closing the question counts as a no, which gives null without a move.
  closeAllModals()
  expect(await paid).toBe(isAsked ? null : '4711')
  expect(move).toHaveBeenCalledTimes(isAsked ? 0 : 1)
})

test.each([
  ['nothing was recorded', unknown, 'NOT_FOUND'],
  ['nobody knows', silence, 'TIMEOUT'],
])('of a payment that found no connection its dialog says that %s', async (_, known, tag) => {
  serve(known)
  // The move fails with TIMEOUT both times. When the service then says NOT_FOUND, pay throws that
  // tag instead; when the service is silent too, the first error passes through.
  await expect(open().result.current(lunch, () => Promise.reject({ tag: 'TIMEOUT' }))).rejects.toMatchObject({ tag })
})

test('where an Enter is soon pressed, nothing is paid without a yes', async () => {
  const { result } = open({ isAsked: true })
  const move = vi.fn(async () => '4711')
  for (const isMeant of [false, true]) {
    const paid = result.current(lunch, move)
    expect(question()).toBe('wallet.confirmPayment')
    // The yes is given before the dialogs are closed. In the first round there is just the
    // closing, and nothing is paid.
    if (isMeant) ModalStore.getState().confirm!.onConfirm()
    closeAllModals()
    expect(await paid).toBe(isMeant ? '4711' : null)
    expect(move).toHaveBeenCalledTimes(isMeant ? 1 : 0)
  }
})

test.each<[string, () => Promise<string>, () => Promise<never>, string[]]>([
  ['was made', async () => '4711', silence, ['wallet.paid']],
  ['was refused', silence, unknown, ['wallet.notPaid']],
  ['is on its way still', silence, silence, []],
])('whoever has closed the dialog hears of a payment that %s', async (_, move, known, told) => {
  serve(known)
  const { result, unmount } = open()
  // The outcome arrives after the unmount, when there is no dialog left to show it. The hook then
  // gives null instead of throwing, and a notice tells the result unless the payment is still in
  // the store.
  const paid = result.current(lunch, () => Promise.resolve().then(move))
  unmount()
  await paid
  expect(NoticeStore.getState().map(({ textId }) => textId)).toEqual(told)
})

test.each<[string, () => Promise<never>, string]>([
  ['has arrived', async () => ({ reference: '4711' }) as never, 'wallet.paid'],
  ['has not arrived', unknown, 'wallet.notPaid'],
])('of a payment without an answer that %s people hear once the service can be asked, and then no more', async (_, known, told) => {
  await expect(open().result.current(lunch, silence)).rejects.toThrow('no answer')
  serve(known)
  await checkPayments()
  expect(NoticeStore.getState().map(({ textId }) => textId)).toEqual([told])
  for (const { id } of NoticeStore.getState()) dismissNotice(id)
  // A second check finds nothing to ask about: a payment that arrived was forgotten, and one that
  // didn't is marked as lost and left out.
  await checkPayments()
  expect(NoticeStore.getState()).toEqual([])
})
