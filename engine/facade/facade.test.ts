/*
 * Runs whole messengers against a gateway in the same process and checks what the interface hears
 * from them. Each test starts with a fresh gateway from the same seed and a new clock, which the
 * gateway and its messengers share and the test moves by hand. The usual course is to call the
 * api, let the clock pass, and then look at the events gathered under `heard`. An expectation
 * placed before the clock has moved would mostly find nothing there yet.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { JsDialog, JsUploadProgress } from '../../api'
import { type Gateway, startGateway } from '../../gateway'
import { setLogHandler } from '../runtime/log'
import { TestClock } from '../runtime/test-surroundings'
import { SendMessage } from '../schema/messages'
import { TestMessenger } from './test-messenger'

let clock: TestClock
let gateway: Gateway
/**
 * Holds every messenger a test makes, so that those of a failed test are stopped as well.
 */
const messengers: TestMessenger[] = []

beforeEach(async () => {
  // Silent unless ENGINE_LOG is set; then each entry goes to the standard output.
  setLogHandler(process.env.ENGINE_LOG ? (tag, level, text) => process.stdout.write(`[${level}] ${tag}: ${text}\n`) : () => {})
  clock = new TestClock()
  gateway = await startGateway({ clock, seed: 'small' })
})
afterEach(async () => {
  // `splice(0)` hands over the messengers and empties the shared list in one step, so the next
  // test starts with none. They stop before the gateway they talk to is closed.
  for (const messenger of messengers.splice(0)) messenger.stop()
  await gateway.close()
  setLogHandler(null)
})

function newMessenger(options: ConstructorParameters<typeof TestMessenger>[2] = {}): TestMessenger {
  const messenger = new TestMessenger(gateway, clock, options)
  messengers.push(messenger)
  return messenger
}
/**
 * Logging in uses the national form; the search below finds the first number as 989121111111, with
 * 98 for the leading 0.
 */
const [SARA, DANIEL] = ['09121111111', '09122222222'] as const

