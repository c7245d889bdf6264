/*
 * Drives two signed-in browser pages, Sara's and Daniel's, against one running program and
 * compares what they show with what the service has stored. Each test has openGroup create a fresh
 * group with its items through the gateway, acts in the pages, and reads the result back through
 * the function that openGroup returns. Cutting one page off the network decides whose change
 * arrives first, and polling waits until the service has caught up. The two pages and the message
 * counter are shared by all tests, so a test has to leave both pages online and free of dialogs
 * that would cover the next group.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { AddUserRole, CreateGroup } from '../../engine/schema/groups'
import { DeleteMessage, LoadHistory, SendMessage } from '../../engine/schema/messages'
import { MapValue, MapValueItem, StringValue, type WireGroupType } from '../../engine/schema/structs'
import { itemIn, jsonMessage } from '../../gateway/contents'
import { logIn, type Program, startProgram } from '../program'

// Two people at the same thing in the same moment, one of them without a network at times.

let program: Program
let sara: Page
let daniel: Page
/**
 * Counts through all tests, so that no two requests made here with it carry the same number. It is
 * raised before use: the first group takes 1n, its first item 2n.
 */
let rid = 0n

// Both log in side by side, each in a page from its own open call. The tests depend on the two
// having separate contexts, because setOffline works on a whole context and must cut off one
// person without the other.
beforeAll(async () => {
  program = await startProgram()
  const open = async (phone: string) => {
    const page = await program.open()
    await logIn(page, phone)
    return page
  }
  ;[sara, daniel] = await Promise.all([open('9121111111'), open('9122222222')])
})
// If startProgram fails, program is still undefined here; the optional call keeps that first error
// from being followed by a second one.
afterAll(() => program?.close())

type Data = Record<string, unknown>

/** A group of Sara's with Daniel in it, open at both. */
async function openGroup(
  groupType: WireGroupType,
  title: string,
  settings: Record<string, string>,
  items: (add: (kind: string, data: Data) => string) => void,
) {
  // The same two accounts that the pages are logged in to, here without a browser. What is sent
  // through them reaches the service directly, whatever state the pages are in.
  const [own, other] = ['0912 111 1111', '0912 222 2222'].map((phone) => program.gateway.account(phone))
  const ext = MapValue({ items: Object.entries(settings).map(([key, text]) => MapValueItem({ key, value: StringValue({ text }) })) })
  const { group } = own!.call(CreateGroup({ rid: ++rid, title, groupType, users: [other!.userPeer], ext }))
  const { peer } = own!.group(group!.id)
  // Runs before either page opens the group, so the pages find the items already there. The items
  // are sent in the order of the add calls, which decides what stored returns first.
  items((dataType, data) => {
    own!.call(SendMessage({ peer, rid: ++rid, message: jsonMessage(JSON.stringify({ dataType, data })) }))
    // The number that was just used for the message, as text, so that a later item can refer to an
    // earlier one. In the first test the group takes 1n and the list 2n, so add returns '2' and
    // the tasks carry _list_id '2'.
    return String(rid)
  })
  for (const page of [sara, daniel]) {
    // The showcase has a page of its own.
    if (groupType === 'SHOWCASE') continue
    // The page must have heard of the group before its address is set. Being attached is enough,
    // since the entry need not be visible for that. The text is matched as a part, so the titles
    // of the groups must not contain one another.
    await page.getByTestId('recent-item').filter({ hasText: title }).waitFor({ state: 'attached' })
    await page.evaluate((id) => (location.hash = `#/im/g${id}`), group!.id)
  }
  /** The newest items of a kind, as the service has them. */
  const stored = (kind: string): Data[] => {
    // The date is the largest signed 64-bit number, so reading backward starts at the newest
    // message. With the limit of 50, a test that sent more messages than that into one group would
    // lose sight of its oldest ones.
    const { history } = own!.call(LoadHistory({ peer, date: 2n ** 63n - 1n, loadMode: 'BACKWARD', limit: 50 }))
    // Messages of another type than JsonMessage are dropped here, and items of another kind or
    // without data in the next step. A kind that has no items gives an empty list, so callers that
    // may ask too early use optional access.
    const found = history.flatMap(({ message }) => (message.$ === 'JsonMessage' ? [itemIn(message)] : []))
    return found.flatMap(({ dataType, data }) => (dataType === kind && data ? [data as Data] : []))
  }
  // The group's id is hung on the function itself, so that a test can both call stored('task') and
  // read stored.gid.
  return Object.assign(stored, { gid: group!.id })
}

