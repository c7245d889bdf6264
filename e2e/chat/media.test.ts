import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { contentFromApi, contentToBytes } from '../../engine/model/content/factory'
import { LoadHistory, SendMessage } from '../../engine/schema/messages'
import { JsonMessage } from '../../engine/schema/structs'
import type { Account } from '../../gateway'
import { DUSK, landscape, NIGHT } from '../../gateway/seed/pictures'
import { openChat, type Program, startProgram } from '../program'

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  ;[sara, daniel] = await openChat(program)
})
afterAll(() => program?.close())

const send = async (files: { name: string; mimeType: string; buffer: Buffer }[], caption: string) => {
  await sara.getByTestId('attachment-input').setInputFiles(files)
  await sara.getByTestId('attachment-caption').fill(caption)
  await sara.getByTestId('attachment-send').click()
  await sara.getByTestId('attachment-modal').waitFor({ state: 'detached' })
}
const bubble = (text: string) => daniel.getByTestId('bubble').filter({ hasText: text }).last()

test('pictures open over the window, and what is downloaded is the one on screen', async () => {
  for (const [name, colours] of [
    ['noon', DUSK],
    ['dusk', DUSK],
    ['night', NIGHT],
  ] as const)
    await send([{ name: `${name}.png`, mimeType: 'image/png', buffer: Buffer.from(landscape(600, 400, colours, 1).bytes) }], name)
  await bubble('night').getByRole('button').first().click()
  const latin = (text: string) => text.replace(/[۰-۹]/g, (digit) => String(digit.charCodeAt(0) - 0x6f0))
  const place = async () => latin(await daniel.getByTestId('media-place').innerText())
  await expect.poll(place).toBe('3 / 3')
  // The viewer has the keyboard a moment after it opened.
  await expect.poll(() => daniel.evaluate(() => document.activeElement?.className)).toContain('yarl__container')
  // The page runs from right to left, and so do its pictures.
  await daniel.keyboard.press('ArrowRight')
  await expect.poll(place).toBe('2 / 3')
  const saved = daniel.waitForEvent('download')
  await daniel.getByTestId('media-download').click()
  expect((await saved).suggestedFilename()).toContain('dusk')
  // The address of the next one came meanwhile.
  expect(await place()).toBe('2 / 3')
  await daniel.keyboard.press('Escape')
  await daniel.getByTestId('media-viewer').waitFor({ state: 'detached' })
})

test('a file is saved under its name, and can be stopped on the way', async () => {
  const name = 'برنامهٔ هفته.txt'
  await send([{ name, mimeType: 'text/plain', buffer: Buffer.alloc(400_000, 'x') }], 'plan')
  const file = bubble('plan').getByTestId('file')
  const network = await daniel.context().newCDPSession(daniel)
  const speed = (downloadThroughput: number) =>
    network.send('Network.emulateNetworkConditions', { offline: false, latency: 0, downloadThroughput, uploadThroughput: -1 })
  await network.send('Network.enable')
  await speed(2000)
  await file.click()
  await expect.poll(() => file.getAttribute('data-state')).toBe('DOWNLOADING')
  await file.click()
  await expect.poll(() => file.getAttribute('data-state')).toBe('NOT_DOWNLOADED')
  await speed(-1)
  const saved = daniel.waitForEvent('download')
  await file.click()
  expect((await saved).suggestedFilename()).toBe(name)
  expect(program.complaints).toEqual([])
})

test('a video that this browser can’t play is downloaded', async () => {
  await send([{ name: 'site.mov', mimeType: 'video/quicktime', buffer: Buffer.from('of another kind') }], 'site')
  const saved = daniel.waitForEvent('download')
  await bubble('site').getByRole('button', { name: 'ویدیو' }).click()
  expect((await saved).suggestedFilename()).toBe('site.mov')
  await expect.poll(() => daniel.evaluate(() => document.fullscreenElement)).toBe(null)
  expect(program.complaints).toEqual([])
})

test('an album that another program sent shows its pictures', async () => {
  const [me, other] = program.gateway.demo.phones.map((phone) => program.gateway.account(phone)) as [Account, Account]
  const { history } = me.call(LoadHistory({ peer: other.peer, date: 2n ** 62n, loadMode: 'BACKWARD', limit: 20 }))
  const pictures = history.flatMap(({ message }) => (message.$ === 'DocumentMessage' && message.mimeType === 'image/jpeg' ? [message] : []))
  const items = pictures
    .slice(0, 2)
    .map((picture, index) => [index, Buffer.from(contentToBytes(contentFromApi(picture))).toString('base64')])
  const rawJson = JSON.stringify({ dataType: 'album', data: { album: { album_items: Object.fromEntries(items) } } })
  me.call(SendMessage({ peer: other.peer, rid: 77n, message: JsonMessage({ rawJson }) }))

  const album = daniel.getByTestId('album')
  await album.waitFor()
  const loaded = () =>
    album.locator('img[alt=""]').evaluateAll((images) => images.filter((image) => (image as HTMLImageElement).naturalWidth > 200).length)
  await expect.poll(loaded).toBe(2)
  expect(program.complaints).toEqual([])
})
