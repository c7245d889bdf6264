/*
 * Takes two people through a shared book of transactions, a wallet that is charged, a transfer and
 * a payment request, and checks on each page what the other one did. All tests share one program
 * and its two pages and run in the order they stand in: each begins with the dialogs, balance and
 * conversation the one before has left, so none can run alone or be moved. What travels between
 * the pages is polled or waited for, because it arrives some time after the press that caused it.
 * Where an answer has to be late, the program holds it back until the test lets it go.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Vouchers } from '../../engine/schema'
import { WAIT } from '../../ui/kit/page/hands'
import { openPair, type Program, startProgram } from '../program'

// An office's money: a book that two people keep, one of them on a phone, and what they pay each other.

let program: Program
let sara: Page
/**
 * Replaced in the wallet test by the page that returns from the payment. A locator made from the
 * old page doesn't follow, so build locators after that point or inside the helpers.
 */
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  ;[sara, daniel] = await openPair(program)
})
// If the start itself failed, `program` is still undefined; the `?.` keeps a second error from
// covering the first.
afterAll(() => program?.close())

/** Their last message may name others. */
const row = (page: Page, name: string) => page.getByRole('option', { name: new RegExp(`^${name}`) })

/**
 * Reads once and doesn't wait for a certain value, so callers poll it.
 */
const total = (page: Page, id: 'IN' | 'OUT' | 'balance') => page.getByTestId(`finance-total-${id}`).innerText()

test('what one writes down and corrects, the other sees in the same money', async () => {
  await sara.getByTestId('create-group-button').click()
  await sara.getByTestId('group-type-finance').click()
  await sara.getByTestId('createGroup-groupName').fill('تنخواه')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('createGroup-contact').filter({ hasText: 'Daniel' }).click()
  await sara.getByTestId('create-group-confirm-button').click()

  // Saving with no amount must show the message and keep the dialog open; the same dialog is then
  // filled in.
  await sara.getByTestId('finance-add-OUT').click()
  await sara.getByTestId('transaction-save').click()
  await sara.getByTestId('transaction-modal').getByText('لطفاً عدد وارد کنید').waitFor()
  // Typed key by key, in Persian digits: ۱۲۰۰ here has to be 1,200 on the other page.
  await sara.getByTestId('transaction-amount').pressSequentially('۱۲۰۰')
  await sara.getByTestId('transaction-description').fill('Tea')
  // Some press everything twice, and meet the dialog as it fades out.
  await sara.emulateMedia({ reducedMotion: 'no-preference' })
  // A second save would leave two rows with Tea, and the clicks on that text further down accept a
  // single match only.
  await sara.getByTestId('transaction-save').dblclick()
  await sara.getByTestId('transaction-modal').waitFor({ state: 'detached' })
  await sara.emulateMedia({ reducedMotion: 'reduce' })

  await row(daniel, 'تنخواه').click()
  await expect.poll(() => total(daniel, 'OUT')).toMatch(/1,200.Toman/)

  // The open dialog follows what the other corrects.
  await daniel.getByTestId('transactions').getByText('Tea').click()
  // His dialog has to be open before she corrects anything. Opened later, it would show the new
  // text without having followed it.
  await daniel.getByTestId('transaction-modal').waitFor()
  await sara.getByTestId('transactions').getByText('Tea').click()
  await sara.getByTestId('transaction-description').fill('Tea and sugar')
  await sara.getByTestId('transaction-save').click()
  await sara.getByTestId('transaction-modal').waitFor({ state: 'detached' })
  await expect.poll(() => daniel.getByTestId('transaction-description').inputValue()).toBe('Tea and sugar')
  // The text matches as a part, so this still finds the row now that it says "Tea and sugar". A
  // row that isn't visible has no box, and the `!` then ends in an error.
  const placeOfTea = async () => (await sara.getByTestId('transactions').getByText('Tea').boundingBox())!.y
  const before = await placeOfTea()
  await daniel.getByTestId('transaction-tab-comments').click()
  await daniel.getByTestId('compose-field').fill('Which shop?')
  await daniel.keyboard.press('Enter')
  // The place is compared only after the mark has shown; before that it would be equal simply
  // because nothing had arrived.
  await sara.getByTestId('unread-comments').waitFor()
  // Nothing moves under somebody who is about to press it.
  expect(await placeOfTea()).toBe(before)
  await sara.getByTestId('unread-comments').click()
  await sara.getByTestId('thread').getByText('Which shop?').waitFor()
  await sara.getByTestId('unread-comments').waitFor({ state: 'detached' })
  expect(program.complaints).toEqual([])
})