// Goes through four situations with the same group: both save at once, one saves without a
// network, one saves a task that is deleted meanwhile, and one is still writing when the task is
// deleted. The later parts need the cards Dig and Weed as the earlier ones left them, so their
// order matters.
test('what two people do to one task at once stays, also when one of them has no network', async () => {
  const stored = await openGroup(
    'PROJECT',
    'Garden',
    {
      'meta-special-fields': 'checklist',
      'meta-custom-fields': JSON.stringify(['Room', 'Colour'].map((name) => ({ title: name, tag: name, type: 1 }))),
    },
    (add) => {
      const list = add('admin_list', { title: 'Plan', sort_key: '1' })
      for (const title of ['Urgent', 'Site']) add('admin_tag', { title, color: '#e57373', sort_key: '1' })
      const daniel = program.gateway.account('0912 222 2222').id
      add('task', { _title: 'Weed', _list_id: list, member_user_ids: [daniel], text: 'Weed' })
      add('task', { _title: 'Dig', _list_id: list, _status: 'DOING', member_user_ids: [daniel], text: 'Dig' })
    },
  )
  // Dig was added last and therefore comes first. The helper values relies on the same order when
  // it takes the first task, which is why this is checked before anything else.
  const [task] = stored('task') as [Data]
  expect(task).toMatchObject({ _title: 'Dig' })
  const open = (page: Page) => page.getByTestId('project-task-Dig').click()
  const saveBoth = () => Promise.all([sara, daniel].map((page) => page.getByTestId('saveTaskModal').click()))
  const values = () => {
    // A field that was not set yet counts as empty: custom fields and checklist are JSON text and
    // default to '[]', tags are a real list. The rows are sorted below, because it is not settled
    // whose change arrives first.
    const [{ _custom_fields = '[]', _tag_ids = [], _checklist = '[]' }] = stored('task') as [Record<string, never>]
    const read = (text: string, name: string) => (JSON.parse(text) as Data[]).map((row) => row[name]).sort()
    return { fields: read(_custom_fields, 'value'), tags: (_tag_ids as unknown[]).length, steps: read(_checklist, 'title') }
  }

  // Slower answers widen the time in which both dialogs work from the same old state. The value
  // stays in force after this test, until the meeting test sets it back to 0.
  program.gateway.delay = 400
  await Promise.all([open(sara), open(daniel)])
  await sara.getByTestId('field-Room').fill('kitchen')
  await daniel.getByTestId('field-Colour').fill('green')
  for (const [page, tag] of [
    [sara, 'Urgent'],
    [daniel, 'Site'],
  ] as const) {
    await page.getByTestId('task-tags').click()
    await page.getByRole('option', { name: tag }).click()
    await page.keyboard.press('Escape')
  }
  // Both clicks go out together, after both dialogs were filled. If a save replaced the whole
  // task, one field and one tag would be missing: the poll asks for 'green' and 'kitchen', and for
  // two tags.
  await saveBoth()
  await expect.poll(values).toEqual({ fields: ['green', 'kitchen'], tags: 2, steps: [] })

  // Nothing is on its way any more.
  await daniel.getByTestId('project-task-Dig').waitFor()
  await daniel.context().setOffline(true)
  // Daniel goes first and has no network, so his step waits on his device while Sara's reaches the
  // service. Neither sees the other's step yet, so each card counts one open step of one.
  for (const [page, step] of [
    [daniel, 'Water'],
    [sara, 'Measure'],
  ] as const) {
    await open(page)
    await page.getByTestId('checkListTitle').fill(step)
    await page.getByTestId('saveTaskModal').click()
    // The dialog is gone at once, and the card shows it.
    await page.getByTestId('task-modal').waitFor({ state: 'detached' })
    // The digits depend on the language of the page, so both the Latin and the Persian form are
    // accepted.
    await page
      .getByText(/0\/1|۰\/۱/)
      .first()
      .waitFor()
  }
  // Proves that Daniel's step has really not been sent yet. Without this, the next poll could pass
  // although nothing was ever held back.
  await expect.poll(() => values().steps).toEqual(['Measure'])
  await daniel.context().setOffline(false)
  await expect.poll(() => values().steps).toEqual(['Measure', 'Water'])
  expect(program.complaints).toEqual([])

  const remove = async (title: string) => {
    await sara.getByTestId(`project-task-${title}`).click({ button: 'right' })
    await sara.getByTestId('context-menu-status-delete').click()
    await sara.getByTestId('confirm-modal-confirm-button').click()
  }
  // Narrows the notice by one word after the other, so it has to contain all of them. For two
  // words this is info-modal, filtered by the first, then by the second, then its button. It gives
  // a locator that looks for nothing until it is clicked, so it may be called before the notice is
  // there.
  const told = (...words: string[]) =>
    words.reduce((found, hasText) => found.filter({ hasText }), daniel.getByTestId('info-modal')).getByRole('button')

  // What was written for a task that somebody deleted meanwhile comes back once the list that is just open is closed.
  await daniel.getByTestId('project-task-Dig').waitFor()
  await daniel.context().setOffline(true)
  await open(daniel)
  await daniel.getByTestId('task-modal-description-field').fill('Two feet deep')
  // Stays on Daniel's device for now. Sara deletes the task in the next step, so by the time this
  // is sent there is nothing left to change.
  await daniel.getByTestId('saveTaskModal').click()
  await remove('Dig')
  await daniel.getByTestId('project-task-Weed').click()
  await daniel.getByTestId('task-tags').click()
  // The list must really be open before the network returns, otherwise the notice would not have
  // to wait for anything.
  await daniel.getByRole('option', { name: 'Urgent' }).waitFor()
  await daniel.context().setOffline(false)
  // Matches whatever has a test id ending in -Dig. Once it is gone, Daniel's page has heard of the
  // deletion while his list of tags is still open; only then is the list closed.
  await daniel.locator('[data-testid$=-Dig]').waitFor({ state: 'detached' })
  await daniel.getByRole('option', { name: 'Urgent' }).click()
  await daniel.keyboard.press('Escape')
  await told('Two feet deep').click()

  // So does what was being written in one, and in its discussion.
  await daniel.getByTestId('checkListTitle').fill('Ask the gardener')
  await daniel.getByTestId('comments').click()
  await daniel.getByTestId('thread').getByRole('textbox').fill('The ground is frozen')
  // Nothing was saved this time: the step and the comment are mere input in an open dialog, and
  // Daniel is online. One notice has to bring back both.
  await remove('Weed')
  await told('Ask the gardener', 'The ground is frozen').click()
  await daniel.getByTestId('task-modal').getByTestId('close-modal').click()
})

