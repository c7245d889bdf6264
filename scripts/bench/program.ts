import { mkdtempSync, rmSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { build, preview } from 'vite'
import { type Gateway, type GatewayOptions, startGateway } from '../../gateway'

const { ensureChromium } = createRequire(import.meta.url)('../setup.mjs') as { ensureChromium(): string | undefined }

/** A step that takes longer is broken, however busy the machine is. */
const LIMIT = 120_000
/** Less work than this in a pause means that the page has come to rest. */
const QUIET = 3
const PAUSE = 150
const PAUSES = 3

/** Does something in a page. Fails, with this name, once the page complains or it takes too long. */
type Step = <T>(name: string, work: () => T | Promise<T>) => Promise<T>

export interface Viewer {
  page: Page
  step: Step
  /** Milliseconds of the processor that the page's main thread has used. */
  worked(): Promise<number>
  whenQuiet(): Promise<void>
}

export interface Program {
  gateway: Gateway
  /** Another person's browser, at the login. */
  open(): Promise<Viewer>
  close(): Promise<void>
}

export function guard(page: Page): Step {
  page.setDefaultTimeout(LIMIT / 2)
  let fail = (_reason: Error) => {}
  const broken = new Promise<never>((_, reject) => (fail = reject))
  broken.catch(() => {}) // heard by the next step
  page.on('pageerror', fail)
  page.on('crash', () => fail(new Error('The page has crashed')))
  page.on('console', (line) => {
    if (line.type() === 'error' && !/ERR_|WebSocket/.test(line.text())) fail(new Error(line.text()))
  })
  return async (name, work) => {
    let timer: NodeJS.Timeout | undefined
    const late = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error(`Not done after ${LIMIT / 1000} s`)), LIMIT)
    })
    try {
      return await Promise.race([Promise.resolve().then(work), broken, late])
    } catch (error) {
      throw new Error(`"${name}" is broken`, { cause: error })
    } finally {
      clearTimeout(timer)
    }
  }
}

export function launch(): Promise<Browser> {
  const executablePath = ensureChromium()
  if (!executablePath) throw new Error('This needs a Chromium: put one on PATH or name it in CHROMIUM_PATH')
  return chromium.launch({ executablePath, args: process.getuid?.() === 0 ? ['--no-sandbox'] : [] })
}

/** The page as it ships, a gateway and a browser. */
export async function startProgram(seed: GatewayOptions['seed']): Promise<Program> {
  const browser = await launch()
  const gateway = await startGateway({ seed })
  const root = path.resolve(import.meta.dirname, '../..')
  const outDir = mkdtempSync(path.join(tmpdir(), 'bench-'))
  Object.assign(process.env, {
    NODE_ENV: 'production',
    VITE_GATEWAYS: gateway.url.replace(/\/$/, ''),
    VITE_TRUSTED_KEYS: gateway.publicKey,
  })
  await build({ root, logLevel: 'error', build: { outDir, emptyOutDir: true } })
  const server = await preview({ root, logLevel: 'error', build: { outDir }, preview: { port: 0, host: '127.0.0.1' } })

  async function open(): Promise<Viewer> {
    const context = await browser.newContext({ viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce' })
    const page = await context.newPage()
    const step = guard(page)
    // The loader of this file names the functions that are sent into the page, with a helper that only it has.
    await page.addInitScript('globalThis.__name = (named) => named')
    await page.goto(server.resolvedUrls!.local[0]!)
    const session = await context.newCDPSession(page)
    // Without this it would count the seconds on the clock.
    await session.send('Performance.enable', { timeDomain: 'threadTicks' })

    async function worked() {
      const { metrics } = await session.send('Performance.getMetrics')
      return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
    }
    async function whenQuiet() {
      for (let quiet = 0, last = await worked(); quiet < PAUSES; ) {
        await page.waitForTimeout(PAUSE)
        const now = await worked()
        quiet = now - last < QUIET ? quiet + 1 : 0
        last = now
      }
    }
    return { page, step, worked, whenQuiet }
  }

  return {
    gateway,
    open,
    async close() {
      await browser.close()
      await server.close()
      await gateway.close()
      rmSync(outDir, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

/** From the login to the list of conversations. */
export async function logIn({ page }: Viewer, phone: string, code: string): Promise<void> {
  await page.getByTestId('phone-number').fill(phone.replaceAll(' ', '').slice(1))
  await page.keyboard.press('Enter')
  await page.getByTestId('login-code').fill(code)
  await page.getByTestId('recent-item').first().waitFor()
}
