/*
 * Runs the desktop program from start to end in a headless Chromium shell against a local gateway,
 * with a temporary folder as its home, settings and update store. `beforeAll` prepares the
 * environment, builds the page and starts the host, and the shell's `onPage` hands over the `page`
 * that the tests use. They share this page, its login and the files in the folder, so they need
 * the order in which they are written: the first logs in, and the last makes the program end. What
 * the program opens outside of itself is read back from a file that a small `xdg-open` script
 * writes.
 */
import { execFile } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { promisify } from 'node:util'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startHost } from '../../desktop/host'
import { chromiumShell } from '../../desktop/shells/chromium/shell'
import { type Panel, startBus, startPanel } from '../../desktop/testing/panel'
import { SendMessage } from '../../engine/schema/messages'
import { TextMessage } from '../../engine/schema/structs'
import { type Account, type Gateway, startGateway } from '../../gateway'
import { WAIT } from '../../ui/kit/page/hands'
import { PATIENCE } from '../program'

// The program as `npm run desktop` runs it, without a screen: a real window, a panel with its tray, and the console's updates.

const root = path.resolve(import.meta.dirname, '../..')
const home = mkdtempSync(path.join(tmpdir(), 'desktop-'))
const inHome = (...names: string[]) => path.join(home, ...names)

/**
 * May be empty where no bus can be started. The panel is then left out and the tray test is
 * skipped.
 */
const bus = await startBus()
let gateway: Gateway
let panel: Panel | undefined
let page: Page
/**
 * Set by the shell's `onEnd`. The last test waits for it as the sign that the program has closed
 * itself, and `afterAll` closes the browser only while it is false.
 */
let hasEnded = false

/** Starts the program once more, as the system does with an address. */
const startAgain = (...args: string[]) =>
  promisify(execFile)(process.execPath, ['--import', 'tsx', 'desktop/start.ts', '--data', home, ...args], { cwd: root })

/**
 * Replaces both the manifest and the file. The manifest says `setup.bin`, while the bytes lie in
 * `setup-update.bin`, the name that the last test expects to be opened. The version is written
 * into the content, so that 13.1 can be told from the 13.0 offered before.
 */
function offer(version: string, force = false) {
  writeFileSync(inHome('updates/manifest.json'), JSON.stringify({ version, file: 'setup.bin', force }))
  writeFileSync(inHome('updates/setup-update.bin'), `This is ${version}`)
}

/**
 * The state belongs to the browser's window, so it is asked for over a DevTools session. Each call
 * detaches its own session, or polling would pile them up.
 */
const windowState = async () => {
  const devTools = await page.context().newCDPSession(page)
  const { bounds } = await devTools.send('Browser.getWindowForTarget')
  await devTools.detach()
  return bounds.windowState
}

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const folder of ['bin', 'updates', 'config', 'share']) mkdirSync(inHome(folder))
  // What the program opens outside of itself is written down.
  writeFileSync(inHome('bin/xdg-open'), `#!/bin/sh\necho "$1" >> '${inHome('opened')}'\n`)
  chmodSync(inHome('bin/xdg-open'), 0o755)
  // This must come before the host starts, which runs in this very process. `startAgain` gives no
  // environment of its own, so the second process inherits the same home and bus. The folder
  // stands first in PATH, so that its `xdg-open` is found before the system's.
  Object.assign(process.env, {
    HOME: home,
    XDG_DATA_HOME: inHome('share'),
    XDG_CONFIG_HOME: inHome('config'),
    PATH: `${inHome('bin')}:${process.env.PATH}`,
    ...(bus && { DBUS_SESSION_BUS_ADDRESS: bus.address }),
  })
  panel = bus && (await startPanel(bus.address))
  gateway = await startGateway({ seed: 'small', updates: inHome('updates') })
  const settings = { VITE_GATEWAYS: gateway.url.replace(/\/$/, ''), VITE_TRUSTED_KEYS: gateway.publicKey }
  Object.assign(process.env, { NODE_ENV: 'production', ...settings })
  await build({ root, logLevel: 'error', build: { outDir: inHome('page') } })

  const shell = chromiumShell({
    name: 'Tavrune',
    data: inHome('desktop'),
    chromium: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
    command: ['true'],
    icon: '',
    isHeadless: true,
    onEnd: () => {
      hasEnded = true
    },
    onPage: (opened) => {
      page = opened
    },
  })
  await startHost(shell, { name: 'Tavrune', icons: path.join(root, 'buildAssets'), pages: async () => inHome('page') })
})

afterAll(async () => {
  // The optional calls here are for a `beforeAll` that failed halfway, when some of these were
  // never set.
  if (!hasEnded) await page?.context().close()
  panel?.close()
  bus?.stop()
  await gateway?.close()
  // The browser still writes when its window is gone. `maxRetries` doesn't look for new files.
  await vi.waitFor(() => rmSync(home, { recursive: true, force: true }), PATIENCE)
})

