import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { isChromium, openPair, type Program, slowDown, startProgram } from '../program'

// Hands that are quicker than a dialog, never look up, and load the page again.

let program: Program
let pages: Record<'fa' | 'en', Page>

beforeAll(async () => {
  program = await startProgram()
  const [fa, en] = await openPair(program)
  pages = { fa, en }
})
afterAll(() => program?.close())

/**
 * Keys as a keyboard of that language sends them; the driver alone would write Persian letters without any. None waits for the one before,
 * or a busy machine would make pauses that mean something.
 */
async function type(page: Page, ...keys: string[]) {
  if (!isChromium(page)) {
    for (const key of keys) await (key.length === 1 ? page.keyboard.type(key) : page.keyboard.press(key))
    return
  }
  const keyboard = await page.context().newCDPSession(page)
  const send = (key: string) => [
    keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', key, ...(key.length === 1 && { text: key }) }),
    keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', key }),
  ]
  await Promise.all(keys.flatMap(send))
  await keyboard.detach()
}

const DIALOGS = {
  'a new group': { path: ['create-group-button', 'group-type-group'], field: 'createGroup-groupName' },
  'a note': { path: ['tabs-workSpace', 'add-note'], field: 'note-text' },
}

test.each([
  ['fa', 'a new group', 'گزارش ماه', ' تا فردا'],
  ['fa', 'a note', 'به لوله‌کش زنگ بزن', ' و کلید را بگیر'],
  ['en', 'a new group', 'Monthly report', ' until tomorrow'],
  ['en', 'a note', 'Call the plumber', ' and get the keys'],
] as const)('in %s, %s has every letter from the first moment, over a question and a reload', async (language, name, begun, more) => {
  const page = pages[language]
  const { path, field } = DIALOGS[name]
  const written = () => page.getByTestId(field).inputValue()
  for (const step of path) await page.getByTestId(step).click()
  await type(page, ...begun)
  await expect.poll(written).toBe(begun)

  // A palm on the touchpad, or a habit: the question opens, and the hands go on.
  await type(page, 'Escape', ...more, 'Enter')
  const question = page.getByTestId('confirm-modal')
  await question.waitFor()
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })
  await expect.poll(written).toBe(begun + more)
  // The cross has the keyboard by chance, and the hands go on before the question is gone.
  await page.getByTestId('close-modal').last().click()
  await question.waitFor()
  await type(page, 'Escape', '!')
  await expect.poll(written).toBe(`${begun}${more}!`)

  await page.reload()
  await expect.poll(written).toBe(`${begun}${more}!`)
  await page.keyboard.press('Escape')
  await page.getByTestId('confirm-modal-confirm-button').click()
  await page.getByTestId(field).waitFor({ state: 'detached' })
  expect(program.complaints).toEqual([])
})

test('a second tab leaves the first its dialog, and gives way where something would be lost', async () => {
  const page = pages.en
  const openTab = async () => {
    const tab = await page.context().newPage()
    await tab.goto(program.url)
    return tab
  }
  await page.getByTestId('add-note').click()
  await type(page, ...'Half a note')
  // It gives way, and is still being loaded when the second one looks for what others have left.
  await slowDown(page, 10)
  const second = await openTab()
  await second.getByTestId('recent-item').first().waitFor()
  await page.getByText('Window deactivated').waitFor()
  expect(await second.getByTestId('note-text').count()).toBe(0)
  await slowDown(page, 1)
  await second.close()
  await page.bringToFront()
  await expect.poll(() => page.getByTestId('note-text').inputValue()).toBe('Half a note')
  await page.keyboard.press('Escape')
  await page.getByTestId('confirm-modal-confirm-button').click()

  await page.getByTestId('tabs-home').click()
  await page.getByTestId('recent-item').first().click()
  // Smaller files outlive the page.
  await page.getByTestId('attachment-input').evaluate((input: HTMLInputElement) => {
    const picked = new DataTransfer()
    picked.items.add(new File([new Uint8Array(101 * 2 ** 20)], 'film.txt'))
    input.files = picked.files
    input.dispatchEvent(new Event('change', { bubbles: true }))
  })
  await page.getByTestId('attachment-caption').waitFor()
  const third = await openTab()
  // A page that is being loaded can't always be closed.
  await third.getByText('Window deactivated').waitFor()
  expect(await page.getByTestId('attachment-caption').count()).toBe(1)
  await third.close()
})
