/*
 * Breaks things at a chosen moment and checks that the devices still agree with the service
 * afterwards. The tests put engines on one shared gateway and clock, then cut lines, lose or delay
 * answers, hold back updates or restart an engine, and let simulated time pass. What counts is
 * read from the message lists, the lines in the list of chats and the events told to the
 * interface. The order of steps matters: a call made before time passes catches the engine in the
 * middle of its work.
 */
import { describe, expect, test, vi } from 'vitest'
import { ownMessageState } from '../../model/dialog'
import { groupPeer, type Peer, userPeer } from '../../model/peer'
import { itemFromText } from '../../plain/from-plain'
import type { ApiUpdateBox } from '../../runtime/net/broker'
import type { OpenSocket } from '../../runtime/net/socket'
import { testSurroundings } from '../../runtime/test-surroundings'
import {
  CreateGroup,
  GetReferencedEntitites,
  LoadHistory,
  SendMessage,
  SeqUpdateTooLong,
  StringValue,
  TextMessage,
  WalletTransferToBank,
} from '../../schema'
import { TestEngine } from '../test-engine'
import { UpdatesModule } from '../updates/module'
import { NEWEST } from './history/load-page'
import type { HistoryFilter } from './history/load-store'
import { chat, DANIEL, type Person, SARA, screenOf } from './test-chat'

// What if just there an answer gets lost, another device acts, or the program ends?

const here = chat()
/**
 * Moves the test clock, not real time, so an hour costs a test next to nothing. A second is enough
 * for an exchange over an undisturbed line.
 */
const pass = (ms = 1000) => here.clock.pass(ms)
const shown = (person: Person, peer: Peer) => screenOf(person, peer).map(({ text }) => text)
const lineOf = (person: Person, peer: Peer) => person.modules.messages.dialogs.get(peer)
/**
 * One page back from the newest message, not all that is left; 1n stands for the caller.
 */
const load = (person: Person, peer: Peer) => person.modules.messages.loadMoreHistory(peer, { mode: 'BACKWARD' }, false, 1n)

/** Keeps what the service pushes from an engine, until the function that it gives is called. */
function holdUpdates({ modules: { updates } }: Person): () => void {
  const held: ApiUpdateBox[] = []
  const spy = vi.spyOn(updates, 'onUpdateReceived').mockImplementation((box) => void held.push(box))
  return () => {
    // The spy has to go first. With it still in place, the loop would push each box onto the array
    // that it is walking through and never come to an end.
    spy.mockRestore()
    for (const box of held) updates.onUpdateReceived(box)
  }
}

// Sara's first device is off while 'missed' is written and her phone empties the chat. After its
// restart it learns of all this at once and must draw the line at the right place: 'before' and
// 'missed' go, 'after' stays and is the one unread message.
test.each(['clearChat', 'deleteChat'] as const)('%s on another device takes what came before it, not what came after', async (empty) => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  const phone = await here.join(SARA)
  daniel.modules.messages.sendMessage(toSara, 'before', null)
  await pass()
  sara.engine.stop()
  daniel.modules.messages.sendMessage(toSara, 'missed', null)
  await pass()
  await phone.engine.wait(phone.modules.messages[empty](toDaniel))
  daniel.modules.messages.sendMessage(toSara, 'after', null)
  await pass()
  sara.restart()
  await pass(5000)
  expect(shown(sara, toDaniel)).toEqual(['after'])
  expect(lineOf(sara, toDaniel)).toMatchObject({ text: 'after', unreadCount: 1 })
})

test('a message that its writer sent while another of his devices emptied the conversation stays on both', async () => {
  const { sara, toDaniel } = await here.pair()
  const phone = await here.join(SARA)
  sara.modules.messages.sendMessage(toDaniel, 'old', null)
  await pass()
  // The phone writes 'new' before it hears of the clearing. When the held update is applied at
  // last, 'new' already stands in the list, and a clearing that simply emptied it would take a
  // message that the other device still has.
  const release = holdUpdates(phone)
  await sara.engine.wait(sara.modules.messages.clearChat(toDaniel))
  await pass()
  phone.modules.messages.sendMessage(toDaniel, 'new', null)
  await pass()
  release()
  await pass(5000)
  for (const device of [sara, phone]) {
    expect(shown(device, toDaniel)).toEqual(['new'])
    expect(lineOf(device, toDaniel)?.text).toBe('new')
  }
})

test('what was sent in the moment in which the program ends goes out at the next start, once and in its order', async () => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  for (const text of ['1', '2']) sara.modules.messages.sendMessage(toDaniel, text, null)
  // No await stands between the writing and the restart, so work that needs a later turn of the
  // event loop hasn't been done. Both messages must come from what was noted at once, and '3' must
  // line up behind them.
  sara.restart()
  await pass()
  sara.modules.messages.sendMessage(toDaniel, '3', null)
  await pass()
  expect(shown(daniel, toSara)).toEqual(['1', '2', '3'])
  // Another start, with everything delivered, must show the writer the same three again, with none
  // doubled.
  sara.restart()
  await pass()
  expect(shown(sara, toDaniel)).toEqual(['1', '2', '3'])
})

