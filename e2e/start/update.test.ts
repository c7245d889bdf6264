/*
 * Changes the files that the server hands out under an open page, and checks which version is
 * shown and which one is kept for later. nextVersion makes a folder with a renamed entry script; a
 * test sets it as program.server.files, with delay for a slow line and instead for an answer that
 * replaces all files. programOf, shown and kept then give names that can be compared. One page,
 * logged in once, goes through nearly all tests, so its kept version and the server's settings
 * carry over, and the order matters.
 */
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page, Worker } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { isChromium, logIn, type Program, startProgram } from '../program'

// The server gets another version while people have the page open, and what opened once opens again whatever becomes of the line.

let program: Program
let page: Page
let first: string
const folders: string[] = []

beforeAll(async () => {
  program = await startProgram()
  first = program.server.files
  page = await program.open()
  if (isChromium(page)) {
    // Installed before the reload, so that the timers of the page run on this clock from their
    // start and can be moved forward later.
    await page.clock.install()
    letGoOfWorkers()
  }
  await page.reload()
  await logIn(page, '9121111111')
  await page.getByTestId('recent-item').first().waitFor()
})
afterAll(async () => {
  await program?.close()
  for (const folder of folders) rmSync(folder, { recursive: true, force: true })
})

/**
 * An old worker that hears from a page in the very second in which it is replaced stays: for half a minute in Chromium, and for five while a
 * debugger is attached to it.
 */
function letGoOfWorkers() {
  const context = page.context()
  // Only inside the driver it is known how to.
  const inside = context as unknown as { _connection: { toImpl(worker: Worker): { _session: { detach(): Promise<void> } } } }
  const letGo = async (worker: Worker) => {
    try {
      await inside._connection.toImpl(worker)._session.detach()
    } catch (error) {
      console.warn('The worker has gone by itself', error)
    }
  }
  // Workers that are already running are let go now, and those of later versions as they appear.
  // Nobody waits for either, hence void.
  for (const worker of context.serviceWorkers()) void letGo(worker)
  context.on('serviceworker', (worker) => void letGo(worker))
}

/** The same program as another version: what the page begins with has another name. */
function nextVersion(mark: string, change = (script: string) => script): string {
  const folder = mkdtempSync(path.join(tmpdir(), 'version-'))
  folders.push(folder)
  cpSync(first, folder, { recursive: true })
  // The name of the entry script gets the mark before its ending: start-1.js with the mark b
  // becomes start-1b.js.
  const entry = path.basename(programOf(first)!)
  const next = entry.replace('.js', `${mark}.js`)
  // Both files name the entry script. The browser takes a service worker for new when its script
  // differs, so the change in service-worker.js is what sets off an update.
  for (const file of ['index.html', 'service-worker.js'].map((name) => path.join(folder, name)))
    writeFileSync(file, readFileSync(file, 'utf8').replaceAll(entry, next))
  const assets = path.join(folder, 'assets')
  // change may alter the script on its way. The old name is removed below, so a page of the
  // earlier version no longer finds its entry script on this server.
  writeFileSync(path.join(assets, next), change(readFileSync(path.join(assets, entry), 'utf8')))
  rmSync(path.join(assets, entry))
  return folder
}

/**
 * Empty or foreign text gives undefined, so kept() can also tell that nothing of the program is
 * kept.
 */
const programIn = (text = '') => /data-program="([^"]+)"/.exec(text)?.[1]
const programOf = (files: string) => programIn(readFileSync(path.join(files, 'index.html'), 'utf8'))
/** The version that is on the screen, and the one that is kept. */
const shown = () => page.evaluate(() => document.querySelector<HTMLElement>('[data-program]')?.dataset.program)
const kept = async () => programIn(await page.evaluate(async () => (await caches.match('./'))?.text()))
/**
 * Makes the browser ask for the worker's script now. void keeps the registration, which can't be
 * sent back to the test, out of the result.
 */
const look = () => page.evaluate(async () => void (await navigator.serviceWorker.getRegistration())!.update())
/** While a debugger is attached to the workers, Chromium leaves a page without an answer that is loaded before the new one has taken over. */
const whenTakenOver = () =>
  expect
    .poll(() =>
      page.evaluate(async () => {
        // As long as another worker is installing or waiting this gives false; the state of the
        // active one counts only when it is the last one left.
        const { installing, waiting, active } = (await navigator.serviceWorker.getRegistration())!
        return !installing && !waiting && active?.state
      }),
    )
    .toBe('activated')
const conversation = () => page.getByTestId('recent-item').filter({ hasText: 'Daniel Novak' }).first()

