/*
 * Follows a picture from the device to the service, in a task and in a form, and counts at each
 * stage how many files have reached a member. The seed gives a project and a form the same two
 * fields, a table with a picture column and a single picture. What Sara sees is read from her
 * page, what was delivered is read through the gateway as the member concerned. The tests share
 * one page and run in order, each going on from where the last one left it.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { LoadHistory, SendMessage } from '../../engine/schema/messages'
import { MapValueItem, StringValue } from '../../engine/schema/structs'
import { logIn, type Program, startProgram } from '../program'

// Pictures in the rows of a table, and in a field of their own: of a task in Sara's confidential project, and of a form.

let program: Program
let sara: Page
let project: number
let form: number

beforeAll(async () => {
  program = await startProgram({
    seed({ scene, sara, daniel }) {
      const columns = [
        { tag: 'what', type: 1, title: 'What' },
        { tag: 'photo', type: 14, title: 'Photo' },
      ]
      // The columns are JSON inside a field that is itself turned into JSON by asked, so they have
      // to be parsed a second time by whoever reads them.
      const fields = [
        { type: 20, title: 'Receipts', tag: 'receipts', schema: JSON.stringify(columns) },
        { type: 14, title: 'Scan', tag: 'scan' },
      ]
      // The same fields serve both groups; only the key differs, 'meta-schema' for the form and
      // 'meta-custom-fields' for the project.
      const asked = (key: string) => ({ ext: [MapValueItem({ key, value: StringValue({ text: JSON.stringify(fields) }) })] })
      form = scene.group('FORM', 'Costs', [daniel, sara], asked('meta-schema')).id
      const audit = scene.group('PROJECT', 'Audit', [sara, daniel], asked('meta-custom-fields'))
      scene.service.store.run('UPDATE groups SET text_hidden = 1 WHERE id = ?', audit.id)
      scene.item(audit, sara, 'admin_list', { title: 'Open', sort_key: '1' })
      project = audit.id
    },
  })
  sara = await program.open()
  await logIn(sara, '9121111111')
  await sara.getByTestId('recent-item').filter({ hasText: 'Audit' }).click()
})
afterAll(() => program?.close())

const RECEIPT = {
  name: 'receipt.png',
  mimeType: 'image/png',
  buffer: Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64'),
}

/** How many files a member gets. */
const filesFor = (phone: string, gid = project) => {
  const own = program.gateway.account(phone)!
  // The date is the lowest signed 64-bit number, so loading forward from it starts before the
  // oldest message. No more than 100 messages are looked at.
  const { history } = own.call(LoadHistory({ peer: own.group(gid).peer, date: -(2n ** 63n), loadMode: 'FORWARD', limit: 100 }))
  return history.filter(({ message }) => message.$ === 'DocumentMessage').length
}

/**
 * This matches pictures in table cells only, not the one in the scan field. Waiting on it also
 * fails if there are two, as a locator must then name a single element.
 */
const picture = () => sara.locator('td img')

/**
 * Needs a task or form with the receipts field already open, and returns only when the picture
 * shows in the table.
 */
async function addRow() {
  await sara.getByTestId('field-receipts').click()
  const row = sara.getByTestId('form-table-row')
  await row.getByTestId('field-what').fill('Taxi')
  await row.locator('input[type=file]').setInputFiles(RECEIPT)
  await row.locator('button[type=submit]').click()
  await picture().waitFor()
}

test('a picture in a task that nobody has saved yet stays on the device, also over a reload', async () => {
  await sara.getByTestId('addTaskToList').click()
  await sara.getByTestId('taskModalTitleField').fill('Travel')
  await addRow()
  await sara.reload()
  await picture().waitFor()
  await sara.getByTestId('close-modal').click()
  // The task is given up here, so that the next test can begin a new one.
  await sara.getByTestId('confirm-modal-other-button').click()
  await sara.getByTestId('task-modal').waitFor({ state: 'detached' })
  expect(filesFor('0912 111 1111')).toBe(0)
})

test('saved with a confidential task it comes under that task, once the service has it, and to nobody else', async () => {
  await sara.getByTestId('addTaskToList').click()
  await sara.getByTestId('taskModalTitleField').fill('Bribes')
  await sara.getByText('محرمانه باشد').click()
  await addRow()
  await sara.getByTestId('field-scan').setInputFiles(RECEIPT)
  // The next message sent is refused. The picture must stay in the open task all the same, and no
  // file may have gone out ahead of it.
  program.gateway.failNext('NO_PERMISSION', SendMessage.header)
  await sara.getByTestId('saveTaskModal').click()
  await sara.getByTestId('snackbar').waitFor()
  await picture().waitFor()
  expect(filesFor('0912 111 1111')).toBe(0)
  // Until the refusal is stored, the next start would tell it again.
  await expect.poll(() => sara.evaluate(() => localStorage.getItem('prefs_sender_pending'))).toBe('')

  // With the gateway down, the save can't get through before the reload, so the task has to
  // outlive the page as a pending one.
  await program.stopGateway()
  // The page is gone in the moment in which the task is saved.
  await sara.getByTestId('saveTaskModal').evaluate((button) => {
    ;(button as HTMLElement).click()
    location.reload()
  })
  await sara.getByTestId('project-task-pending-Bribes').waitFor()
  await program.startGateway()
  // Two files: the receipt in the table and the scan.
  await expect.poll(() => filesFor('0912 111 1111')).toBe(2)
  // Daniel is a member of this project too, so zero shows that the files are as hidden from him as
  // the task.
  expect(filesFor('0912 222 2222')).toBe(0)
  await sara.getByTestId('project-task-Bribes').click()
  await picture().waitFor()
  await expect.poll(() => sara.getByTestId('task-custom-fields').locator('img').count()).toBe(2)
  // The thread says that it has no message to show, so the task's files are not listed as
  // comments.
  await sara.getByTestId('comments').click()
  await sara.getByTestId('thread').getByText('پیامی برای نمایش نیست').waitFor()
})

test('in a form it is sent with the answers', async () => {
  await sara.getByTestId('close-modal').click()
  await sara.getByTestId('recent-item').filter({ hasText: 'Costs' }).click()
  await addRow()
  // Counted for Daniel, so the step from 0 to 1 shows the picture reaching another member, and
  // only with the answers.
  expect(filesFor('0912 222 2222', form)).toBe(0)
  await sara.getByTestId('form-next').click()
  await sara.getByTestId('form-success-ok').click()
  // It says so once the service has it.
  expect(filesFor('0912 222 2222', form)).toBe(1)
})
