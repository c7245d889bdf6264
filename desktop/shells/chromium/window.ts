import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { BrowserContext, Page } from 'playwright-core'
import { readPage } from '../../pages'
import type { ShellWindow, WindowOptions } from '../shell'

export interface ChromiumOptions {
  /** The program's name. */
  name: string
  /** Where everything of this program is kept: the profile with all messages, and the host's records. */
  data: string
  /** The Chromium to run. */
  chromium: string
  /** What starts this program; the system calls it with an address. */
  command: readonly string[]
  icon: string
  isHeadless?: boolean
  /** The window is closed for good. */
  onEnd(): void
  /** For tests, which act on the page as a person would. */
  onPage?(page: Page): void
}

/** Never to be changed: everything that the page has stored belongs to it. */
const ORIGIN = 'https://app.localhost'

export async function launch({ name, data, chromium: program, isHeadless = false }: ChromiumOptions, window: WindowOptions) {
  // Loaded here, so that a second start, which only passes its address on, is quick.
  const { chromium } = await import('playwright-core')
  const context = await chromium.launchPersistentContext(path.join(data, 'profile'), {
    headless: isHeadless,
    executablePath: program,
    viewport: null,
    // The page follows the person's own settings.
    colorScheme: null,
    reducedMotion: null,
    forcedColors: null,
    contrast: null,
    serviceWorkers: 'block',
    chromiumSandbox: process.getuid?.() !== 0,
    // The host ends the browser itself, in good order, so that what was stored last is on the disk.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    ignoreDefaultArgs: ['--enable-automation', 'about:blank'],
    args: [
      `--app=data:text/html,<title>${encodeURIComponent(window.title)}</title>`,
      `--window-size=${window.width},${window.height}`,
      `--class=${name}`,
      '--test-type', // no bar about unusual flags
    ],
  })
  const allowed = ['local-network-access', 'microphone', 'camera', 'notifications', 'geolocation', 'clipboard-read', 'clipboard-write']
  await context.grantPermissions(allowed, { origin: ORIGIN })
  await context.route(`${ORIGIN}/**`, async (route) => {
    const page = await readPage(window.pages, route.request().url())
    await route.fulfill(page ?? { status: 404 })
  })
  return context
}

/** Opens the view in the window that the browser came with. */
export async function showPages(context: BrowserContext, window: WindowOptions): Promise<ShellWindow> {
  const page = context.pages()[0]!
  const devTools = await context.newCDPSession(page)
  const { windowId } = await devTools.send('Browser.getWindowForTarget')
  const setBounds = (bounds: { width?: number; height?: number; windowState?: 'normal' | 'minimized' | 'maximized' }) =>
    devTools.send('Browser.setWindowBounds', { windowId, bounds })
  // Exports and pictures that the page itself hands out are saved as in any browser.
  await devTools.send('Browser.setDownloadBehavior', { behavior: 'default' })

  let isMaximized = false
  let isComingBack = false
  const resized = async () => {
    const { bounds } = await devTools.send('Browser.getWindowBounds', { windowId })
    if (isComingBack || bounds.windowState === 'minimized') return
    const wasMaximized = isMaximized
    isMaximized = bounds.windowState === 'maximized'
    if (wasMaximized && bounds.windowState === 'normal') window.onChange('unmaximize')
    const [width, height] = [Math.max(bounds.width!, window.minWidth), Math.max(bounds.height!, window.minHeight)]
    if (bounds.windowState === 'normal' && (width !== bounds.width || height !== bounds.height)) await setBounds({ width, height })
  }
  const show = async () => {
    const { bounds } = await devTools.send('Browser.getWindowBounds', { windowId })
    if (bounds.windowState === 'minimized') {
      // There is no straight way from minimised to maximised.
      isComingBack = true
      await setBounds({ windowState: 'normal' })
      if (isMaximized) await setBounds({ windowState: 'maximized' })
      isComingBack = false
    }
    await page.bringToFront()
  }
  /** The browser knows where a picked file lies; the page doesn't. */
  const ownFile = async (id: string) => {
    const { result } = await devTools.send('Runtime.evaluate', { expression: `window.__ownFile(${JSON.stringify(id)})` })
    if (!result.objectId) return
    const { path: file } = await devTools.send('DOM.getFileInfo', { objectId: result.objectId })
    if (file) window.onOwnFile(id, file)
  }
  const gone = (error: unknown) => {
    if (!page.isClosed()) console.warn('The window did not follow:', error)
  }

  await context.exposeBinding('__toHost', ({ frame }, message: string, args: unknown) => {
    if (frame !== page.mainFrame() || new URL(frame.url()).origin !== ORIGIN) return
    const change = /^shell:(load|focus|blur)$/.exec(message)?.[1]
    if (change) window.onChange(change as 'load' | 'focus' | 'blur')
    else if (message === 'shell:resize') resized().catch(gone)
    else if (message === 'shell:own') ownFile(String(args)).catch(gone)
    else window.onMessage(message, args)
  })
  const bridge = await readFile(path.join(import.meta.dirname, 'bridge.js'), 'utf8')
  await context.addInitScript({ content: `window.__hostOptions = ${JSON.stringify({ origin: ORIGIN, platform: 'linux' })}\n${bridge}` })

  // A page may refuse to close only after somebody has touched it.
  page.on('load', () => void devTools.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(gone))
  // The page must know when nobody looks at it.
  const followFocus = async () => {
    // The driver pretends that the page always has the focus. Only what was switched on here can be switched off here.
    for (const enabled of [true, false]) await devTools.send('Emulation.setFocusEmulationEnabled', { enabled })
  }
  page.on('domcontentloaded', () => void followFocus().catch(gone))
  page.on('dialog', (dialog) => {
    const isAllowed = dialog.type() === 'beforeunload' && window.mayClose()
    void (isAllowed ? dialog.accept() : dialog.dismiss()).catch(gone)
  })
  context.on('page', (other) => void other.close().catch(gone)) // there is one window
  // Not waited for: the page's first messages want to be answered.
  page.goto(`${ORIGIN}/`).catch(gone)

  return {
    send: (name, args) =>
      void page.evaluate(([name, args]) => Reflect.get(globalThis, '__fromHost')?.(name, args), [name, args] as const).catch(gone),
    show: () => void show().catch(gone),
    hide: () => void setBounds({ windowState: 'minimized' }).catch(gone),
    minimize: () => void setBounds({ windowState: 'minimized' }).catch(gone),
    openDevTools: () => {}, // Chromium opens them by the same keys itself
  }
}
