/*
 * Two real browsers call each other through one gateway. Each loads `person.html` from a Vite
 * server and is then driven from here through `window.person`: `ask` calls one of its functions by
 * name and brings back the result. Signalling and media take their time, so states, loudness and
 * picture width are polled.
 */
import path from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { createServer, type ViteDevServer } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Gateway, startGateway } from '../../gateway'
import { PATIENCE } from '../program'

/**
 * A type alone: the module is never loaded in Node, yet the names and results of `ask` are checked
 * against its exports.
 */
type Person = typeof import('./person')

let gateway: Gateway
let server: ViteDevServer
const browsers: Browser[] = []

beforeAll(async () => {
  gateway = await startGateway({ seed: 'small' })
  server = await createServer({
    root: path.resolve(import.meta.dirname, '../..'),
    server: { port: 0, host: '127.0.0.1' },
    logLevel: 'error',
  })
  // The port is chosen while listening, so `resolvedUrls` is filled only after this.
  await server.listen()
})
afterAll(async () => {
  // The pages go first, while the server and the gateway that they use still run.
  for (const browser of browsers) await browser.close()
  await server?.close()
  await gateway?.close()
})

/** A browser of one's own with a microphone that beeps. */
async function person(phone: string) {
  // A made-up microphone and camera, permission without a question, and sound without a press: no
  // person is there to give either.
  const args = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream', '--autoplay-policy=no-user-gesture-required']
  // Chromium doesn't start its sandbox as root. Windows has no `getuid`, hence the optional call.
  if (process.getuid?.() === 0) args.push('--no-sandbox')
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium', args })
  // Noted right after the launch, so that it is closed even if a later step fails.
  browsers.push(browser)
  const page: Page = await browser.newPage()
  page.setDefaultTimeout(PATIENCE)
  if (process.env.ENGINE_LOG) page.on('console', (line) => console.log(line.text()))
  await page.goto(`${server.resolvedUrls!.local[0]}e2e/calls/person.html`)
  await page.waitForFunction('window.person')
  // The call is sent as text: `ring` with 7 becomes `window.person.ring(7)`, and without an
  // argument `JSON.stringify` gives undefined, which leaves the brackets empty. An argument must
  // therefore survive JSON, which a bigint does not.
  const ask = <Name extends keyof Person>(name: Name, argument?: unknown): Promise<Awaited<ReturnType<Person[Name]>>> =>
    page.evaluate(`window.person.${name}(${JSON.stringify(argument) ?? ''})`)
  const { url: address, publicKey, loginCode: code } = gateway
  const endpoint = address.replace('http', 'ws')
  const uid = await ask('logIn', { endpoint, publicKey, phone, code })
  return { ask, uid }
}

test('two browsers ring, answer, hear each other, show a face and hang up', async () => {
  const [sara, daniel] = [await person('989121111111'), await person('989122222222')]
  const both = (name: 'state' | 'loudness') => Promise.all([sara.ask(name), daniel.ask(name)])
  await sara.ask('ring', daniel.uid)
  await expect.poll(() => daniel.ask('state')).toBe('RINGING')
  await daniel.ask('answer')
  await expect.poll(() => both('state')).toEqual(['IN_PROGRESS', 'IN_PROGRESS'])
  // The quieter of the two counts, so it passes only when both hear each other.
  await expect.poll(async () => Math.min(...((await both('loudness')) as number[]))).toBeGreaterThan(0.01)
  await sara.ask('showFace', true)
  await expect.poll(() => daniel.ask('pictureWidth')).toBeGreaterThan(100)
  // Measured again, since adding a picture must not cost either side the sound.
  await expect.poll(async () => Math.min(...((await both('loudness')) as number[]))).toBeGreaterThan(0.01)
  await sara.ask('showFace', false)
  await expect.poll(() => daniel.ask('pictureWidth')).toBe(0)
  await sara.ask('hangUp')
  await expect.poll(() => both('state')).toEqual(['ENDED', 'ENDED'])
})