test('the book is there without a network, and a deleted transaction leaves it everywhere', async () => {
  await daniel.keyboard.press('Escape')
  const book = daniel.getByTestId('transactions').getByText('Tea and sugar')
  // The page keeps its own files from the second visit on.
  await daniel.evaluate(async () => void (await navigator.serviceWorker.ready))
  // One reload with the network comes first, so that the page has been loaded with its worker
  // ready. The next one has to manage without.
  await daniel.reload()
  await book.waitFor()
  await daniel.context().setOffline(true)
  await daniel.reload()
  await book.waitFor()
  // He needs the network again to hear of the deletion below.
  await daniel.context().setOffline(false)

  // Her dialog still shows the comments from the test above; the button for deleting belongs to
  // the other tab.
  await sara.getByTestId('transaction-tab-transaction').click()
  await sara.getByTestId('transaction-delete').click()
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await sara.getByTestId('finance-empty').waitFor()
  await daniel.getByTestId('finance-empty').waitFor()
})

test('money comes into a wallet by the payment page', async () => {
  await daniel.getByTestId('back').click()
  await daniel.getByTestId('drawerButton').first().click()
  await daniel.getByText('Wallet', { exact: true }).click()
  await daniel.getByTestId('wallet-charge').click()
  await daniel.getByTestId('wallet-amount').fill('300000')
  // Listened for before the press, since the page may open at once. It isn't awaited yet, because
  // a question may come first.
  const payment = daniel.context().waitForEvent('page')
  await daniel.getByTestId('wallet-submit').click()
  // A browser that keeps the page back wants another press.
  const open = daniel.getByTestId('confirm-modal-confirm-button')
  // Whichever comes first decides: if it is the page, there is no question to confirm; if it is
  // the question, the press on it opens the page. Either way `payment` is awaited afterwards.
  await Promise.race([payment, open.waitFor()])
  if (await open.isVisible()) await open.click()
  const page = await payment
  await page.waitForURL(/payment/)
  await page.getByRole('button', { name: 'Pay' }).click()
  // It leads back to the program, whose first page gives way.
  await page.getByTestId('wallet-charge-success-ok').click()
  daniel = page
  await daniel.getByTestId('drawerButton').first().click()
  await daniel.getByText('Wallet', { exact: true }).click()
  // The wallet was empty before, so 300000 charged gives exactly 300,000. The next test counts
  // down from this.
  await expect.poll(() => daniel.getByTestId('wallet-balance').innerText()).toBe('300,000')
})

