/*
 * Acts on one signed-in page from two sides: through its own fields and buttons, and through
 * direct calls to the gateway made as two demo accounts. The setup makes the groups, a list and a
 * task before the page opens, so the page meets them as data that is already there. Both tests
 * share that page, and the second has to come last, since it deletes the account that made the
 * channel.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CreateGroup, DeleteAccount, DeleteGroup, SendMessage } from '../../engine/schema'
import type { Account } from '../../gateway'
import { jsonMessage } from '../../gateway/contents'
import { logIn, type Program, startProgram } from '../program'

// An office that works inside a network, and what becomes of what others delete.

let program: Program
let daniel: Account
let sara: Page
/**
 * Raised before each use, so no two calls share an id: the network takes 9001, the project 9002,
 * the channel 9003, the list 9004 and the task 9005.
 */
let rid = 9000n

beforeAll(async () => {
  program = await startProgram()
  const [own, other] = program.gateway.demo.phones.map((phone) => program.gateway.account(phone)) as [Account, Account]
  daniel = other
  const make = (who: Account, title: string, groupType: 'NETWORK' | 'PROJECT' | 'CHANNEL', parentId?: number) =>
    who.call(CreateGroup({ rid: ++rid, title, groupType, parentId, users: [who === own ? daniel.userPeer : own.userPeer] })).group!.id
  // The inner call runs first, since its result is the parentId that puts the project inside the
  // network.
  const project = make(own, 'جلسه‌های آمار ۱۴۰۵', 'PROJECT', make(own, 'شبکهٔ شرکت', 'NETWORK'))
  make(daniel, 'اخبار دفتر', 'CHANNEL')
  const item = (dataType: string, data: object) => {
    own.call(SendMessage({ peer: own.group(project).peer, rid: ++rid, message: jsonMessage(JSON.stringify({ dataType, data })) }))
    return `${rid}`
  }
  const list = item('admin_list', { title: 'کارها', sort_key: '1' })
  const due = `${Date.now()}`
  item('task', { num: 1, _title: 'قرارداد', _status: 'DOING', _list_id: list, _sort_key: '1', _due_date: due, member_user_ids: [own.id] })
  sara = await program.open()
  await logIn(sara, program.gateway.demo.phones[0])
})
afterAll(() => program?.close())

const row = (name: string) => sara.getByTestId('recent-item').filter({ hasText: name })

test('a project inside a network is found as people type it, and its tasks stand in the workspace', async () => {
  // Typed with plain spaces, without the mark on the alef and with Latin digits, so the title is
  // found only if the search treats such spellings as equal.
  await sara.getByPlaceholder('جستجو').fill('جلسه های امار 1405')
  await row('جلسه‌های آمار ۱۴۰۵').waitFor()
  await sara.getByPlaceholder('جستجو').fill('')
  await sara.getByTestId('filter-project').click()
  await row('جلسه‌های آمار ۱۴۰۵').waitFor()

  await sara.goto(`${program.url}#/im/workspace`)
  await sara.getByTestId('workspace-task').filter({ hasText: 'قرارداد' }).waitFor()
})

test('a deleted channel says so to who reads it; a deleted person leaves nothing but what they did', async () => {
  await sara.goto(`${program.url}#/im`)
  await row('اخبار دفتر').click()
  await sara.getByTestId('compose-section').waitFor()
  const channel = Number(/g(\d+)/.exec(sara.url())![1])
  daniel.call(DeleteGroup({ groupPeer: daniel.group(channel).groupPeer }))
  await sara.getByText('این کانال حذف شده است').waitFor()
  await sara.getByTestId('compose-section').getByRole('button').click()
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await sara.waitForURL(/#\/im$/)

  await row('Daniel Novak').click()
  daniel.call(DeleteAccount({ code: program.gateway.demo.code }))
  await expect.poll(() => sara.getByTestId('dialog-title').innerText()).toBe('حذف‌شده')
  // This looks through the whole page, so the old name may not linger in the list either.
  await expect.poll(() => sara.getByText('Daniel').count()).toBe(0)
  expect(program.complaints).toEqual([])
})
