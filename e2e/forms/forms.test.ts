/*
 * Follows a form from its design by one person to the answers of another, through corrections,
 * lost connections, approval and the deletion of its group. The tests share both pages and build
 * on each other's submissions and open dialogs, so their order matters: the first sends "Something
 * else", the second sends "Soup", and the later ones decide on and change that second one. Helpers
 * for designing and deciding work on Sara's page, while those for reading fields and closing
 * dialogs take the page as an argument.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { DeleteGroup } from '../../engine/schema/groups'
import { logIn, type Program, startProgram } from '../program'

// One designs a form, the other fills it in on a phone; then each sees what the other did.

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  sara = await program.open()
  daniel = await program.open({ viewport: { width: 400, height: 760 } })
  for (const page of [sara, daniel]) {
    // Takes effect with the reload that follows. The tests look for English words such as "Single
    // choice", so both pages need it.
    await page.evaluate(() => localStorage.setItem('prefs_language', 'en'))
    await page.reload()
  }
  await Promise.all([logIn(sara, '9121111111'), logIn(daniel, '9122222222')])
})
afterAll(() => program?.close())

const openField = () => sara.getByTestId('form-fields-newField').click()
/**
 * Serves new and existing fields alike, since `fill` replaces what was there. Options are given
 * one to a line; without them the ones in the editor stay untouched.
 */
async function fillField(type: string, title: string, options?: string) {
  await sara.getByTestId('form-field-type').click()
  await sara.getByRole('option', { name: type, exact: true }).click()
  await sara.getByTestId('form-field-title').fill(title)
  if (options) await sara.getByTestId('form-field-options').fill(options)
}
/**
 * Confirms one field only. The list of fields is saved as a whole afterwards, with
 * `form-fields-save`.
 */
const saveField = () => sara.getByTestId('form-field-editor').getByTestId('submit-button').click()
/**
 * Labels match as a part and regardless of case, so no title in these tests may be contained in
 * another one.
 */
const field = (page: Page, title: string) => page.getByTestId('form-filler').getByLabel(title)
/**
 * Waits for the dialog before pressing, or Escape would go to whatever is open at that moment, and
 * waits for its end so that the next Escape meets the one beneath.
 */
const closeTop = async (page: Page, dialog: string) => {
  await page.getByTestId(dialog).waitFor()
  await page.keyboard.press('Escape')
  await page.getByTestId(dialog).waitFor({ state: 'detached' })
}