// First come tags and presence, which both change while online, then minutes that Sara closes
// while Daniel's changes still wait on his device, and at the end points that are added knowingly
// after the closing.
test('marks of two people stay, and so do minutes that were closed while one of them had no network', async () => {
  const [one, other] = ['0912 111 1111', '0912 222 2222'].map((phone) => program.gateway.account(phone))
  const stored = await openGroup('MEETING', 'Site meetings', {}, (add) => {
    const people = [one!.id, other!.id]
    const user_info = people.map((id) => ({ id, roles: id === other!.id ? 'SECRETARY' : 'ADMIN', presence_status: 'UNSET' }))
    const meeting = add('admin_meeting', { title: 'Stairs', member_user_ids: people, user_info, status: 1, sort_key: '1' })
    add('admin_agenda', { title: 'Contract', description: '100 million', meeting_id: meeting, sort_key: '2' })
    for (const title of ['Money', 'Site']) add('admin_tag', { title, color: '#e57373', sort_key: '3' })
  })
  // From an administrator the service takes everything, so the page has to look.
  one!.call(AddUserRole({ groupPeer: one!.group(stored.gid).groupPeer, userPeer: other!.userPeer, isAdmin: true }))
  const pages = [sara, daniel]
  for (const page of pages) {
    await page.getByTestId('meeting-card').locator('[data-open]').click()
    await page.getByTestId('enable-edit-button').click()
  }
  // One still chooses while the other saves.
  const tick = async (page: Page, title: string) => {
    await page.getByTestId('tag-row').filter({ hasText: title }).locator('label').click()
    await page.getByTestId('save-tags').click()
    await page.getByTestId('save-meeting').click()
    await page.getByTestId('enable-edit-button').click()
  }
  const tags = () => stored('admin_meeting').flatMap((one) => one.tags ?? [])
  // Both lists are opened before anyone saves. Sara's page then learns of Money while she is still
  // choosing, and her save of Site must not take it away, so the count goes from 1 to 2.
  for (const page of pages) await page.getByTestId('add-button-modals.meeting.tags').click()
  await tick(daniel, 'Money')
  await expect.poll(tags).toHaveLength(1)
  await sara.getByTestId('tag-label').filter({ hasText: 'Money' }).waitFor({ state: 'attached' })
  await tick(sara, 'Site')
  await expect.poll(tags).toHaveLength(2)

  const present = () => {
    const [{ user_info }] = stored('admin_meeting') as [{ user_info: { id: number; presence_status: string }[] }]
    return user_info.map(({ presence_status }) => presence_status)
  }
  program.gateway.delay = 400
  // The two marks belong to different people but lie in the same user_info list of one meeting. A
  // save that wrote the whole list would set the other mark back to UNSET. The result is sorted,
  // so the order of the two saves does not matter.
  await sara.getByTestId('meeting-present').first().click()
  await daniel.getByTestId('meeting-absent').last().click()
  await Promise.all(pages.map((page) => page.getByTestId('save-meeting').click()))
  await expect.poll(() => present().sort()).toEqual(['ABSENT', 'PRESENT'])
  program.gateway.delay = 0

  await daniel.getByTestId('agenda-card').getByTestId('edit-item').click()
  await daniel.getByTestId('description-field').fill('900 million')
  await daniel.context().setOffline(true)
  await daniel.getByTestId('submit-button').click()
  // His own page shows the new text although it could not be sent, and the same goes for the point
  // he adds next. Both are waiting when Sara closes the minutes.
  await daniel.getByTestId('agenda-card').filter({ hasText: '900 million' }).waitFor()
  const addPoint = async (page: Page, title: string) => {
    await page.getByTestId('add-button-modals.meetingAgenda.modalTitle').click()
    await page.getByTestId('item-title').fill(title)
    await page.getByTestId('submit-button').click()
    await page.getByTestId('agenda-card').filter({ hasText: title }).waitFor()
  }
  await addPoint(daniel, 'A new car')
  await sara.getByTestId('meeting-modal').getByTestId('meeting-status-button').click()
  await sara.getByTestId('status-meeting.status.DONE').click()
  await sara.getByTestId('meeting-finalization-button').click()
  await sara.getByTestId('confirm-minutes').click()
  await sara.getByTestId('sign-button').waitFor()
  // It shows at once, but only what comes after it has reached the service comes too late.
  await expect.poll(() => stored('admin_meeting')).toMatchObject([{ isFinalized: true }])
  await daniel.context().setOffline(false)

  // He reads why, and what he wrote.
  await daniel.getByTestId('info-modal').filter({ hasText: '900 million' }).filter({ hasText: 'A new car' }).waitFor()
  // His page has to go back to what the service has. The check after it compares a list of exactly
  // one item, so it would also fail if 'A new car' had been stored.
  await daniel.getByTestId('agenda-card').filter({ hasText: '100 million' }).waitFor({ state: 'attached' })
  await expect.poll(() => stored('admin_agenda')).toMatchObject([{ description: '100 million' }])
  await daniel.getByTestId('info-modal').getByRole('button').click()

  // Whoever knows that they are closed may go on.
  // The page keeps its own files from the second visit on.
  await sara.evaluate(async () => void (await navigator.serviceWorker.ready))
  await sara.reload()
  await sara.getByTestId('meeting-card').locator('[data-open]').click()
  await sara.getByTestId('enable-edit-button').click()
  // Editing closed minutes asks for confirmation first. Having confirmed once, Sara leaves edit
  // mode and can still add points, which the service now keeps: Contract and 'Added later' make
  // two.
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await sara.getByTestId('cancel-edit-button').click()
  await addPoint(sara, 'Added later')
  await daniel.getByTestId('agenda-card').filter({ hasText: 'Added later' }).waitFor()
  expect(stored('admin_agenda')).toHaveLength(2)
  // Also without a network, and when the program ends before there is one.
  await sara.context().setOffline(true)
  await addPoint(sara, 'Added on the train')
  // Reloaded while still offline, so the page has to start from its own files, and the point has
  // to outlast the page that wrote it.
  await sara.reload()
  await sara.getByTestId('meeting-card').waitFor()
  await sara.context().setOffline(false)
  await daniel.getByTestId('agenda-card').filter({ hasText: 'Added on the train' }).waitFor()
  // Taken back, it would be gone by then.
  await new Promise((resolve) => setTimeout(resolve, 2000))
  expect(stored('admin_agenda')).toHaveLength(3)
  await daniel.getByTestId('close-modal').click()
})

