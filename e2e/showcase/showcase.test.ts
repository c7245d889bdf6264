/*
 * Drives two browser pages, sara's and daniel's, against one seeded program, and checks that what
 * is done on one side shows up on the other side or after a reload. Pages and program are made
 * once and shared, so the tests lean on their order: the second one edits the banner that the
 * first one has added. A third person who takes part has no browser and speaks to the gateway
 * directly. The web channel gets its site from a small HTTP server that lives only within its
 * test, and the last test stops the gateway and starts it again.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CreateGroup, GetGroupInviteUrl } from '../../engine/schema/groups'
import { openPair, type Program, startProgram } from '../program'

// One looks after the storefront, the other follows on a phone; then the first one's day, also without the service.

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram({ seed: true })
  ;[sara, daniel] = await openPair(program)
})
// If the start itself fails, program is still unset, and the optional call keeps a second error
// from covering the first.
afterAll(() => program?.close())

test('a new banner is seen by others once it is switched on, and shows its text', async () => {
  await daniel.getByTestId('tabs-showcase').click()
  await daniel.getByTestId('showcase-item').first().waitFor()
  // count() looks once and does not wait, so the zero means something only because an item has
  // been waited for just before.
  expect(await daniel.getByTestId('showcaseEditButton').count()).toBe(0)

  await sara.getByTestId('tabs-showcase').click()
  await sara.getByTestId('showcaseEditButton').click()
  await sara.getByTestId('showcaseAddSection-addButton').click()
  await sara.getByTestId('showcaseAddItemModal-banner').click()
  await sara.getByTestId('showcaseBanner-FIVE').click()
  await sara.getByTestId('showcaseImageItem-gridType-FIVE').getByTestId('showcaseEditWrapper-button').click()
  // The picture is handed over as bytes in memory, so no file has to lie beside the test.
  await sara.getByTestId('showcase-image-input').setInputFiles({
    name: 'dot.png',
    mimeType: 'image/png',
    buffer: Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64'),
  })
  await sara.getByTestId('showcase-action-3').press('Space')
  await sara.getByTestId('showcase-item-text').fill('از شنبه ساعت هشت')
  await sara.getByTestId('submit-button').click()
  // The dialog leaves once the item is taken; looking at daniel's page earlier would find no
  // banner for the wrong reason.
  await sara.getByTestId('showcase-edit-item').waitFor({ state: 'detached' })
  const banner = daniel.getByTestId('showcaseImageItem-gridType-FIVE')
  expect(await banner.count()).toBe(0)
  // last() takes the checkbox at the end of the page, which relies on the new section standing
  // after those of the seed.
  await sara.getByTestId('ShowcaseDeleteAndUpdateWrapper-checkbox').last().press('Space')

  // The click waits until the banner is there. Daniel's page isn't reloaded, so the change has to
  // reach it while it is open.
  await banner.getByTestId('showcase-item').click()
  await daniel.getByTestId('showcase-media').getByText('از شنبه ساعت هشت').waitFor()
  await daniel.keyboard.press('Escape')
})

test('a page inside the storefront has its place in the history, and an item needs what its action asks for', async () => {
  const banner = sara.getByTestId('showcaseImageItem-gridType-FIVE')
  await banner.getByTestId('showcaseEditWrapper-button').click()
  await sara.getByTestId('showcase-action-1').press('Space')
  // The form may react a moment after the key, so the state of the button is asked for repeatedly.
  await expect.poll(() => sara.getByTestId('submit-button').isDisabled()).toBe(true)
  await sara.getByTestId('showcase-action-2').press('Space')
  await sara.getByTestId('showcase-page-title').fill('برنامهٔ هفته')
  // It is kept until there is a connection again.
  await sara.context().setOffline(true)
  // The dialog has to close although nothing can be sent yet. Daniel sees the title only if the
  // change goes out by itself after the connection returns.
  await sara.getByTestId('submit-button').click()
  await sara.getByTestId('showcase-edit-item').waitFor({ state: 'detached' })
  await sara.context().setOffline(false)

  // The same words stand on the button in the storefront and over the page behind it. The role
  // tells them apart, so this one exists only while the inner page is open.
  const inside = daniel.getByRole('heading', { name: 'برنامهٔ هفته' })
  await daniel.getByRole('button', { name: 'برنامهٔ هفته' }).click()
  await inside.waitFor()
  // Going back has to close the inner page alone.
  await daniel.goBack()
  await inside.waitFor({ state: 'detached' })
  await banner.waitFor()
  await sara.getByTestId('showcase-group').click()
  await sara.getByRole('dialog').first().waitFor()
  await sara.keyboard.press('Escape')
})

test('an invitation to another one leads to the storefront, which says whose it shows, and never to the messages that it is made of', async () => {
  const shop = program.gateway.account('0912 000 0077', 'Emma')
  const { id } = shop.call(CreateGroup({ rid: 1n, title: 'Sofas', users: [], groupType: 'SHOWCASE' })).group!
  const { url } = shop.call(GetGroupInviteUrl({ groupPeer: shop.group(id).groupPeer }))
  // The last part of the invitation's address is its token: one that ends in /join/abc gives abc,
  // which is then opened at this program's own address.
  await daniel.goto(`${program.url}#/join/${url.split('/').at(-1)}`)
  await daniel.getByTestId('confirm-modal-confirm-button').click()
  await daniel.getByTestId('subsystem-showcase').getByText('“Sofas” has one, too').waitFor()
  // The address of the group as a conversation has to lead to the storefront, too, not only the
  // invitation.
  await daniel.goto(`${program.url}#/im/g${id}`)
  await daniel.waitForURL(/#\/im\/showcase/)
})

test("a web channel shows the organisation's page, which learns who visits it", async () => {
  // The site asks the page around it for getInfo and writes the data of whatever message comes
  // back into its own body, where the test can read it as text.
  const page = `<script>
    addEventListener('message', ({ data }) => (document.body.textContent += data.data))
    parent.postMessage({ action: 'getInfo', id: 1 }, '*')
  </script><body>`
  const site = createServer((_, response) => response.setHeader('Content-Type', 'text/html').end(page))
  // Port 0 lets the system choose a free one. It is known only once the server listens, hence the
  // promise before address() is used.
  await new Promise<void>((done) => site.listen(0, '127.0.0.1', done))
  await sara.goto(`${program.url}#/im?category=webchannel`)
  await sara.getByTestId('recent-item').filter({ hasText: 'اینترانت' }).click()
  await sara.getByTestId('web-channel-set-url').click()
  await sara.getByTestId('web-channel-url').fill(`http://127.0.0.1:${(site.address() as AddressInfo).port}/`)
  await sara.getByTestId('web-channel-secret').fill('k'.repeat(32))
  await sara.getByTestId('submit-button').click()
  await sara.frameLocator('iframe').getByText('sara_ahmadi').waitFor()
  // The frame is still open and may hold its connection; close() alone would wait for it to end.
  site.closeAllConnections()
  site.close()
})

test('the day with its notes and meetings is there after a restart without the service', async () => {
  await sara.getByTestId('tabs-workSpace').click()
  await sara.getByTestId('workspace-task').first().waitFor()
  await sara.getByTestId('add-note').click()
  await sara.getByTestId('note-text').fill('کلید انبار')
  await sara.getByTestId('submit-button').click()
  // Both waits come before the gateway stops: the note must have been accepted and the sync be
  // complete, or something missing after the reload might simply never have arrived.
  await sara.locator('[data-testid=note][data-pending=false]').waitFor()
  await sara.locator('[data-testid=workspace-sync][data-state=complete]').waitFor()

  await program.stopGateway()
  // From here the gateway can't answer, so notes, tasks and storefront rows have to come from what
  // the browser has kept.
  await sara.reload()
  await sara.getByTestId('note').filter({ hasText: 'کلید انبار' }).waitFor()
  await sara.getByTestId('workspace-task').first().waitFor()
  await sara.getByTestId('tabs-showcase').click()
  await sara.getByTestId('showcase-row').first().waitFor()
  await program.startGateway()
  expect(program.complaints).toEqual([])
})