test('somebody signs up, talks, works with others, and goes on after a restart', async () => {
  const sara = await newMessenger().logIn(SARA)
  const nilu = newMessenger()
  const { api } = nilu
  expect(api.isLoggedIn()).toBe(false)
  // Login requests reject with the bare code as a string, so `toBe` fits. A refused pin, further
  // down, rejects with an object that has a `message`.
  await expect(nilu.wait(api.requestSms('0912 345'))).rejects.toBe('PHONE_NUMBER_INVALID')
  // The blanks around the number belong to the case: it is accepted with them.
  expect(await nilu.wait(api.requestSms(' 989350000000 '))).toBe('code')
  await expect(nilu.wait(api.sendCode('00000'))).rejects.toBe('PHONE_CODE_INVALID')
  expect(await nilu.wait(api.sendCode(gateway.loginCode))).toBe('signup')
  expect(await nilu.wait(api.signUp('Nilufar', 'Rad'))).toBe('logged_in')
  expect(api.getUser(api.getUid())).toMatchObject({ completeName: 'Nilufar Rad', placeholder: expect.any(String) })
  // Awaited only after the sessions have come, so a request runs while the app is still getting
  // ready.
  const ready = nilu.wait(api.onAppReady())
  const sessions = await nilu.wait(api.loadSessions())
  expect(sessions).toMatchObject([{ holder: 'THIS_DEVICE', authTime: expect.any(Number) }])
  await ready

  // Finds Sara and writes to her.
  const [found] = await nilu.wait(api.findUsers('989121111111'))
  const toSara = api.getUserPeer(found!.id)
  // Each delivery replaces the whole list. The checks must read these variables again after the
  // clock has moved, as an array kept from before would be out of date.
  let rows: readonly JsDialog[] = []
  let hers: readonly JsDialog[] = []
  api.bindDialogs(null, null, false, false, (dialogs) => (rows = dialogs))
  sara.api.bindDialogs(null, null, false, false, (dialogs) => (hers = dialogs))
  // Sent with a blank at each end; both sides are expected to show the text without them.
  api.sendTextMessage(toSara, ' سلام سارا ')
  await clock.pass(1000)
  const [sent] = nilu.heard('messagesend')
  // One rid runs through 'messagesend', 'messagesent' and the other side's 'messagereceive'. The
  // later edit, reaction and deletion rely on it to name the same message on both devices.
  expect(nilu.heard('messagesent')).toMatchObject([{ rid: sent!.rid, peer: toSara }])
  const [received] = sara.heard('messagereceive')
  expect(received).toMatchObject({ rid: sent!.rid, message: { content: 'text', text: 'سلام سارا' }, date: expect.any(Date) })
  expect(rows[0]).toMatchObject({ peer: { peer: toSara }, text: 'سلام سارا', state: 'received' })
  expect(hers[0]).toMatchObject({ peer: { title: 'Nilufar Rad' }, counter: 1 })

  // Reading, an answer, a reaction, an edit, and taking it back.
  const toNilu = received!.peer
  // Reading goes by date and takes in the message of that date: the counter of 1 seen above has to
  // fall to 0.
  sara.api.readMessages(toNilu, Number(received!.date))
  sara.api.sendTextMessage(toNilu, 'Hello', {
    peer: toNilu,
    rid: received!.rid,
    sender: { peer: toNilu, title: 'Nilufar' },
    content: received!.message,
  })
  await sara.wait(sara.api.addReaction(toNilu, received!.rid, '👍'))
  await clock.pass(1000)
  expect(hers[0]!.counter).toBe(0)
  expect(rows[0]).toMatchObject({ text: 'Hello', counter: 1 })
  const [answer] = nilu.heard('messagereceive')
  expect(JSON.parse(answer!.rawMessage)).toMatchObject({ quote: { content: expect.anything() } })
  const updates: string[] = []
  sara.api.bindUpdateProcessor((json) => updates.push(json))
  await nilu.wait(api.editMessage(toSara, sent!.rid, 'سلام سارا جان'))
  await clock.pass(1000)
  expect(sara.heard('messagechange')).toMatchObject([{ rid: sent!.rid, message: { text: 'سلام سارا جان' } }])
  // Searched as text, because the rid stands in this JSON as bare digits and `JSON.parse` would
  // round a number of that size.
  expect(updates.some((json) => json.includes('"headerKey":162') && json.includes(`"rid":${sent!.rid}`))).toBe(true)
  api.deleteMessage(toSara, sent!.rid, true)
  await clock.pass(1000)
  for (const { heard } of [{ heard: nilu.heard('messagedelete') }, { heard: sara.heard('messagedelete') }]) {
    expect(heard).toMatchObject([{ rids: [sent!.rid] }])
  }

  // A group with a subject, an invitation and settings.
  const peer = await nilu.wait(api.createGroup('Spring trip', null, [], 'group', null, [api.createExtString('meta-place', 'Yazd')]))
  await nilu.wait(api.inviteMember(peer.id, found!.id))
  await nilu.wait(api.editGroupTitle(peer.id, 'Summer trip'))
  // This is 2^53 + 1, the first whole number a double can't hold: it would turn into
  // 9007199254740992. It comes back intact only if it stays text or a bigint all the way.
  await nilu.wait(api.addGroupExt(peer.id, api.createExtLong('meta-budget', '9007199254740993')))
  await clock.pass(1000)
  const group = sara.api.getGroup(peer.id)!
  expect(group).toMatchObject({ name: 'Summer trip', type: 'group', ext: { 'meta-place': 'Yazd', 'meta-budget': '9007199254740993' } })
  const members = await sara.wait(sara.api.loadGroupMembers(peer.id, true))
  expect(members.map(({ peerInfo }) => peerInfo.title).sort()).toEqual(['Nilufar Rad', 'سارا احمدی'])
  // With `false`, right after a full load, the answer is an empty list. A caller must not take
  // that for a group without members.
  expect(await sara.wait(sara.api.loadGroupMembers(peer.id, false))).toEqual([])

  api.preferencesPutString('note', 'kept')
  api.changeSendByEnter(false)
  await clock.pass(1000)

  // A restart in the middle of a message that couldn't leave.
  gateway.cut()
  // The connection is cut first, so the message can't leave. Settling the clock lets the engine
  // deal with it before the stop, and sending it is then up to the restarted messenger.
  api.sendTextMessage(peer, 'Who drives?')
  await clock.settle()
  // `api` was taken out before the restart, so from here on the checks read `nilu.api` again.
  nilu.stop().start()
  expect(nilu.api.isLoggedIn()).toBe(true)
  expect(nilu.api.preferencesGetString('note')).toBe('kept')
  expect(nilu.api.isSendByEnterEnabled()).toBe(false)
  await clock.pass(20_000)
  // Exactly one: the message is neither lost in the restart nor delivered twice by being sent
  // again.
  expect(sara.heard('messagereceive').filter(({ message }) => message?.content === 'text' && message.text === 'Who drives?')).toHaveLength(
    1,
  )
  nilu.api.bindDialogs(null, null, false, false, (dialogs) => (rows = dialogs))
  expect(rows[0]).toMatchObject({ peer: { title: 'Summer trip' }, text: 'Who drives?', state: 'received' })
})

