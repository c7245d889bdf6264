/*
 * Checks that stored tasks outlive changes around them: columns renamed or deleted, tasks hidden
 * from a reader, a page reloaded in the middle of saving. The seed writes the old data straight
 * into the service, and each test signs in on pages of its own, in English. The table test follows
 * one task through settings, editing, storage and export, so each of its steps relies on the one
 * before. The last two tests share a second project, Move.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { LoadHistory, MapValueItem, StringValue } from '../../engine/schema'
import { itemIn } from '../../gateway/contents'
import type { SmallCast } from '../../gateway/seed/small'
import { logIn, type Program, startProgram } from '../program'

// A project whose own fields have changed since its tasks were written, with another program.

let program: Program
let project = 0
/**
 * Turns { what: 'Lamp' } into [{ tag: 'what', value: 'Lamp' }], the form in which answers are
 * stored.
 */
const cells = (answers: object) => Object.entries(answers).map(([tag, value]) => ({ tag, value }))
/**
 * Has a value for each of the four columns, so a cell lost anywhere shows up when this is compared
 * at the end.
 */
const chair = { what: 'Chair', kind: 'Wood', old: 'Attic', picture: 'Sent by mail' }

function fill({ scene, sara, daniel, maryam }: SmallCast): void {
  const columns = [
    { tag: 'what', type: 1, title: 'Thing' },
    { tag: 'kind', type: 9, title: 'Kind', options: ['Wood', 'Steel'] },
    { tag: 'old', type: 1, title: 'Found in' },
    // It was for words once.
    { tag: 'picture', type: 14, title: 'Picture' },
  ]
  // The columns are JSON inside a field that is itself turned into JSON below, so they are encoded
  // twice.
  const own = [{ tag: 'needs', type: 20, title: 'Needs', schema: JSON.stringify(columns) }]
  const ext = [MapValueItem({ key: 'meta-custom-fields', value: StringValue({ text: JSON.stringify(own) }) })]
  const group = scene.group('PROJECT', 'Fair', [sara, daniel, maryam], { ext })
  scene.role(group, maryam, 'admin')
  const list = scene.item(group, sara, 'admin_list', { title: 'Stand', sort_key: '1' })
  // Lamp has only one cell: a row needn't have one for each column.
  const rows = JSON.stringify([cells(chair), cells({ what: 'Lamp' })])
  // The rows are already a string here and become the value of a single answer. Whoever reads them
  // has to parse twice.
  const answers = JSON.stringify(cells({ needs: rows }))
  scene.item(group, daniel, 'task', { _title: 'Furnish', _list_id: `${list.rid}`, _sort_key: '1', _custom_fields: answers })
  project = group.id

  const secret = scene.group('PROJECT', 'Move', [sara, daniel])
  // The flag is set directly in the store, after the group has been made and before its tasks are
  // written.
  scene.service.store.run('UPDATE groups SET text_hidden = 1 WHERE id = ?', secret.id)
  scene.item(secret, sara, 'task', { _title: 'Pack', _status: 'NOT_STARTED' })
  // With Pack not started and these three done, 3 of 4 tasks are finished, which is the 75 percent
  // expected below.
  for (let at = 0; at < 3; at++) scene.item(secret, sara, 'task', { _title: 'Find a house', _status: 'DONE', is_confidential: true })
}

beforeAll(async () => {
  program = await startProgram({ seed: fill })
})
afterAll(() => program?.close())

async function open(phone: string, name = 'Fair'): Promise<Page> {
  const page = await program.open()
  // The page has to be open first, as localStorage belongs to its origin. The reload then starts
  // the app with the language already set, which the English labels below depend on.
  await page.evaluate(() => localStorage.setItem('prefs_language', 'en'))
  await page.reload()
  await logIn(page, phone)
  await page.getByTestId('recent-item').filter({ hasText: name }).click()
  return page
}