test('lines that two people write in one text both stay, in minutes, tasks and ledgers', async () => {
  const people = ['0912 111 1111', '0912 222 2222'].map((phone) => program.gateway.account(phone).id)
  const stored = await openGroup('MEETING', 'Budget meetings', {}, (add) => {
    const user_info = people.map((id) => ({ id, roles: 'SECRETARY', presence_status: 'UNSET' }))
    const meeting = add('admin_meeting', {
      title: 'Roof',
      note: 'Bring plans',
      member_user_ids: people,
      user_info,
      status: 1,
      sort_key: '1',
    })
    add('admin_agenda', { title: 'Tiles', description: 'Red ones', meeting_id: meeting, sort_key: '2' })
  })
  // Both open the same text before either types, and each adds a line of their own below it. The
  // saves follow one another, so Daniel's rests on a text that Sara has changed since. Where a
  // test id occurs more than once, the last one is taken.
  const write = async (place: string, save: string, text: string, field = 'description-field') => {
    for (const page of [sara, daniel]) await page.getByTestId(place).last().click()
    for (const [page, own] of [
      [sara, 'from Sara'],
      [daniel, 'from Daniel'],
    ] as const)
      await page.getByTestId(field).last().fill(`${text}\n${own}`)
    for (const page of [sara, daniel]) {
      await page.getByTestId(save).last().click()
      await page.getByTestId(save).waitFor({ state: 'detached' })
    }
  }
  for (const page of [sara, daniel]) await page.getByTestId('meeting-card').locator('[data-open]').click()
  // Sorted, because either line may come first in the merged text. Capital letters sort before
  // small ones, so the original line leads: 'Red ones', 'from Daniel', 'from Sara'.
  const lines = (text: unknown) => String(text).split('\n').sort()
  await write('edit-item', 'submit-button', 'Red ones')
  await expect.poll(() => lines(stored('admin_agenda')[0]?.description)).toEqual(['Red ones', 'from Daniel', 'from Sara'])
  await write('enable-edit-button', 'save-meeting', 'Bring plans')
  await expect.poll(() => lines(stored('admin_meeting')[0]?.note)).toEqual(['Bring plans', 'from Daniel', 'from Sara'])
  for (const page of [sara, daniel]) await page.getByTestId('close-modal').click()

  const tasks = await openGroup('WORKGROUP', 'Garden crew', {}, (add) =>
    add('task', { _title: 'Dig', _description: 'Two feet', _status: 'DOING' }),
  )
  for (const page of [sara, daniel]) await page.getByTestId('workgroup-tasks').click()
  await write('workgroup-tasks-modal-item', 'workgroup-task-save', 'Two feet', 'workgroup-task-description')
  await expect.poll(() => lines(tasks('task')[0]?._description)).toEqual(['Two feet', 'from Daniel', 'from Sara'])
  for (const page of [sara, daniel]) await page.getByTestId('close-modal').click()

  // Here the text that both extend is the title of the entry: the field is called
  // transaction-description, but the result is read from title.
  const entries = await openGroup('FINANCE', 'Building fund', {}, (add) =>
    add('transaction', { title: 'Bricks', amount: 5000, type: 'OUT', transaction_date: '1798700000000', member_user_ids: [people[1]] }),
  )
  for (const page of [sara, daniel]) await page.getByTestId('transactions').getByText('Bricks').click()
  await write('transaction-tab-transaction', 'transaction-save', 'Bricks', 'transaction-description')
  await expect.poll(() => lines(entries('transaction')[0]?.title)).toEqual(['Bricks', 'from Daniel', 'from Sara'])
})

