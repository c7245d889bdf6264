import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer, type Server, type ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as rest } from 'node:timers/promises'
import { type Browser, type BrowserContextOptions, chromium, firefox, type Locator, type Page } from 'playwright-core'
import { inject } from 'vitest'
import { type Gateway, type GatewayOptions, startGateway } from '../gateway'
import { WAIT } from '../ui/kit/page/hands'

export interface Program {
  gateway: Gateway
  /** Where the service keeps its data. */
  data: string
  url: string
  server: PageServer
  /** What pages complained about; a test expects nothing here. */
  complaints: string[]
  /** Another person's browser. */
  open(options?: BrowserContextOptions): Promise<Page>
  /** The service is gone; `startGateway` brings it back as it was. */
  stopGateway(): Promise<void>
  startGateway(): Promise<void>
  /** The service answers nobody until the function that this gives is called. */
  holdAnswers(): () => void
  /** So many minutes pass for the service. A page learns it from the next thing that happens at once, such as somebody's typing. */
  passMinutes(minutes: number): void
  close(): Promise<void>
}

/** A test may exchange the files under an open page, slow each of them down, or have something else answer. */
interface PageServer {
  files: string
  delay: number
  instead?: (response: ServerResponse) => void
}

/** Only to end what hangs: on a busy machine everything takes many times as long. */
export const PATIENCE = 120_000

export type Engine = 'chromium' | 'firefox' | 'webkit'

const launch = {
  chromium: () =>
    chromium.launch({
      executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
      // A microphone that beeps, and nobody who has to allow it.
      args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
    }),
  // Newer versions of playwright-core than 1.64 ask for what Firefox 153 can't do (`emulation.setMediaFeaturesOverride`).
  firefox: () =>
    firefox.launch({
      channel: 'moz-firefox',
      executablePath: '/usr/bin/firefox-esr',
      firefoxUserPrefs: { 'media.navigator.streams.fake': true, 'media.navigator.permission.disabled': true },
    }),
  webkit: () => firefox.launch({ channel: 'moz-firefox', executablePath: path.join(import.meta.dirname, 'engines', 'webkit.mjs') }),
}

/** What other browsers than Chromium need before the page runs. */
function beOther() {
  // As if it were typed: otherwise the page doesn't hear of it, and it can't be undone.
  const insert = (text: string) => void document.execCommand('insertText', false, text)
  Object.defineProperty(window, '__pw_bidiInsertText', { get: () => insert, set() {} })
  if (location.protocol !== 'http:') return
  // A first start empties the storage, perhaps before the program has said what stays there.
  localStorage['lasting-names'] ??= '{"shouldNotShowBrowserRecommendation":"device"}'
  localStorage.setItem('shouldNotShowBrowserRecommendation', 'true')
}

/** Those whose hands don't rest. */
const hasty = new WeakSet<Page>()

/** Presses in one place again and again, as people do while a page is busy. */
export async function pressHastily(page: Page, button: Locator, times = 3) {
  const { x, y, width, height } = (await button.boundingBox())!
  hasty.add(page)
  for (let press = 0; press < times; press++) {
    await page.mouse.click(x + width / 2, y + height / 2)
    await rest(150)
  }
  hasty.delete(page)
}

type Press = (progress: unknown, x: number, y: number, options?: unknown) => Promise<void>

/** Notes when rows could first be seen elsewhere; as yet unseen ones have no time. */
function followRows() {
  const page = window as { rowsSeenAt?: number }
  const lists = '[role=list], [role=listbox], [data-lane], [data-testid=meeting-subsystem], [data-testid=gantt]'
  new MutationObserver((changes) => {
    if (!changes.some(({ target }) => (target as Element).closest?.(lists))) return
    page.rowsSeenAt = Number.POSITIVE_INFINITY
    requestAnimationFrame(() => setTimeout(() => (page.rowsSeenAt = performance.now())))
  }).observe(document, { childList: true, subtree: true })
}

/**
 * Somebody looks at the rows first, and follows with his hand what he is about to press. Gives where that is by then. Lists that
 * never rest are pressed all the same.
 */
