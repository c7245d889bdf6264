/*
 * Fills a gateway with four kinds of groups, each in a large and a small edition, and has the
 * built page open and change them. The same account sees both editions, so the page and its stored
 * data are the same for the two runs of costs(). What counts is the processor time from a step
 * until the page is quiet again, which leaves out waiting. Each large result is set beside its
 * small one.
 */
import { createRequire } from 'node:module'
import { chromium, type Page } from 'playwright-core'
import { AddGroupExt, CreateGroup, MapValueItem, SendMessage, StringValue, TextMessage, UpdateMessage } from '../../engine/schema'
import { type Account, startGateway } from '../../gateway'
import { jsonMessage } from '../../gateway/contents'
import { serveBuilt } from './built-page'
import { logIn } from './items.bench'
import type { Row } from './run'

// What large groups that carry work cost beside small ones: processor time of the page, as it ships.

const { ensureChromium } = createRequire(import.meta.url)('../setup.mjs') as { ensureChromium(): string | undefined }

/** The small groups hold a hundredth. */
const LARGE = { tasks: 3000, comments: 10_000, sheets: 5000, entries: 10_000, answers: 3000 }
type Sizes = typeof LARGE
/**
 * That makes 30 tasks, 100 comments, 50 sheets, 100 entries and 30 answers.
 */
const SMALL = Object.fromEntries(Object.entries(LARGE).map(([name, size]) => [name, size / 100])) as Sizes

const TURNS = 3
/** Above this much work in a pause, the page is still busy with something else. */
const QUIET = 3
const PAUSE = 300
/**
 * With 300 ms a look, a page that never rests is given up after about a minute.
 */
const MOST_LOOKS = 200

let lastRid = 1000n
const item = (dataType: string, data: object) => jsonMessage(JSON.stringify({ dataType, data }))
const range = (length: number) => [...Array(length).keys()]

/** A group of two, and what each of them writes there. */
function makeGroup(owner: Account, member: Account, groupType: 'PROJECT' | 'FORM' | 'FINANCE' | 'SURVEY', title: string) {
  const { group } = owner.call(CreateGroup({ rid: ++lastRid, title, groupType, users: [member.userPeer] }))
  const id = group!.id
  // Binds a writer first and takes messages later. It returns the rid of what was sent, so that a
  // message can become a list's id or the parent of comments. lastRid is still that rid, because
  // nothing here waits in between.
  const by = (writer: Account) => (message: Parameters<typeof SendMessage>[0]['message'], parentId?: bigint) => {
    writer.call(SendMessage({ peer: writer.group(id).peer, rid: ++lastRid, message, ...(parentId && { parentId }) }))
    return lastRid
  }
  return { id, owner: by(owner), member: by(member) }
}

function fill(own: Account, other: Account, sizes: Sizes, name: string) {
  const project = makeGroup(other, own, 'PROJECT', `${name} project`)
  const list = String(project.owner(item('admin_list', { title: 'Plan', sort_key: '1' })))
  const task = (title: string, place: number) => item('task', { _title: title, _list_id: list, _status: 'DOING', _sort_key: String(place) })
  // Sort keys run against the order of arrival: of 3,000 tasks the first gets 3000 and the last
  // gets 1, so the list can't simply be appended to.
  const tasks = range(sizes.tasks).map((at) => project.owner(task(`Task ${at}`, sizes.tasks - at)))
  // Comments go round the tasks: with 3,000 tasks, comment 3000 is on the first one again. A later
  // call with a turn's small number therefore lands on one of the first tasks.
  const comment = (at: number) => project.owner(TextMessage({ text: `Comment ${at}` }), tasks[at % tasks.length])
  range(sizes.comments).forEach(comment)

  const form = makeGroup(own, other, 'FORM', `${name} form`)
  // One field, whose tag "a" is what the sheets below refer to.
  const schema = JSON.stringify([{ tag: 'a', type: 1, title: 'Why', inSummary: true }])
  own.call(
    AddGroupExt({
      rid: ++lastRid,
      groupPeer: own.group(form.id).groupPeer,
      ext: MapValueItem({ key: 'meta-schema', value: StringValue({ text: schema }) }),
    }),
  )
  const sheet = (at: number) => form.member(item('wg_form', { content: { fields: [{ tag: 'a', value: `Because of ${at}` }] } }))
  range(sizes.sheets).forEach(sheet)

  const ledger = makeGroup(own, other, 'FINANCE', `${name} ledger`)
  for (const at of range(sizes.entries))
    ledger.owner(item('transaction', { title: `Entry ${at}`, amount: 1000, type: at % 2 ? 'IN' : 'OUT' }))

  const survey = makeGroup(own, other, 'SURVEY', `${name} survey`)
  for (const at of range(sizes.answers))
    survey.member(
      item('submission', { status: 1, start_time: 1, end_time: 2, answers: JSON.stringify([{ q_id: '1', text: `Answer ${at}` }]) }),
    )

  return {
    ids: { project: project.id, form: form.id, ledger: ledger.id, survey: survey.id },
    comment,
    sheet,
    // Rewrites the first task each time. The title differs with the turn, so there is something to
    // change, while the sort key stays what it was and the task keeps its place.
    changeTask: (at: number) =>
      other.call(
        UpdateMessage({
          peer: other.group(project.id).peer,
          rid: tasks[0]!,
          updatedMessage: task(`Turn ${at}`, sizes.tasks),
          setParentId: false,
          withoutAct: true,
        }),
      ),
  }
}
type Filled = ReturnType<typeof fill>