test('what was deleted or archived in the moment in which the program ends is so after the next start', async () => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  const [gone, archived] = ['1', '2'].map((text) => sara.modules.messages.sendMessage(toDaniel, text, null))
  await pass()
  sara.modules.messages.deleteMessage(toDaniel, [gone!], true)
  // Each has a queue of its own: the last word counts.
  sara.modules.messages.archiveMessage(toDaniel, [archived!])
  sara.modules.messages.unarchiveMessage(toDaniel, [archived!])
  sara.modules.messages.archiveMessage(toDaniel, [archived!])
  // Again there is no await after the calls, so the deletion and the last of the three archive
  // calls have to outlive the restart.
  sara.restart()
  await pass()
  expect(shown(daniel, toSara)).toEqual(['2'])
  // Looked up on Daniel's side: it isn't enough that Sara's device remembers the archiving, it
  // must have gone out too.
  expect(daniel.modules.messages.chats.get(toSara, archived!)?.archived).toBe(true)
})

// The count by numbers: four messages, '2' is deleted, then a reading up to '1' leaves 2, namely
// '3' and '4'. Deleting '3' makes it 1 and '5' makes it 2 again. A device that catches up on all
// of this at once and takes '2' off after the reading as well would end at 1.
test('what others took back before a reading elsewhere isn’t taken off the count that this left', async () => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  const phone = await here.join(SARA)
  const rids = ['1', '2', '3', '4'].map((text) => daniel.modules.messages.sendMessage(toSara, text, null))
  await pass()
  const { date } = phone.modules.messages.chats.get(toDaniel, rids[0]!)!
  // Updates to this device are dropped, not held back, so it sees nothing of the single steps
  // while the phone follows them one by one.
  vi.spyOn(sara.modules.updates, 'onUpdateReceived').mockImplementation(() => {})
  daniel.modules.messages.deleteMessage(toSara, [rids[1]!], true)
  await pass()
  // The last argument is what stays unread after the reading: '3' and '4', since '2' is gone
  // already.
  phone.modules.messages.markAsRead(toDaniel, date, 2)
  await pass()
  daniel.modules.messages.deleteMessage(toSara, [rids[2]!], true)
  daniel.modules.messages.sendMessage(toSara, '5', null)
  await pass()
  vi.restoreAllMocks()
  // With this one box the device has to reach the state that the phone came to step by step.
  sara.modules.updates.onUpdateReceived(SeqUpdateTooLong({}))
  await pass()
  for (const device of [sara, phone]) expect(lineOf(device, toDaniel)).toMatchObject({ text: '5', unreadCount: 2 })
})

test('a program that ends before it has noted what it applied counts nothing twice', async () => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  sara.engine.stop()
  for (const text of ['1', '2', '3']) daniel.modules.messages.sendMessage(toSara, text, null)
  await pass()
  sara.restart()
  const { preferences } = sara.modules
  // Bound before the spy is set. A call to preferences.putInt from inside the mock would run into
  // the mock again, without end.
  const put = preferences.putInt.bind(preferences)
  // Every key is written but updates_seq. The messages are applied while the place reached in the
  // updates isn't noted, as if the program had ended between the two.
  vi.spyOn(preferences, 'putInt').mockImplementation((key, value) => void (key !== 'updates_seq' && put(key, value)))
  await pass()
  // If the same three messages were counted again after the restart, unreadCount would be 6 and
  // the list would hold them twice.
  for (let start = 0; start < 2; start++) {
    expect(lineOf(sara, toDaniel)).toMatchObject({ text: '3', unreadCount: 3 })
    expect(shown(sara, toDaniel)).toEqual(['1', '2', '3'])
    sara.restart()
    await pass()
  }
})

test('what the interface had no time to store is told again after a restart', async () => {
  let release = () => {}
  let stored: Promise<void> = Promise.resolve()
  // The function reads the variable anew at each call, so the test can swap the promise later and
  // decide from when on storing succeeds.
  const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { whenStored: () => stored } })
  const hold = () => {
    stored = new Promise((resolve) => {
      release = resolve
    })
  }
  hold()
  const noteLoad = vi.spyOn(sara.modules.messages.loads, 'save')
  // The messages are shown at once, but the history actor waits for whenStored before it saves how
  // far the load has come. A record saved earlier would claim messages that the interface might
  // not have, and they wouldn't be loaded again.
  load(sara, toDaniel)
  daniel.modules.messages.sendMessage(toSara, 'news', null)
  await pass()
  expect(shown(sara, toDaniel)).toContain('news')
  expect(noteLoad).not.toHaveBeenCalled()
  release()
  await pass()
  expect(noteLoad).toHaveBeenCalledTimes(1)

  hold()
  daniel.modules.messages.sendMessage(toSara, 'more', null)
  await pass()
  sara.told.length = 0
  // The promise from the last hold is never resolved, so whatever waits on it before the restart
  // stays unconfirmed. What asks after this line gets an answer at once.
  stored = Promise.resolve()
  sara.restart()
  await pass()
  // 'news' was confirmed as stored and isn't told again; 'more' wasn't, so it is. The count still
  // covers both, 2 and not 3, because telling a message again must not count it again.
  expect(shown(sara, toDaniel)).toEqual(['more'])
  expect(lineOf(sara, toDaniel)?.unreadCount).toBe(2)
})