/**
 * `last()` is looked up anew for each use: once `submit-code` is there, it means the field for the
 * code. Without that wait the code could land in the field for the phone.
 */
async function logIn(page: Page, phone: string) {
  await page.getByRole('textbox').last().fill(phone)
  await page.keyboard.press('Enter')
  await page.getByTestId('submit-code').waitFor()
  await page.getByRole('textbox').last().pressSequentially(gateway.demo.code)
}

test('a join link waits for the login and then opens what it names', async () => {
  // Resolves when the second process has exited, so the address is handed over before anybody logs
  // in.
  await startAgain('tavrune://daniel_novak')
  await logIn(page, gateway.demo.phones[0])
  await expect.poll(() => page.url()).toMatch(/#\/im\/u\d+/)
})

test('a file that was sent from here opens where it lies, without a download', async () => {
  writeFileSync(inHome('minutes.txt'), 'We agreed.')
  await page.locator('[data-testid=composer] input[type=file]').first().setInputFiles(inHome('minutes.txt'))
  await page.getByTestId('attachment-send').click()
  const file = page.getByTestId('file').filter({ hasText: 'minutes.txt' })
  await expect.poll(() => file.getAttribute('data-state')).toBe('DOWNLOADED')
  await expect.poll(() => file.isEnabled()).toBe(true)
  // It has just come in, and a press in that moment is for what was there before. Nobody rests on this page by himself.
  await page.waitForTimeout(2 * WAIT.look)
  await file.click()
  await expect.poll(() => existsSync(inHome('opened')) && readFileSync(inHome('opened'), 'utf8')).toContain(inHome('minutes.txt'))
  // The script appends to this file, and the last test takes its whole content for one path.
  rmSync(inHome('opened'))
})

test.skipIf(!bus)('the closed window comes back from the tray, which shows what is unread meanwhile', async () => {
  const [icon] = panel!.icons as [string]
  // Asks as the window's cross does, with the page's `beforeunload` run. The call doesn't wait for
  // an outcome, so the state is polled.
  await page.close({ runBeforeUnload: true })
  await expect.poll(windowState).toBe('minimized')
  await expect.poll(() => page.url()).toMatch(/#\/im$/)

  const [sara, daniel] = gateway.demo.phones.map((phone) => gateway.account(phone)) as [Account, Account]
  daniel.call(SendMessage({ peer: sara.peer, rid: 1n, message: TextMessage({ text: 'Are you there?' }) }))
  await expect.poll(() => panel!.badgeColour(icon)).toEqual([0xe5, 0x39, 0x3f])
  await panel!.click(icon)
  await expect.poll(windowState).toBe('normal')

  // People put the window away with half a form in it.
  await page.getByTestId('create-group-button').click()
  await page.getByTestId('group-type-group').click()
  await page.getByTestId('createGroup-groupName').fill('Half a name')
  await page.close({ runBeforeUnload: true })
  await expect.poll(windowState).toBe('minimized')
  // Without an address, a second start only has to bring back the window that is there.
  await startAgain()
  await expect.poll(windowState).toBe('normal')
  expect(await page.getByTestId('createGroup-groupName').inputValue()).toBe('Half a name')
})

test('updates: a damaged one is not offered, a good one is, a forced one stays in the way until it is installed', async () => {
  const notice = page.getByTestId('snackbar')
  offer('13.0')
  writeFileSync(inHome('updates/setup-update.bin.md5'), '0'.repeat(32))
  // That something doesn't appear can't be waited for. So the requests are counted until the page
  // has asked, and half a second more is left for a notice that would be wrong.
  const checks: string[] = []
  page.on('request', (request) => {
    if (request.url().includes('/openapi/changes/')) checks.push(request.url())
  })
  await page.keyboard.press('F5')
  await expect.poll(() => checks.length).toBe(3)
  await page.waitForTimeout(500)
  expect(await notice.count()).toBe(0)

  rmSync(inHome('updates/setup-update.bin.md5'))
  await page.keyboard.press('F5')
  await notice.waitFor()

  offer('13.1', true)
  await page.keyboard.press('F5')
  await expect.poll(() => page.url()).toMatch(/forceupdatepage$/)
  // Neither another address nor a reload may lead past a forced update.
  await page.evaluate("location.hash = '#/im'")
  await page.keyboard.press('F5')
  await expect.poll(() => page.url()).toMatch(/forceupdatepage$/)
  await page.getByTestId('install-update').click()
  await expect.poll(() => hasEnded).toBe(true)
  // `echo` ends the path with a newline, which has to go before the path is used to read the file.
  const opened = readFileSync(inHome('opened'), 'utf8').trim()
  expect(opened).toMatch(/Tavrune Desktop\/\.update\/setup-update\.bin$/)
  expect(readFileSync(opened, 'utf8')).toBe('This is 13.1')
})