// Two cases: for Tea the words are still in an open form and Daniel is online, for Paper he has
// saved them without a network. In both the entry is gone from the service before he is told.
test('what was written for something that somebody else deletes comes back to its writer', async () => {
  const daniels = program.gateway.account('0912 222 2222').id
  const stored = await openGroup('FINANCE', 'Petty cash', {}, (add) => {
    for (const title of ['Tea', 'Paper'])
      add('transaction', { title, amount: 5000, type: 'OUT', transaction_date: '1798700000000', member_user_ids: [daniels] })
  })
  const write = async (title: string, words: string) => {
    await daniel.getByTestId('transactions').getByText(title).click()
    await daniel.getByTestId('transaction-description').fill(words)
  }
  const remove = async (title: string) => {
    await sara.getByTestId('transactions').getByText(title).click()
    await sara.getByTestId('transaction-delete').click()
    await sara.getByTestId('confirm-modal-confirm-button').click()
    // Waiting for the service matters most for Paper: Daniel may come back online only after the
    // deletion has arrived, or his save would still find its entry. The title is the old one,
    // since his new words were not stored.
    await expect.poll(() => stored('transaction').some((one) => one.title === title)).toBe(false)
  }
  const told = async (words: string | RegExp) => {
    await daniel.getByTestId('info-modal').filter({ hasText: words }).getByRole('button').click()
    await daniel.getByTestId('info-modal').waitFor({ state: 'detached' })
  }
  await write('Tea', 'Tea for the visitors')
  await daniel.getByTestId('transaction-amount').fill('9750')
  await remove('Tea')
  // The notice names the changed amount as well as the text. It is written in Persian digits, and
  // the dot in the pattern accepts whatever sign separates the thousands in 9750.
  await told(/Tea for the visitors\s+مبلغ: ۹.۷۵۰/)

  await write('Paper', 'Paper, two boxes')
  await daniel.context().setOffline(true)
  await daniel.getByTestId('transaction-save').click()
  await remove('Paper')
  await daniel.context().setOffline(false)
  await told('Paper, two boxes')
})

