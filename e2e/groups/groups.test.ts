/*
 * Plays out the life of groups between two pages: making one, joining, renaming, removing a member
 * and claiming a public name. Some steps are done by hand in a page, others by direct gateway
 * calls where only their effect matters. The tests run in order on the same pages and build on
 * each other: the group made in the first is returned to in the second and renamed in the third.
 * Delays and slowed pages are therefore set back before a test ends.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { AddGroupExt, AddUserRole, CreateGroup, GetGroupInviteUrl, KickUser } from '../../engine/schema/groups'
import { SendMessage } from '../../engine/schema/messages'
import { MapValueItem, StringValue, TextMessage } from '../../engine/schema/structs'
import type { Account } from '../../gateway'
import { openPair, type Program, slowDown, startProgram } from '../program'

// One makes a group and settles things in it, the other sees what comes of it on a phone.

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  ;[sara, daniel] = await openPair(program)
})
afterAll(() => program?.close())

const row = (page: Page, name: string) => page.getByTestId('recent-item').filter({ hasText: name })
const openInfo = (page: Page) => page.getByTestId('dialog-header').getByTestId('dialog-title').click()
/**
 * Gives the whole list item and not just the name in it, so that the item's buttons can be
 * reached.
 */
const member = (page: Page, name: string) =>
  page.getByRole('listitem').filter({ has: page.getByTestId('group-member').filter({ hasText: name }) })

