/*
 * Opens the page under all kinds of hindrance, such as a lost network, refused storage, scripts
 * that fail, stall or come late, or a second window, and checks that a person can go on or is told
 * why not. The program is shared, and each test closes the context of its page at the end, so what
 * it stored or rerouted ends with it. Routes and init scripts affect only what is loaded later,
 * which is why a reload usually follows them. Service workers are blocked where a request has to
 * reach the network or a route.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { logIn, type Program, startProgram } from '../program'

// The page starts, and a person gets on with it, also where the line or the browser doesn't play along.

/** In WebKit the page begins before a test can refuse it anything. */
const isUnstoppable = process.env.ENGINE === 'webkit'

let program: Program
beforeAll(async () => {
  program = await startProgram()
})
afterAll(() => program?.close())

test('a part of the program that could not be fetched is there once the network is back', async () => {
  const page = await program.open({ serviceWorkers: 'block' })
  await logIn(page, '9121111111')
  await page.getByTestId('recent-item').first().waitFor()
  await page.context().setOffline(true)
  // The list is already there, so what is missing now is the part that this tab needs.
  await page.getByTestId('tabs-workSpace').click()
  await page.getByRole('button', { name: 'تلاش دوباره' }).waitFor()
  await page.context().setOffline(false)
  // The button is never pressed: the part has to be fetched again by itself once the connection is
  // back.
  await page.getByTestId('workspace-sync').waitFor()
  await page.context().close()
})

test('on its first day the page opens without a network, and what an address asked for is not kept', async () => {
  const page = await program.open()
  await logIn(page, '9121111111')
  const conversation = page.getByTestId('recent-item').filter({ hasText: 'Daniel Novak' }).first()
  await conversation.waitFor()
  // Gives the addresses that lie in the cache called files; the test waits for the page's own
  // address in it before it goes offline.
  const kept = () => page.evaluate(async () => (await (await caches.open('files')).keys()).map(({ url }) => url))
  await expect.poll(kept).toContain(program.url)
  await page.context().setOffline(true)
  await page.reload()
  await conversation.click()
  await page.getByTestId('compose-field').waitFor()
  await page.context().setOffline(false)
  // The address with a query has to open the program as well, but must not become an entry of its
  // own in the cache.
  await page.goto(`${program.url}?from=somebody`)
  await conversation.waitFor()
  expect((await kept()).filter((url) => url.includes('?'))).toEqual([])
  await page.context().close()
})

test.skipIf(isUnstoppable)('a browser that refuses storage says so, and people can log in all the same', async () => {
  const page = await program.open({ serviceWorkers: 'block' })
  // The script runs before those of the page at every later load, so after the reload each access
  // to localStorage throws, as in a browser that denies storage.
  await page.addInitScript(() =>
    Object.defineProperty(window, 'localStorage', {
      get() {
        throw new DOMException('Denied', 'SecurityError')
      },
    }),
  )
  await page.reload()
  await page.getByText('این مرورگر چیزی از این صفحه نگه نمی‌دارد').waitFor()
  await page.getByTestId('phone-number').fill('9121111111')
  await page.keyboard.press('Enter')
  await page.getByTestId('login-code').fill('12345')
  await page.getByTestId('recent-item').filter({ hasText: 'Daniel Novak' }).first().waitFor()
  await page.context().close()
})

test('in a folder of a shared host it refuses to run, and deletes nothing that others keep there', async () => {
  const page = await program.open({ serviceWorkers: 'block' })
  // Makes the program appear in a folder: a request for /chat/assets/x.js is answered with what
  // lies at /assets/x.js, so the page believes it lives under /chat/.
  await page.route('**/chat/**', async (route) => {
    await route.fulfill({ response: await route.fetch({ url: route.request().url().replace('/chat/', '/') }) })
  })
  // localStorage belongs to the whole origin, not to a folder, so this entry stands for a
  // neighbour on the same host.
  await page.evaluate(() => localStorage.setItem('draft of a mail', 'Dear Sara'))
  await page.goto(`${program.url}chat/`)
  await page.getByRole('alert').filter({ hasText: 'https://chat.example.com' }).waitFor()
  expect(await page.evaluate(() => localStorage.getItem('draft of a mail'))).toBe('Dear Sara')
  await page.context().close()
})

test.skipIf(isUnstoppable)('a start that the line has broken off is made anew by itself', async () => {
  const page = await program.open({ serviceWorkers: 'block' })
  // The route reads the flag at each request, so changing it later lets the script through without
  // a new route.
  let isBroken = true
  await page.route('**/assets/start-*.js', (route) => (isBroken ? route.abort() : route.continue()))
  // What the page asks once it has noticed.
  const isNoticed = page.waitForRequest((request) => request.url() === program.url && !request.isNavigationRequest())
  // The listener is in place before the reload, so the request that shows the page has noticed
  // can't slip by.
  await page.reload()
  await isNoticed
  // The test doesn't reload again: the next try has to be the page's own.
  isBroken = false
  // The number can be typed before; the program brings the flag.
  await page.getByTestId('country-select').locator('img').waitFor()
  await page.context().close()
})

