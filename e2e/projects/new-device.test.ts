/*
 * Seeds groups of several kinds, then opens each on a freshly signed-in page while the gateway is
 * told to refuse or delay loading. Each test first looks at what stands there while something is
 * still lacking, then presses the button to load again until the missing part shows. The seed
 * leaves the group numbers in a shared object, from which the tests build their addresses. The
 * order within a test matters: refusals are set up before the step that runs into them.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ArchiveMessage, HistoryCount, LoadHistory, MapValueItem, SendMessage, StringValue } from '../../engine/schema'
import { jsonMessage } from '../../gateway/contents'
import type { SmallCast } from '../../gateway/seed/small'
import { logIn, type Program, startProgram } from '../program'

// What a device shows of a group that it doesn't hold wholly yet.

const DAY = 86_400_000
/**
 * Months count from zero in Date.UTC, so 4 is May, and the hour is noon in UTC.
 */
const START = Date.UTC(2026, 4, 10, 12)

let program: Program
/**
 * The zeros stand only until the seed has run, so read these inside a test and not while the file
 * loads.
 */
const ids = { project: 0, large: 0, ledger: 0, exam: 0, survey: 0, course: 0, forum: 0, dig: 0n }

function fill({ scene, sara, daniel }: SmallCast): void {
  const fields = StringValue({ text: 'startDate,dueDate,relationship,statusShow' })
  const project = scene.group('PROJECT', 'House', [sara, daniel], { ext: [MapValueItem({ key: 'meta-special-fields', value: fields })] })
  scene.role(project, daniel, 'admin')
  const list = `${scene.item(project, sara, 'admin_list', { title: 'Works', sort_key: '1' }).rid}`
  // What is passed in more comes last and would win over the title, list and sort key given here.
  const task = (title: string, more: object) =>
    scene.item(project, sara, 'task', { _title: title, _list_id: list, _sort_key: '1', ...more })
  // Five days are 432,000,000 milliseconds, so Dig ends at noon five days after START. Its rid is
  // needed by the next task, which is why it is written first.
  const dig = task('Dig', { _status: 'DONE', _start_date: `${START}`, _due_date: `${START + 5 * DAY}` })
  task('Pour', { _status: 'DOING', _related_task_id: `${dig.rid}`, _relationship_type: 2, _time_relationship_estimate: 3 })
  const large = scene.group('PROJECT', 'Town', [sara, daniel])
  const works = `${scene.item(large, sara, 'admin_list', { title: 'Works', sort_key: '1' }).rid}`
  // Sort keys are strings here. The board test later looks for the last of these, House 1200.
  for (let at = 1; at <= 1200; at++) scene.item(large, sara, 'task', { _title: `House ${at}`, _list_id: works, _sort_key: `${at}` })
  const ledger = scene.group('FINANCE', 'Money', [sara, daniel])
  // Odd numbers are income: 1, 3, 5, 7 and 9 make five entries of 1000, so 5000 in all. The sum
  // checked later builds on this.
  for (let at = 0; at < 10; at++) scene.item(ledger, sara, 'transaction', { title: `${at}`, amount: 1000, type: at % 2 ? 'IN' : 'OUT' })
  const questions = [{ id: 'q1', q_type: 0, title: 'Why?', score: 5, choices: [], correct_ids: [], sort_key: 1 }]
  const schema = StringValue({ text: JSON.stringify({ questions }) })
  const exam = scene.group('EXAM', 'Safety', [sara, daniel], { ext: [MapValueItem({ key: 'meta-schema', value: schema })] })
  // Daniel's own submission makes him somebody who has already taken the exam; the survey gets one
  // from him as well.
  scene.item(exam, daniel, 'submission', { start_time: START, end_time: START + 1, status: 1 })
  const survey = scene.group('SURVEY', 'Lunch', [sara, daniel], { ext: [MapValueItem({ key: 'meta-schema', value: schema })] })
  scene.item(survey, daniel, 'submission', { start_time: START, end_time: START + 1, status: 1 })
  const course = scene.group('EDUCATION', 'Drawing', [sara, daniel])
  scene.item(course, sara, 'lesson', { title: 'Cups', sort_key: 1 })
  const forum = scene.group('FORUM', 'Questions', [sara, daniel])
  scene.item(forum, sara, 'subject', { title: 'Layers', sort_key: 1 })
  // The object is filled in place, since the seed runs inside startProgram and has no other way to
  // hand its numbers to the tests.
  Object.assign(ids, {
    project: project.id,
    large: large.id,
    ledger: ledger.id,
    exam: exam.id,
    survey: survey.id,
    course: course.id,
    forum: forum.id,
    dig: BigInt(dig.rid),
  })
}

beforeAll(async () => {
  program = await startProgram({ seed: fill })
})
afterAll(() => program?.close())

/** Until it has come. */
const loadAgain = (page: Page, what: Locator) =>
  expect
    .poll(async () => {
      // With no button on the page this does nothing, where an ordinary click would wait for one.
      // That lets the poll go on while a load is under way or the button has gone.
      await page.getByTestId('load-again').evaluateAll((buttons) => (buttons[0] as HTMLElement | undefined)?.click())
      return what.count()
    })
    .toBe(1)