test('an open page is offered the new version on a slow line, and it opens without a network', async () => {
  // The first version has to be kept before the second one appears, or there would be nothing to
  // update from.
  await expect.poll(kept).toBe(programOf(first))
  const second = nextVersion('b')
  Object.assign(program.server, { files: second, delay: 200 })
  // Elsewhere the clock can't be moved: the browser looks for a new version also when the page opens.
  if (isChromium(page)) await page.clock.fastForward('01:00:00')
  else await look()
  await page.getByTestId('snackbar').waitFor()
  // The new version is only offered: what is on the screen stays until the page is loaded again.
  expect(await shown()).toBe(programOf(first))
  await whenTakenOver()
  // Each connection is broken off without an answer, so the reload can live only on what has been
  // kept.
  program.server.instead = (response) => response.destroy()
  await page.reload()
  await conversation().click()
  await page.getByTestId('compose-field').waitFor()
  expect(await shown()).toBe(programOf(second))
})

test('half a version on the server hides nothing', async () => {
  const half = nextVersion('h')
  // index.html and the worker now name a script that the server doesn't have, as in the middle of
  // an upload.
  rmSync(path.join(half, programOf(half)!))
  Object.assign(program.server, { files: half, delay: 0, instead: undefined })
  const before = await kept()
  await page.reload()
  await conversation().waitFor()
  expect(await shown()).toBe(before)
})

test.each([
  ['502', 502],
  ['a page about repairs', 200],
])('%s in the place of the program does not hide it, and is not kept', async (_, status) => {
  // Every request gets this answer, also those for scripts. The second case comes with status 200,
  // so the status alone can't tell it from the program.
  Object.assign(program.server, {
    delay: 0,
    instead: (response: ServerResponse) => response.writeHead(status, { 'Content-Type': 'text/html' }).end('<h1>Back soon</h1>'),
  })
  await page.reload()
  await conversation().waitFor()
  // The worker is told to keep parts while the wrong answer is still being given. If it stored
  // that, the reload without a connection below would show it.
  await page.evaluate(async () => (await navigator.serviceWorker.ready).active!.postMessage('keep parts'))
  program.server.instead = (response) => response.destroy()
  await page.reload()
  await conversation().waitFor()
})

test('a version that can not start is left once the old one is back', async () => {
  // The script is replaced by one that throws at once. All files are there, so this version is
  // fetched and kept like a good one.
  const bad = nextVersion('c', () => 'throw new Error("A bad version")')
  Object.assign(program.server, { files: bad, instead: undefined })
  await look()
  await expect.poll(kept).toBe(programOf(bad))
  await whenTakenOver()
  await page.reload()
  // The name is read from the document, which is there although its script has failed.
  expect(await shown()).toBe(programOf(bad))
  Object.assign(program.server, { files: first, delay: 200 })
  await page.reload()
  await conversation().waitFor()
  expect(await shown()).toBe(programOf(first))
})

test('where nothing is kept, a part that the server no longer has brings the new version by itself', async () => {
  Object.assign(program.server, { files: first, delay: 0, instead: undefined })
  // A context of its own without a service worker: this page can't fall back on anything kept.
  const other = await program.open({ serviceWorkers: 'block' })
  await logIn(other, '9122222222')
  await other.getByTestId('recent-item').first().waitFor()
  program.server.files = nextVersion('d')
  await other.route('**/assets/*.js', (route) => route.fulfill({ status: 404 }))
  // The wait begins before the click, because the page loads itself anew as soon as it misses the
  // part.
  const isAnew = other.waitForRequest((request) => request.isNavigationRequest())
  await other.getByTestId('tabs-workSpace').click()
  await isAnew
  // The new page needs its scripts, so the refusal ends as soon as the reload has begun.
  await other.unroute('**/assets/*.js')
  await other.getByTestId('workspace-sync').waitFor()
  await other.context().close()
})

test('a mandatory version opens also where the device has no room for it beside the old one', async () => {
  // The storage limit below is set through the DevTools protocol, which only Chromium offers here.
  if (!isChromium(page)) return
  const updates = path.join(program.data, 'updates')
  mkdirSync(updates)
  // With force set, the page asks for the update through install-update instead of going on with
  // the old version.
  writeFileSync(path.join(updates, 'manifest.json'), JSON.stringify({ version: '99', file: 'x', force: true }))
  const newest = nextVersion('e')
  await expect.poll(kept).toBeDefined()
  const storage = await page.context().newCDPSession(page)
  const { origin } = new URL(program.url)
  const { usage } = await storage.send('Storage.getUsageAndQuota', { origin })
  // The limit is set to what is already in use, so nothing more fits unless something is given up
  // first.
  await storage.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage })
  Object.assign(program.server, { files: newest, delay: 200, instead: undefined })
  await page.reload()
  await page.getByTestId('install-update').waitFor()
  // The manifest goes before the button is pressed, so the new version isn't held up by the same
  // demand.
  rmSync(updates, { recursive: true })
  await page.getByTestId('install-update').click()
  await expect.poll(shown).toBe(programOf(newest))
  // Without a size the override ends and the usual limit holds again, so the reload below can keep
  // the new version.
  await storage.send('Storage.overrideQuotaForOrigin', { origin })
  program.server.delay = 0
  await page.reload()
  await expect.poll(kept).toBe(programOf(newest))
})