test('the program starts also where the line has lost the first script of the page', async () => {
  const page = await program.open({ serviceWorkers: 'block' })
  // times: 1 takes the route away after one use, so only the first request fails and a second one
  // would succeed.
  await page.route('**/assets/first-paint-*.js', (route) => route.abort(), { times: 1 })
  await page.reload()
  await page.getByTestId('country-select').locator('img').waitFor()
  await page.context().close()
})

test.each([
  ['first-paint', 'fa', 'تلاش دوباره'],
  ['start', 'en', 'Try again'],
  ['engine', 'fa', 'تلاش دوباره'],
])('where %s never comes, the page says so and offers to try again', async (part, language, again) => {
  const page = await program.open({ serviceWorkers: 'block' })
  // The language is stored beforehand, since the message has to come in it although the program,
  // or even the first script, never arrives.
  await page.evaluate((language) => localStorage.setItem('prefs_language', language), language)
  await page.reload()
  // This case needs a login, for it ends at the list of conversations, while the other two end at
  // the phone number with its country.
  if (part === 'engine') await logIn(page, '9121111111')
  const isPart = (url: URL) => url.pathname.startsWith(`/assets/${part}-`) && url.pathname.endsWith('.js')
  let isStalled = true
  // Two kinds of failure: first-paint is broken off at once, while for start and engine the
  // handler does nothing, so their requests hang without an answer until the flag changes.
  await page.route(isPart, (route) => (isStalled ? part === 'first-paint' && route.abort() : route.continue()))
  // A hanging script can hold back the load event, so the test waits only until the new document
  // has begun.
  await page.reload({ waitUntil: 'commit' })
  // It comes after half a minute.
  await page.getByRole('link', { name: again }).waitFor()
  // What was asked for before still doesn't come: the link alone leads on.
  isStalled = false
  await page.getByRole('link', { name: again }).click()
  await page
    .getByTestId(part === 'engine' ? 'recent-item' : 'country-select')
    .first()
    .waitFor()
  await page.context().close()
})

test('a window that gave way stays so while the other one, beside it, is slowly loaded anew', async () => {
  const first = await program.open({ serviceWorkers: 'block' })
  const isRunning = (page: Page) => page.getByTestId('country-select').locator('img').waitFor()
  await isRunning(first)
  // A page in the same context shares its storage with the first one, as two windows of one
  // browser do.
  const second = await first.context().newPage()
  await second.goto(program.url)
  await first.waitForURL(/#\/deactivated/)
  // It looks every second.
  await second.route('**/assets/start-*.js', (route) => new Promise((done) => setTimeout(done, 5000)).then(() => route.continue()))
  // The script is held back for five seconds, so the first window looks several times while the
  // second isn't running yet, and still must not take over.
  await second.reload()
  await isRunning(second)
  expect(first.url()).toContain('#/deactivated')
  await second.close()
  // Only after the other window is really closed does the first come back, without being touched.
  await first.getByTestId('phone-number').waitFor()
  await first.context().close()
})

test('a number that is typed and sent before the program has come leads on to the code', async () => {
  const page = await program.open({ serviceWorkers: 'block' })
  let letCome = () => {}
  // The function given to Promise runs at once, so letCome already is the real resolve before any
  // request can arrive.
  const isThere = new Promise<void>((resolve) => (letCome = resolve))
  await page.route('**/assets/start-*.js', (route) => isThere.then(() => route.continue()))
  await page.reload({ waitUntil: 'commit' })
  await page.getByTestId('phone-number').waitFor()
  // Nobody clicks into the field first, so it has to have the focus by itself. The digits are
  // Persian and have to stay as typed.
  await page.keyboard.type('۹۱۲۱۱۱۱۱۱۱', { delay: 30 })
  expect(await page.getByTestId('phone-number').inputValue()).toBe('۹۱۲۱۱۱۱۱۱۱')
  await page.keyboard.press('Enter')
  // The element that the program fills has nothing in it yet, so the number was taken by what the
  // page shows before the program.
  expect(await page.locator('#tavrune-web-app').innerHTML()).toBe('')
  letCome()
  // Enter isn't pressed a second time: the program has to pick up the number that was sent before
  // it came.
  await page.getByTestId('login-code').fill('12345')
  await page.getByTestId('recent-item').first().waitFor()
  await page.context().close()
})