test('a refusal that the interface had no time to store is heard again, and the message isn’t sent once more', async () => {
  // Here the interface never says that it has stored anything, so each start has to tell the same
  // story.
  const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { whenStored: () => new Promise(() => {}) } })
  // The refusal is meant for the next sending alone. Should the message go out once more after a
  // restart, the service would accept it and Daniel would see it, which the last check rules out.
  here.gateway.failNext('NO_PERMISSION', SendMessage.header)
  sara.modules.messages.sendMessage(toDaniel, 'refused', null)
  for (let start = 0; start < 3; start++) {
    await pass()
    expect(sara.kinds()).toEqual(['messagesend', 'messageerror'])
    sara.told.length = 0
    sara.restart()
  }
  expect(shown(daniel, toSara)).toEqual([])
})

test('the deletion of a message that never went out is told again, where the interface had no time to store it', async () => {
  let stored: Promise<void> = new Promise(() => {})
  const { sara, toDaniel } = await here.pair({ platform: { whenStored: () => stored } })
  // With answers five seconds late, the deletion is called long before the service could have
  // confirmed the message.
  here.gateway.delay = 5000
  const rid = sara.modules.messages.sendMessage(toDaniel, 'never mind', null)
  sara.modules.messages.deleteMessage(toDaniel, [rid], true)
  await pass(20_000)
  here.gateway.delay = 0
  // Storing is still unconfirmed, so the deletion must be told at both starts, not just at the
  // first.
  for (let start = 0; start < 2; start++) {
    sara.told.length = 0
    sara.restart()
    await pass(5000)
    expect(sara.kinds()).toContain('messagedelete')
  }
  // From here on storing succeeds. The first restart may tell the deletion one last time and gets
  // it confirmed; the second one must then be silent about it.
  stored = Promise.resolve()
  sara.restart()
  await pass(5000)
  sara.told.length = 0
  sara.restart()
  await pass(5000)
  expect(sara.kinds()).not.toContain('messagedelete')
})

test.each(['GROUP', 'PROJECT'] as const)('whoever comes back to a %s has what was written there meanwhile', async (type) => {
  const { sara, daniel } = await here.pair()
  const gid = await sara.engine.wait(sara.modules.groups.createGroup('Office', [daniel.uid], type))
  const office = groupPeer(gid)
  const say = async (text: string) => {
    sara.modules.messages.sendMessage(office, text, null)
    await pass()
  }
  const loadAll = async (person: Person) => {
    // Plain groups are read from the newest message back, groups that hold items from the first
    // one on, which is also how the history actor chooses its direction.
    person.modules.messages.loadMoreHistory(office, { mode: type === 'GROUP' ? 'BACKWARD' : 'FORWARD' }, true, 1n)
    await pass(3000)
  }
  await say('before')
  // This leaves a load that has reached its end. When Daniel comes back, 'meanwhile' lies in a
  // stretch that he wasn't there for, so the earlier result must not make the next load stop
  // without asking.
  await loadAll(daniel)
  await sara.engine.wait(sara.modules.groups.kickMember(gid, daniel.uid))
  await say('meanwhile')
  await sara.engine.wait(sara.modules.groups.inviteMember(gid, daniel.uid))
  await say('after')
  await loadAll(daniel)
  // Joining and leaving leave service messages in the list; they are taken out so that the order
  // of the written ones can be compared.
  expect(shown(daniel, office).filter((text) => !text.startsWith('service'))).toEqual(['before', 'meanwhile', 'after'])
})

test.each(['GROUP', 'EDUCATION'] as const)(
  'a new administrator of a %s has what members said to the administrators before, and keeps none of it when he is none any more',
  async (type) => {
    const { sara, daniel } = await here.pair()
    const maryam = await here.join('0912 333 3333')
    const gid = await sara.engine.wait(sara.modules.groups.createGroup('Ideas', [daniel.uid, maryam.uid], type))
    const ideas = groupPeer(gid)
    const settings = await sara.engine.wait(sara.modules.groups.loadGroupPermission(gid))
    // From now on what a plain member writes is shown to administrators alone: Maryam's message is
    // the one that must come and go with Daniel's role.
    await sara.engine.wait(sara.modules.groups.saveGroupPermissions(gid, { ...settings, showMessagesToMembers: false }))
    await pass()
    sara.modules.messages.sendMessage(ideas, 'to all', null)
    await pass()
    maryam.modules.messages.sendMessage(ideas, 'to administrators', null)
    await pass()
    await daniel.engine.wait(daniel.modules.groups.requestFullGroups([gid]))
    daniel.modules.messages.loadMoreHistory(ideas, { mode: type === 'GROUP' ? 'BACKWARD' : 'FORWARD' }, true, 1n)
    await pass(3000)
    const read = () => shown(daniel, ideas).filter((text) => !text.startsWith('service'))
    expect(read()).toEqual(['to all'])
    await sara.engine.wait(sara.modules.groups.makeAdmin(gid, daniel.uid))
    // The test asks for no load here. The change of role by itself has to bring the hidden
    // message, and the change back has to remove it.
    await pass(3000)
    expect(read()).toEqual(['to all', 'to administrators'])
    await sara.engine.wait(sara.modules.groups.revokeMemberRole(gid, daniel.uid))
    await pass(3000)
    expect(read()).toEqual(['to all'])

    // Whoever is put out keeps what he read as a member. Where a group carries work, an administrator keeps only words that nobody got.
    await sara.engine.wait(sara.modules.groups.makeAdmin(gid, daniel.uid))
    await pass(3000)
    // A refused message exists on Daniel's device alone and couldn't be loaded again, so it has to
    // survive when the rest is cleared away.
    here.gateway.failNext('NO_PERMISSION', SendMessage.header)
    daniel.modules.messages.sendMessage(ideas, 'refused', null)
    await pass(3000)
    await maryam.engine.wait(maryam.modules.groups.requestFullGroups([gid]))
    for (const { uid } of [daniel, maryam]) await sara.engine.wait(sara.modules.groups.kickMember(gid, uid))
    await pass(3000)
    expect(shown(daniel, ideas).includes('to administrators')).toBe(type === 'GROUP')
    expect(shown(daniel, ideas)).toContain('refused')
    // Maryam was never an administrator, but the message is her own, so it stays with her in both
    // kinds of group.
    expect(shown(maryam, ideas)).toContain('to administrators')
  },
)