// The second question keeps the exam open after Daniel's first answer, so the laptop, logged in to
// the same account, still finds something to answer.
test('a laptop that comes back after the exam was handed in and graded changes neither answers nor marks', async () => {
  const question = { id: 'q1', q_type: 0, title: 'Why?', score: 8, choices: [], correct_ids: [], sort_key: 1 }
  const stored = await openGroup(
    'EXAM',
    'Stairs, part one',
    { 'meta-schema': JSON.stringify({ questions: [question, { ...question, id: 'q2' }] }) },
    () => {},
  )
  await daniel.getByTestId('exam-start-button').click()
  await daniel.getByTestId('exam-answer').fill('Because of the slope')
  await daniel.getByTestId('form-submitButton').click()
  // While there is no sheet yet, String makes 'undefined' of it, which does not contain the word,
  // so the poll simply goes on.
  await expect.poll(() => String(stored('submission')[0]?.answers)).toContain('slope')

  const laptop = await program.open()
  await logIn(laptop, '9122222222')
  await laptop.goto(daniel.url())
  await laptop.getByTestId('exam-start-button').click()
  await laptop.getByTestId('exam-answer').waitFor()
  await laptop.context().setOffline(true)
  await laptop.getByTestId('exam-answer').fill('Written after the exam')
  await laptop.getByTestId('form-submitButton').click()
  await laptop.getByTestId('confirm-modal-confirm-button').click()

  await daniel.getByTestId('exam-stop').click()
  await daniel.getByTestId('confirm-modal-confirm-button').click()
  // Sara can mark only what was handed in, so the status has to be 1 first. Her mark in turn must
  // be stored before the laptop comes back, as the test is about an answer that arrives after
  // both.
  await expect.poll(() => stored('submission')[0]?.status).toBe(1)
  await sara.getByTestId('exam-submission-card').click()
  await sara.getByTestId('exam-question-card').first().click()
  await sara.getByTestId('exam-score').fill('8')
  await sara.getByTestId('exam-comment').fill('Well seen')
  await sara.getByTestId('exam-correction-modal').getByTestId('submit-button').click()
  await expect.poll(() => String(stored('submission')[0]?.answers)).toContain('Well seen')

  await laptop.context().setOffline(false)
  await laptop.getByTestId('info-modal').filter({ hasText: 'Written after the exam' }).waitFor()
  const [{ answers }] = stored('submission') as [{ answers: string }]
  // The list has to match in length too. One entry means that the laptop's answer was not added,
  // and its fields show that the mark was left alone.
  expect(JSON.parse(answers)).toMatchObject([{ text: 'Because of the slope', admin_score: 8, admin_comment: 'Well seen' }])

  // Another examiner deletes the sheet while somebody writes a comment.
  await sara.getByTestId('exam-question-card').first().click()
  await sara.getByTestId('exam-comment').fill('Well seen, but too short')
  const examiner = program.gateway.account('0912 111 1111')
  const { peer } = examiner.group(stored.gid)
  const { history } = examiner.call(LoadHistory({ peer, date: 2n ** 63n - 1n, loadMode: 'BACKWARD', limit: 50 }))
  // Deletes all messages that were just loaded, the sheet among them, straight through the gateway
  // while Sara's text is unsaved. The questions remain, as they belong to the settings of the
  // group and not to its messages.
  examiner.call(DeleteMessage({ peer, rids: history.map(({ rid }) => rid), revoke: true }))
  await sara.getByTestId('info-modal').filter({ hasText: 'but too short' }).getByRole('button').click()
  await sara.getByTestId('exam-correction-modal').waitFor({ state: 'detached' })
})

test('what is written in a survey after it was finished on another device comes back to its writer', async () => {
  const question = { id: 'q1', q_type: 3, title: 'What is missing?', isRequired: false, sort_key: 1, choices: [] }
  const schema = { questions: ['q1', 'q2', 'q3'].map((id) => ({ ...question, id })) }
  const stored = await openGroup('SURVEY', 'Lunch', { 'meta-schema': JSON.stringify(schema) }, () => {})
  await daniel.getByTestId('survey-start').click()
  // The sheet must exist before the phone starts, so that both devices work on the same one
  // instead of each beginning its own.
  await expect.poll(() => stored('submission').length).toBe(1)
  const phone = await program.open()
  await logIn(phone, '9122222222')
  await phone.goto(daniel.url())
  await phone.getByTestId('survey-start').click()
  await daniel.context().setOffline(true)
  await daniel.getByTestId('survey-text').fill('Fresh herbs')
  await daniel.getByTestId('survey-next').click()
  // Left unsent on purpose. 'Fresh herbs' was confirmed without a network and 'Better bread' is
  // still in the field, and the notice has to return both.
  await daniel.getByTestId('survey-text').fill('Better bread')
  for (const { id } of schema.questions) {
    await phone.getByTestId('survey-text').fill(`Nothing, ${id}`)
    await phone.getByTestId('survey-next').click()
  }
  await expect.poll(() => stored('submission')[0]?.status).toBe(1)
  await daniel.context().setOffline(false)
  await daniel.getByTestId('info-modal').filter({ hasText: 'Fresh herbs' }).filter({ hasText: 'Better bread' }).getByRole('button').click()
  expect(JSON.parse(String(stored('submission')[0]!.answers))).toMatchObject([
    { text: 'Nothing, q1' },
    { text: 'Nothing, q2' },
    { text: 'Nothing, q3' },
  ])
})

