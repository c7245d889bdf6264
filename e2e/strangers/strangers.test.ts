import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { AddGroupExt, CreateGroup } from '../../engine/schema/groups'
import { SendMessage } from '../../engine/schema/messages'
import { MapValueItem, StringValue, type WireGroupType } from '../../engine/schema/structs'
import { jsonMessage } from '../../gateway/contents'
import { logIn, type Program, startProgram } from '../program'

// Other programs may send anything. One item that makes no sense must neither run, nor hide what stands beside it.

const NONSENSE = [
  ...[
    'null',
    '{}',
    '[null]',
    '{"toString":1}',
    '[[{"toString":1}]]',
    '1e999',
    '"99999999999999999"',
    '"<img src=x onerror=document.title=1>"',
  ],
  `${'['.repeat(5000)}${']'.repeat(5000)}`,
]

const GROUPS: readonly (readonly [type: WireGroupType, kind: string, fields: string])[] = [
  ['FINANCE', 'transaction', 'title amount transaction_date type source_id tag_ids category_id member_user_ids'],
  ['PROJECT', 'task', '_title _description _status _sort_key _due_date _tag_ids _checklist member_user_ids num'],
  ['MEETING', 'admin_meeting', 'title sort_key date duration location_coordinates status tags member_user_ids user_info'],
  ['EDUCATION', 'lesson', 'title description sort_key section_id'],
  ['FORUM', 'subject', 'title description sort_key section_id'],
  ['GROUP', 'voucher', 'name description reference amounts createDate'],
  ['FORM', 'wg_form', 'num content'],
]

let program: Program
let sara: Page
const opened: string[] = []

beforeAll(async () => {
  program = await startProgram()
  const daniel = program.gateway.account('0912 222 2222')
  const { userPeer } = program.gateway.account('0912 111 1111')
  let rid = 1n
  for (const [groupType, kind, fields] of GROUPS) {
    const { id } = daniel.call(CreateGroup({ rid: ++rid, title: kind, users: [userPeer], groupType })).group!
    const { peer, groupPeer } = daniel.group(id)
    const send = (data: string) =>
      daniel.call(SendMessage({ peer, rid: ++rid, message: jsonMessage(`{"dataType":"${kind}","data":${data}}`), forcePublic: true }))
    send('{"title":"Good one","_title":"Good one","name":"Good one"}')
    for (const value of NONSENSE) {
      send(`{${fields.split(' ').map((name) => `"${name}":${value}`)}}`)
      send(value)
    }
    const fieldOf = (type: number) => ({
      tag: `f${type}`,
      type,
      title: 'Good one',
      hint: {},
      color: [],
      defaultValue: {},
      ext: { mask: 5 },
    })
    const text = JSON.stringify([1, 2, 9, 15].map(fieldOf))
    if (groupType === 'FORM')
      daniel.call(AddGroupExt({ rid: ++rid, groupPeer, ext: MapValueItem({ key: 'meta-schema', value: StringValue({ text }) }) }))
    opened.push(`#/im/g${id}`)
  }
  sara = await program.open({ viewport: { width: 1280, height: 2400 } })
  await logIn(sara, '9121111111')
})
afterAll(() => program?.close())

test('whatever strangers send, every group opens and shows the rest, also after a reload', async () => {
  const title = await sara.title()
  for (const run of ['at first', 'after a reload']) {
    for (const address of opened) {
      await sara.evaluate((to) => {
        location.hash = to
      }, address)
      await sara.getByText('Good one').first().waitFor()
      expect([run, await sara.getByText('این بخش نمایش داده نشد').count()]).toEqual([run, 0])
    }
    await sara.reload()
  }
  expect(await sara.title()).toBe(title)
})

test('a task that another program calls accepted by its status alone can be taken back', async () => {
  const account = program.gateway.account('0912 111 1111')
  const { id } = account.call(CreateGroup({ rid: 9001n, title: 'Own', users: [], groupType: 'PROJECT' })).group!
  const message = jsonMessage('{"dataType":"task","data":{"_title":"Paint","_status":"ACCEPTED"}}')
  account.call(SendMessage({ peer: account.group(id).peer, rid: 9002n, message }))
  await sara.evaluate((to) => {
    location.hash = to
  }, `#/im/g${id}`)
  const task = sara.getByTestId('project-task-Paint')
  await task.click()
  await sara.getByTestId('task-accepted').press(' ')
  await sara.getByTestId('saveTaskModal').click()
  await task.getByTestId('status-done').waitFor()
})
