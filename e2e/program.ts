import path from 'node:path'
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { preview } from 'vite'
import { inject } from 'vitest'
import { type Gateway, type GatewayOptions, startGateway } from '../gateway'

const root = path.resolve(import.meta.dirname, '..')

export interface Program {
  gateway: Gateway
  url: string
  browser: Browser
  /** What pages complained about; a test expects nothing here. */
  complaints: string[]
  /** Another person's browser. */
  open(options?: BrowserContextOptions): Promise<Page>
  /** The service is gone; `startGateway` brings it back, with a folder of data as it was. */
  stopGateway(): Promise<void>
  startGateway(): Promise<void>
  close(): Promise<void>
}

/** The built page, a gateway and a browser, as somebody has them after `npm start`. */
export async function startProgram(options: GatewayOptions = { seed: 'small' }): Promise<Program> {
  const { pages, port, keySeed } = inject('program')
  const start = () => startGateway({ ...options, port, keySeed: new Uint8Array(keySeed) })
  const server = await preview({ root, logLevel: 'error', build: { outDir: pages }, preview: { port: 0, host: '127.0.0.1' } })
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
    // A microphone that beeps, and nobody who has to allow it.
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  })
  const program: Program = {
    gateway: await start(),
    url: server.resolvedUrls!.local[0]!,
    browser,
    complaints: [],
    async open(given) {
      const context = await browser.newContext({ viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce', ...given })
      const page = await context.newPage()
      page.on('pageerror', (error) => program.complaints.push(error.message))
      page.on('console', (line) => {
        if (line.type() === 'error' && !/ERR_|WebSocket/.test(line.text())) program.complaints.push(line.text())
      })
      await page.goto(program.url)
      return page
    },
    stopGateway: () => program.gateway.close(),
    async startGateway() {
      program.gateway = await start()
    },
    async close() {
      await browser.close()
      await program.gateway.close()
      await server.close()
    },
  }
  return program
}

/** Iranian numbers; a page in English offers another country first. */
export async function logIn(page: Page, phone: string, code = '12345') {
  if (await page.evaluate(() => localStorage.getItem('prefs_language') === 'en')) {
    await page.getByTestId('country-select').click()
    await page.keyboard.type('98')
    await page.getByRole('option', { name: 'Iran' }).click()
  }
  await page.getByTestId('phone-number').fill(phone)
  await page.keyboard.press('Enter')
  // Sends itself with the last digit.
  await page.getByTestId('login-code').fill(code)
  await page.waitForURL(/#\/im/)
}
