/*
 * Follows a meeting through two browsers, from the invitation to the signatures, and then through
 * a stopped service, a second device and a reload. The tests build on each other: the group and
 * the meeting made in the first are looked for again later, and open dialogs are left for the
 * next. Notes in the workspace are checked in the same way, by what another device or a restarted
 * page still shows.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { logIn, openPair, type Program, startProgram } from '../program'

// One calls a meeting and keeps its minutes, the other follows on a phone and signs them.

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  ;[sara, daniel] = await openPair(program)
})
afterAll(() => program?.close())

/**
 * Matches all cards on the page. With more than one meeting the caller has to filter, as a click
 * on several matches is refused.
 */
const card = (page: Page) => page.getByTestId('meeting-card')
const open = (page: Page) => card(page).locator('[data-open]').click()

test('a meeting is called, held, closed and signed', async () => {
  await sara.getByTestId('create-group-button').click()
  await sara.getByTestId('group-type-meeting').click()
  await sara.getByTestId('createGroup-groupName').fill('جلسه‌ها')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('createGroup-contact').filter({ hasText: 'Daniel' }).click()
  await sara.getByTestId('create-group-confirm-button').click()
  await sara.getByTestId('new-meeting-button').click()
  await sara.getByTestId('meeting-title').fill('بازبینی نقشه‌ها')
  await sara.getByTestId('add-button-modals.meeting.members').click()
  await sara.getByTestId('meeting-invite-modal').getByRole('button', { name: 'Daniel' }).click()
  await sara.getByTestId('save-invited').click()
  await sara.getByTestId('submit-button').click()

  await daniel.getByTestId('recent-item').filter({ hasText: 'جلسه‌ها' }).click()
  await open(daniel)
  // Only a guest of the meeting, he can't change it.
  await daniel.getByTestId('meeting-member-card').filter({ hasText: 'Daniel' }).waitFor()
  // count() answers at once, so the list of members is awaited first: on a meeting still loading,
  // the button would be missing for anybody.
  expect(await daniel.getByTestId('enable-edit-button').count()).toBe(0)

  await open(sara)
  await sara.getByTestId('add-button-modals.meetingAgenda.modalTitle').click()
  await sara.getByTestId('item-title').fill('پله')
  await sara.keyboard.press('Enter')
  // His dialog is open already, so the new item has to appear there without a reload.
  await daniel.getByTestId('agenda-card').filter({ hasText: 'پله' }).waitFor()

  await sara.getByTestId('enable-edit-button').click()
  // Marked as present before the minutes are closed; the card is later expected to say both that
  // he was there and that he has signed.
  await sara.getByTestId('meeting-member-card').filter({ hasText: 'Daniel' }).getByTestId('meeting-present').click()
  await sara.getByTestId('save-meeting').click()
  await sara.getByTestId('meeting-modal').getByTestId('meeting-status-button').click()
  await sara.getByTestId('status-meeting.status.DONE').click()
  await sara.getByTestId('meeting-finalization-button').click()
  await sara.getByTestId('confirm-minutes').click()

  await daniel.getByTestId('sign-button').click()
  await daniel.getByTestId('confirm-minutes').click()
  await daniel.getByTestId('sign-button').waitFor({ state: 'detached' })
  await sara
    .getByTestId('meeting-member-card')
    .filter({ hasText: /حاضر.*امضا کرده/ })
    .waitFor()
  // Whoever calls a meeting takes part in it.
  await sara.getByTestId('sign-button').waitFor()

  // He has signed another agenda.
  await sara.getByTestId('enable-edit-button').click()
  // Unlike the first time, changing the meeting asks for a confirmation, since there is a
  // signature on it now.
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await sara.getByTestId('agenda-card').getByTestId('edit-item').click()
  await sara.getByTestId('item-title').fill('پلهٔ نو')
  await sara.keyboard.press('Enter')
  // The same notice in the language of each page. "as const" keeps the pairs as a page and a text;
  // otherwise each could be either of them.
  for (const [page, text] of [
    [sara, 'پیش از یک تغییر امضا کرده'],
    [daniel, 'signed before a later change'],
  ] as const)
    await page.getByTestId('meeting-member-card').filter({ hasText: 'Daniel' }).filter({ hasText: text }).waitFor()
  // Nothing more is to be changed.
  await sara.getByTestId('meeting-modal').getByTestId('close-modal').first().click()
  expect(program.complaints).toEqual([])
})

