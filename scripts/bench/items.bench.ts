import { createRequire } from 'node:module'
import { type Browser, chromium, type Page } from 'playwright-core'
import { CreateGroup, SendMessage, UpdateMessage } from '../../engine/schema'
import { type Account, startGateway } from '../../gateway'
import { jsonMessage } from '../../gateway/contents'
import { serveBuilt } from './built-page'
import type { Row } from './run'

// What work in groups costs somebody who looks on: the page as it ships, in a browser.

const { ensureChromium } = createRequire(import.meta.url)('../setup.mjs') as { ensureChromium(): string | undefined }

const EDITS = 20
const PAUSE = 250
const ENTRIES = 300
const AMOUNT = 1000

let lastRid = 1000n
const content = (dataType: string, data: object) => jsonMessage(JSON.stringify({ dataType, data }))

export async function logIn(browser: Browser, url: string, phone: string, code: string): Promise<Page> {
  const context = await browser.newContext({ reducedMotion: 'reduce' })
  const page = await context.newPage()
  page.setDefaultTimeout(300_000)
  await page.goto(url)
  await page.getByTestId('phone-number').fill(phone.replaceAll(' ', '').slice(1))
  await page.keyboard.press('Enter')
  await page.getByTestId('login-code').fill(code)
  await page.waitForURL(/#\/im/)
  return page
}

/** Milliseconds that the page's main thread has worked since it was opened. */
async function workOf(page: Page): Promise<() => Promise<number>> {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  return async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
}

/** Processor time of an onlooker for one change of a task by somebody else. */
async function onlooker(page: Page, own: Account, other: Account, tasks: number): Promise<number> {
  const { group } = own.call(CreateGroup({ rid: ++lastRid, title: `${tasks} tasks`, groupType: 'PROJECT', users: [other.userPeer] }))
  const { peer } = own.group(group!.id)
  const add = (kind: string, data: object) => own.call(SendMessage({ peer, rid: ++lastRid, message: content(kind, data) })) && lastRid
  const list = add('admin_list', { title: 'Plan', sort_key: '1' })
  const tags = [1, 2].map((tag) => String(add('admin_tag', { title: `Tag ${tag}`, color: '#e57373', sort_key: String(tag) })))
  const task = (title: string, place: number) => ({
    ...{ _title: title, _list_id: String(list), _status: 'DOING', _sort_key: String(place), _tag_ids: tags },
    member_user_ids: [own.id, other.id],
  })
  let changed = 0n
  for (let place = 0; place < tasks; place++) changed = add('task', task(`Task ${place}`, tasks - place)) as bigint

  await page.evaluate((id) => (location.hash = `#/im/g${id}`), group!.id)
  await page
    .getByText(`Task ${tasks - 1}`)
    .first()
    .waitFor()
  const work = await workOf(page)
  const spent = async (run: (turn: number) => void) => {
    const before = await work()
    for (let turn = 0; turn < EDITS; turn++) {
      run(turn)
      await page.waitForTimeout(PAUSE)
    }
    return ((await work()) - before) / EDITS
  }
  // Until everything that was loaded is in its place.
  while ((await spent(() => {})) > 5);
  const edit = (turn: number) =>
    own.call(
      UpdateMessage({ peer, rid: changed, updatedMessage: content('task', task(`Turn ${turn}`, 1)), setParentId: false, withoutAct: true }),
    )
  await spent(edit) // warms up
  return (await spent(edit)) - (await spent(() => {}))
}

/** Milliseconds from the return of the network until the sum of a ledger stands. */
async function afterAbsence(page: Page, own: Account, other: Account): Promise<number> {
  const { group } = own.call(CreateGroup({ rid: ++lastRid, title: 'Ledger', groupType: 'FINANCE', users: [other.userPeer] }))
  const { peer } = own.group(group!.id)
  const add = (title: string) =>
    own.call(SendMessage({ peer, rid: ++lastRid, message: content('transaction', { title, amount: AMOUNT, type: 'IN' }) }))
  add('The first')
  await page.evaluate((id) => (location.hash = `#/im/g${id}`), group!.id)
  const total = page.getByTestId('finance-total-IN')
  await total.waitFor()
  await page.context().setOffline(true)
  for (let entry = 1; entry < ENTRIES; entry++) add(`Entry ${entry}`)
  const from = performance.now()
  await page.context().setOffline(false)
  const whole = new Intl.NumberFormat('fa').format(ENTRIES * AMOUNT)
  await total.filter({ hasText: whole }).waitFor()
  return performance.now() - from
}

export async function rows(): Promise<Row[]> {
  const executablePath = ensureChromium()
  if (!executablePath) return [{ name: 'Items of groups', value: 'not measured', note: 'needs a Chromium' }]
  const gateway = await startGateway({ seed: 'small' })
  const server = await serveBuilt(gateway)
  const browser = await chromium.launch({ executablePath, args: process.getuid?.() === 0 ? ['--no-sandbox'] : [] })
  try {
    const { phones, code } = gateway.demo
    const [own, other] = phones.map((phone) => gateway.account(phone)) as [Account, Account]
    const page = await logIn(browser, server.url, phones[1]!, code)
    const [few, some, many] = [
      await onlooker(page, own, other, 30),
      await onlooker(page, own, other, 300),
      await onlooker(page, own, other, 3000),
    ]
    const absence = await afterAbsence(page, own, other)
    const ms = (time: number) => `${time.toFixed(0)} ms`
    return [
      {
        name: "Processor time for somebody else's change in a project of 3,000 tasks",
        value: ms(many),
        beside: ms(few),
        note: 'of 30; aim: at most one and a half times',
      },
      { name: 'The same with 300 tasks', value: ms(some), beside: ms(few), note: 'of 30' },
      { name: `${ENTRIES} entries of a ledger after an absence, until the sum stands`, value: ms(absence) },
    ]
  } finally {
    await browser.close()
    await server.close()
    await gateway.close()
  }
}