test('an answer that was for administrators alone reaches its member once the form says so, and goes when it no longer does', async () => {
  const { sara, daniel } = await here.pair()
  const gid = await sara.engine.wait(sara.modules.groups.createGroup('Leave', [daniel.uid], 'FORM'))
  const form = groupPeer(gid)
  const design = async (isShown: boolean) => {
    // The field is marked forAdmin throughout; whether a member may read it hangs on
    // readOnlyForNonAdmins alone, which is what the test switches.
    const text = JSON.stringify([{ tag: 'verdict', type: 1, title: 'Verdict', forAdmin: true, readOnlyForNonAdmins: isShown }])
    await sara.engine.wait(sara.modules.groups.addGroupExt(gid, 'meta-schema', StringValue({ text })))
    await pass(3000)
  }
  await design(false)
  const answers = JSON.stringify({ dataType: 'wg_form', data: { content: { fields: [{ tag: 'verdict', value: 'granted' }] } } })
  sara.modules.messages.send(form, itemFromText(answers), { receiverUserId: daniel.uid })
  await pass()
  await daniel.engine.wait(daniel.modules.groups.requestFullGroups([gid]))
  daniel.modules.messages.loadMoreHistory(form, { mode: 'FORWARD' }, true, 1n)
  await pass(3000)
  // Hidden, shown, hidden again: the last round proves that an answer once given to the member is
  // also taken back.
  for (const isShown of [false, true, false]) {
    await design(isShown)
    const last = daniel.told.findLast((event) => 'messages' in event && event.messages.length > 0)
    // JSON.stringify throws on a bigint, so these are turned into strings before the text is
    // searched.
    expect(JSON.stringify(last, (_, value) => (typeof value === 'bigint' ? String(value) : value)).includes('granted')).toBe(isShown)
  }
})

test('with a clock that is slow, what is on its way still stands last', async () => {
  const surroundings = testSurroundings({ clock: here.clock })
  // now() is ten minutes behind while steady() runs on unchanged. Dated by her own clock alone,
  // Sara's answers would be older than the question and stand above it.
  const slow = { ...surroundings, clock: { now: () => here.clock.now() - 600_000, steady: () => here.clock.steady() } }
  const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { surroundings: slow } })
  daniel.modules.messages.sendMessage(toSara, 'question', null)
  await pass()
  // The line is cut so that the answers are still on their way when the order is checked; no date
  // from the service has set them right yet.
  here.gateway.cut()
  for (const text of ['answer', 'more']) sara.modules.messages.sendMessage(toDaniel, text, null)
  await here.clock.settle()
  expect(shown(sara, toDaniel)).toEqual(['question', 'answer', 'more'])
  expect(lineOf(sara, toDaniel)).toMatchObject({ text: 'more', pending: true })
})

test('what is written behind a message that the service puts off waits for it', async () => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  // 'one' alone is put off. 'two' meets no obstacle of its own and would overtake it if the
  // messages of a conversation didn't wait for each other: after two seconds nothing may have
  // arrived, after seven both.
  here.gateway.failNext('FLOOD_WAIT', SendMessage.header, 5)
  sara.modules.messages.sendMessage(toDaniel, 'one', null)
  await pass()
  sara.modules.messages.sendMessage(toDaniel, 'two', null)
  await pass()
  expect(shown(daniel, toSara)).toEqual([])
  await pass(5000)
  expect(shown(daniel, toSara)).toEqual(['one', 'two'])
})