test('without the service the meetings are there after a restart, and a new one waits to be sent', async () => {
  await program.stopGateway()
  // With the gateway stopped, whatever shows after the reload comes from what the device has kept.
  await sara.reload()
  await card(sara).filter({ hasText: 'بازبینی نقشه‌ها' }).waitFor()
  await open(sara)
  await sara.getByTestId('agenda-card').waitFor()
  await sara.keyboard.press('Escape')
  await sara.getByTestId('new-meeting-button').click()
  await sara.getByTestId('meeting-title').fill('ناهار')
  await sara.keyboard.press('Enter')
  // It can be prepared all the same.
  await sara.getByTestId('pending-meeting-card').filter({ hasText: 'ناهار' }).locator('[data-open]').click()
  await sara.getByTestId('add-button-modals.meetingAgenda.modalTitle').click()
  await sara.getByTestId('item-title').fill('سوپ')
  await sara.keyboard.press('Enter')
  // The item is changed while it is itself still unsent, so the change has to be kept along with
  // it.
  await sara.getByTestId('agenda-card').getByTestId('edit-item').click()
  await sara.getByTestId('item-title').fill('سوپ جو')
  await sara.keyboard.press('Enter')

  await program.startGateway()
  // His dialog has been open since the first test and would lie over the cards.
  await daniel.getByTestId('close-modal').click()
  await card(daniel).filter({ hasText: 'ناهار' }).locator('[data-open]').click()
  // The final wording shows that the meeting, its item and the later change all arrived.
  await daniel.getByTestId('agenda-card').filter({ hasText: 'سوپ جو' }).waitFor()
})

test('on a new device the workspace gathers the meetings of the month, and the notes that another device wrote', async () => {
  const note = (page: Page) => page.getByTestId('note').filter({ hasText: 'Bring the plans' })
  // Waits until the note is no longer marked as pending, which is when another device can get it
  // from the service.
  const whenTaken = () => expect.poll(() => note(daniel).getAttribute('data-pending')).toBe('false')
  await daniel.goto(`${program.url}#/im/workspace`)
  await daniel.getByTestId('add-note').click()
  await daniel.getByTestId('note-text').fill('Bring the plans')
  await daniel.getByTestId('submit-button').click()
  await whenTaken()
  // Beside its words, which a mouse marks.
  await note(daniel)
    .locator('label')
    .click({ position: { x: 8, y: 18 } })
  await expect.poll(() => note(daniel).getByTestId('note-done').isChecked()).toBe(true)
  // The tick has to be taken as well before the tablet logs in, as it knows only what the service
  // has.
  await whenTaken()

  const tablet = await program.open()
  await logIn(tablet, '9122222222')
  await tablet.goto(`${program.url}#/im/workspace`)
  await card(tablet).filter({ hasText: 'بازبینی نقشه‌ها' }).waitFor()
  await expect.poll(() => note(tablet).getByTestId('note-done').isChecked()).toBe(true)
})

test('a half-written note is there after a new version was installed, and can be saved', async () => {
  await daniel.goto(`${program.url}#/im/workspace`)
  await daniel.getByTestId('add-note').click()
  await daniel.getByTestId('note-text').fill('Call the printer')
  // What the button "Install" does.
  await daniel.evaluate(() => {
    // A change behind the # alone loads nothing, so the reload is needed too. It starts at "#/im",
    // and the note has to open again there although it was begun in the workspace.
    location.replace('#/im')
    location.reload()
  })
  // Polled, because the page is still loading when the step before returns.
  await expect.poll(() => daniel.getByTestId('note-text').inputValue()).toBe('Call the printer')
  await daniel.getByTestId('note-modal').getByTestId('submit-button').click()
  await daniel.getByTestId('note-modal').waitFor({ state: 'detached' })
  await daniel.goto(`${program.url}#/im/workspace`)
  await daniel.getByTestId('note').filter({ hasText: 'Call the printer' }).waitFor()
})