test('what was decided later stays when a device comes back that was without a network, and its owner reads his own', async () => {
  const question = { id: 'q1', q_type: 0, title: 'First', score: 8, choices: [], correct_ids: [], sort_key: 1 }
  // Title and id are the same word, so the stored c_id can be compared with the colour that was
  // clicked.
  const choices = ['Red', 'Blue'].map((title, sortKey) => ({ id: title, title, sortKey }))
  // The third question stays open while the two devices disagree about the first two. It lets the
  // phone answer once more after the notice.
  const definition = { questions: [question, { ...question, id: 'q2', q_type: 1, title: 'Colour', choices }, { ...question, id: 'q3' }] }
  const stored = await openGroup('EXAM', 'Colours', { 'meta-schema': JSON.stringify(definition) }, () => {})
  const answers = (): Data[] => JSON.parse(String(stored('submission')[0]?.answers ?? '[]'))
  const phone = await program.open({ viewport: { width: 400, height: 760 } })
  // The setting is read after the reload. The phone is in English, unlike the other pages, and so
  // the digits and labels of its notices follow that language.
  await phone.evaluate(() => localStorage.setItem('prefs_language', 'en'))
  await phone.reload()
  await logIn(phone, '9122222222')
  await phone.evaluate((hash) => (location.hash = hash), new URL(daniel.url()).hash)
  // Answers the first question and picks a colour for the second but does not confirm it. Callers
  // submit that themselves.
  const answer = async (page: Page, text: string, colour: string) => {
    await page.getByTestId('exam-answer').fill(text)
    await page.getByTestId('form-submitButton').click()
    await page.getByText(colour, { exact: true }).click()
  }
  await phone.getByTestId('exam-start-button').click()
  await phone.getByTestId('exam-answer').waitFor()
  await expect.poll(() => stored('submission').length).toBe(1)
  await phone.context().setOffline(true)
  await answer(phone, 'short thought', 'Red')
  await phone.getByTestId('form-submitButton').click()

  await daniel.getByTestId('exam-start-button').click()
  await answer(daniel, 'a long answer', 'Blue')
  await daniel.getByTestId('form-submitButton').click()
  await expect.poll(answers).toMatchObject([{ text: 'a long answer' }, { c_id: 'Blue' }])
  await phone.context().setOffline(false)
  await phone
    .getByTestId('info-modal')
    .filter({ hasText: 'First: short thought' })
    .filter({ hasText: 'Colour: Red' })
    .getByRole('button')
    .click()
  // Nor do they come along with what is answered after that.
  await phone.getByTestId('exam-answer').fill('At last')
  await phone.getByTestId('form-submitButton').click()
  await phone.getByTestId('confirm-modal-confirm-button').click()
  // The phone's last answer joins Daniel's two. Had its earlier ones been sent along, 'short
  // thought' and Red would stand here instead.
  await expect.poll(answers).toMatchObject([{ text: 'a long answer' }, { c_id: 'Blue' }, { text: 'At last' }])
})

test('a mark and an amount that a colleague has corrected meanwhile stay, and whoever had no network reads his own', async () => {
  const [one, other] = ['0912 111 1111', '0912 222 2222'].map((phone) => program.gateway.account(phone))
  const question = { id: 'q1', q_type: 0, title: 'Why?', score: 8, choices: [], correct_ids: [], sort_key: 1 }
  const sheets = await openGroup('EXAM', 'Corrected by two', { 'meta-schema': JSON.stringify({ questions: [question] }) }, (add) =>
    add('submission', {
      start_time: 5,
      end_time: 6,
      status: 1,
      answers: JSON.stringify([{ q_id: 'q1', text: 'So', admin_comment: 'Look again' }]),
    }),
  )
  one!.call(AddUserRole({ groupPeer: one!.group(sheets.gid).groupPeer, userPeer: other!.userPeer, isAdmin: true }))
  const mark = async (page: Page, score: string, comment: string) => {
    await page.getByTestId('exam-submission-card').click()
    await page.getByTestId('exam-question-card').click()
    await page.getByTestId('exam-score').fill(score)
    await page.getByTestId('exam-comment').fill(comment)
    await page.getByTestId('exam-correction-modal').getByTestId('submit-button').click()
    await page.getByTestId('exam-correction-modal').waitFor({ state: 'detached' })
  }
  // Daniel goes through both dialogs once while he has a network, because he will need them
  // without one. The first Escape closes the score, the second the list of questions; each is
  // awaited so that the next key does not hit the wrong dialog.
  await daniel.getByTestId('exam-submission-card').waitFor()
  await daniel.getByTestId('exam-submission-card').click()
  await daniel.getByTestId('exam-question-card').click()
  await daniel.getByTestId('exam-score').waitFor()
  await daniel.keyboard.press('Escape')
  await daniel.getByTestId('exam-score').waitFor({ state: 'detached' })
  await daniel.keyboard.press('Escape')
  await daniel.getByTestId('exam-question-card').waitFor({ state: 'detached' })
  await daniel.context().setOffline(true)
  await mark(daniel, '2', 'Names no source')
  await mark(sara, '5', 'Full points, see the minutes')
  const marks = () => JSON.parse(String(sheets('submission')[0]!.answers))
  // Sara's mark must be stored before Daniel returns, so that his is the later one to arrive. It
  // is his that must give way, with score and comment together.
  await expect.poll(marks).toMatchObject([{ admin_score: 5, admin_comment: 'Full points, see the minutes' }])
  await daniel.context().setOffline(false)
  await daniel.getByTestId('info-modal').filter({ hasText: '۲' }).filter({ hasText: 'Names no source' }).waitFor()
  expect(marks()).toMatchObject([{ admin_score: 5, admin_comment: 'Full points, see the minutes' }])
  await daniel.getByTestId('info-modal').getByRole('button').click()

  const form = [
    { tag: 'f1', type: 3, title: 'Amount' },
    { tag: 'f2', type: 1, title: 'For what' },
  ]
  const costs = await openGroup(
    'FORM',
    'Travel costs',
    { 'meta-schema': JSON.stringify(form), 'meta-settings': '{"editable_by_users":true}' },
    () => {},
  )
  const field = (page: Page, name: string) => page.getByRole('textbox', { name })
  await field(daniel, 'Amount').fill('100')
  await field(daniel, 'For what').fill('Train')
  await daniel.getByTestId('form-next').click()
  await daniel.getByTestId('form-success-ok').click()
  // Before the form has arrived the result is undefined and the poll goes on. Afterwards it holds
  // the values in the order of the fields, such as '100' and 'Train'.
  const values = () => (costs('wg_form')[0]?.content as { fields: Data[] } | undefined)?.fields.map(({ value }) => value)
  await expect.poll(values).toEqual(['100', 'Train'])
  const edit = async (page: Page, value: string) => {
    await page.getByTestId('formSubmission-item').click()
    await page.getByTestId('form-submission-edit').click()
    await field(page, 'Amount').fill(value)
    await page.getByTestId('form-next').click()
    await page.getByTestId('form-success-ok').click()
  }
  // The same rehearsal as with the marks: Daniel opens the edit view once online. Escape closes
  // only that view, and edit then starts from the list of his forms.
  await daniel.getByTestId('form-mySubmissions').click()
  await daniel.getByTestId('formSubmission-item').click()
  await daniel.getByTestId('form-submission-edit').waitFor()
  await daniel.keyboard.press('Escape')
  await daniel.getByTestId('form-submission-edit').waitFor({ state: 'detached' })
  await daniel.context().setOffline(true)
  await edit(daniel, '250')
  await sara.getByTestId('dialog-header').getByTestId('dialog-title').click()
  await sara.getByTestId('open-formSubmissionsModal').click()
  await edit(sara, '180')
  await expect.poll(values).toEqual(['180', 'Train'])
  await daniel.context().setOffline(false)
  await daniel.getByTestId('info-modal').filter({ hasText: 'Amount: ۲۵۰' }).getByRole('button').click()
  expect(values()).toEqual(['180', 'Train'])
})

