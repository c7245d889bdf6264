/*
 * Puts an earlier copy of the gateway's data in the place of the current one, and checks that
 * people are told and that nothing unsent ends up in a wrong conversation. The copy is made first;
 * then a group is created that it doesn't know, and daniel leaves a message, a draft and a file
 * waiting for it. After putBack another group is made on the older data, and daniel returns.
 * Groups and news come from direct gateway calls that share one counter, rid.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CreateGroup } from '../../engine/schema/groups'
import { SendMessage } from '../../engine/schema/messages'
import { TextMessage } from '../../engine/schema/structs'
import { openPair, type Program, startProgram } from '../program'

// The service gets a copy of its data back that is older than what people have seen, and than what still waits on their devices.

const copy = mkdtempSync(path.join(tmpdir(), 'copy-'))

let program: Program
let sara: Page
let daniel: Page
/**
 * It counts on through both helpers and isn't set back with the data, so no two calls use the same
 * number.
 */
let rid = 0n

beforeAll(async () => {
  program = await startProgram()
  ;[sara, daniel] = await openPair(program)
  // Both pages have their lists before the copy is made, so both have seen the service as it is in
  // the copy.
  await Promise.all([sara, daniel].map((page) => page.getByTestId('recent-item').first().waitFor()))
})
afterAll(async () => {
  await program?.close()
  rmSync(copy, { recursive: true, force: true })
})

const [SARA, DANIEL] = ['09121111111', '09122222222'] as const
const makeGroup = (title: string) => {
  const users = [program.gateway.account(DANIEL).userPeer]
  return program.gateway.account(SARA).call(CreateGroup({ rid: ++rid, title, users })).group!.id
}
const say = (text: string) => {
  const { peer } = program.gateway.account(DANIEL)
  program.gateway.account(SARA).call(SendMessage({ peer, rid: ++rid, message: TextMessage({ text }) }))
}
const open = (page: Page, name: string) => page.getByTestId('recent-item').filter({ hasText: name }).first().click()

/**
 * The gateway is stopped first, so that it neither writes into the folder during the exchange nor
 * goes on with what it has in memory. The folder is removed before copying, because cpSync alone
 * would leave newer files lying among the old ones.
 */
async function putBack() {
  await program.stopGateway()
  rmSync(program.data, { recursive: true })
  cpSync(copy, program.data, { recursive: true })
  await program.startGateway()
}

const inDialog = (page: Page, words: string) => page.getByTestId('info-modal').filter({ hasText: words }).waitFor()

test('what waits for a group that the older data do not know reaches no other, and nothing later is missed', async () => {
  await program.stopGateway()
  // Party is created only after this, so the copy can't know it.
  cpSync(program.data, copy, { recursive: true })
  await program.startGateway()
  makeGroup('Party')
  await open(daniel, 'Party')
  await daniel.getByTestId('compose-field').waitFor()
  await program.stopGateway()
  for (const text of ['The boss must not know', 'half']) {
    await daniel.getByTestId('compose-field').fill(text)
    // The first text is sent and has to wait; the second one, half, stays in the field as a draft.
    if (text !== 'half') await daniel.keyboard.press('Enter')
  }
  await daniel.getByTestId('attachment-input').setInputFiles({ name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('plan') })
  await daniel.getByTestId('attachment-send').click()
  await daniel.getByTestId('bubble').filter({ hasText: 'plan.txt' }).waitFor()
  // Daniel's page is gone during the exchange, so what waits has to be kept by his browser, and he
  // hears of the older data only when he returns.
  await daniel.goto('about:blank')
  await putBack()
  // Who has the page open would see all since the copy vanish without a word.
  await inDialog(sara, 'نسخه‌ای قدیمی‌تر')

  // If the service hands out numbers in order, this group gets the one that Party had, and
  // whatever waits under that number would now go to Salaries.
  makeGroup('Salaries')
  // The full stop matters: without it, News 1 would also match News 10 to News 19 below.
  for (let number = 1; number <= 40; number++) say(`News ${number}.`)
  await daniel.goto(program.url)
  // All of them are looked for in the notice: that the data are older, and the text and the file
  // that were not sent.
  for (const words of ['older copy', 'The boss must not know', 'plan.txt']) await inDialog(daniel, words)
  await daniel.getByTestId('info-modal').getByRole('button').click()
  await open(daniel, 'Salaries')
  await daniel.getByTestId('compose-field').waitFor()
  // Neither the draft nor anything that was waiting may turn up in the new group.
  expect(await daniel.getByTestId('compose-field').inputValue()).toBe('')
  expect(await daniel.getByTestId('bubble').count()).toBe(0)
  await daniel.goBack()
  expect(await daniel.getByTestId('recent-item').filter({ hasText: 'Party' }).count()).toBe(0)
  await open(daniel, 'سارا')
  await daniel.getByTestId('bubble').filter({ hasText: 'News 1.' }).waitFor()
  await daniel.reload()
  // Once a message is on the screen the page has started, so the missing notice below is no matter
  // of looking too early.
  await daniel.getByTestId('bubble').first().waitFor()
  expect(await daniel.getByTestId('info-modal').count()).toBe(0)
  expect(program.complaints).toEqual([])
})