test('a form is designed, filled in with a file, read, answered and corrected', async () => {
  await sara.getByTestId('create-group-button').click()
  await sara.getByTestId('group-type-form').click()
  await sara.getByTestId('createGroup-groupName').fill('Lunch')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('createGroup-contact').filter({ hasText: 'Daniel' }).click()
  await sara.getByTestId('create-group-confirm-button').click()
  await sara.getByTestId('form-newField').click()
  await fillField('Single choice', 'Dish', 'Soup\nSomething else')
  // Being required is what makes the empty form fail at its first sending below.
  await sara.getByTestId('form-field-required').press('Space')
  await sara.getByTestId('form-field-inSummary').press('Space')
  await saveField()
  await openField()
  // What members fill in is what one begins with.
  await sara.getByTestId('form-field-title').fill('Which?')
  await saveField()
  await openField()
  // Two headlines are added for what follows: "Draft" is taken away again, "Recipe" is turned into
  // a file field.
  await fillField('Headline', 'Draft')
  await saveField()
  await openField()
  await fillField('Headline', 'Recipe')
  await saveField()
  // Nobody has an answer in it yet, so it can still become something else.
  await sara.getByTestId('form-field-row').filter({ hasText: 'Recipe' }).getByTestId('form-field-edit').click()
  await fillField('File', 'Recipe')
  await saveField()
  // What was added last stays when an earlier field is taken away.
  await sara.getByTestId('form-field-row').filter({ hasText: 'Draft' }).getByTestId('form-field-delete').click()
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await sara.getByTestId('form-fields-save').click()

  await daniel.getByTestId('recent-item').filter({ hasText: 'Lunch' }).click()
  // Sent while Dish is still empty: the form must stay and point at the error.
  await daniel.getByTestId('form-next').click()
  await daniel.getByTestId('form-hasErrors').waitFor()
  await field(daniel, 'Dish').click()
  await daniel.getByRole('option', { name: 'Something else' }).click()
  await field(daniel, 'Which?').fill('Dumplings')
  // What was filled in is there after the page was loaded again.
  await daniel.reload()
  await expect.poll(() => field(daniel, 'Which?').inputValue()).toBe('Dumplings')
  // The file exists in memory only; nothing is read from the disk.
  const recipe = { name: 'dumplings.txt', mimeType: 'text/plain', buffer: Buffer.from('Flour, water, patience') }
  await daniel.locator('input[type=file]').setInputFiles(recipe)
  // Whoever looks something up elsewhere finds the picked file again.
  await daniel.evaluate(() => (location.hash = '#/im'))
  await daniel.getByTestId('recent-item').filter({ hasText: 'Lunch' }).click()
  await daniel.getByTestId('form-filler').getByText('dumplings.txt').waitFor()
  // The picked file has to outlast a reload too, not just a walk to the list and back.
  await daniel.reload()
  await daniel.getByTestId('form-filler').getByText('dumplings.txt').waitFor()
  // The page is gone in the moment in which the form is sent: it arrives, with its file, and isn't there to be sent again.
  await daniel.getByTestId('form-next').evaluate((button) => {
    ;(button as HTMLElement).click()
    location.reload()
  })
  // An emptied choice reads "Choose". If the sent answers had come back with the page, it would
  // read "Something else".
  await expect.poll(() => field(daniel, 'Dish').innerText()).toMatch(/^Choose\s*$/)

  await sara.getByTestId('dialog-header').getByTestId('dialog-title').click()
  await sara.getByTestId('open-formSubmissionsModal').click()
  await sara.getByTestId('formSubmission-item').filter({ hasText: 'Something else' }).click()
  const view = sara.getByTestId('submission-view')
  await view.getByText('dumplings.txt').waitFor()
  await sara.getByTestId('form-submission-edit').click()
  // She corrects an answer he gave. The file isn't touched and must still be there when he reads
  // the submission below.
  await field(sara, 'Which?').fill('Dumplings, steamed')
  await sara.getByTestId('form-next').click()
  await sara.getByTestId('form-success-ok').click()
  await closeTop(sara, 'form-submissions')

  await daniel.getByTestId('dialog-more').click()
  await daniel.getByTestId('form-mySubmissions').click()
  await daniel.getByTestId('formSubmission-item').click()
  await daniel.getByTestId('submission-view').getByText('Dumplings, steamed').waitFor()
  await daniel.getByTestId('submission-view').getByText('dumplings.txt').waitFor()
  // What somebody else has made of his answers he is told.
  await daniel.getByTestId('form-submission-comments').click()
  await daniel.getByTestId('thread').getByText('Dumplings, steamed').waitFor()
  expect(program.complaints).toEqual([])
})

test('without a connection a form is free again and goes out once; a choice that is offered no more can be seen', async () => {
  // Both were left open by the test above. The one opened last has to be closed first.
  await closeTop(daniel, 'form-submission')
  await closeTop(daniel, 'form-submissions')
  await field(daniel, 'Dish').click()
  await daniel.getByRole('option', { name: 'Soup' }).click()
  await daniel.context().setOffline(true)
  await daniel.locator('input[type=file]').setInputFiles({ name: 'soup.txt', mimeType: 'text/plain', buffer: Buffer.from('Water') })
  await daniel.getByTestId('form-next').click()
  await daniel.getByTestId('form-success').getByText('There is no connection').waitFor()
  await daniel.getByTestId('form-success-ok').click()
  // Checked while still offline: the fields must not stay locked until the submission has gone
  // out.
  await expect.poll(() => field(daniel, 'Which?').isEnabled()).toBe(true)
  await daniel.context().setOffline(false)

  await sara.getByTestId('dialog-header').getByTestId('dialog-title').click()
  await sara.getByTestId('open-formSubmissionsModal').click()
  // Looked up anew at each use, so it also serves after the list was closed and opened again.
  const sent = sara.getByTestId('formSubmission-item')
  await sent.filter({ hasText: 'Soup' }).waitFor()
  // One from the first test and one from this. Three would mean that the form sent offline had
  // gone out twice.
  expect(await sent.count()).toBe(2)
  await closeTop(sara, 'form-submissions')
  await sara.getByTestId('form-editFormField').click()
  await sara.getByTestId('form-field-row').filter({ hasText: 'Dish' }).getByTestId('form-field-edit').click()
  // Replaces both old options, so "Soup" is now an answer that the list doesn't offer. Editing has
  // to show it all the same.
  await sara.getByTestId('form-field-options').fill('Rice\nBeans')
  await saveField()
  await sara.getByTestId('form-fields-save').click()
  await sara.getByTestId('open-formSubmissionsModal').click()
  await sent.filter({ hasText: 'Soup' }).click()
  await sara.getByTestId('submission-view').getByText('soup.txt').waitFor()
  await sara.getByTestId('form-submission-edit').click()
  await expect.poll(() => field(sara, 'Dish').innerText()).toContain('Soup')
  expect(program.complaints).toEqual([])
})

