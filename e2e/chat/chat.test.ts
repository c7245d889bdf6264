import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openPair, type Program, startProgram } from '../program'

// Two people talk, one in Persian on a wide window, one in English on a narrow one.

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  ;[sara, daniel] = await openPair(program)
})
afterAll(() => program?.close())

const rows = (page: Page, text: string) => page.getByTestId('message-list').getByText(text)
const compose = (page: Page) => page.getByTestId('compose-field')
async function write(page: Page, text: string) {
  await compose(page).fill(text)
  await compose(page).press('Enter')
}

test('they find each other and talk', async () => {
  await sara.getByText('Daniel Novak').first().click()
  await write(sara, 'سلام دنیل، see you at ten?')
  await daniel.getByText('سارا احمدی').first().click()

  await rows(daniel, 'سلام دنیل، see you at ten?').waitFor()
  await write(daniel, 'Yes, at ten.')
  await rows(sara, 'Yes, at ten.').waitFor()
  await expect.poll(() => daniel.evaluate(() => document.documentElement.dir || document.body.dir)).toBe('ltr')
  expect(program.complaints).toEqual([])
})

test('what somebody marks and copies is text, with each message below its writer', async () => {
  const [first, last] = await Promise.all(['see you at ten?', 'Yes, at ten.'].map((text) => rows(sara, text).boundingBox()))
  // A Persian text begins on the right.
  await sara.mouse.move(first!.x + first!.width - 1, first!.y + 6)
  await sara.mouse.down()
  await sara.mouse.move(last!.x + last!.width - 1, last!.y + last!.height - 4, { steps: 5 })
  await sara.mouse.up()
  await sara.keyboard.press('Control+c')
  await compose(sara).click()
  await sara.keyboard.press('Control+v')
  await expect.poll(() => compose(sara).inputValue()).toBe('سارا احمدی:\nسلام دنیل، see you at ten?\n\nDaniel Novak:\nYes, at ten.')
  await compose(sara).fill('')
})

test('what is written while the service is away arrives once, in order, and a draft outlives a reload', async () => {
  await program.stopGateway()
  for (const text of ['offline 1', 'offline 2', 'offline 3']) await write(sara, text)
  await compose(sara).fill('not finished yet')
  await sara.reload()
  await expect.poll(() => compose(sara).inputValue()).toBe('not finished yet')
  await program.startGateway()
  await rows(daniel, 'offline 3').waitFor()
  for (const page of [sara, daniel]) {
    const texts = await page.getByTestId('message-list').innerText()
    expect(texts.match(/offline \d/g)).toEqual(['offline 1', 'offline 2', 'offline 3'])
  }
})

test('a reaction, an edit and a name given without a connection outlive a restart', async () => {
  const bubble = (page: Page, text: string) => page.getByTestId('bubble').filter({ hasText: text })
  const open = (text: string) => bubble(sara, text).click({ button: 'right' })
  await program.stopGateway()
  await open('Yes, at ten.')
  await sara.getByTestId('emoji-button-Heart').click()
  await write(sara, 'offline 4')
  await open('offline 4')
  await sara.getByTestId('message-edit').click()
  await write(sara, 'offline 4, mended')
  await sara.keyboard.press('Control+s')
  await sara.getByTestId('settings-editInfo-button').click()
  await sara.getByTestId('profile-bio').fill('An hour away')
  await sara.getByTestId('submit-button').click()
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await sara.reload()
  await bubble(sara, 'offline 4, mended').waitFor()
  await bubble(sara, 'Yes, at ten.').getByTestId('reaction').waitFor()

  await program.startGateway()
  await bubble(daniel, 'offline 4, mended').waitFor()
  await bubble(daniel, 'Yes, at ten.').getByTestId('reaction').waitFor()
  await sara.keyboard.press('Control+s')
  await sara.getByText('An hour away').waitFor()
  await sara.keyboard.press('Escape')
})

test('a tab that gave way to another one comes back when that is closed', async () => {
  const other = await sara.context().newPage()
  await other.goto(program.url)
  await sara.waitForURL(/#\/deactivated/)
  await other.getByText('Daniel Novak').first().waitFor()
  await other.close()
  await sara.bringToFront()
  // In the conversation that was open.
  await compose(sara).waitFor()
})

test('a dialog that was never opened before can be had without a network', async () => {
  const missing = () =>
    daniel.evaluate(async () => {
      const kept = (await (await caches.open('files')).keys()).map(({ url }) => url)
      const worker = await (await fetch('./service-worker.js')).text()
      const parts = /self\.parts = (\[.*\])/.exec(worker)![1]!
      return (JSON.parse(parts) as string[]).filter((part) => !kept.some((url) => url.endsWith(part))).length
    })
  await daniel.evaluate(async () => (await navigator.serviceWorker.ready).active!.postMessage('keep parts'))
  await expect.poll(missing).toBe(0)
  await expect.poll(() => daniel.evaluate(() => navigator.serviceWorker.controller !== null)).toBe(true)
  const dialog = await daniel.evaluate(async () => {
    const kept = await (await caches.open('files')).keys()
    return kept.map(({ url }) => url).find((url) => url.includes('/SettingsModal-') && url.endsWith('.js'))
  })
  await daniel.context().setOffline(true)
  expect(await daniel.evaluate(`import(${JSON.stringify(dialog)}).then((unit) => typeof unit.default)`)).toBe('function')
  await daniel.context().setOffline(false)
})

test('on a machine without a network, a service on that very machine is still a connection', async () => {
  await daniel.evaluate(() => {
    Object.defineProperty(navigator, 'onLine', { get: () => false })
    window.dispatchEvent(new Event('offline'))
  })
  await daniel.keyboard.press('Escape')
  await daniel.evaluate(() => (location.hash = '#/im'))
  await daniel.getByTestId('create-group-button').click()
  await daniel.getByTestId('group-type-group').click()
  await daniel.getByTestId('createGroup-groupName').fill('On a plane')
  await daniel.getByTestId('create-group-confirm-button').click()
  await daniel.waitForURL(/#\/im\/g\d+/)
})