test('a file goes up, arrives with its message, and comes down as it was', async () => {
  const [sara, daniel] = [await newMessenger().logIn(SARA), await newMessenger().logIn(DANIEL)]
  await clock.pass(1000)
  const to = sara.api.getUserPeer(daniel.api.getUid())
  // 251 is prime, so the pattern doesn't line up with parts whose size is a power of two. Parts
  // that were swapped or repeated would show when the bytes are compared.
  const bytes = Uint8Array.from({ length: 300_000 }, (_, at) => at % 251)
  const states: JsUploadProgress[] = []
  const code = sara.api.sendFileMessage(to, new File([bytes], 'نقشه.pdf'), 'نسخهٔ آخر', null, null, (name, state) => {
    expect(name).toBe('UploadFile')
    states.push(state)
  })
  // 0 says that the file was taken, not that it has gone up; one that is too large would give 1.
  // How the upload fares is told only through `states`.
  expect(code).toBe(0)
  const arrived = () => daniel.heard('messagereceive').find(({ message }) => message?.content === 'document')
  // Uploads run in real time.
  await vi.waitFor(async () => {
    // Each try also moves the test's clock: the upload runs in real time, but the messengers' own
    // timers wait for this one.
    await clock.pass(500)
    expect(arrived()).toBeDefined()
  })
  // `Files.follow` tells the present state first and stops listening at 'Uploaded'. The first and
  // last states are therefore fixed, while the number of steps between them is not and isn't
  // checked.
  expect(states[0]!.state).toBe('NotUploading')
  expect(states.at(-1)).toMatchObject({ state: 'Uploaded', rid: arrived()!.rid })
  const { message } = arrived()!
  // Narrows the union for the compiler, so that `fileReference` can be read below.
  if (message?.content !== 'document') throw new Error('No document')
  expect(message).toMatchObject({ fileName: 'نقشه.pdf', caption: { text: 'نسخهٔ آخر' } })
  const { fileId, accessHash } = message.fileReference!
  const url = await daniel.wait(daniel.api.getFileUrl(fileId, accessHash)!)
  expect(Buffer.from(await (await fetch(url!)).arrayBuffer()).equals(bytes)).toBe(true)
  expect(daniel.api.getFileUrl('', accessHash)).toBeNull()
})

