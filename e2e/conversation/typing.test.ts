/*
 * Checks that letters reach the right compose field whatever had the focus before, and that the
 * keyboard alone can work with messages. All tests share one page, and the first also leaves its
 * conversation open for the second. The later two that change the window reload first, to shed
 * open dialogs and earlier state. Helpers look for the last match on the page, since the same
 * words are sent again and again and a conversation in a dialog brings a second field.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawn, isChromium, logIn, type Program, startProgram } from '../program'

let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram({ seed: true })
  // Some cases below copy words or whole messages; with these permissions no question from the
  // browser stands in the way.
  page = await program.open({ permissions: ['clipboard-read', 'clipboard-write'] })
  await logIn(page, '9122222222')
})
afterAll(() => program?.close())

/**
 * With a conversation open in a dialog there are two such fields, and the dialog's is the later
 * one.
 */
const field = () => page.getByTestId('compose-field').last()
/**
 * The same words are sent once per case, so the last bubble is the one just sent.
 */
const bubble = (text: string) => page.getByTestId('bubble').filter({ hasText: text }).last()
const conversation = (name: string) => page.getByTestId('recent-item').filter({ hasText: name }).first()
const isHere = (id: string, state: 'visible' | 'detached' = 'visible') => page.getByTestId(id).waitFor({ state })

/** As a hand does on a keyboard of that language; `keyboard.type` puts Persian letters in without pressing a key. */
async function press(text: string) {
  // The key events below go through Chromium's own protocol, which other browsers do not offer.
  if (!isChromium(page)) return page.keyboard.type(text)
  const keys = await page.context().newCDPSession(page)
  for (const key of text) {
    // Every letter is sent as the H key and only `key` tells which one it is, as on a keyboard
    // with another layout. The space keeps its own code, since programs treat it apart.
    const pressed = { key, code: key === ' ' ? 'Space' : 'KeyH', windowsVirtualKeyCode: key === ' ' ? 32 : 72 }
    // A keyDown with text does both: it fires the event and puts the letter into whatever has the
    // focus by then.
    await keys.send('Input.dispatchKeyEvent', { type: 'keyDown', text: key, ...pressed })
    await keys.send('Input.dispatchKeyEvent', { type: 'keyUp', ...pressed })
    await page.waitForTimeout(40)
  }
  await keys.detach()
}

async function escapeFrom(dialog: string) {
  // Waits for the dialog first, as an Escape sent too early would miss it.
  await isHere(dialog)
  await page.keyboard.press('Escape')
  await isHere(dialog, 'detached')
}
async function chooseFromMenu(name: RegExp) {
  await bubble('1234').click({ button: 'right' })
  await page.getByRole('menuitem', { name }).click()
}
async function markSomeWords() {
  const { x, y } = (await bubble('1234').boundingBox())!
  await page.mouse.move(x + 20, y + 15)
  await page.mouse.down()
  // Several small moves instead of one leap, so that the browser sees a drag and marks the text
  // along 60 pixels.
  await page.mouse.move(x + 80, y + 15, { steps: 4 })
  await page.mouse.up()
  await page.keyboard.press('Control+c')
}

test('what is typed goes to the field, whatever was pressed or closed before', async () => {
  await conversation('سارا').click()
  await field().fill('IBAN IR12 1234')
  await field().press('Enter')
  await bubble('1234').waitFor()
  // Each entry leaves the page in a state where the focus may be elsewhere. They run in this order
  // on the same message, so none may remove it.
  const cases: Record<string, () => Promise<unknown>> = {
    'a press beside a message': async () => {
      const { x, y } = (await bubble('1234').boundingBox())!
      // 150 pixels left of the bubble, in the empty part of its row.
      await page.mouse.click(x - 150, y + 10)
    },
    'words marked and copied': markSomeWords,
    'a copied message': () => chooseFromMenu(/^کپی/),
    'a reaction': async () => {
      await bubble('1234').click({ button: 'right' })
      await page.getByTestId('emoji-button-Heart').click()
    },
    'a menu opened by the mouse': () => bubble('1234').click({ button: 'right' }),
    'the information closed': async () => {
      await page.getByTestId('dialog-title').click()
      await escapeFrom('dialog-info-modal')
    },
    'the search closed': async () => {
      await page.getByTestId('search-messages').click()
      await escapeFrom('message-search')
    },
    'the open conversation in the list': () => page.locator('[data-testid=recent-item][aria-selected=true]').click(),
    'a deletion given up': async () => {
      await bubble('1234').click({ button: 'right' })
      await page.getByTestId('message-delete').click()
      // Waits until the cancel button has the focus, so that Escape meets the finished dialog.
      await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('انصراف')
      await escapeFrom('delete-message-modal')
    },
  }
  // In other browsers Persian letters would come without their keys.
  for (const [name, act] of Object.entries(cases))
    for (const words of isChromium(page) ? ['باشه حتما', 'ok deal'] : ['ok deal']) {
      // Done anew for each language, since typing and sending has ended the state that the action
      // left.
      await act()
      await press(words)
      // The name stands on both sides only so that a failure says which case it was.
      expect([name, await field().inputValue()]).toEqual([name, words])
      // Sending empties the field for the next case, which expects exactly its own words there.
      await page.keyboard.press('Enter')
      await bubble(words).waitFor()
      // One case starts to type with the menu still open; by now it must have closed by itself.
      expect(await page.getByRole('menu').count()).toBe(0)
    }
  await bubble('IBAN IR12 1234').waitFor()
})