test.each(['taken', 'refused', 'taken back'])('what is written under an item that is %s meanwhile shares its fate', async (fate) => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  if (fate === 'refused') here.gateway.failNext('NO_PERMISSION', SendMessage.header)
  // Cut before the item is written, so that it is taken back while it hasn't reached the service.
  if (fate === 'taken back') here.gateway.cut()
  const item = sara.modules.messages.sendMessage(toDaniel, 'item', null)
  const part = sara.modules.messages.sendMessage(toDaniel, 'part', null, { parentId: item })
  if (fate === 'taken back') sara.modules.messages.deleteMessage(toDaniel, [item], true)
  await pass(10_000)
  expect(daniel.modules.messages.chats.get(toSara, part)?.parentId).toBe(fate === 'taken' ? item : undefined)
  // For 'taken back' the lookup gives undefined: the part is then gone from Sara's list as well,
  // not kept as an error.
  expect(sara.modules.messages.chats.get(toDaniel, part)?.messageState).toBe({ taken: 'SENT', refused: 'ERROR' }[fate])

  // The same for what was slower to prepare, such as a file.
  const late = sara.modules.messages.sendMessage(toDaniel, 'late', null, { parentId: item })
  await pass(10_000)
  expect(daniel.modules.messages.chats.get(toSara, late)?.parentId).toBe(fate === 'taken' ? item : undefined)
})

test('what found no connection is not done an hour later: neither a group is deleted, with all that was written since, nor money paid', async () => {
  let isOff = false
  const openSocket: OpenSocket = (address, client) => {
    const socket = here.gateway.openSocket(address, client)
    // While isOff is set the bytes vanish but the socket stays open, so the engine gets no sign
    // that the line is gone.
    return { send: (bytes) => isOff || socket.send(bytes), close: () => socket.close() }
  }
  const { sara, daniel } = await here.pair({ platform: { openSocket } })
  const gid = await sara.engine.wait(sara.modules.groups.createGroup('Office', [daniel.uid], 'GROUP'))
  await pass()
  isOff = true
  const { groups, security, wallet } = sara.modules
  const refused = vi.fn()
  const money = WalletTransferToBank({ accountNumber: '1', amount: '1000', desc: '', rid: 1n })
  const ends = [groups.deleteGroup(gid), groups.leaveAndDeleteGroup(gid), groups.transferOwnerShip(gid, daniel.uid)]
  for (const work of [...ends, security.terminateAllSessions(), wallet.pay(money)]) work.catch(refused)
  await pass(3_600_000)
  // Three calls on the group, the ending of the sessions and the payment make five. Each must have
  // failed within the hour; one still waiting would be carried out when the line comes back.
  expect(refused).toHaveBeenCalledTimes(5)
  daniel.modules.messages.sendMessage(groupPeer(gid), 'still here', null)
  isOff = false
  // A minute with a working line gives anything left over the chance to go out. The group has to
  // outlast it, along with the message written in between.
  await pass(60_000)
  expect(shown(sara, groupPeer(gid)).at(-1)).toBe('still here')
  expect(daniel.modules.groups.get(gid)?.isDeleted).toBe(false)
})

test('a bank that takes its time is waited for, also over a short break of the line', async () => {
  let breakLine = () => {}
  const openSocket: OpenSocket = (address, client) => {
    // Set anew for each socket, so a call breaks the line that was opened last.
    breakLine = () => client.closed()
    return here.gateway.openSocket(address, client)
  }
  const sara = await here.join(SARA, { platform: { openSocket } })
  here.gateway.delay = 60_000
  const refused = vi.fn()
  sara.modules.wallet.pay(WalletTransferToBank({ accountNumber: '1', amount: '1000', desc: '', rid: 1n })).catch(refused)
  // Forty seconds without an answer are four times what a history request is given for one try,
  // yet the payment must not be reported as failed.
  await pass(40_000)
  expect(refused).not.toHaveBeenCalled()
  here.gateway.delay = 0
  breakLine()
  await pass(10_000)
  // The error is the service's own answer and not that of a broken line, so the request did get
  // through after the break. Exactly once: the break itself must not be told as a failure.
  expect(refused).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ tag: 'WALLET_NOT_FOUND' }))
})

test('what was written and read without a connection is still an answer, and read, after three starts', async () => {
  let isOff = false
  const openSocket: OpenSocket = (address, client) => {
    const socket = here.gateway.openSocket(address, client)
    return { send: (bytes) => isOff || socket.send(bytes), close: () => socket.close() }
  }
  const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { openSocket } })
  const gid = await daniel.engine.wait(daniel.modules.groups.createGroup('Office', [sara.uid], 'GROUP'))
  const rid = daniel.modules.messages.sendMessage(toSara, 'question', null)
  const news = daniel.modules.messages.sendMessage(groupPeer(gid), 'news', null)
  await pass()
  const { content } = sara.modules.messages.chats.get(toDaniel, rid)!
  const quote = { peer: toDaniel, rid, uid: daniel.uid, senderName: 'Daniel', content, removed: false }
  isOff = true
  const answer = sara.modules.messages.sendMessage(toDaniel, 'answer', null, { quote })
  // One conversation is read before each of two restarts without a line; the third start, after
  // the loop, has the line back. What was noted first has to last through all of them.
  for (const peer of [toDaniel, groupPeer(gid)]) {
    sara.modules.messages.markAsRead(peer, 0, 0)
    await pass()
    sara.restart()
    await pass()
  }
  isOff = false
  sara.restart()
  await pass()
  expect(daniel.modules.messages.chats.get(toSara, answer)?.quote).toMatchObject({ rid, removed: false })
  const { chats } = daniel.modules.messages
  // Asked on Daniel's device: a message is read once outReadDate has reached its date, so Sara's
  // reading must really have arrived there.
  const isRead = (peer: Peer, of: bigint) => chats.state(peer).outReadDate >= chats.get(peer, of)!.date
  expect([isRead(toSara, rid), isRead(groupPeer(gid), news)]).toEqual([true, true])
})

