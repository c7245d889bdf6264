import { afterAll, beforeAll, expect, test } from 'vitest'
import { ArchiveMessage, HistoryCount, MapValueItem, SendMessage, StringValue } from '../../engine/schema'
import { jsonMessage } from '../../gateway/contents'
import type { SmallCast } from '../../gateway/seed/small'
import { logIn, type Program, startProgram } from '../program'

// What a device shows of a group that it doesn't hold wholly yet.

const DAY = 86_400_000
const START = Date.UTC(2026, 4, 10, 12)

let program: Program
const ids = { project: 0, ledger: 0, dig: 0n }

function fill({ scene, sara, daniel }: SmallCast): void {
  const fields = StringValue({ text: 'startDate,dueDate,relationship,statusShow' })
  const project = scene.group('PROJECT', 'House', [sara, daniel], { ext: [MapValueItem({ key: 'meta-special-fields', value: fields })] })
  scene.role(project, daniel, 'admin')
  const list = `${scene.item(project, sara, 'admin_list', { title: 'Works', sort_key: '1' }).rid}`
  const task = (title: string, more: object) =>
    scene.item(project, sara, 'task', { _title: title, _list_id: list, _sort_key: '1', ...more })
  const dig = task('Dig', { _status: 'DONE', _start_date: `${START}`, _due_date: `${START + 5 * DAY}` })
  task('Pour', { _status: 'DOING', _related_task_id: `${dig.rid}`, _relationship_type: 2, _time_relationship_estimate: 3 })
  const ledger = scene.group('FINANCE', 'Money', [sara, daniel])
  for (let at = 0; at < 10; at++) scene.item(ledger, sara, 'transaction', { title: `${at}`, amount: 1000, type: at % 2 ? 'IN' : 'OUT' })
  Object.assign(ids, { project: project.id, ledger: ledger.id, dig: BigInt(dig.rid) })
}

beforeAll(async () => {
  program = await startProgram({ seed: fill })
})
afterAll(() => program?.close())

test('a task saved on a new device still follows an archived one, and no sum stands there before the whole ledger does', async () => {
  const sara = program.gateway.account('09121111111')
  sara.call(ArchiveMessage({ peer: sara.group(ids.project).peer, rids: [ids.dig] }))
  const daniel = await program.open()
  await logIn(daniel, '9122222222')
  const open = (gid: number, place = '') => daniel.evaluate((hash) => void (location.hash = hash), `#/im/g${gid}${place}`)

  await open(ids.project)
  const pour = daniel.getByTestId('project-task-Pour')
  await pour.click()
  await daniel.getByTestId('task-modal-description-field').fill('With care')
  await daniel.getByTestId('saveTaskModal').click()
  await daniel.getByTestId('task-modal').waitFor({ state: 'detached' })
  await pour.click()
  await daniel.getByTestId('task-parent').getByText('Dig').waitFor()
  await daniel.keyboard.press('Escape')
  await open(ids.project, '/report')
  await daniel.getByTestId('project-reports').getByText('(۵۰٪)').first().waitFor()

  // New entries reach also a device that has none of the old ones.
  const message = jsonMessage(JSON.stringify({ dataType: 'transaction', data: { title: 'New', amount: 500, type: 'IN' } }))
  sara.call(SendMessage({ peer: sara.group(ids.ledger).peer, rid: 77n, message }))
  for (let tries = 0; tries < 12; tries++) program.gateway.failNext('NOT_NOW', HistoryCount.header)
  await open(ids.ledger)
  const income = daniel.getByTestId('finance-total-IN')
  await daniel.getByTestId('load-again').waitFor()
  expect(await income.count()).toBe(0)
  await expect
    .poll(async () => {
      await daniel
        .getByTestId('load-again')
        .click({ timeout: 1000 })
        .catch(() => {})
      return income.count()
    })
    .toBe(1)
  expect(await income.innerText()).toContain('۵٬۵۰۰')
  expect(program.complaints).toEqual([])
})