test('a payment outlives its dialog, is made once, and never without a connection', async () => {
  const wallet = daniel.getByTestId('wallet-modal')
  // Only fills the transfer in. Submitting is left to the caller, who wants something different
  // from that button each time.
  const send = async () => {
    await daniel.getByTestId('wallet-transfer').click()
    await daniel.getByTestId('wallet-recipient').click()
    await daniel.getByTestId('userSelection-person').filter({ hasText: 'سارا' }).click()
    await daniel.getByTestId('userSelection-save').click()
    await daniel.getByTestId('wallet-amount').fill('1,000')
  }
  // Waits until the dialog is gone, so that a following key or press doesn't still meet it.
  const closeTop = async () => {
    await daniel.keyboard.press('Escape')
    await daniel.getByTestId('wallet-actions-modal').waitFor({ state: 'detached' })
  }
  await send()
  await daniel.context().setOffline(true)
  // The connection goes while the dialog is already filled in: the button must notice by itself,
  // say why and be disabled, then recover without anything being typed again.
  await expect.poll(() => daniel.getByTestId('wallet-submit').textContent()).toBe('There is no connection')
  expect(await daniel.getByTestId('wallet-submit').isDisabled()).toBe(true)
  await daniel.context().setOffline(false)
  await expect.poll(() => daniel.getByTestId('wallet-submit').isEnabled()).toBe(true)

  // From here the transfer stays unanswered until `answerAll` is called, which gives time to close
  // the dialog and try the same transfer again.
  const answerAll = program.holdAnswers()
  await daniel.getByTestId('wallet-submit').click()
  await daniel.getByTestId('confirm-modal').getByText('Send 1,000 Rial to سارا احمدی').waitFor()
  // Nothing may be announced before the question is confirmed.
  expect(await daniel.getByText('on its way').count()).toBe(0)
  await daniel.getByTestId('confirm-modal-confirm-button').click()
  await daniel.getByTestId('confirm-modal').waitFor({ state: 'detached' })
  await closeTop()
  await wallet.getByText('1,000 Rial is on its way to سارا احمدی').waitFor()
  // The same once more: it isn't meant.
  await send()
  await daniel.getByTestId('wallet-submit').click()
  await daniel.getByTestId('confirm-modal').getByText('still on its way').waitFor()
  await daniel.keyboard.press('Escape')
  await daniel.getByTestId('confirm-modal').waitFor({ state: 'detached' })
  // What wasn't sent is only thrown away after a question.
  await daniel.keyboard.press('Escape')
  await daniel.getByTestId('confirm-modal-confirm-button').click()
  await daniel.getByTestId('wallet-actions-modal').waitFor({ state: 'detached' })
  answerAll()
  // 300,000 less one transfer of 1,000. Had the second attempt gone out as well, it would be
  // 298,000.
  await expect.poll(() => daniel.getByTestId('wallet-balance').innerText()).toBe('299,000')
  await wallet.getByTestId('wallet-under-way').waitFor({ state: 'detached' })
  await daniel.keyboard.press('Escape')
})

test('somebody asks for money in a conversation, and the other pays it once', async () => {
  await row(sara, 'Daniel Novak').click()
  await sara.getByTestId('compose-field').waitFor()
  await sara.getByTestId('speed-dial').click()
  await sara.getByRole('menuitem').filter({ hasText: 'درخواست پرداخت' }).click()
  await sara.getByTestId('voucher-title').fill('ناهار')
  await sara.getByTestId('voucher-amount').pressSequentially('۲۵۰۰۰۰')
  // The page is gone before the service has answered: it is all there again, to be sent.
  const answer = program.holdAnswers()
  // Set up before the reload is set off, or the event could pass unnoticed.
  const loaded = sara.waitForEvent('load')
  // Press and reload happen in one step inside the page. As two calls from here they would leave a
  // gap between them.
  await sara.getByTestId('voucher-create').evaluate((button) => {
    ;(button as HTMLElement).click()
    location.reload()
  })
  await loaded
  // Let go only when the new page has loaded, so the old one can't have learnt that its request
  // was made.
  answer()
  // Nothing is filled in again: title and amount have to have survived the reload.
  await sara.getByTestId('voucher-create').click()

  // The row moves up when it comes, and a press in that moment is for the one that was there. This page came from the payment: nobody rests there.
  const saras = row(daniel, 'سارا احمدی').filter({ hasText: 'ناهار' })
  await saras.waitFor()
  await daniel.waitForTimeout(2 * WAIT.look)
  await saras.click()
  await daniel.getByTestId('voucher').click()
  // Asked of the service directly. Create was pressed twice, and with room for ten a duplicate
  // would show as a second name in the list.
  const made = program.gateway.account('0912 111 1111').call(Vouchers({ offset: 0n, limit: 10n }))
  expect(made.vouchers.map(({ name }) => name)).toEqual(['ناهار'])
  await daniel.getByTestId('voucher-pay').click()
  await daniel.getByTestId('wallet-receipt-ok').click()

  await sara.getByTestId('voucher').click()
  const details = sara.getByTestId('voucher-details-modal')
  // Her page writes the count in Persian digits, and any white space may stand between label and
  // number.
  await expect.poll(() => details.innerText()).toMatch(/تعداد پرداخت‌ها\s+۱/)

  // It was for one payment.
  await daniel.getByTestId('voucher').click()
  await daniel.getByTestId('voucher-payment-modal').getByText('1/1').waitFor()
  await daniel.getByTestId('voucher-payment-modal').getByText("can't be paid at the moment").waitFor()
  expect(await daniel.getByTestId('voucher-pay').isDisabled()).toBe(true)
  expect(program.complaints).toEqual([])
})