test.each([
  ['arrives', null, 'SENT'],
  ['arrives where the service could not say at once who that is', 500, 'SENT'],
  ['is marked as not sent where the service does not say who that is', 400, 'ERROR'],
])('what is written to a colleague whom this device does not know %s', async (_, code, state) => {
  const { sara } = await here.pair()
  const stranger = await here.join('09125550000')
  // The group is made by calls on the accounts, with Daniel as its owner and Sara and the stranger
  // as members. It is what Sara and the stranger have in common.
  const [owner, ...members] = [DANIEL, SARA, '09125550000'].map((phone) => here.gateway.account(phone))
  owner!.call(CreateGroup({ rid: 1n, title: 'Office', users: members.map(({ userPeer }) => userPeer) }))
  await pass()
  // The code decides how the failure is taken: after 500 the question is asked again and the
  // message goes out, after 400 the answer is final and the message ends as ERROR.
  if (code) here.gateway.failNext('NO_ANSWER', GetReferencedEntitites.header, code)
  const rid = sara.modules.messages.sendMessage(userPeer(stranger.uid), 'hello', null)
  await pass(30_000)
  expect(sara.modules.messages.chats.get(userPeer(stranger.uid), rid)?.messageState).toBe(state)
  expect(shown(stranger, userPeer(sara.uid))).toEqual(state === 'SENT' ? ['hello'] : [])
})

test('an answer to a message that was deleted while it was written says so to everybody', async () => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  const rid = daniel.modules.messages.sendMessage(toSara, 'question', null)
  await pass()
  const { content } = sara.modules.messages.chats.get(toDaniel, rid)!
  const quote = { peer: toDaniel, rid, uid: daniel.uid, senderName: 'Daniel', content, removed: false }
  const before = sara.modules.messages.sendMessage(toDaniel, 'answer before', null, { quote })
  await pass()
  expect(sara.modules.messages.chats.get(toDaniel, before)?.quote).toMatchObject({ removed: false })
  daniel.modules.messages.deleteMessage(toSara, [rid], true)
  await pass()
  // The same quote object as before, still with removed: false. The writer's device doesn't
  // correct it beforehand in the test, so the mark has to be set on the way.
  const answer = sara.modules.messages.sendMessage(toDaniel, 'answer', null, { quote })
  await pass()
  const quoted = (person: Person, peer: Peer, of = answer) => person.modules.messages.chats.get(peer, of)?.quote
  expect([quoted(sara, toDaniel), quoted(daniel, toSara)]).toMatchObject([{ removed: true }, { removed: true }])
  const phone = await here.join(SARA)
  // A device that has seen nothing of the deletion gets both answers from history. The one sent
  // while the question still existed must carry the mark there too.
  load(phone, toDaniel)
  await pass()
  expect([quoted(phone, toDaniel), quoted(phone, toDaniel, before)]).toMatchObject([{ removed: true }, { removed: true }])
})

test.each(['closed', 'open', 'closed, and the program ended'])(
  'what arrives while the list of chats is loading for the first time is counted once, where the chat is %s',
  async (how) => {
    const [daniel, sara] = [here.gateway.account(DANIEL), here.gateway.account(SARA)]
    let rid = 7000n
    const write = (text: string) =>
      void daniel.call(SendMessage({ peer: sara.peer, rid: rid++, message: TextMessage({ text, mentions: [] }) }))
    write('before')
    // People whom the list names still have to be loaded.
    const load = UpdatesModule.prototype.loadMissingPeers
    // Set on the prototype because the engine is made further down. The first list of chats is
    // thereby held up for 500 ms, the gap into which 'meanwhile' falls.
    vi.spyOn(UpdatesModule.prototype, 'loadMissingPeers').mockImplementation(async function (this: UpdatesModule, ...peers) {
      await new Promise<void>((done) => here.clock.after(500, done))
      return load.apply(this, peers)
    })
    const person = new TestEngine(here.gateway, { clock: here.clock })
    await person.logIn(SARA)
    // After 100 ms the list has been asked for but still waits for its people, so the next message
    // comes as an update in the middle of the loading.
    await pass(100)
    const toDaniel = userPeer(daniel.id)
    if (how === 'open') {
      person.modules.events.post({ type: 'app_visible_changed', visible: true })
      person.modules.events.post({ type: 'peer_chat_opened', peer: toDaniel })
    }
    write('meanwhile')
    if (how.endsWith('ended')) {
      await pass(100)
      person.restart()
    }
    await pass(5000)
    // 'before' and 'meanwhile' make 2. If 'meanwhile' were counted from the update and once more
    // from the list, it would be 3.
    expect(person.modules.messages.dialogs.get(toDaniel)).toMatchObject({ text: 'meanwhile', unreadCount: 2 })
    expect(person.modules.messages.chats.state(toDaniel).unreadCount).toBe(2)
    person.stop()
  },
)

