/*
 * Lets a phone save something, ends its page in the same turn, and checks what the service holds
 * after the next start. Each case writes a message and an item called old, waits until both are
 * delivered, then acts, calls the pagehide listeners, crashes the device and starts it again. The
 * cases share one gateway, one device and two groups, so each of them looks only at what was
 * written since it began.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { LoadHistory } from '../../engine/schema'
import { type Gateway, startGateway } from '../../gateway'
import type { UiMessage } from '../messages/message'
import type { UiPeer } from '../peers/peer'
import { Device } from './test-device'
import { clock } from './test-world'

// The page is gone in the very moment in which somebody saves something: nothing runs any more but promises that wait for nothing else.

const SARA = '09121111111'

let gateway: Gateway
let device: Device
let talk: UiPeer
let work: UiPeer
const leaving = new Set<() => void>()

beforeAll(async () => {
  for (const level of ['debug', 'info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // Page code finds these stubs in place of the real functions, so the test itself decides when
  // the page leaves. Listeners for other events are dropped.
  vi.stubGlobal('addEventListener', (type: string, leave: () => void) => type === 'pagehide' && leaving.add(leave))
  vi.stubGlobal('removeEventListener', (_: string, leave: () => void) => leaving.delete(leave))
  gateway = await startGateway({ clock, seed: 'small' })
  device = await new Device(gateway, 'phone', SARA).start()
  await clock.pass(3000)
  talk = await clock.wait(device.do(() => device.api.createGroup('Talk', null, [], 'group')))
  work = await clock.wait(device.do(() => device.api.createGroup('Work', null, [], 'workgroup')))
})
afterAll(async () => {
  device.crash()
  await gateway.close()
  vi.unstubAllGlobals()
})

/** What was written since then, with the reactions to it, as the service holds it. */
function written(group: UiPeer, since: number, justArchive = false): string[] {
  const own = gateway.account(SARA)
  const where = { peer: own.group(group.id).peer, date: BigInt(since), loadMode: 'FORWARD', limit: 100 } as const
  return own.call(LoadHistory({ ...where, justArchive })).history.flatMap(({ message, reactions }) => {
    // A text message counts with its text and an item with its _title. Reaction codes are put
    // behind it, so old with a thumb reads 'old 👍'. Whatever has neither is left out.
    const text = message.$ === 'TextMessage' ? message.text : message.$ === 'JsonMessage' && JSON.parse(message.rawJson).data._title
    return text ? [[text, ...reactions.map(({ code }) => code)].join(' ')] : []
  })
}

function say(text: string): void {
  const { conversation } = device.page
  conversation.type(text)
  conversation.sendText()
}

interface Here {
  page: Device['page']
  items: typeof import('../features/items')
  /** A message and an item that were there before. */
  message: UiMessage
  item: string
}
interface Left {
  talk?: readonly string[]
  work?: readonly string[]
  archive?: readonly string[]
}

test.each<[what: string, left: Left, act: (here: Here) => unknown]>([
  ['a message', { talk: ['old', 'new'] }, () => say('new')],
  [
    'an edit',
    { talk: ['new'] },
    ({ page: { conversation }, message }) => {
      conversation.startEdit(message)
      conversation.type('new')
      void conversation.saveEdit()
    },
  ],
  ['a reaction', { talk: ['old 👍'] }, ({ page, message }) => page.conversation.react(message, '👍')],
  ['a deletion', { talk: [] }, ({ page, message }) => page.deleteMessage(talk, message.rid, true)],
  ['a message sent on', { talk: ['old', 'old'] }, ({ page, message }) => page.forwardMessage(talk, { message, peer: talk })],
  ['a new item', { work: ['old', 'new'] }, ({ items }) => items.addItem(work, 'task', { _title: 'new' })],
  ['a changed item', { work: ['new'] }, ({ items, item }) => items.changeItem(work, item, { _title: 'new' }, { seen: { _title: 'old' } })],
  ['a deleted item', { work: [] }, ({ items, item }) => items.removeItems(work, [item])],
  ['an archived item', { work: [], archive: ['old'] }, ({ items, item }) => items.archiveItems(work, [item], true)],
])('%s is done once after the next start', async (_, left, act) => {
  const since = clock.now()
  const items = await device.do(() => import('../features/items'))
  const item = device.do(() => {
    device.page.selectDialogPeer(talk)
    say('old')
    return items.addItem(work, 'task', { _title: 'old' }).rid
  })
  await clock.pass(5000)
  const { page } = device
  const message = page.conversation.messages.getState().messages.at(-1)!
  // The action and the listeners run in one synchronous block: what the action has only put off
  // until a later turn hasn't happened yet when the page leaves.
  device.do(() => {
    act({ page, items, message, item })
    for (const leave of leaving) leave()
  })
  // Ten turns let short promise chains finish. The test clock stands still meanwhile, so whatever
  // waits for it is lost in the crash.
  for (let step = 0; step < 10; step++) await null
  device.crash()
  // Without this the next case would also call the listeners of the page that has crashed.
  leaving.clear()
  await device.start()
  await clock.pass(20_000)
  const now = { talk: written(talk, since), work: written(work, since), archive: written(work, since, true) }
  // A group that the case doesn't name must be as it was before the action. Whole lists are
  // compared, so something done twice fails as well: ['old', 'new', 'new'] isn't ['old', 'new'].
  expect(now).toEqual({ talk: ['old'], work: ['old'], archive: [], ...left })
})
