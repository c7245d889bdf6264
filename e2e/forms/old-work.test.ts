/*
 * Puts a form and one submission straight into the service, then changes the form in the browser
 * and checks that the old answers can still be completed, exported and read. One page does the
 * designing and approving; the second person acts through the service first and gets a page only
 * at the end, to see what is kept from him. What counts as stored is read back from the history,
 * not from the screen.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CreateGroup } from '../../engine/schema/groups'
import { LoadHistory, SendMessage } from '../../engine/schema/messages'
import { MapValue, MapValueItem, StringValue } from '../../engine/schema/structs'
import type { Account } from '../../gateway/account'
import { itemIn, jsonMessage } from '../../gateway/contents'
import { logIn, type Program, startProgram } from '../program'

// A form in its second year: what was answered in the first, with another program, is still worked with.

let program: Program
let sara: Page

beforeAll(async () => {
  program = await startProgram()
  sara = await program.open()
  await sara.evaluate(() => localStorage.setItem('prefs_language', 'en'))
  await sara.reload()
  await logIn(sara, '9121111111')
})
afterAll(() => program?.close())

type Cells = { tag: string; value: string }[]

test('a request from last year is approved with all its answers, though the form has other names and rules by now', async () => {
  // Shows "Doctor" only when `kind` equals "Sick"; the formula refers to the condition by its id.
  // It becomes a string by itself before the whole schema does, so it is JSON within JSON.
  const onlyIf = { formula: 'c', conditions: [{ id: 'c', fieldTag: 'kind', operator: 'EQUAL', constant: 'Sick' }] }
  const schema = [
    { tag: 'kind', type: 9, title: 'Kind', options: ['Sick', 'Holiday'] },
    { tag: 'doctor', type: 1, title: 'Doctor', displayConditions: JSON.stringify(onlyIf) },
    { tag: 'remark', type: 1, title: 'Remark', forAdmin: true },
  ]
  const answers = { kind: 'Sick', doctor: 'Weber' }
  // The first owns the group, the second answers. The cast is needed because `map` doesn't promise
  // a pair.
  const [own, other] = ['0912 111 1111', '0912 222 2222'].map((phone) => program.gateway.account(phone)) as [Account, Account]
  const ext = MapValue({ items: [MapValueItem({ key: 'meta-schema', value: StringValue({ text: JSON.stringify(schema) }) })] })
  const { group } = own.call(CreateGroup({ rid: 1n, title: 'Leave', groupType: 'FORM', users: [other.userPeer], ext }))
  // Each account uses the peer from its own view of the group: this one for reading, the one from
  // `other.group` for sending.
  const { peer } = own.group(group!.id)
  const fields = Object.entries(answers).map(([tag, value]) => ({ tag, value }))
  // Sent as a finished message, so the answers never pass through the page that fills in forms.
  other.call(
    SendMessage({
      peer: other.group(group!.id).peer,
      rid: 2n,
      message: jsonMessage(JSON.stringify({ dataType: 'wg_form', data: { content: { fields } } })),
    }),
  )
  // Loads backwards from the largest signed 64-bit date, keeps the JSON messages and turns the
  // fields of the first into an object, such as { kind: 'Sick', doctor: 'Weber' }. Without such a
  // message it throws.
  const stored = () => {
    const { history } = own.call(LoadHistory({ peer, date: 2n ** 63n - 1n, loadMode: 'BACKWARD', limit: 9 }))
    const [form] = history.flatMap(({ message }) => (message.$ === 'JsonMessage' ? [itemIn(message).data] : []))
    return Object.fromEntries((form!.content as unknown as { fields: Cells }).fields.map(({ tag, value }) => [tag, value]))
  }

  await sara.getByTestId('recent-item').filter({ hasText: 'Leave' }).click()
  const openForm = async () => {
    await sara.getByTestId('dialog-header').getByTestId('dialog-title').click()
    await sara.getByTestId('form-editFormField').click()
  }
  const editor = sara.getByTestId('form-field-editor')
  const change = async (title: string) =>
    sara.getByTestId('form-field-row').filter({ hasText: title }).getByTestId('form-field-edit').click()
  await openForm()
  await change('Kind')
  // "Sick" is no longer offered, though the submission holds it and the condition of "Doctor"
  // still compares with it.
  await sara.getByTestId('form-field-options').fill('Sick leave\nHoliday\nTrip')
  await editor.getByTestId('submit-button').click()
  await sara.getByTestId('form-fields-newField').click()
  await sara.getByTestId('form-field-type').click()
  await sara.getByRole('option', { name: 'File', exact: true }).click()
  await sara.getByTestId('form-field-title').fill('Scan')
  // Now a file is required that the old submission can't have.
  await sara.getByTestId('form-field-required').press(' ')
  await editor.getByTestId('submit-button').click()
  await sara.getByTestId('form-fields-save').click()
  await sara.getByTestId('form-fields').waitFor({ state: 'detached' })

  await sara.getByTestId('open-formSubmissionsModal').click()
  await sara.getByTestId('formSubmission-item').click()
  await sara.getByTestId('form-submission-edit').click()
  // Only this field is filled in. The form must go out although "Scan" is empty and "Sick" isn't
  // among the options, and the exact comparison below allows no other field to change or appear.
  await sara.getByTestId('form-filler').getByLabel('Remark').fill('Lazy, say no')
  await sara.getByTestId('form-next').click()
  await sara.getByTestId('form-success-ok').click()
  // It says so once the service has it.
  expect(stored()).toEqual({ ...answers, remark: 'Lazy, say no' })
  await sara.getByTestId('form-submissions').getByTestId('close-modal').click()

  await sara.getByTestId('dialog-header').getByTestId('dialog-title').click()
  await sara.getByTestId('form-exportCsv').click()
  const exporting = sara.getByTestId('form-export')
  // The wait for the download begins before the press, as it stands first in the list.
  const [file] = await Promise.all([sara.waitForEvent('download'), exporting.getByTestId('submit-button').click()])
  // The first line holds the titles, the second the only submission. The remark has a comma in it,
  // so it must come out in quotes to stay one column.
  const [heading, row] = readFileSync(await file.path(), 'utf8').split('\n')
  expect([heading, row]).toEqual([expect.stringMatching(/,Kind,Doctor,Remark$/), expect.stringMatching(/,Sick,Weber,"Lazy, say no"$/)])
  await exporting.waitFor({ state: 'detached' })

  // Nobody shows such words by a switch that is about the next ones.
  await sara.getByTestId('form-editFormField').click()
  await change('Remark')
  // Would open the remark to the one who sent the request. Saving therefore has to ask first,
  // naming the field and the one submission that has something in it.
  await sara.getByTestId('form-field-forUser').press(' ')
  await editor.getByTestId('submit-button').click()
  await sara.getByTestId('form-fields-save').click()
  await sara.getByTestId('confirm-modal').filter({ hasText: 'Remark' }).filter({ hasText: '1 submission' }).waitFor()
  // Declines, so the remark must remain hidden from Daniel below.
  await sara.keyboard.press('Escape')
  await sara.getByTestId('confirm-modal').waitFor({ state: 'detached' })
  // Needs no language setting: apart from test ids, he is only checked for words that come from
  // the form itself.
  const daniel = await program.open()
  await logIn(daniel, '9122222222')
  await daniel.getByTestId('recent-item').filter({ hasText: 'Leave' }).click()
  await daniel.getByTestId('form-mySubmissions').click()
  await daniel.getByTestId('formSubmission-item').click()
  const view = daniel.getByTestId('submission-view')
  // Once "Weber" is there the answers have loaded, and only then does a missing "Remark" mean
  // anything.
  await view.getByText('Weber').waitFor()
  expect(await view.innerText()).not.toContain('Remark')
  expect(program.complaints).toEqual([])
})