describe('a page of history', () => {
  test('that comes before the answer to an own message confirms it', async () => {
    const { sara, toDaniel } = await here.pair()
    // The service takes the message but its answer is lost, so the page that the next load brings
    // is the first to show that it arrived.
    here.gateway.loseAnswer()
    sara.modules.messages.sendMessage(toDaniel, 'hello', null)
    load(sara, toDaniel)
    await pass(60_000)
    // Whatever comes later, such as an answer to a repeated sending, must not tell the same
    // message as sent a second time.
    expect(sara.kinds().filter((kind) => kind === 'messagesent')).toHaveLength(1)
    expect(lineOf(sara, toDaniel)).toMatchObject({ text: 'hello', pending: false })
  })

  test('without messages is believed only where there are none', async () => {
    const { sara, daniel, toDaniel } = await here.pair()
    const group = groupPeer(await sara.engine.wait(sara.modules.groups.createGroup('Lift', [daniel.uid], 'GROUP')))
    for (const peer of [toDaniel, group]) sara.modules.messages.sendMessage(peer, 'hello', null)
    await pass()
    const { rid, date } = sara.modules.messages.list(group).head()!
    // The comment becomes the newest thing in the group, though a history without children doesn't
    // contain it. That sets up the last check on the group below.
    sara.modules.messages.sendMessage(group, 'a comment', null, { parentId: rid })
    await pass()
    sara.restart()
    await pass()
    const ask = async (peer: Peer, filter: HistoryFilter) => {
      sara.modules.messages.loadMoreHistory(peer, filter, false, 1n)
      await pass()
      return sara.kinds().findLast((kind) => /^load(complete|failed)$/.test(kind))
    }
    const request = sara.modules.api.request.bind(sara.modules.api)
    const faulty = vi
      .spyOn(sara.modules.api, 'request')
      .mockImplementation(
        (call, ...more) => (call.$ === 'LoadHistory' ? Promise.resolve(LoadHistory.answer({})) : request(call, ...more)) as never,
      )
    const unread: HistoryFilter = { mode: 'FORWARD', startDate: BigInt(date - 1) }
    // Four ways to notice the fault: a private chat with a line in the list is enough by itself, a
    // group is counted, 'hello' lies after the date in the third, and the fourth starts just short
    // of NEWEST, so it isn't taken as a load from the end.
    for (const [peer, filter] of [
      [toDaniel, { mode: 'BACKWARD' }],
      [group, { mode: 'BACKWARD' }],
      [group, unread],
      [toDaniel, { mode: 'BACKWARD', startDate: NEWEST - 1n }],
    ] as const)
      expect(await ask(peer, filter)).toBe('loadfailed')
    faulty.mockRestore()
    // The same request succeeds now, so the failed load has not left a record that the history is
    // complete.
    expect(await ask(toDaniel, { mode: 'BACKWARD' })).toBe('loadcomplete')
    expect(shown(sara, toDaniel)).toContain('hello')

    // Nothing came before it, and nothing but a comment after it.
    expect(await ask(group, { mode: 'BACKWARD', startDate: BigInt(date) })).toBe('loadcomplete')
    // The comment is later than the date, so the empty page is doubted at first. The newest
    // message of the history itself is then asked for; it is 'hello', not later than the date, and
    // the page is believed.
    expect(await ask(group, { mode: 'FORWARD', startDate: BigInt(date) })).toBe('loadcomplete')
    await sara.engine.wait(sara.modules.messages.clearChat(toDaniel))
    sara.restart()
    await pass()
    // Once the chat is cleared an empty page is the truth and must not be taken for a fault.
    expect(await ask(toDaniel, { mode: 'BACKWARD' })).toBe('loadcomplete')
  })

  test('that comes before the news of its messages leaves them unread', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    const release = holdUpdates(sara)
    for (const text of ['1', '2']) daniel.modules.messages.sendMessage(toSara, text, null)
    await pass()
    load(sara, toDaniel)
    await pass()
    expect(shown(sara, toDaniel).slice(-2)).toEqual(['1', '2'])
    release()
    await pass()
    // The page has put both messages on the screen already. If the updates took them for known and
    // skipped the counting, the count would stay at 0.
    expect(lineOf(sara, toDaniel)).toMatchObject({ text: '2', unreadCount: 2 })
    expect(sara.modules.globalState.globalCounter.get()).toBe(2)
  })

  test('that comes before the news of a reader tells of him in the list of conversations too', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    sara.modules.messages.sendMessage(toDaniel, 'hello', null)
    await pass()
    const release = holdUpdates(sara)
    daniel.modules.messages.markAsRead(toSara, 0, 0)
    await pass()
    load(sara, toDaniel)
    await pass()
    release()
    await pass()
    // The page has told the conversation that the message was read, so the update finds nothing
    // new there. The line in the list of chats has to become READ all the same.
    expect(ownMessageState(lineOf(sara, toDaniel)!)).toBe('READ')
  })

  test('that an edit and a deletion have overtaken brings nothing old back', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    const rids = ['one', 'two', 'three'].map((text) => daniel.modules.messages.sendMessage(toSara, text, null))
    await pass()
    sara.restart()
    await pass()
    sara.told.length = 0
    // People whom the page names still have to be loaded.
    const { updates } = sara.modules
    const loadMissing = updates.loadMissingPeers.bind(updates)
    // Just the first page is held up, for 500 ms. The edit and the deletion fall into that time,
    // the actor sees that messages of the page have changed and asks for it again, and this second
    // page isn't delayed.
    vi.spyOn(updates, 'loadMissingPeers').mockImplementationOnce(async (...peers) => {
      await new Promise<void>((done) => here.clock.after(500, done))
      return loadMissing(...peers)
    })
    load(sara, toDaniel)
    await pass(100)
    await daniel.engine.wait(daniel.modules.messages.editMessage(toSara, rids[0]!, 'ONE'))
    daniel.modules.messages.deleteMessage(toSara, [rids[1]!], true)
    await pass(5000)
    expect(shown(sara, toDaniel).slice(-2)).toEqual(['ONE', 'three'])
  })
})

