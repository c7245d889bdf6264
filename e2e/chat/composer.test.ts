import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openChat, type Program, startProgram } from '../program'

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  ;[sara, daniel] = await openChat(program)
})
afterAll(() => program?.close())

const field = (page: Page) => page.getByTestId('compose-field')
const bubble = (page: Page, text: string) => page.getByTestId('bubble').filter({ hasText: text }).last()
const choose = async (page: Page, text: string, entry: string) => {
  await bubble(page, text).click({ button: 'right' })
  await page.getByTestId(entry).click()
}
const hasFocus = (page: Page) => expect.poll(() => field(page).evaluate((element) => element === document.activeElement)).toBe(true)

test('an answer, an edit and a deletion reach the other side, and the keyboard stays in the field', async () => {
  await field(sara).click()
  await sara.keyboard.type('first line')
  await sara.keyboard.press('Control+Enter')
  await sara.keyboard.type('second line')
  await expect.poll(() => field(sara).inputValue()).toBe('first line\nsecond line')
  await sara.keyboard.press('Enter')

  await bubble(daniel, 'second line').waitFor()
  await choose(daniel, 'second line', 'message-reply')
  await daniel.getByTestId('reply-source').waitFor()
  await hasFocus(daniel)
  await daniel.keyboard.type('an answer')
  await daniel.keyboard.press('Enter')
  await bubble(sara, 'an answer').getByTestId('quote').waitFor()

  await daniel.keyboard.press('ArrowUp')
  await daniel.getByTestId('edit-source').waitFor()
  await daniel.keyboard.type(', better')
  await daniel.keyboard.press('Enter')
  await bubble(sara, 'an answer, better').waitFor()
  await hasFocus(daniel)

  await choose(daniel, 'an answer, better', 'message-delete')
  await daniel.getByTestId('delete-message-modal').locator('label').click()
  await daniel.getByTestId('delete-message-confirm').click()
  await bubble(sara, 'an answer, better').waitFor({ state: 'detached' })
  expect(program.complaints).toEqual([])
})

test('what is put in by a press can be undone, and so can what was typed before it', async () => {
  await field(sara).click()
  await sara.keyboard.type('hello ')
  await sara.getByTestId('emoji-button').first().hover()
  await sara.locator('.EmojiPicker-main .EmojiButton').first().click()
  await expect.poll(() => field(sara).inputValue()).toMatch(/^hello \p{Extended_Pictographic}$/u)
  await sara.keyboard.press('Control+z')
  await expect.poll(() => field(sara).inputValue()).toBe('hello ')
  await sara.keyboard.press('Control+z')
  expect(await field(sara).inputValue()).toBe('')
  await sara.keyboard.press('Control+y')
  expect(await field(sara).inputValue()).toBe('hello ')
  await sara.keyboard.press('Control+z')
  await sara.mouse.move(0, 0)
})

test('a name to mention takes the place of what was typed for it', async () => {
  await sara.getByTestId('recent-item').filter({ hasNotText: 'Daniel Novak' }).first().click()
  // The address changes before the page does.
  await expect.poll(() => sara.getByTestId('dialog-title').innerText()).not.toContain('Daniel Novak')
  await field(sara).fill('at ten?')
  await field(sara).press('Home')
  await sara.keyboard.type('@dan')
  await sara.getByTestId('mention-list').getByRole('option').first().waitFor()
  await sara.keyboard.press('Enter')
  await expect.poll(() => field(sara).inputValue()).toMatch(/^@dan\w+ at ten\?$/)
})