const lookAtRows = ({ x, y, long }: { x: number; y: number; long: number }) =>
  new Promise<[x: number, y: number]>((done) => {
    const aim = document.elementFromPoint(x, y)
    const before = aim?.getBoundingClientRect()
    const end = performance.now() + 4 * long
    const look = () => {
      const { rowsSeenAt = Number.NEGATIVE_INFINITY } = window as { rowsSeenAt?: number }
      if (performance.now() < Math.min(rowsSeenAt + long, end)) return void setTimeout(look, 10)
      const now = aim?.isConnected ? aim.getBoundingClientRect() : before
      done(before && now ? [x + now.left - before.left, y + now.top - before.top] : [x, y])
    }
    look()
  })

/**
 * A test presses on sooner than anybody looks. Twice at one place that is a double press to the page, whose second half may reach nothing; in
 * a list whose rows have just moved it meets what was there before. So the hand rests there first. Real double presses are made by `dblclick`.
 */
function pressCalmly(page: Page) {
  // Only inside the driver it is known where it presses.
  const inside = page as unknown as { _connection: { toImpl(page: Page): { mouse: { click: Press }; touchscreen: { tap: Press } } } }
  const { mouse, touchscreen } = inside._connection.toImpl(page)
  let last = { x: 0, y: 0, end: 0 }
  const calm =
    (press: Press): Press =>
    async (progress, left, top, options) => {
      let [x, y] = [left, top]
      if (!hasty.has(page)) {
        // A page that is just being left has no rows.
        ;[x, y] = await page.evaluate(lookAtRows, { x, y, long: WAIT.look + 20 }).catch(() => [left, top] as [number, number])
        if (Math.hypot(x - last.x, y - last.y) < 20) await rest(Math.max(0, last.end + WAIT.doublePress - performance.now()))
      }
      await press(progress, x, y, options)
      last = { x, y, end: performance.now() }
    }
  mouse.click = calm(mouse.click.bind(mouse))
  touchscreen.tap = calm(touchscreen.tap.bind(touchscreen))
}

/**
 * It calls a lost connection an error of the page, and so all that was still on its way to a page that is loaded anew. Of errors that the
 * program reports itself, the driver gives nothing but their class there: only Chromium's tests see those.
 */
const USUAL_IN_FIREFOX =
  /^Error$|ws:\/\/|CORS request did not succeed|ServiceWorker intercepted|dynamically imported module|engine could not be started/