// When the line is cut the service never gets the change and 'old' stays; when only the answer is
// lost the change was made and 'new' stays. The writer can't tell the two apart, so both end with
// false.
test.each([
  ['before it arrived', 'cut', 'old'],
  ['before it was answered', 'loseAnswer', 'new'],
] as const)('an item is not written again when the line broke %s: others may have changed it since', async (_, breakLine, after) => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  const item = (title: string) => itemFromText(JSON.stringify({ dataType: 'task', data: { title } }))
  const rid = sara.modules.messages.send(toDaniel, item('old'))
  await pass()
  const written = sara.modules.messages.writeItem(toDaniel, rid, item('new'), true)
  here.gateway[breakLine]()
  expect(await sara.engine.wait(written)).toBe(false)
  // Time enough for a repeated writing to show itself: after 'cut' it would turn 'old' into 'new'.
  await pass(60_000)
  const title = (person: Person, peer: Peer) => JSON.stringify(person.modules.messages.chats.get(peer, rid)?.content.contentContainer)
  for (const shownTo of [title(sara, toDaniel), title(daniel, toSara)]) expect(shownTo).toContain(after)
})

test.each(['a message is written', 'somebody comes back to the window'])(
  'a line that went dead without a word is replaced soon once %s',
  async (what) => {
    const lines: { isDead: boolean }[] = []
    const openSocket: OpenSocket = (address, client) => {
      const line = { isDead: false }
      lines.push(line)
      // A dead line swallows bytes in both directions but never calls closed, so the engine can
      // learn of it only by getting no answer.
      const socket = here.gateway.openSocket(address, { ...client, received: (bytes) => line.isDead || client.received(bytes) })
      return { send: (bytes) => line.isDead || socket.send(bytes), close: () => socket.close() }
    }
    const sara = await here.join(SARA, { platform: { openSocket } })
    const daniel = await here.join(DANIEL)
    await pass(60_000)
    for (const line of lines) line.isDead = true
    daniel.modules.messages.sendMessage(userPeer(sara.uid), 'are you there?', null)
    await pass(31_000)
    // Half a minute later the engine hasn't noticed by itself. This shows that what follows is the
    // work of the message or of the return to the window.
    expect(lineOf(sara, userPeer(daniel.uid))?.text).not.toBe('are you there?')
    if (what === 'a message is written') sara.modules.messages.sendMessage(userPeer(daniel.uid), 'yes', null)
    else sara.modules.events.post({ type: 'app_visible_changed', visible: true })
    await pass(10_000)
    expect(shown(sara, userPeer(daniel.uid))).toContain('are you there?')
    if (what === 'a message is written') expect(shown(daniel, userPeer(sara.uid)).at(-1)).toBe('yes')
  },
)

test('a long message gets through a slow line on which its writer goes on writing', async () => {
  let isSlow = false
  const openSocket: OpenSocket = (address, client) => {
    const socket = here.gateway.openSocket(address, client)
    const { clock } = here
    let free = 0
    const send = (bytes: Uint8Array) => {
      // `free` is when the line has finished what it was given before, so bytes queue up. At 35
      // bytes per millisecond, the 800,000 characters that 600,000 random bytes give in base64
      // take about 23 seconds.
      free = Math.max(free, clock.steady()) + (isSlow ? Math.ceil(bytes.length / 35) : 0)
      clock.after(free - clock.steady(), () => socket.send(bytes))
    }
    return { send, close: () => socket.close() }
  }
  const sara = await here.join(SARA, { platform: { openSocket } })
  const daniel = await here.join(DANIEL)
  await pass(60_000)
  isSlow = true
  // Random bytes hardly shrink when compressed, so the message stays long on the wire. The 30
  // short ones follow three seconds apart, the first of them while it is still on its way.
  const texts = [Buffer.from(testSurroundings().random(600_000)).toString('base64'), ...Array.from({ length: 30 }, (_, n) => `${n}`)]
  for (const text of texts) {
    sara.modules.messages.sendMessage(userPeer(daniel.uid), text, null)
    await pass(3000)
  }
  expect(shown(daniel, userPeer(sara.uid))).toEqual(texts)
})