test('the items of a group keep the ids that their feature chose, and another device loads them', async () => {
  const sara = await newMessenger().logIn(SARA)
  const { api } = sara
  const peer = await sara.wait(api.createGroup('Tasks', null, [], 'project'))
  await clock.pass(1000)
  const rid = api.createRandomId()
  // No message with this id is ever sent: an item may hang under a parent that only its feature
  // knows.
  const parentId = api.createRandomId()
  const item = (title: string) => JSON.stringify({ dataType: 'task', data: { text: title, _title: title } })
  api.sendJsonMessage(peer, item('Order the wood'), parentId, rid, [api.createExtBool('is-public', 'TRUE')])
  await clock.pass(1000)
  expect(sara.heard('messagesend').at(-1)).toMatchObject({ rid, message: { content: 'json', dataType: 'task' } })
  // 18 characters repeated 400 times make 7,200, and the item carries its title twice, so the
  // edited JSON is more than 14,000 characters long.
  await sara.wait(api.editJsonMessage(peer, rid, item(`Order the steel ${'and measure again '.repeat(400)}`)))

  // The same account on a second messenger, which wasn't there when the item was sent and edited,
  // so it has to load it.
  const tablet = await newMessenger().logIn(SARA)
  await clock.pass(2000)
  // '17' is the caller's own mark for this load. It comes back as `conductorId` in 'loadcomplete',
  // which tells one load from another.
  tablet.api.loadMoreHistory(peer, { loadMode: 'forward', parentIds: [parentId], loadChildren: true }, true, '17')
  await clock.pass(2000)
  const [loaded] = tablet.heard('messageload')
  expect(loaded).toMatchObject({ rid, peer, message: { data: { _title: expect.stringContaining('Order the steel') } } })
  expect(loaded!.rawMessage).toContain(`"rid":${rid},`)
  expect(tablet.heard('loadcomplete')).toEqual([{ content: 'loadcomplete', peer, conductorId: '17' }])
})

test('what belongs to an item that was refused is not sent without it, also when it comes a moment later', async () => {
  const sara = await newMessenger().logIn(SARA)
  const { api } = sara
  const peer = await sara.wait(api.createGroup('Tasks', null, [], 'project'))
  await clock.pass(1000)
  const [task, note] = [api.createRandomId(), api.createRandomId()]
  const item = JSON.stringify({ dataType: 'task', data: { _title: 'Bribes' } })
  // Has to be set before the item is sent, and refuses that one request only. The note fails
  // without a refusal of its own, because its parent `task` was refused.
  gateway.failNext('NO_PERMISSION', SendMessage.header)
  api.sendJsonMessage(peer, item, null, task, [])
  await clock.pass(1000)
  api.sendJsonMessage(peer, item, task, note, [])
  await clock.pass(1000)
  expect(sara.heard('messageerror').map(({ rid }) => rid)).toEqual([task, note])
})

test('a message is pinned for the whole group', async () => {
  const [sara, daniel] = [await newMessenger().logIn(SARA), await newMessenger().logIn(DANIEL)]
  await clock.pass(1000)
  const office = sara.api.getGroupsByType('group')[0]!.id
  const peer = sara.api.getGroupPeer(office)
  // Both open the conversation and load its history, as the pin needs a message that is already
  // there.
  for (const { api } of [sara, daniel]) {
    api.onConversationOpen(peer)
    api.loadMoreHistory(peer, {}, false, null)
  }
  await clock.pass(1000)
  const { rid, date } = sara.heard('messageload')[0]!
  // The pin is later compared as text, so the order of the keys counts, and so does the rid being
  // a string.
  const json = JSON.stringify({ rid, date: Number(date) })
  // Tried before the permitted pin, so that the one found afterwards can only come from the other
  // member.
  await expect(daniel.wait(daniel.api.pinMessage(peer, json))).rejects.toMatchObject({ message: 'you are not allow to pin message' })
  await sara.wait(sara.api.pinMessage(peer, json))
  await clock.pass(1000)
  expect(daniel.api.getRawJsonPinnedMessage(peer)).toBe(json)
  expect(await daniel.wait(daniel.api.loadPinnedMessage(peer, rid, Number(date)))).toMatchObject({ rid, isOnServer: true })
  await sara.wait(sara.api.unpinMessage(peer))
  expect(sara.api.getRawJsonPinnedMessage(peer)).toBeNull()
})