test('a table in a task keeps all its cells, whatever has become of its columns', async () => {
  const sara = await open('9121111111')
  await sara.getByTestId('project-task-Furnish').waitFor()
  await sara.getByTestId('dialog-header').getByTestId('dialog-title').click()
  await sara.getByTestId('open-project-advanced-options').click()
  await sara.getByTestId('project-custom-fields').click()
  await sara.getByRole('button', { name: 'Edit: Needs' }).click()
  const row = (title: string) => sara.getByTestId('form-field-row').filter({ hasText: title })
  const save = () => sara.getByTestId('form-column').getByTestId('submit-button').click()
  await row('Kind').getByTestId('form-field-edit').click()
  await sara.getByTestId('form-column-title').fill('Made of')
  // The option Wood becomes Oak, while the stored row still says Wood.
  await sara.getByTestId('form-column-options').fill('Oak\nSteel')
  await save()
  await sara.getByTestId('custom-field-columns').click()
  await sara.getByTestId('form-column-title').fill('Price')
  // The switch is pressed by keyboard, with a space. It belongs to the new column, for which no
  // stored row has a value.
  await sara.getByTestId('form-column').getByRole('switch').press(' ')
  await save()
  await row('Found in').getByTestId('form-field-delete').click()
  // The warning counts tasks and not rows: the table has two rows, but one task holds them.
  await sara.getByTestId('confirm-modal').getByText('What 1 task says there').waitFor()
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await row('Found in').waitFor({ state: 'detached' })
  // Several dialogs lie over one another, each with such a button, so the last one is taken.
  await sara.getByTestId('submit-button').last().click()
  await sara.getByTestId('custom-field-columns').waitFor({ state: 'detached' })

  // Nobody has to make up the price of what somebody else has asked for.
  const maryam = await open('9123333333')
  await maryam.getByTestId('project-task-Furnish').click()
  const table = maryam.getByTestId('task-custom-fields').getByRole('table')
  // Found in is gone, and Wood stays although it is no longer an option. The words under Picture
  // aren't shown as a picture and give a dash, as does the empty Price.
  expect(await table.innerText()).toMatch(/Thing\s+Made of\s+Picture\s+Price\s+Chair\s+Wood\s+-\s+-/)
  await table.getByRole('button', { name: 'Edit' }).first().click()
  await maryam.getByTestId('form-table-row').getByLabel('Thing').fill('Bench')
  // This confirms only the row; the task itself is saved by the next step.
  await maryam.getByTestId('form-table-row').getByTestId('submit-button').click()
  await maryam.getByTestId('saveTaskModal').click()
  await maryam.getByTestId('task-modal').waitFor({ state: 'detached' })

  const own = program.gateway.account('09121111111')
  const stored = () => {
    // 2n ** 63n - 1n is the largest signed 64-bit number, so going backward from it starts at the
    // newest message.
    const { history } = own.call(LoadHistory({ peer: own.group(project).peer, date: 2n ** 63n - 1n, loadMode: 'BACKWARD', limit: 9 }))
    const tasks = history.flatMap(({ message }) => (message.$ === 'JsonMessage' ? [itemIn(message)] : []))
    const answers = tasks.find(({ dataType }) => dataType === 'task')!.data!._custom_fields
    // The outer parse gives the answers, the inner one the rows held as a string in the first
    // answer.
    const rows = JSON.parse(JSON.parse(String(answers))[0].value) as { tag: string; value: string }[][]
    return rows.map((row) => Object.fromEntries(row.map(({ tag, value }) => [tag, value])))
  }
  // The dialog closes before the service has it.
  await expect.poll(stored).toEqual([{ ...chair, what: 'Bench' }, { what: 'Lamp' }])

  await maryam.getByTestId('dialog-header').getByTestId('dialog-title').click()
  // Both start together, so the wait is in place before the click can set off the download.
  const [file] = await Promise.all([maryam.waitForEvent('download'), maryam.getByTestId('project-export-csv').click()])
  // A line break parts the rows within one quoted cell, and cells without a value are left out
  // along with their titles.
  expect(readFileSync(await file.path(), 'utf8')).toContain('"Thing: Bench, Made of: Wood\nThing: Lamp"')
  expect(program.complaints).toEqual([])
})

test('a project is as far for who may not read all of its tasks as for everybody else', async () => {
  const daniel = await open('9122222222', 'Move')
  await daniel.getByTestId('project-task-Pack').waitFor()
  await daniel.getByTestId('dialog-header').getByTestId('dialog-title').click()
  await daniel.getByTestId('projectProgress-progressBar').getByText('75%').waitFor()
  // The progress is awaited first, so this count isn't taken from a page that is still empty.
  expect(await daniel.getByText('Find a house').count()).toBe(0)
})

test('a field that is being saved when the page goes is the same one when it is saved again', async () => {
  const sara = await open('9121111111', 'Move')
  const openFields = async () => {
    await sara.getByTestId('dialog-header').getByTestId('dialog-title').click()
    await sara.getByTestId('open-project-advanced-options').click()
    await sara.getByTestId('project-custom-fields').click()
  }
  await openFields()
  await sara.getByTestId('add-custom-field').click()
  const title = sara.getByTestId('custom-field-title')
  await title.fill('Van')
  await sara.getByTestId('custom-field-type').click()
  await sara.getByRole('option', { name: 'One-line text' }).click()
  // The answer takes a second, so it is still on its way when the page goes.
  program.gateway.delay = 1000
  const save = sara.getByTestId('submit-button').last()
  // Click and reload happen in one call inside the page. As two calls from here, there would be a
  // gap between them.
  await save.evaluate((button) => {
    ;(button as HTMLElement).click()
    location.reload()
  })
  // Nobody opens the form again after the reload: it has to come back by itself with its title.
  await expect.poll(() => title.inputValue()).toBe('Van')
  program.gateway.delay = 0
  await save.click()
  await title.waitFor({ state: 'detached' })
  await openFields()
  // Waiting fails when a locator matches more than one element, so a second field named Van would
  // show up here.
  await sara.getByTestId('project-custom-fields-modal').getByText('Van').waitFor()
})
