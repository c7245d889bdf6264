/*
 * Has two administrators decide the same request at nearly the same moment, each in a page of
 * their own, and checks that only the first is told of success. The setup fills a form group
 * through direct gateway calls and leaves both pages with the list of requests open. The test
 * starts from exactly there and finds its request by scrolling a filtered list.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { AddUserRole, CreateGroup } from '../../engine/schema/groups'
import { SendMessage } from '../../engine/schema/messages'
import { MapValue, MapValueItem, StringValue } from '../../engine/schema/structs'
import { jsonMessage } from '../../gateway/contents'
import { logIn, type Program, startProgram } from '../program'

// Two administrators work through many requests.

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  // The logins below take the same numbers without the leading zero: '0912 1111111' here is
  // '9121111111' there.
  const [own, other, member] = ['1111111', '2222222', '3333333'].map((number) => program.gateway.account(`0912 ${number}`))
  const schema = [
    { tag: 'reason', type: 1, title: 'Reason', inSummary: true },
    { tag: 'decision', type: 1, title: 'Decision', forAdmin: true },
  ]
  const ext = MapValue({ items: [MapValueItem({ key: 'meta-schema', value: StringValue({ text: JSON.stringify(schema) }) })] })
  const { group } = own!.call(CreateGroup({ rid: 1n, title: 'Leave', groupType: 'FORM', users: [other!.userPeer, member!.userPeer], ext }))
  const { groupPeer, peer } = own!.group(group!.id)
  own!.call(AddUserRole({ groupPeer, userPeer: other!.userPeer, isAdmin: true }))
  for (let at = 1; at <= 200; at++) {
    const data = { content: { fields: [{ tag: 'reason', value: `Trip ${at}` }] } }
    // The rid is one more than the number in the text, so the 200 messages use 2n to 201n and no
    // two share one.
    member!.call(SendMessage({ peer, rid: BigInt(at + 1), message: jsonMessage(JSON.stringify({ dataType: 'wg_form', data })) }))
  }
  const open = async (phone: string) => {
    const page = await program.open()
    await logIn(page, phone)
    await page.evaluate((id) => (location.hash = `#/im/g${id}`), group!.id)
    await page.getByTestId('dialog-header').getByTestId('dialog-title').click()
    await page.getByTestId('open-formSubmissionsModal').click()
    return page
  }
  ;[sara, daniel] = await Promise.all([open('9121111111'), open('9122222222')])
})
afterAll(() => program?.close())

const list = (page: Page) => page.getByTestId('form-submissions').getByRole('list')
const request = (page: Page) => page.getByTestId('formSubmission-item').filter({ hasText: 'Trip 100' })
const decide = async (page: Page, decision: string) => {
  await request(page).click()
  await page.getByTestId('form-submission-edit').click()
  await page.getByTestId('form-filler').getByLabel('Decision').fill(decision)
}

test('of two decisions on one request the first stays, only its author reads that it was saved, and both go on in the list where they were', async () => {
  for (const page of [sara, daniel]) {
    await page.getByTestId('form-submissions-search').fill('Trip')
    // Each attempt scrolls 700 further and counts again, until the item is there. The wheel acts
    // where the mouse is, hence the hover before it.
    await expect
      .poll(async () => {
        await list(page).hover()
        await page.mouse.wheel(0, 700)
        return request(page).count()
      })
      .toBe(1)
  }
  // Both fill in a decision before either sends one, so the second is made without knowledge of
  // the first.
  await Promise.all([decide(sara, 'Approved'), decide(daniel, 'Refused')])
  await sara.getByTestId('form-next').click()
  await sara.getByTestId('form-success').waitFor()
  // Sent only after Sara's success has shown; otherwise chance would settle whose decision is
  // first.
  await daniel.getByTestId('form-next').click()
  // 'Refused' is what Daniel himself filled in, so the message has to give him his own words back.
  await daniel.getByTestId('info-modal').getByText('Refused').waitFor()
  // count() does not wait, so this means something only because the message above has already
  // come.
  expect(await daniel.getByTestId('form-success').count()).toBe(0)
  await sara.getByTestId('form-success-ok').click()
  await daniel.getByTestId('info-modal').getByRole('button').click()
  for (const page of [sara, daniel]) {
    // Nothing scrolls here: the item must still be where it was left.
    await request(page).waitFor()
    expect(await page.getByTestId('form-submissions-search').inputValue()).toBe('Trip')
  }
})