test('a call rings on the other side and is turned down', async () => {
  const track = { kind: 'audio', enabled: true, stop() {} }
  const stream = { getTracks: () => [track], getAudioTracks: () => [track], getVideoTracks: () => [] } as unknown as MediaStream
  // Only the signalling is tested: the captured track is made up, and a connection fails whenever
  // it is tried.
  const media = { capture: async () => stream, connect: () => Promise.reject(new Error('Nobody answers')) as never, play: () => () => {} }
  const tones: string[] = []
  const playTone = (tone: string) => {
    tones.push(tone)
    return () => void tones.push(`${tone} ends`)
  }
  // Only the caller's tones are recorded, so `tones` holds a ringback and no ringtone from the
  // other side.
  const [sara, daniel] = [newMessenger({ surroundings: { media, playTone } }), newMessenger({ surroundings: { media } })]
  await sara.logIn(SARA)
  await daniel.logIn(DANIEL)
  await clock.pass(1000)
  const events: string[] = []
  const states: string[] = []
  // Bound before the call is made: `CallEvents` starts no tone while it has no listener, and
  // `tones` would stay empty.
  sara.api.bindEventBus((name, { type }) => events.push(`${name} ${type}`))
  daniel.api.bindEventBus((_, { id, type }) => {
    // Bound before the call is ended in the next line, so that 'calling' is still seen as the
    // first state. The `false` beside it marks the call as incoming.
    if (type === 'started') daniel.api.bindCall(id, ({ state, isOutgoing }) => states.push(`${state} ${isOutgoing}`))
    if (type === 'started') daniel.api.endCall(id)
  })
  await sara.wait(sara.api.makeCall(daniel.api.getUid()))
  await clock.pass(5000)
  expect(states[0]).toBe('calling false')
  expect(states.at(-1)).toBe('ended false')
  expect(events).toEqual(['calls started', 'calls ended'])
  expect(tones).toEqual(['ringback', 'ringback ends'])
})

test('once the network is back nobody waits for the next attempt', async () => {
  // Takes the place of the browser's page, so that the test can send the 'online' event itself.
  const page = new EventTarget()
  let isNetworkThere = true
  const openSocket: Gateway['openSocket'] = (...given) => {
    if (!isNetworkThere) throw new Error('No network')
    return gateway.openSocket(...given)
  }
  const sara = await newMessenger({ surroundings: { page, openSocket } }).logIn(SARA)
  isNetworkThere = false
  gateway.cut()
  // Ten minutes of failing attempts, after which the next one is not due at once.
  await clock.pass(600_000)
  const answered = vi.fn()
  // Not awaited: without a network the answer can't come, and the test would hang here.
  void sara.api.loadSessions().then(answered)
  isNetworkThere = true
  await clock.settle()
  // A network that works again changes nothing by itself, as settling doesn't bring the next
  // attempt. This shows that the event below is what sets it off.
  expect(answered).not.toHaveBeenCalled()
  page.dispatchEvent(new Event('online'))
  await clock.settle()
  expect(answered).toHaveBeenCalled()
})

test('a full storage is told once, and what is written then is sent all the same', async () => {
  const onStorageFull = vi.fn()
  const sara = await newMessenger({ onStorageFull }).logIn(SARA)
  const daniel = await newMessenger().logIn(DANIEL)
  // Set after the login, whose own writes still go through.
  sara.storage.full = true
  const peer = { type: 'user' as const, id: daniel.api.getUid() }
  // Two messages, so that the storage is found full more than once while the callback may be
  // called only once.
  for (const text of ['one', 'two']) sara.api.sendTextMessage(peer, text)
  await clock.until(() => daniel.heard('messagereceive').length === 2)
  expect(onStorageFull).toHaveBeenCalledOnce()
})
