/*
 * Searches one conversation of 450 nearly equal messages by touch and by keyboard, and a project's
 * archive by task number. Setup writes the messages once. Each test then opens a page of its own,
 * the first two through a helper that returns with the results already showing. Results run from
 * the newest to the oldest, so message n stands at place 450 - n + 1, which explains the places
 * and rows expected below.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ArchiveMessage, CreateGroup, SendMessage, TextMessage } from '../../engine/schema'
import { jsonMessage } from '../../gateway/contents'
import { logIn, type Program, startProgram } from '../program'

// Somebody looks for one of many messages with the same word.

const MANY = 450
let program: Program

beforeAll(async () => {
  program = await startProgram()
  const sara = program.gateway.account(program.gateway.demo.phones[0])
  const friend = program.gateway.account('989350000009', 'Old Friend')
  // Each message gets its own rid, from 7_000_000_001n to 7_000_000_450n.
  for (let n = 1; n <= MANY; n++)
    friend.call(SendMessage({ peer: sara.peer, rid: 7_000_000_000n + BigInt(n), message: TextMessage({ text: `Invoice ${n}.` }) }))
})
afterAll(() => program?.close())

async function open(isPhone: boolean) {
  const page = await program.open(isPhone ? { viewport: { width: 400, height: 760 }, hasTouch: true } : {})
  await logIn(page, '9121111111')
  await page.getByTestId('recent-item').filter({ hasText: 'Old Friend' }).click()
  // At phone width the search entry sits behind a further menu, which has to be opened first.
  if (isPhone) await page.getByTestId('dialog-more').click()
  await page.getByTestId('search-messages').click()
  const field = page.getByTestId('message-search-field')
  await field.fill('invoice')
  const results = page.getByTestId('message-search-results')
  // The dot belongs to the match: without it, 1 would also find "Invoice 12.".
  const row = (n: number) => results.getByRole('button').filter({ hasText: `Invoice ${n}.` })
  // Only after this may a test press keys or count rows; the newest message is the first result.
  await row(MANY).waitFor()
  // Exact, because a bare count such as "۱" is also a part of "۱/۱".
  const shown = (text: string) => page.getByTestId('message-search').getByText(text, { exact: true }).waitFor()
  return { page, field, results, row, shown }
}

test('all are counted and reached, and the list is there again where it was', async () => {
  const { page, results, row, shown } = await open(true)
  await shown('۴۵۰')
  await expect
    .poll(async () => {
      // Further results come in as the list reaches its end, so one scroll is not enough. The poll
      // repeats it until the oldest row exists.
      await results.evaluate((area) => area.scrollTo(0, area.scrollHeight))
      return row(1).count()
    })
    .toBe(1)
  await row(3).click()
  // Message 3 stands at 450 - 3 + 1 = 448.
  await shown('۴۴۸/۴۵۰')
  await results.waitFor({ state: 'hidden' })
  await page.getByTestId('message-list').getByText('Invoice 3.').waitFor()
  // The first step back returns from the message to the list, which must still hold row 3, deep as
  // it is. The second one closes the search.
  await page.evaluate(() => history.back())
  await row(3).waitFor()
  expect(await row(3).getAttribute('aria-current')).toBe('true')
  await page.evaluate(() => history.back())
  await page.getByTestId('message-search').waitFor({ state: 'detached' })
  expect(program.complaints).toEqual([])
})

test('by keyboard: from the field to the list, to a message, and back to its row', async () => {
  const { page, field, results, row, shown } = await open(false)
  // Reads the number from the focused row. In the field there is no such text, and the result is
  // undefined.
  const focused = () => page.evaluate(() => document.activeElement?.textContent?.match(/Invoice \d+/)?.[0])
  // From the field down through 450 and 449 to 448.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown']) await page.keyboard.press(key)
  expect(await focused()).toBe('Invoice 448')
  await page.keyboard.press('Enter')
  await results.waitFor({ state: 'hidden' })
  // The list is closed now, so Enter goes one result further, from the third to the fourth. The
  // next arrow key therefore starts at message 447.
  await page.keyboard.press('Enter')
  await page.getByTestId('message-search').getByText('۴/۴۵۰').waitFor()
  await page.keyboard.press('ArrowDown')
  expect(await focused()).toBe('Invoice 447')
  // Three steps pass 448, 449 and 450; the fourth leaves the list for the field.
  for (let n = 0; n < 4; n++) await page.keyboard.press('ArrowUp')
  expect(await field.evaluate((element) => element === document.activeElement)).toBe(true)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Escape')
  await page.getByTestId('message-search').waitFor({ state: 'detached' })
  await page.getByTestId('search-messages').click()
  // Quicker than the answer.
  await page.keyboard.type('invoice 12.')
  // Pressed before there is anything to open. The search has to remember it and open the single
  // result when that arrives.
  await page.keyboard.press('Enter')
  await page.getByTestId('message-search').getByText('۱/۱').waitFor()
  await results.waitFor({ state: 'hidden' })
  await field.click()
  await row(12).waitFor()

  await field.fill('invoice')
  await row(448).waitFor()
  // Answers are held from here until the returned function is called. The field then already holds
  // the new words while the rows still belong to the old ones.
  const answer = program.holdAnswers()
  await field.fill('invoice 450.')
  // The third row of the old results. The new answer has one result only, so its place means
  // nothing there; the message pressed must open all the same.
  await row(448).click()
  answer()
  // Fewer are found than stood above the pressed one.
  await shown('۱')
  await page.getByTestId('message-list').getByText('Invoice 448.').waitFor()
  expect(program.complaints).toEqual([])
})

test('in the archive of a project a task is found by its number', async () => {
  const sara = program.gateway.account(program.gateway.demo.phones[0])
  const { id } = sara.call(CreateGroup({ rid: 11n, title: 'Renovation', users: [], groupType: 'PROJECT' })).group!
  const { peer } = sara.group(id)
  const add = (rid: bigint, dataType: string, data: object) =>
    sara.call(SendMessage({ peer, rid, message: jsonMessage(JSON.stringify({ dataType, data })) }))
  // The rid of this message, 12, is what both tasks name as their list.
  add(12n, 'admin_list', { title: 'Rooms', sort_key: '1' })
  for (const rid of [13n, 14n]) add(rid, 'task', { _title: `Paint ${rid}`, _list_id: '12', _sort_key: `${rid}`, _status: 'DONE' })
  // The archive shows what has been archived, so both tasks go there before the page opens.
  sara.call(ArchiveMessage({ peer, rids: [13n, 14n] }))
  const page = await program.open()
  await logIn(page, '9121111111')
  await page.getByTestId('recent-item').filter({ hasText: 'Renovation' }).click()
  await page.getByTestId('project-archive').click()
  await page.getByTestId('project-task-Paint 13').waitFor()
  // The number counts tasks within the project and is not the rid: "Paint 14" was added second and
  // is found by 2.
  await page.getByTestId('project-search').fill('#2')
  await page.getByTestId('project-task-Paint 13').waitFor({ state: 'detached' })
  expect(await page.getByTestId('project-task-Paint 14').count()).toBe(1)
  expect(program.complaints).toEqual([])
})