test('of two administrators who give one thing another name or text, the second reads his own again', async () => {
  const [one, other] = ['0912 111 1111', '0912 222 2222'].map((phone) => program.gateway.account(phone))
  const lead = ({ gid }: { gid: number }) =>
    one!.call(AddUserRole({ groupPeer: one!.group(gid).groupPeer, userPeer: other!.userPeer, isAdmin: true }))
  const pages = [sara, daniel]
  /** Both write before either saves. */
  const write = async (field: string) => {
    for (const [page, text] of [
      [sara, 'By Sara'],
      [daniel, 'By Daniel'],
    ] as const)
      await page.getByTestId(field).fill(text)
    for (const page of pages) {
      await page.locator('[role=dialog] [type=submit]').last().click()
      await page.getByTestId(field).waitFor({ state: 'detached' })
    }
    await daniel.getByTestId('info-modal').filter({ hasText: 'By Daniel' }).getByRole('button').click()
  }

  const board = await openGroup('PROJECT', 'Roof', {}, (add) => void add('admin_list', { title: 'Plan', sort_key: '1' }))
  lead(board)
  for (const page of pages) {
    await page.getByTestId('project-list-Plan').getByTestId('list-dots').click()
    await page.getByRole('menuitem').first().click()
  }
  await write('newListTitle')
  expect(board('admin_list')).toMatchObject([{ title: 'By Sara' }])

  // Yesterday at 9:00:12 local time: setHours returns milliseconds, and 86,400,000 of them are one
  // day. The odd 12 seconds are there to be kept, since changing the description must leave
  // start_date exactly as it was.
  const nine = new Date().setHours(9, 0, 12, 0) - 86_400_000
  const times = await openGroup('WORKGROUP', 'Shifts', {}, (add) => {
    add('time_track', { start_date: nine, end_date: nine + 3_600_000, miscellaneous_duration: 0, description: 'Roof' })
  })
  lead(times)
  for (const page of pages) {
    await page.getByTestId('bubble').filter({ hasText: 'Roof' }).click({ button: 'right' })
    await page.getByTestId('message-edit').click()
  }
  await write('time-track-description')
  expect(times('time_track')).toMatchObject([{ description: 'By Sara', start_date: nine }])

  // Page, row and item each name the one above by the number that add returned. For this type
  // openGroup does not set the address, so the pages go there through the tab.
  const showcase = await openGroup('SHOWCASE', 'Office', {}, (add) => {
    const page = add('admin_showcase', { sort_key: '1' })
    const row = add('admin_row', { showcase_id: page, type: 'ROW_TYPE_BANNER', grid_type: 'ONE', is_enabled: true, sort_key: '1' })
    add('admin_row_item', { row_id: row, text: 'Closed on Monday', sort_key: '1' })
  })
  lead(showcase)
  for (const page of pages) {
    await page.getByTestId('tabs-showcase').click()
    await page.getByTestId('showcaseEditButton').click()
    await page.getByTestId('showcaseEditWrapper-button').click()
  }
  await write('showcase-item-text')
  expect(showcase('admin_row_item')).toMatchObject([{ text: 'By Sara' }])
})