/** Gives the processor time of one step, until the page is quiet again. */
async function measureOn(page: Page) {
  const session = await page.context().newCDPSession(page)
  // Thread ticks count the time the thread was really running, so a busy machine or an idle page
  // adds little.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    // The metric is in seconds; the callers reckon in milliseconds.
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const whenQuiet = async () => {
    for (let quiet = 0, looks = 0, last = await worked(); quiet < 3; looks++) {
      if (looks > MOST_LOOKS) throw new Error('The page never comes to rest')
      await page.waitForTimeout(PAUSE)
      const now = await worked()
      // Three quiet pauses in a row are needed, and one busy pause starts the count again. The 900
      // ms this takes at least don't enter a result, as only work is counted.
      quiet = now - last < QUIET ? quiet + 1 : 0
      last = now
    }
  }
  await whenQuiet()
  return async (step: (turn: number) => unknown, { turns = TURNS, prepare }: { turns?: number; prepare?: () => unknown } = {}) => {
    const times: number[] = []
    for (let turn = 0; turn < turns; turn++) {
      await prepare?.()
      // The work of getting ready has to end before the counter is read, or it would be part of
      // the step.
      if (prepare) await whenQuiet()
      const before = await worked()
      await step(turn)
      await whenQuiet()
      times.push((await worked()) - before)
    }
    // The middle of three turns is index 1; with a single turn it is that one.
    return times.sort((a, b) => a - b)[Math.floor(turns / 2)]!
  }
}

async function costs(page: Page, { ids, comment, sheet, changeTask }: Filled, home: number): Promise<Record<string, number>> {
  const goTo = (id: number) => page.evaluate((hash) => void (location.hash = hash), `#/im/g${id}`)
  const found: Record<string, number> = {}
  for (const id of Object.values(ids)) {
    // The first time everything is loaded from the service.
    await goTo(id)
    // Called for its wait alone; the function it returns isn't needed here.
    await measureOn(page)
  }
  const measure = await measureOn(page)
  for (const [kind, id] of Object.entries(ids)) {
    // Each turn starts from the empty group, so that going to the group is a real change of view.
    found[`Opening the ${kind} again`] = await measure(() => goTo(id), { prepare: () => goTo(home) })
  }
  await goTo(ids.project)
  found['A changed task'] = await measure(changeTask)
  found['A comment'] = await measure(comment)
  await goTo(ids.form)
  await page.getByTestId('dialog-title').click()
  // One turn, because the click opens the list and it stays open for the next two measurements.
  // Their order matters.
  found['The list of sheets'] = await measure(() => page.getByTestId('open-formSubmissionsModal').click(), { turns: 1 })
  found['A sheet while their list is open'] = await measure(sheet)
  found['Searching the sheets'] = await measure(() => page.getByTestId('form-submissions-search').pressSequentially('beca'), { turns: 1 })
  // Out of the field, the list and the group's information.
  for (let layer = 0; layer < 3; layer++) await page.keyboard.press('Escape')
  return found
}

export async function rows(): Promise<Row[]> {
  const executablePath = ensureChromium()
  if (!executablePath) return [{ name: 'Large groups', value: 'not measured', note: 'needs a Chromium' }]
  const gateway = await startGateway({ seed: 'small' })
  const server = await serveBuilt(gateway)
  // Chromium refuses to start its sandbox as root, as in many containers. Where getuid doesn't
  // exist, as on Windows, the sandbox stays on.
  const browser = await chromium.launch({ executablePath, args: process.getuid?.() === 0 ? ['--no-sandbox'] : [] })
  try {
    const { phones, code } = gateway.demo
    // The page logs in with the second phone, so "own" is the account that looks and "other" the
    // one whose writing arrives.
    const [other, own] = phones.map((phone) => gateway.account(phone)) as [Account, Account]
    const [large, small] = [fill(own, other, LARGE, 'Large'), fill(own, other, SMALL, 'Small')]
    // Holds no messages, so leaving a measured group for it costs the same in both runs.
    const home = makeGroup(own, other, 'PROJECT', 'Empty').id
    const page = await logIn(browser, server.url, phones[1]!, code)
    const few = await costs(page, small, home)
    const many = await costs(page, large, home)
    return Object.entries(many).map(([name, time]) => ({
      name,
      value: `${time.toFixed(0)} ms`,
      beside: `${few[name]!.toFixed(0)} ms`,
      note: `${(time / few[name]!).toFixed(1)} times a hundredth; aim: at most 1.5`,
    }))
  } finally {
    await browser.close()
    await server.close()
    await gateway.close()
  }
}