const openInfo = () => sara.getByTestId('dialog-header').getByTestId('dialog-title').click()
/**
 * Expects the info of the form to be open and a field "Approved" to exist. `on` is a text by which
 * one submission is found, such as "Soup". Callers open the info again before they go on from
 * there.
 */
async function decide(on: string, answer: string) {
  await sara.getByTestId('open-formSubmissionsModal').click()
  await sara.getByTestId('formSubmission-item').filter({ hasText: on }).click()
  await sara.getByTestId('form-submission-edit').click()
  await field(sara, 'Approved').click()
  await sara.getByRole('option', { name: answer, exact: true }).click()
  await sara.getByTestId('form-next').click()
  await sara.getByTestId('form-success-ok').click()
  await closeTop(sara, 'form-submissions')
}

test('whoever has sent a request neither changes nor deletes it once it was approved, unless the settings of the form let him', async () => {
  // The submission is still being edited since the test above; that ends before the list can be
  // closed.
  await sara.getByTestId('form-cancelEdit').click()
  await closeTop(sara, 'form-submissions')
  await openInfo()
  await sara.getByTestId('form-editFormField').click()
  await openField()
  await fillField('Yes / no', 'Approved')
  // Makes the decision a field for the admin, which Sara fills in and Daniel doesn't.
  await sara.getByTestId('form-field-forAdmin').press('Space')
  await saveField()
  await sara.getByTestId('form-fields-save').click()
  await decide('Soup', 'Yes')

  await daniel.getByTestId('dialog-more').click()
  await daniel.getByTestId('form-mySubmissions').click()
  await daniel.getByTestId('formSubmission-item').filter({ hasText: 'Soup' }).click()
  // Waits for the content first. On a view that hasn't loaded, both buttons would be missing
  // anyway and the check below would prove nothing.
  await daniel.getByTestId('submission-view').getByText('soup.txt').waitFor()
  // Gives [edit, delete] as they are at this moment, without waiting, hence the polling.
  const may = () => Promise.all(['edit', 'delete'].map((act) => daniel.getByTestId(`form-submission-${act}`).isVisible()))
  await expect.poll(may).toEqual([false, false])
  await openInfo()
  await sara.getByTestId('openFormSettings-modal').click()
  await sara.getByTestId('form-settings-editableByUser').press('Space')
  await sara.getByTestId('form-settings').getByTestId('submit-button').click()
  await sara.getByTestId('form-settings').waitFor({ state: 'detached' })
  // The setting gives back editing only: [false, false] becomes [true, false], and deleting stays
  // closed.
  await expect.poll(may).toEqual([true, false])
  expect(program.complaints).toEqual([])
})

test('a decision stays when the days of the request are corrected at the same time, also without a connection', async () => {
  await daniel.getByTestId('form-submission-edit').click()
  await field(daniel, 'Which?').fill('Hot')
  // What isn't sent yet is open again after a reload.
  await daniel.reload()
  await daniel.getByTestId('form-cancelEdit').waitFor()
  await expect.poll(() => field(daniel, 'Which?').inputValue()).toBe('Hot')
  // The order makes the conflict. He began editing while the answer was Yes, she sets No while he
  // is offline, and he then sends. If his sending carried all the fields he had seen, Yes would
  // come back.
  await daniel.context().setOffline(true)

  await decide('Soup', 'No')

  await daniel.getByTestId('form-next').click()
  await daniel.getByTestId('form-success-ok').click()
  await daniel.context().setOffline(false)
  await openInfo()
  await sara.getByTestId('open-formSubmissionsModal').click()
  await sara.getByTestId('formSubmission-item').filter({ hasText: 'Soup' }).click()
  // The `s` lets `.*` run across lines, so one look proves that his "Hot" and her "No" stand in
  // the same submission.
  await expect.poll(() => sara.getByTestId('submission-view').innerText()).toMatch(/Which\?\s+Hot.*Approved\s+No/s)
  expect(program.complaints).toEqual([])
})

test('whoever has begun to fill in a form that is deleted reads his answers again', async () => {
  // Takes the number after the "g" in the address, so "g17" gives 17. His page has to be in the
  // form's conversation; otherwise there is no match and the `!` fails.
  const gid = Number(/g(\d+)/.exec(daniel.url())![1])
  await field(daniel, 'Which?').fill('Half a soup')
  const owner = program.gateway.account('0912 111 1111')
  // Done at the service, without Sara's page, while his answer is still unsent.
  owner.call(DeleteGroup({ groupPeer: owner.group(gid).groupPeer }))
  await daniel.getByTestId('info-modal').filter({ hasText: 'Which? Half a soup' }).waitFor()
})