test('whoever goes to a message by keyboard works with it by keyboard', async () => {
  const atList = () => page.evaluate(() => document.activeElement?.getAttribute('role') === 'list')
  // Goes back stop by stop until the list itself has the focus, however many controls lie between.
  while (!(await atList())) await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await page.getByRole('menuitem').first().waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('menu').waitFor({ state: 'detached' })
  // After the menu the focus has to be on the message again and not on the list, or Space would
  // select nothing.
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('role'))).toBe('listitem')
  await page.keyboard.press('Space')
  await isHere('selection-face')
  await page.keyboard.press('Escape')
  await isHere('selection-face', 'detached')
})

test('in a conversation that stands in a dialog, its own field gets the letters', async () => {
  await conversation('نمایشگاه پاییز').click()
  await page.getByTestId('project-chat').click()
  await isHere('root-chat')
  await field().waitFor()
  // The corner of the list, 5 pixels in, is pressed to take the focus away from the field without
  // meeting a message.
  await page
    .getByTestId('root-chat')
    .getByTestId('message-list')
    .click({ position: { x: 5, y: 5 } })
  await press('ok deal')
  expect(await field().inputValue()).toBe('ok deal')
  expect(program.complaints).toEqual([])
})

test('in a narrow window the emoji stay below the field while somebody types', async () => {
  await page.reload()
  await conversation('سارا').click()
  await page.setViewportSize({ width: 420, height: 720 })
  await page.getByTestId('emoji-button').first().click()
  await page.getByTitle(':grin:').click()
  await press('باشه')
  // The letters follow the emoji in the field although the picker is still open beneath it.
  expect(await field().inputValue()).toBe('😁باشه')
  await page.getByTitle(':grin:').waitFor()
  await page.keyboard.press('Escape')
  await page.getByTitle(':grin:').waitFor({ state: 'detached' })
  // Escape has just closed the picker from the field. It must do so from the button and from
  // inside the picker too.
  for (const place of [page.getByTestId('emoji-button').first(), page.getByTitle(':grin:')]) {
    await page.getByTestId('emoji-button').first().click()
    await place.focus()
    await page.keyboard.press('Escape')
    await page.getByTitle(':grin:').waitFor({ state: 'detached' })
  }
  expect(program.complaints).toEqual([])
})

test('the newest message stays in view above a long text, also where text areas grow by script', async () => {
  await page.reload()
  await page.setViewportSize({ width: 1280, height: 720 })
  // Makes the browser look like one without field-sizing: questions about support are answered
  // with no, and the style stops the growth it would do itself. This has to come after the reload,
  // which would undo it.
  await page.evaluate(() => {
    CSS.supports = () => false
    document.head.append(Object.assign(document.createElement('style'), { textContent: '* { field-sizing: fixed !important }' }))
  })
  await field().fill('')
  const height = () => field().evaluate((area) => area.clientHeight)
  const before = await height()
  for (let line = 0; line < 5; line++) {
    await page.keyboard.press('Shift+Enter')
    await page.keyboard.type('line')
    await drawn(page)
  }
  // Five more lines of 24 pixels each.
  await expect.poll(height).toBe(before + 120)
  // The distance still to scroll, 0 at the very end. Less than 2 is accepted, because scrollTop
  // can be a fraction while the two heights are whole numbers.
  const below = () => page.getByTestId('message-list').evaluate((list) => list.scrollHeight - list.clientHeight - list.scrollTop)
  await expect.poll(below).toBeLessThan(2)
  await field().fill('')
  // A script that only ever adds height would leave the field tall here.
  await expect.poll(height).toBe(before)
})
