/*
 * Runs messengers against a gateway in the same process, under a TestClock, and compares what the
 * reader's systemNotifications are told with what is expected. In the first three tests a writer
 * acts through its api, clock.pass gives the message time to travel, and the reader's show or
 * withdraw notes it in an array. Those arrays are emptied after the login, so that the noise of
 * the first loading does not count. The last test goes without a gateway connection of its own and
 * calls notificationHost directly with a handful of plain objects as modules.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type Gateway, startGateway } from '../../gateway'
import { groupPeer, uniqueId } from '../model/peer'
import { setLogHandler } from '../runtime/log'
import { TestClock } from '../runtime/test-surroundings'
import { notificationHost, type ShownNotification } from './notifications'
import { TestMessenger } from './test-messenger'

let gateway: Gateway
let clock: TestClock
beforeEach(async () => {
  // Set before the gateway starts, so that its first lines are swallowed too. afterEach gives null
  // back, or the empty handler would stay for whatever runs next in this process.
  setLogHandler(() => {})
  clock = new TestClock()
  gateway = await startGateway({ clock, seed: 'small' })
})
afterEach(async () => {
  await gateway.close()
  setLogHandler(null)
})

test('new messages are shown to somebody who looks elsewhere, without their text when that is wished', async () => {
  // Read through the closure at the moment of each call, so that flipping it later acts on a
  // messenger that already runs.
  let isWatched = false
  const shown: string[] = []
  const systemNotifications = {
    isWatched: () => isWatched,
    show: (one: ShownNotification) => void shown.push(`${one.title}|${one.text}${one.isSilent ? '|silent' : ''}`),
    withdraw: () => void shown.push('withdrawn'),
  }
  const reader = new TestMessenger(gateway, clock, { forceLocale: 'fa', surroundings: { systemNotifications }, logHandler: () => {} })
  await reader.logIn('09121111111')
  const writer = new TestMessenger(gateway, clock, { logHandler: () => {} })
  await writer.logIn('09122222222')
  await clock.pass(3000)
  shown.length = 0

  const peer = { type: 'user', id: reader.api.getUid(), key: `u${reader.api.getUid()}` } as const
  const write = async (text: string) => {
    writer.api.sendTextMessage(peer, text)
    await clock.pass(2000)
  }
  await write('The plan is ready')
  await write('PDF را فرستادم')
  // The second begins with Latin letters but is Persian, so a right-to-left mark is expected
  // before it; the first gets none although the locale is 'fa'. Neither is silent, though they are
  // two seconds apart and GROUPS_RING_EVERY is ten: what is written to me counts as isForMe.
  expect(shown).toEqual(['Daniel Novak|The plan is ready', 'Daniel Novak|\u200fPDF را فرستادم'])
  // Leaves one entry standing. The splice(1) and the toHaveLength(1) further down count on it.
  shown.pop()
  // Kept whole, a few of these would fill the storage.
  await write('x'.repeat(100_000))
  expect(shown.pop()!.length).toBeLessThan(1000)
  await writer.wait(writer.api.createGroup('Picnic', null, [peer.id], 'group'))
  await clock.pass(2000)
  // The mark keeps the Latin name from turning the sentence.
  expect(shown.splice(1)).toEqual(['Picnic|\u200f\u2068Daniel Novak\u2069 گروه را ساخت'])
  reader.api.changeIsShowNotificationTextEnabled(true)
  // No conversation was opened and onListShown was not called, so what holds this message back is
  // that the list counts as shown from the start.
  isWatched = true
  await write('Seen in the window')
  expect(shown).toHaveLength(1)
  isWatched = false
  reader.api.changeIsShowNotificationTextEnabled(false)
  await write('A secret')
  // With texts turned off textOf gives '' before it formats anything, and the title still says who
  // wrote.
  expect(shown.at(-1)).toBe('Daniel Novak|')
  reader.api.changeSoundEffectsEnabled(false)
  await write('A quiet one')
  // Still news, as it is written to me; isSilent comes from the sound setting alone here.
  expect(shown.at(-1)).toBe('Daniel Novak||silent')
  reader.stop()
  writer.stop()
})

test('a busy group is heard now and then, whoever names me or writes to me always', async () => {
  const heard: string[] = []
  const systemNotifications = {
    isWatched: () => false,
    // A dash stands for whatever came without a sound. The pattern cuts off the "name: " that
    // textOf puts before messages in groups; a private message has none.
    show: ({ text, isSilent, isNews }: ShownNotification) => void heard.push(isNews && !isSilent ? text.replace(/.*: /, '') : '-'),
    withdraw() {},
  }
  const reader = new TestMessenger(gateway, clock, { surroundings: { systemNotifications }, logHandler: () => {} })
  await reader.logIn('09121111111')
  const writer = new TestMessenger(gateway, clock, { logHandler: () => {} })
  await writer.logIn('09122222222')
  await clock.pass(3000)
  const me = { type: 'user', id: reader.api.getUid(), key: `u${reader.api.getUid()}` } as const
  const [office] = writer.api.getGroupsByType('group')
  const group = { type: 'group', id: office!.id, key: `g${office!.id}` } as const
  const { nick } = reader.api.getUser(me.id)!
  // Then its members are known.
  writer.api.onConversationOpen(group)
  await clock.pass(2000)
  heard.length = 0
  // A second lies between the messages. 'one' rings and sets rangAt, 'two' comes 1000 ms later and
  // is below 10,000, the mention and 'four' ring through isForMe without moving rangAt, and 'five'
  // is 4000 ms after 'one' and silent. The ten seconds that follow let 'six' ring again.
  for (const [to, text] of [
    [group, 'one'],
    [group, 'two'],
    [group, `@${nick} three`],
    [me, 'four'],
    [group, 'five'],
  ] as const) {
    writer.api.sendTextMessage(to, text)
    await clock.pass(1000)
  }
  await clock.pass(10_000)
  writer.api.sendTextMessage(group, 'six')
  await clock.pass(1000)
  // The rid of 'six', the message sent last, which the three corrections below rewrite.
  const { rid } = writer.heard('messagesent').at(-1)!
  // Corrected it is silent, unless that names me.
  for (const text of ['Six', `Six, @${nick}`, `Six, @${nick}!`]) await writer.wait(writer.api.editMessage(group, rid, text), 1000)
  await clock.pass(1000)
  // The last three entries are the corrections: the first names nobody, the second names me for
  // the first time and is heard, the third named me already and is silent.
  expect(heard).toEqual(['one', '-', `@${nick} three`, 'four', '-', 'six', '-', `Six, @${nick}`, '-'])
  reader.stop()
  writer.stop()
})

test('a sound means that something is for me; what was only moved, renamed or left is silent', async () => {
  const heard: string[] = []
  let said = ''
  let isWatched = false
  const systemNotifications = {
    isWatched: () => isWatched,
    show({ title, text, isNews, isSilent }: ShownNotification) {
      heard.push(`${title}${isNews && !isSilent ? '' : ', silent'}`)
      said = text
    },
    withdraw: (id?: string) => void heard.push(`withdrawn ${id}`),
  }
  // The interface knows whose items there are.
  let isUnderMine = false
  // Answers what notificationHost asks about new comments. It gives whatever isUnderMine says at
  // that moment, which is why comment() sets it before it sends.
  const concernsMe = async () => isUnderMine
  const reader = await new TestMessenger(gateway, clock, { concernsMe, surroundings: { systemNotifications }, logHandler: () => {} }).logIn(
    '09121111111',
  )
  const [writer, colleague] = [
    new TestMessenger(gateway, clock, { logHandler: () => {} }),
    new TestMessenger(gateway, clock, { logHandler: () => {} }),
  ]
  await writer.logIn('09122222222')
  await colleague.logIn('09123333333')
  const [me, other] = [reader, colleague].map(({ api }) => api.getUid()) as [number, number]
  const toMe = { type: 'user', id: me, key: `u${me}` } as const
  const { id } = await writer.wait(writer.api.createGroup('Bridge', null, [me, other], 'project'))
  const project = { type: 'group', id, key: `g${id}` } as const
  // What is passed as more lies over the defaults, so { _list_id: '2' } moves the task and leaves
  // its title and members as they were.
  const taskOf = (person: number, more: object = {}) =>
    JSON.stringify({ dataType: 'task', data: { _title: 'Dig', _list_id: '1', member_user_ids: [person], ...more } })
  // Drawn beforehand, because later rows change these tasks and comment under them by the same
  // rid.
  const rids = { mine: writer.api.createRandomId(), others: writer.api.createRandomId() }
  const comment = (item: string) => {
    isUnderMine = item === rids.mine
    writer.api.sendTextMessage(project, 'What now?', null, item)
  }
  const add = (rid: string, person: number) => writer.api.sendJsonMessage(project, taskOf(person), null, rid)
  const change = (rid: string, task: string) => writer.wait(writer.api.writeItem(project, rid, task, false))

  const toWriter = { type: 'user', id: writer.api.getUid(), key: `u${writer.api.getUid()}` } as const
  // Changes what is named and leaves the rest, so isWatched and the hidden list last into the
  // following rows until one sets them again.
  const look = (how: { isWatched?: boolean; isListShown?: boolean; isMuted?: boolean; open?: typeof toWriter }, then: () => void) => {
    isWatched = how.isWatched ?? isWatched
    if (how.isListShown !== undefined) reader.api.onListShown(how.isListShown)
    if (how.isMuted) reader.api.changeNotificationsEnabled(project, false)
    if (how.open) reader.api.onAppVisible()
    if (how.open) reader.api.onConversationOpen(how.open)
    then()
  }

  // The rows build on one another and can't be reordered. The task for me follows a second after
  // one that rang, and is heard through isForMe alone. A comment under mine gives two entries: a
  // silent one at once, then an audible one when concernsMe has answered. While the window is
  // watched elsewhere, tell drops the first of these, and the second remains.
  const table: [what: string, act: () => unknown, told: string[]][] = [
    ['a task for somebody else is heard like any message', () => add(rids.others, other), ['Bridge']],
    ['one for me is heard also right after another', () => add(rids.mine, me), ['Bridge']],
    ['somebody asks under his', () => comment(rids.others), ['Bridge, silent']],
    ['somebody asks under mine', () => comment(rids.mine), ['Bridge, silent', 'Bridge']],
    ['his is moved', () => change(rids.others, taskOf(other, { _list_id: '2' })), []],
    ['his is dated', () => change(rids.others, taskOf(other, { _due_date: '1700000000000' })), []],
    ['mine is moved', () => change(rids.mine, taskOf(me, { _list_id: '2' })), []],
    ['mine is dated', () => change(rids.mine, taskOf(me, { _list_id: '2', _due_date: '1700000000000' })), ['Bridge']],
    [
      'mine is written again, and its title says the same',
      () => writer.wait(writer.api.writeItem(project, rids.mine, taskOf(me), true)),
      [],
    ],
    ['his is given to me', () => change(rids.others, taskOf(me)), ['Bridge']],
    ['a new name', () => writer.wait(writer.api.editGroupTitle(id, 'Tunnel')), []],
    ['somebody leaves', () => colleague.wait(colleague.api.leaveGroup(id)), []],
    ['while I look at the list', () => look({ isWatched: true }, () => writer.api.sendTextMessage(toMe, 'one')), []],
    ['while I look at something else', () => look({ isListShown: false }, () => writer.api.sendTextMessage(toMe, 'two')), ['Daniel Novak']],
    ['others talk meanwhile', () => writer.api.sendTextMessage(project, 'three'), []],
    ['they ask under his', () => comment(rids.others), []],
    ['they ask under mine', () => comment(rids.mine), ['Bridge']],
    ['while I look at this very conversation', () => look({ open: toWriter }, () => writer.api.sendTextMessage(toMe, 'four')), []],
    ['in a muted project', () => look({ isWatched: false, isMuted: true }, () => add(writer.api.createRandomId(), me)), []],
  ]
  // Longer than GROUPS_RING_EVERY, so that whatever the new group caused can't keep the first row
  // from ringing.
  await clock.pass(20_000)
  for (const [what, act, told] of table) {
    heard.length = 0
    await act()
    await clock.pass(1000)
    // The name of the row is in both arrays, so that a mismatch says which one failed.
    expect([what, ...heard]).toEqual([what, ...told])
  }

  // The last row muted the project; without this nothing would be shown and said would keep an
  // older text.
  reader.api.changeNotificationsEnabled(project, true)
  // What is given to me bears its name, also in the list.
  let lines: readonly (string | null)[] = []
  reader.api.bindDialogs(null, null, false, false, (dialogs) => (lines = dialogs.map(({ text }) => text)))
  const rid = writer.api.createRandomId()
  add(rid, other)
  await change(rid, taskOf(me))
  await clock.pass(1000)
  // The notification has the sender before it, the line in the list has not.
  expect(said).toBe('Daniel Novak: Task "Dig"')
  expect(lines[0]).toBe('Task "Dig"')
  await change(rid, taskOf(me, { _list_id: '2' }))
  await clock.pass(1000)
  expect(lines[0]).toContain('did something new')

  // A private message still stands there when a busy group was read.
  writer.api.sendTextMessage(toMe, 'five')
  for (let count = 0; count < 11; count++) writer.api.sendTextMessage(project, `${count}`)
  await clock.pass(3000)
  heard.length = 0
  // Reading the project withdraws its own notification. The private 'five' is neither withdrawn
  // nor shown again, which a second entry would betray.
  reader.api.readMessages(project, String(clock.now()))
  await clock.pass(1000)
  expect(heard).toEqual([`withdrawn ${uniqueId(groupPeer(id))}`])
  for (const one of [reader, writer, colleague]) one.stop()
})

test('of many groups that were missed together one is heard', () => {
  const heard: boolean[] = []
  const system = { isWatched: () => false, show: ({ isSilent }: ShownNotification) => void heard.push(!isSilent), withdraw() {} }
  const settings = { isSoundEffectsEnabled: () => true, isShowNotificationsTextEnabled: () => false }
  const modules = { settings, surroundings: { clock }, groups: new Map(), auth: { myUid: 1 } }
  // Without a concernsMe the default answers false. It is not even asked here, as there are no
  // comments.
  const host = notificationHost(
    system,
    () => modules as never,
    () => ({ getAppName: () => '' }) as never,
  )
  const group = (peerId: number) => ({ peer: { peerType: 'GROUP', peerId }, messages: [] })
  // The clock stands still during the call. The first group passes since rangAt starts at minus
  // infinity; for the other two now - rangAt is 0, below 10,000.
  host.show([group(1), group(2), group(3)] as never, false)
  expect(heard).toEqual([true, false, false])
})
