/*
 * Has one page write to another and follows what the receiving phone's service worker shows, where
 * a press on it leads, and when it is withdrawn. Scripts added in the setup change the phone's
 * browser: the flag "away" in sessionStorage decides whether the page has focus, and data-shown on
 * the root element holds the last body shown. A round that begins with write expects exactly one
 * notification, so whatever ran before it must have left none. The tests share both pages and run
 * in order; the last one signs the phone out.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CreateGroup } from '../../engine/schema/groups'
import { SendMessage } from '../../engine/schema/messages'
import { TextMessage } from '../../engine/schema/structs'
import { jsonMessage } from '../../gateway/contents'
import { logIn, type Program, slowDown, startProgram } from '../program'

// Phones with Android show notifications of a service worker only. They outlive their page.

let program: Program
let phone: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  phone = await program.open({ viewport: { width: 360, height: 700 }, hasTouch: true, isMobile: true, permissions: ['notifications'] })
  daniel = await program.open()
  await phone.addInitScript(() => {
    // Only "new" fails. Static members, such as the permission, are still read from the real
    // class.
    window.Notification = new Proxy(Notification, {
      construct() {
        throw new TypeError('Illegal constructor')
      },
    })
    // sessionStorage belongs to the tab, so the flag outlasts a reload and even a visit to a blank
    // page. A test has to remove it before the page has focus again.
    document.hasFocus = () => sessionStorage.getItem('away') === null
    // The browser forgets a notification when it is asked which ones there are while it shows it.
    if (!('ServiceWorkerRegistration' in window)) return // an empty page
    const { showNotification } = ServiceWorkerRegistration.prototype
    ServiceWorkerRegistration.prototype.showNotification = async function (title, options) {
      await showNotification.call(this, title, options)
      // Set once the browser has finished, so whoever waits for it may ask for the list. It keeps
      // the last body until the next one, so each text has to differ from the one before.
      document.documentElement.dataset.shown = options?.body
    }
  })
  await phone.evaluate(() => navigator.serviceWorker.ready.then(() => true))
  // An init script runs only in documents that load after it was added, so the page needs a fresh
  // start before anybody signs in.
  await phone.reload()
  await Promise.all([logIn(phone, '9121111111'), logIn(daniel, '9122222222')])
  await daniel.getByTestId('recent-item').filter({ hasText: 'سارا' }).first().click()
})
afterAll(() => program?.close())

const shown = () =>
  phone.evaluate(async () => {
    const registration = await navigator.serviceWorker.getRegistration()
    return (await registration!.getNotifications()).map(({ title, body }) => `${title}: ${body}`)
  })

/** Daniel writes while the phone shows its list of conversations, and nobody looks at it. */
async function write(text: string) {
  await phone.evaluate(() => {
    location.hash = '#/im'
    sessionStorage.setItem('away', 'true')
  })
  await phone.getByTestId('tabs-home').waitFor()
  await daniel.getByTestId('compose-field').fill(text)
  await daniel.getByTestId('send-button').click()
  await phone.locator(`html[data-shown="${text}"]`).waitFor({ state: 'attached' })
  expect(await shown()).toEqual([`Daniel Novak: ${text}`])
}

/** What a press on the notification does. Only a real one may bring a window to the front. */
const press = () =>
  phone
    .context()
    .serviceWorkers()[0]!
    .evaluate(async () => {
      const worker = self as unknown as {
        registration: ServiceWorkerRegistration
        clients: { openWindow(url: string): Promise<unknown> }
        openAt(address: string): Promise<unknown>
      }
      // When the worker comes to open a window, it gets the address back instead, and a test can
      // look at it.
      worker.clients.openWindow = async (url) => url
      const [one] = await worker.registration.getNotifications()
      // A rejection becomes null, so tests with an open page go by the page's address and not by
      // this result.
      return worker.openAt(one!.data).catch(() => null)
    })