test('a task saved on a new device still follows an archived one, and no sum stands there before the whole ledger does', async () => {
  const sara = program.gateway.account('09121111111')
  // Dig is archived before Daniel's page exists, so that page can't have kept it from an earlier
  // visit.
  sara.call(ArchiveMessage({ peer: sara.group(ids.project).peer, rids: [ids.dig] }))
  const daniel = await program.open()
  await logIn(daniel, '9122222222')
  // Changing the hash moves within the running app and doesn't load the page anew, so what it
  // already holds in memory stays.
  const open = (gid: number, place = '') => daniel.evaluate((hash) => void (location.hash = hash), `#/im/g${gid}${place}`)

  await open(ids.project)
  const pour = daniel.getByTestId('project-task-Pour')
  await pour.click()
  await daniel.getByTestId('task-modal-description-field').fill('With care')
  await daniel.getByTestId('saveTaskModal').click()
  // The dialog must be gone before the card is pressed again, or the click could meet the old
  // dialog.
  await daniel.getByTestId('task-modal').waitFor({ state: 'detached' })
  await pour.click()
  // Saving only a description must keep the link to the task before it, which is looked up again
  // here in the reopened dialog.
  await daniel.getByTestId('task-parent').getByText('Dig').waitFor()
  await daniel.keyboard.press('Escape')
  await open(ids.project, '/report')
  // Dig is done and Pour is still under way, so one of two tasks is finished, which makes 50
  // percent.
  await daniel.getByTestId('project-reports').getByText('(۵۰٪)').first().waitFor()

  // New entries reach also a device that has none of the old ones.
  const message = jsonMessage(JSON.stringify({ dataType: 'transaction', data: { title: 'New', amount: 500, type: 'IN' } }))
  sara.call(SendMessage({ peer: sara.group(ids.ledger).peer, rid: 77n, message }))
  // The refusals are asked for before the ledger is opened, so that its first count already meets
  // one. There are several, so that a repeated request can fail as well.
  for (let tries = 0; tries < 12; tries++) program.gateway.failNext('NOT_NOW', HistoryCount.header)
  await open(ids.ledger)
  const income = daniel.getByTestId('finance-total-IN')
  await daniel.getByTestId('load-again').waitFor()
  // Counting doesn't wait, so it comes after the button has appeared; earlier, a zero would prove
  // nothing.
  expect(await income.count()).toBe(0)
  await loadAgain(daniel, income)
  // Five seeded entries of 1000 and the new one of 500 make 5,500, written in Persian digits. A
  // sum of only the new entry would be 500.
  expect(await income.innerText()).toContain('۵٬۵۰۰')
  expect(program.complaints).toEqual([])
})

test('an exam or survey that could not be loaded offers no first attempt to who has taken it, nor are a course and a forum called empty', async () => {
  const daniel = await program.open()
  await logIn(daniel, '9122222222')
  for (const [gid, there] of [
    [ids.exam, 'exam-submission-card'],
    [ids.survey, 'survey-start'],
    [ids.course, 'entry-lesson'],
    [ids.forum, 'forumItemView'],
  ] as const) {
    for (let tries = 0; tries < 12; tries++) program.gateway.failNext('NOT_NOW', HistoryCount.header)
    // The function runs in the page and can't see gid, so the number is handed over as an
    // argument.
    await daniel.evaluate((id) => void (location.hash = `#/im/g${id}`), gid)
    await daniel.getByTestId('load-again').waitFor()
    // This is the moment that counts: loading has failed, and neither a start nor an entry may be
    // drawn from that.
    expect(await daniel.getByTestId(there).count()).toBe(0)
    await loadAgain(daniel, daniel.getByTestId(there))
  }
  expect(program.complaints).toEqual([])
})

test('a board that has only some of its tasks says so, and offers to load the others', async () => {
  const daniel = await program.open()
  await logIn(daniel, '9122222222')
  // Slow answers keep the board half loaded long enough for the notice to be seen.
  program.gateway.delay = 500
  await daniel.evaluate((id) => void (location.hash = `#/im/g${id}`), ids.large)
  await daniel.locator('[data-rid]').first().waitFor()
  const more = daniel.getByTestId('more-coming')
  await more.waitFor()
  // Refusals begin only once some tasks are there, so the board stops partway and not at the
  // start.
  for (let tries = 0; tries < 12; tries++) program.gateway.failNext('NOT_NOW', LoadHistory.header)
  program.gateway.delay = 0
  await more.getByTestId('load-again').waitFor()
  // The search narrows 1200 cards to the one wanted, so finding it doesn't depend on scrolling.
  await daniel.getByTestId('project-search').fill('House 1200')
  await loadAgain(daniel, daniel.getByTestId('project-task-House 1200'))
  // One task found isn't the end: the notice has to leave as well, once nothing more is to come.
  await more.waitFor({ state: 'detached' })
  expect(program.complaints).toEqual([])
})