/** The built page, a gateway and a browser, as somebody has them after `npm start`. */
export async function startProgram(
  options: Omit<GatewayOptions, 'data'> = {},
  engine = (process.env.ENGINE ?? 'chromium') as Engine,
): Promise<Program> {
  const data = mkdtempSync(path.join(tmpdir(), 'program-'))
  const { pages, builtFor, keySeed } = inject('program')
  let port = options.port ?? 0
  let passed = 0
  const held: (() => void)[] = []
  const clock = {
    now: () => Date.now() + passed,
    after(ms: number, answer: () => void) {
      if (ms < Number.POSITIVE_INFINITY) setTimeout(answer, ms)
      else held.push(answer)
      return () => {}
    },
  }
  const start = async () => {
    const gateway = await startGateway({
      seed: 'small',
      loginCode: '12345',
      clock,
      ...options,
      data,
      port,
      keySeed: new Uint8Array(keySeed),
    })
    port = Number(new URL(gateway.url).port)
    return gateway
  }
  const gateway = await start()
  const pageServer: PageServer = { files: pages, delay: 0 }
  const server = await servePages(pageServer, builtFor, new URL(gateway.url).host)
  const browsers: Promise<Browser>[] = []
  const program: Program = {
    gateway,
    data,
    // Listening on a port, its address is never a path.
    url: `http://127.0.0.1:${(server.address() as { port: number }).port}/`,
    server: pageServer,
    complaints: [],
    async open(given) {
      // Firefox gives the keyboard to one window only, so each person has a browser of his own.
      if (engine === 'firefox' || browsers.length === 0) browsers.push(launch[engine]())
      const browser = await browsers.at(-1)!
      const context = await browser.newContext({ viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce', ...given })
      context.setDefaultTimeout(PATIENCE)
      if (engine !== 'chromium') await context.addInitScript(beOther)
      await context.addInitScript(followRows)
      const page = await context.newPage()
      pressCalmly(page)
      const complain = (text: string) => {
        if (engine !== 'firefox' || !USUAL_IN_FIREFOX.test(text)) program.complaints.push(text)
      }
      page.on('pageerror', (error) => complain(error.message))
      page.on('console', (line) => {
        if (line.type() === 'error' && !/ERR_|WebSocket|ws:/.test(line.text())) complain(line.text())
      })
      await page.goto(program.url)
      if (engine === 'firefox') await page.getByTestId('phone-number').waitFor()
      return page
    },
    stopGateway: () => program.gateway.close(),
    async startGateway() {
      program.gateway = await start()
    },
    holdAnswers() {
      program.gateway.delay = Number.POSITIVE_INFINITY
      return () => {
        program.gateway.delay = 0
        for (const answer of held.splice(0)) answer()
      }
    },
    passMinutes: (minutes) => void (passed += minutes * 60_000),
    async close() {
      for (const browser of browsers) await (await browser).close()
      await program.gateway.close()
      server.closeAllConnections()
      server.close()
      rmSync(data, { recursive: true, force: true, maxRetries: 5 })
    },
  }
  return program
}

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
}

/** Serves the built page with the address of this test's gateway in place of the one it was built for. */
function servePages(pages: PageServer, builtFor: string, gateway: string): Promise<Server> {
  const server = createServer(async (request, response) => {
    if (pages.delay > 0) await new Promise((resolve) => setTimeout(resolve, pages.delay))
    if (pages.instead) return pages.instead(response)
    const name = decodeURIComponent(new URL(request.url ?? '/', 'http://page').pathname)
    const file = path.join(pages.files, name === '/' ? 'index.html' : path.normalize(name))
    const type = TYPES[path.extname(file)] ?? 'application/octet-stream'
    try {
      const body = readFileSync(file)
      const isText = type === 'text/html' || type === 'text/javascript'
      response.setHeader('Content-Type', type)
      response.end(isText ? body.toString().replaceAll(builtFor, gateway) : body)
    } catch {
      response.writeHead(404).end()
    }
  })
  return new Promise((resolve) => server.listen(0, '127.0.0.1', () => resolve(server)))
}

/** Only Chromium can be driven below the usual commands. */
export const isChromium = (page: Page) => page.context().browser()?.browserType().name() === 'chromium'

/** Resolves once the page has been drawn with all that was done to it. */
export const drawn = (page: Page) =>
  page.evaluate(async () => {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  })

/** As on a computer that is so many times slower. */
export async function slowDown(page: Page, times: number) {
  if (!isChromium(page)) return
  const processor = await page.context().newCDPSession(page)
  await processor.send('Emulation.setCPUThrottlingRate', { rate: times })
}

/** Chooses from a menu that comes up from below, once it is there: the driver would scroll to the entry before, and push the menu away. */
export const tapEntry = (page: Page, name: string) => page.getByTestId(name).tap({ scroll: 'none' })

/** Iranian numbers; a page in English offers another country first. */
export async function logIn(page: Page, phone: string, code = '12345') {
  if (await page.evaluate(() => localStorage.getItem('prefs_language') === 'en')) {
    await page.getByTestId('country-select').click()
    await page.getByRole('option').first().waitFor()
    await page.keyboard.type('98')
    await page.getByRole('option', { name: 'Iran' }).click()
  }
  await page.getByTestId('phone-number').fill(phone)
  await page.keyboard.press('Enter')
  // Sends itself with the last digit.
  await page.getByTestId('login-code').fill(code)
  await page.waitForURL(/#\/im/)
}

/** Sara in Persian on a wide window, Daniel in English on a phone, both logged in. */
export async function openPair(program: Program): Promise<[sara: Page, daniel: Page]> {
  const sara = await program.open()
  const daniel = await program.open({ viewport: { width: 400, height: 760 } })
  await daniel.evaluate(() => localStorage.setItem('prefs_language', 'en'))
  await daniel.reload()
  await Promise.all([logIn(sara, '9121111111'), logIn(daniel, '9122222222')])
  return [sara, daniel]
}

/** Both at a desk, in Persian, with their conversation open. */
export async function openChat(program: Program): Promise<[sara: Page, daniel: Page]> {
  const open = async (phone: string, other: string) => {
    const page = await program.open()
    await logIn(page, phone)
    await page.getByTestId('recent-item').filter({ hasText: other }).first().click()
    await page.getByTestId('compose-field').waitFor()
    return page
  }
  return Promise.all([open('9121111111', 'Daniel Novak'), open('9122222222', 'سارا')])
}