test('a group is made by keyboard alone, and whoever was chosen finds it in the list', async () => {
  await sara.getByTestId('create-group-button').focus()
  await sara.keyboard.press('Enter')
  await sara.getByTestId('group-type-group').focus()
  await sara.keyboard.press('Enter')
  // Keys go to whatever has the focus, so typing must wait until the name field has it.
  await expect.poll(() => sara.getByTestId('createGroup-groupName').evaluate((field) => field === document.activeElement)).toBe(true)
  await sara.keyboard.type('باغ')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('createGroup-contact').filter({ hasText: 'Daniel' }).focus()
  await sara.keyboard.press('Enter')
  await sara.getByTestId('create-group-confirm-button').focus()
  // Holds back the gateway's answers and slows the page, so that typing starts before the new
  // group is there. Only then can letters get lost on the way to its field.
  program.gateway.delay = 400
  await slowDown(sara, 8)
  await sara.keyboard.press('Enter')
  // Nobody waits for the group: what is typed meanwhile is all in its field.
  await sara.keyboard.type('hello', { delay: 60 })
  // The address with a number is that of the new group, so the text is looked for in its field and
  // not in an earlier one.
  await sara.waitForURL(/#\/im\/g\d+/)
  await expect.poll(() => sara.getByTestId('compose-field').inputValue()).toBe('hello')
  // The gateway and both pages serve the following tests too, so the slowness has to end here.
  program.gateway.delay = 0
  await slowDown(sara, 1)
  await row(daniel, 'باغ').waitFor()
})

test('whoever joins by an invitation in a chat and types on writes all of it into the group', async () => {
  // The first account is Sara's, of which only the peer is needed: it is where Daniel sends the
  // invitation, so it turns up in her chat with him.
  const [{ peer }, friend] = program.gateway.demo.phones.map((phone) => program.gateway.account(phone)) as [Account, Account]
  // Nobody is invited at the start, so Sara gets in by the link alone.
  const { group } = friend.call(CreateGroup({ rid: 1n, title: 'Choir', users: [], groupType: 'GROUP' }))
  const { url } = friend.call(GetGroupInviteUrl({ groupPeer: friend.group(group!.id).groupPeer }))
  friend.call(SendMessage({ peer, rid: 2n, message: TextMessage({ text: url }) }))
  await row(sara, 'Daniel').click()
  await sara.getByRole('link', { name: url }).click()
  const answer = sara.getByTestId('confirm-modal-confirm-button')
  await answer.waitFor()
  await sara.getByRole('dialog').getByText('Choir').waitFor()
  // Raised only once the question with the group's name is on the screen, so that the joining is
  // slow and not the way to it.
  program.gateway.delay = 400
  await answer.click()
  // Fifteen letters at 60 ms each take about 900 ms, so that writing can begin before she has
  // joined and go on after it. The field must hold the whole text, wherever the change fell.
  await sara.keyboard.type('Hello everybody', { delay: 60 })
  await expect.poll(() => sara.getByTestId('dialog-title').innerText()).toContain('Choir')
  await expect.poll(() => sara.getByTestId('compose-field').inputValue()).toBe('Hello everybody')
  program.gateway.delay = 0
  // The next test opens the info of whatever conversation is shown, and counts on this one.
  await row(sara, 'باغ').click()
  await expect.poll(() => sara.getByTestId('dialog-title').innerText()).toContain('باغ')
})

test('a new administrator renames the group, and is out of it with the next press of the owner', async () => {
  await openInfo(sara)
  await member(sara, 'Daniel Novak').getByRole('button').last().click()
  await sara.getByTestId('member-admin').click()

  await row(daniel, 'باغ').click()
  // Left unsent on purpose: after his removal the same words must still be in the field.
  await daniel.getByTestId('compose-field').fill('Shall I bring')
  await openInfo(daniel)
  await daniel.getByTestId('open-dialog-management').waitFor()
  await daniel.getByTestId('open-edit-group').click()
  await daniel.getByTestId('editGroup-title').fill('Garden')
  await daniel.keyboard.press('Enter')
  // Sara's info has been open all along, so the new name must come in without a step of hers. The
  // member list used next is part of the same view.
  await expect.poll(() => sara.getByTestId('info-name').innerText()).toBe('Garden')

  await member(sara, 'Daniel Novak').getByRole('button').last().click()
  await sara.getByTestId('member-remove').click()
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await expect.poll(() => member(sara, 'Daniel Novak').count()).toBe(0)
  await daniel.getByTestId('dialog-info-modal').waitFor({ state: 'detached' })
  // What he was in the middle of stays in sight.
  await expect.poll(() => daniel.getByTestId('compose-field').inputValue()).toBe('Shall I bring')
  await expect.poll(() => daniel.getByTestId('compose-field').isEditable()).toBe(false)

  // What is left of it in the list can be thrown away.
  await daniel.goto(`${program.url}#/im`)
  await row(daniel, 'Garden').click({ button: 'right' })
  await daniel.getByTestId('delete-conversation').click()
  await daniel.getByTestId('confirm-modal-confirm-button').click()
  await row(daniel, 'Garden').waitFor({ state: 'detached' })
  // Nothing in these tests empties the complaints, so one from an earlier test would show up here
  // as well.
  expect(program.complaints).toEqual([])
})

/** Whether the browser keeps these words in any of its databases. */
const isKept = (page: Page, words: string) =>
  page.evaluate(async (words) => {
    // Turns a database request into a promise. The handlers are set in the same turn as the
    // request, before its result can arrive.
    const done = <Value>(request: IDBRequest<Value>) =>
      new Promise<Value>((resolve, reject) => Object.assign(request, { onsuccess: () => resolve(request.result), onerror: reject }))
    const kept = [JSON.stringify(localStorage)]
    for (const { name } of await indexedDB.databases()) {
      // Opened without a version, a database keeps the one it has, so looking at it changes
      // nothing.
      const database = await done(indexedDB.open(name!))
      for (const table of database.objectStoreNames) {
        const rows = await done(database.transaction(table).objectStore(table).getAll())
        // JSON.stringify throws on a bigint, so those values are turned into text first.
        kept.push(JSON.stringify(rows, (_, value) => (typeof value === 'bigint' ? `${value}` : value)))
      }
      // A connection left open could block the page from upgrading or deleting its database.
      database.close()
    }
    return kept.some((text) => text.includes(words))
  }, words)

test('an administrator who is put out while she reads the requests has none of them any more, in sight or on the disk', async () => {
  // A third person owns this group, because Sara is to be put out of it and Daniel is to send the
  // request.
  const [own, friend, maryam] = [...program.gateway.demo.phones, '0912 333 3333'].map((phone) =>
    program.gateway.account(phone),
  ) as Account[]
  const { group } = maryam!.call(CreateGroup({ rid: 3n, title: 'Leave', users: [own!.userPeer, friend!.userPeer], groupType: 'FORM' }))
  const { groupPeer } = maryam!.group(group!.id)
  const text = JSON.stringify([{ tag: 'why', type: 1, title: 'Why' }])
  // The question is set before Daniel opens the group, so the form has a field for him to fill.
  maryam!.call(AddGroupExt({ rid: 4n, groupPeer, ext: MapValueItem({ key: 'meta-schema', value: StringValue({ text }) }) }))
  maryam!.call(AddUserRole({ groupPeer, userPeer: own!.userPeer, isAdmin: true }))
  await daniel.goto(`${program.url}#/im`)
  await row(daniel, 'Leave').click()
  await daniel.getByTestId('form-filler').getByRole('textbox').fill('My sister marries')
  await daniel.getByTestId('form-next').click()

  await sara.goto(`${program.url}#/im`)
  await row(sara, 'Leave').click()
  await openInfo(sara)
  await sara.getByTestId('open-formSubmissionsModal').click()
  const requests = sara.getByTestId('formSubmission-item')
  await requests.waitFor()
  // The words must be found first; without this, finding none later would prove nothing.
  expect(await isKept(sara, 'My sister')).toBe(true)
  maryam!.call(KickUser({ rid: 5n, groupPeer, user: own!.userPeer }))
  await requests.waitFor({ state: 'detached' })
  // The list may vanish before the stored copy does, so the disk is asked repeatedly.
  await expect.poll(() => isKept(sara, 'My sister')).toBe(false)
  expect(program.complaints).toEqual([])
})

test('a public name that is taken keeps its dialog open until another one is found', async () => {
  await sara.goto(`${program.url}#/im`)
  const link = sara.getByTestId('dialogManagement-publicLink')
  const create = sara.getByTestId('create-group-confirm-button')
  // The first round takes the public name, the second runs into it. That is why only the first
  // waits for the dialog to close.
  for (const name of ['اول', 'دوم']) {
    await sara.getByTestId('create-group-button').click()
    await sara.getByTestId('group-type-channel').click()
    await sara.getByTestId('createGroup-groupName').fill(name)
    await sara.getByTestId('create-group-next-button').click()
    await sara.getByTestId('create-group-next-button').click()
    // Exact, so that a longer text with this word in it is not pressed instead.
    await sara.getByText('عمومی', { exact: true }).click()
    await link.fill('taken')
    await create.click()
    if (name === 'اول') await create.waitFor({ state: 'detached' })
  }
  // The new channel is there behind it.
  await row(sara, 'دوم').waitFor()
  await sara.getByText('شناسه درست نیست یا قبلاً گرفته شده است').waitFor()
  // Only the name is changed; the same dialog must then finish the channel that already exists.
  await link.fill('free')
  await create.click()
  await create.waitFor({ state: 'detached' })
})
