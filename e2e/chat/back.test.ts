import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { logIn, type Program, startProgram } from '../program'

let program: Program
let phone: Page

beforeAll(async () => {
  program = await startProgram()
  phone = await program.open({ viewport: { width: 400, height: 760 } })
  await logIn(phone, '9121111111')
})
afterAll(() => program?.close())

const back = () => phone.evaluate(() => history.back())
const dialogs = () => phone.locator('[role=dialog]')
const openGroup = async (page: Page) => {
  await page.locator('[data-testid=recent-item][data-key^=g]').first().click()
  await page.waitForURL(/\/im\/g/)
  await page.getByTestId('compose-field').waitFor()
}

test('on a phone Back closes the topmost dialog or menu, then leaves the conversation', async () => {
  await openGroup(phone)
  await phone.getByTestId('dialog-title').click()
  await phone.getByTestId('dialog-info-modal').waitFor()
  // Closed by hand: its step of the history must not cost a second press.
  await phone.keyboard.press('Escape')
  await expect.poll(() => dialogs().count()).toBe(0)
  await phone.getByTestId('dialog-title').click()
  await phone.getByTestId('dialog-info-modal').waitFor()
  await back()
  await expect.poll(() => dialogs().count()).toBe(0)
  await phone.getByTestId('dialog-more').click()
  await phone.getByRole('menu').waitFor()
  await back()
  await phone.getByRole('menu').waitFor({ state: 'detached' })
  await phone.getByTestId('dialog-more').click()
  await phone.getByTestId('search-messages').click()
  await phone.getByTestId('message-search').waitFor()
  await back()
  await phone.getByTestId('message-search').waitFor({ state: 'detached' })
  expect(phone.url()).toMatch(/\/im\/g/)
  await back()
  await phone.waitForURL((url) => !/\/im\/g/.test(url.href))

  await openGroup(phone)
  await phone.getByTestId('dialog-title').click()
  await phone.getByTestId('dialog-info-modal').waitFor()
  await phone.keyboard.press('Escape')
  await expect.poll(() => dialogs().count()).toBe(0)
  await back()
  await phone.waitForURL((url) => !/\/im\/g/.test(url.href))

  // The arrow is a step back, too: Back doesn't lead into what was left with it.
  const page = () => phone.evaluate(() => history.state.idx)
  const start = await page()
  await openGroup(phone)
  await phone.getByTestId('dialog-title').click()
  await phone.getByTestId('dialog-info-modal').waitFor()
  await phone.keyboard.press('Escape')
  await expect.poll(() => dialogs().count()).toBe(0)
  await phone.getByTestId('back').click()
  await expect.poll(page).toBe(start)
  expect(program.complaints).toEqual([])
})

test('on a phone an address that was typed leads there, also right after a dialog was closed', async () => {
  await openGroup(phone)
  const group = new URL(phone.url()).hash
  const type = (hash: string) => phone.evaluate((next) => void (location.hash = next), hash)
  await type('#/im')
  await type(group)
  await phone.getByTestId('dialog-title').click()
  await phone.getByTestId('dialog-info-modal').waitFor()
  await phone.keyboard.press('Escape')
  await expect.poll(() => dialogs().count()).toBe(0)
  await type('#/im')
  await phone.getByTestId('recent-item').first().waitFor()
  // A step back would come a moment later.
  await phone.waitForTimeout(500)
  expect(new URL(phone.url()).hash).toBe('#/im')

  // Back goes on closing dialogs on the pages that are opened from there.
  const openInfo = async () => {
    await phone.getByTestId('dialog-title').click()
    await phone.getByTestId('dialog-info-modal').waitFor()
  }
  await type(group)
  await openInfo()
  await phone.keyboard.press('Escape')
  await expect.poll(() => dialogs().count()).toBe(0)
  await phone.getByTestId('back').click()
  await openGroup(phone)
  await openInfo()
  await back()
  await expect.poll(() => dialogs().count()).toBe(0)
  expect(new URL(phone.url()).hash).toBe(group)
  await phone.getByTestId('back').click()
})

test('what was typed into a dialog is only thrown away after a question, and it outlives another conversation', async () => {
  await openGroup(phone)
  const group = phone.url()
  await phone.getByTestId('dialog-title').click()
  await phone.getByTestId('open-edit-group').click()
  const name = phone.getByTestId('editGroup-title')
  await name.fill('A better name')
  await back()
  await phone.getByTestId('confirm-modal').waitFor()
  await back()
  await phone.getByTestId('confirm-modal').waitFor({ state: 'detached' })
  expect(await name.inputValue()).toBe('A better name')

  // A notification leads elsewhere.
  await phone.evaluate(() => {
    location.hash = '#/im'
  })
  await phone.getByTestId('recent-item').first().waitFor()
  expect(await name.inputValue()).toBe('A better name')
  await back()
  await phone.getByTestId('confirm-modal-confirm-button').click()
  await expect.poll(() => dialogs().count()).toBe(0)
  expect(phone.url()).not.toBe(group)
  expect(program.complaints).toEqual([])
})

test('what only shows something closes with its conversation', async () => {
  const desk = await program.open()
  await logIn(desk, '9122222222')
  await desk.locator('[data-testid=recent-item][data-key^=u]').first().click()
  await openGroup(desk)
  const steps = await desk.evaluate(() => history.length)
  await desk.getByTestId('dialog-title').click()
  await desk.getByTestId('dialog-info-modal').waitFor()
  expect(await desk.evaluate(() => history.length)).toBe(steps)
  await desk.goBack()
  await expect.poll(() => desk.locator('[role=dialog]').count()).toBe(0)
  expect(program.complaints).toEqual([])
})