test('a notification shows on the phone, leads to its conversation, and goes when that is read', async () => {
  await write('The keys are with Babak')
  await press()
  await phone.waitForURL(/#\/im\/u\d+$/)
  // Removing the flag raises no event in its own page, so the tap below is the first thing that
  // happens to it afterwards.
  await phone.evaluate(() => sessionStorage.removeItem('away'))
  await phone.getByTestId('bubble').filter({ hasText: 'The keys' }).tap()
  await expect.poll(shown).toEqual([])
})

test('pressed while the page is only starting, it leads there, too', async () => {
  await write('Is anybody there?')
  await slowDown(phone, 10)
  await phone.reload({ waitUntil: 'domcontentloaded' })
  await press()
  await phone.waitForURL(/#\/im\/u\d+$/)
  await phone.evaluate(() => sessionStorage.removeItem('away'))
  await phone.getByTestId('bubble').filter({ hasText: 'Is anybody there?' }).tap()
  await expect.poll(shown).toEqual([])
  await slowDown(phone, 1)
})

test('whoever reads one conversation hears what he is told in another', async () => {
  // The menu of the message that was pressed last.
  await phone.keyboard.press('Escape')
  const { peer } = program.gateway.account('09121111111')
  const maryam = program.gateway.account('09123333333')
  // The flag is gone since the test before, so the page has focus here: the notification has to
  // come because another conversation is open.
  maryam.call(SendMessage({ peer, rid: 1n, message: TextMessage({ text: 'Fire in the workshop, come!' }) }))
  await phone.locator('html[data-shown^="Fire"]').waitFor({ state: 'attached' })
  await expect.poll(shown).toEqual(['مریم رستمی: Fire in the workshop, come!'])
  await phone.getByTestId('back').tap()
  await phone.getByTestId('recent-item').filter({ hasText: 'Fire' }).tap()
  await expect.poll(shown).toEqual([])
  await phone.getByTestId('bubble').filter({ hasText: 'Fire' }).waitFor()

  // So is a question under her own task.
  const { userPeer, id } = program.gateway.account('09121111111')
  const { group } = maryam.call(CreateGroup({ rid: 2n, title: 'Bridge', groupType: 'PROJECT', users: [userPeer] }))
  const project = maryam.group(group!.id)
  const task = JSON.stringify({ dataType: 'task', data: { _title: 'Dig', member_user_ids: [id] } })
  maryam.call(SendMessage({ ...project, rid: 3n, message: jsonMessage(task) }))
  await phone.locator('html[data-shown*="Dig"]').waitFor({ state: 'attached' })
  // The parentId is the rid of the task above, 3n, which hangs the question under that task.
  maryam.call(SendMessage({ ...project, rid: 4n, parentId: 3n, message: TextMessage({ text: 'What now?' }) }))
  await phone.locator('html[data-shown$="What now?"]').waitFor({ state: 'attached' })
  await phone.getByTestId('back').tap()
  await phone.getByTestId('recent-item').filter({ hasText: 'Bridge' }).tap()
  await phone.getByTestId('unread-comments').tap()
  await phone.getByTestId('thread').getByText('What now?').waitFor()
  await expect.poll(shown).toEqual([])
  await phone.keyboard.press('Escape')
})

test('it outlives its page, whose next start withdraws it when it is read; signing out withdraws what is left', async () => {
  await write('Where are you?')
  // Leaves no page of the program in this browser, so the worker has nobody to lead and must come
  // to openWindow.
  await phone.goto('about:blank')
  const opened = await press()
  expect(opened).toMatch(/#\/im\/u\d+$/)
  await phone.goto(String(opened))
  await phone.evaluate(() => sessionStorage.removeItem('away'))
  await phone.getByTestId('bubble').filter({ hasText: 'Where are you?' }).tap()
  await expect.poll(shown).toEqual([])
  await phone.keyboard.press('Escape')

  await write('Nobody else should read this')
  await phone.getByTestId('drawerButton').tap()
  await phone.getByTestId('settings').tap()
  await phone.getByTestId('settings-sign-out').tap()
  await phone.getByTestId('confirm-modal-confirm-button').tap()
  await phone.getByTestId('phone-number').waitFor()
  // Asked through the registration, so the worker must still be registered after signing out, or
  // this can't pass.
  await expect.poll(shown).toEqual([])
  expect(program.complaints).toEqual([])
})
