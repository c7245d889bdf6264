/*
 * Runs the interface over the real engine and a gateway, and checks what is left of messages,
 * notes, items and settings after lost networks, restarts and changes made elsewhere. A test
 * starts a service, logs messengers in to it, and loads a page over one of them; the other
 * messengers play the other people and devices. Time passes for them only as the shared clock is
 * moved, while vi.waitFor polls in real time for what the clock doesn't drive. The fake IndexedDB
 * is shared too, so what one page stores is there for the next one unless it is deleted.
 */
import 'fake-indexeddb/auto'
import { afterAll, expect, test, vi } from 'vitest'
import { TestMessenger } from '../../engine/facade/test-messenger'
import { setLogHandler } from '../../engine/runtime/log'
import { TestClock } from '../../engine/runtime/test-surroundings'
import { GetDifference, SendMessage } from '../../engine/schema'
import { startGateway } from '../../gateway'
// Each page has modules of its own here. The engine's must know, too, what outlives a reset.
import '../start/session'

const [SARA, DANIEL] = ['09121111111', '09122222222'] as const
const clock = new TestClock()
/**
 * Tests add to this list and nothing is ended before the last of them is over, so the gateways of
 * earlier tests are still open while later ones move the clock. Within a test the gateway is added
 * first and is therefore closed before its messengers stop.
 */
const ends: (() => unknown)[] = []

afterAll(async () => {
  for (const end of ends) await end()
})

/** The service, and a network that can be taken away. */
async function startService() {
  setLogHandler(() => {})
  const gateway = await startGateway({ clock, seed: 'small' })
  ends.push(() => gateway.close())
  // An object and not a plain boolean, because openSocket reads the flag anew at each call and the
  // tests change it after the messenger has been built.
  const network = { isOnline: true }
  // The flag only keeps new sockets from being opened. One that is open already isn't touched by
  // it, so tests that go offline in the middle of a session call gateway.cut() as well, after the
  // flag is cleared, so that the phone can't connect again at once.
  const openSocket: typeof gateway.openSocket = (...where) => {
    if (network.isOnline) return gateway.openSocket(...where)
    throw new Error('no network')
  }
  return { gateway, network, surroundings: { openSocket } }
}

/** The interface as a page starts it, over this engine. */
async function startPage(engine: TestMessenger) {
  // Must come before the imports below: from here on each of them yields a new copy with stores of
  // its own, as after a reload. The engine's operations and the texts are then put into these
  // copies before the session starts.
  vi.resetModules()
  const { applyOperations } = await import('../../api')
  applyOperations(engine.api)
  const { setTexts } = await import('../texts')
  setTexts({ locale: 'en', appName: '', messages: {} }, 'en')
  const { startSession } = await import('../start/session')
  startSession()
  // These functions belong to the copies loaded just now. So close is the one of this page's own
  // database module, even when a later startPage has loaded another.
  return {
    ...(await import('../chat/conversation')),
    ...(await import('../chat/dialogs')),
    ...(await import('../features/group-items')),
    notes: await import('../../features/notes/notes'),
    close: (await import('../storage/database')).closeDatabases,
  }
}

/** Sara's phone, whose page is open and whose network can be cut, and her computer at the office. */
async function startTwoDevices() {
  const { gateway, network, surroundings } = await startService()
  const phone = await new TestMessenger(gateway, clock, { surroundings }).logIn(SARA)
  // Without the surroundings of the phone, this messenger doesn't look at network.isOnline, and
  // can connect while the phone can't.
  const office = await new TestMessenger(gateway, clock).logIn(SARA)
  ends.push(
    () => phone.stop(),
    () => office.stop(),
  )
  const page = await startPage(phone)
  return { gateway, network, phone, office, page }
}

test('two people talk and one keeps notes; all of it is there after a restart without a network', async () => {
  for (const level of ['debug', 'info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const { gateway, network, surroundings } = await startService()
  const sara = await new TestMessenger(gateway, clock, { surroundings }).logIn(SARA)
  const daniel = await new TestMessenger(gateway, clock).logIn(DANIEL)
  ends.push(
    () => sara.stop(),
    () => daniel.stop(),
  )

  const page = await startPage(sara)
  // The leading 0 of the number gives way to 98, so 0912… is looked for as 98912….
  const [found] = await daniel.wait(daniel.api.findUsers(`98${SARA.slice(1)}`))
  daniel.api.sendTextMessage(daniel.api.getUserPeer(found!.id), 'Hello Sara')
  await clock.pass(1000)
  // Taken from what Sara's own messenger heard, because the same chat has another peer on each
  // side: for Daniel it is Sara, for her it is Daniel.
  const chat = sara.heard('messagereceive')[0]!.peer
  page.selectDialogPeer(chat)
  const texts = (from: typeof page) =>
    from.conversation.messages.getState().messages.map(({ content }) => 'text' in content && content.text)
  await vi.waitFor(() => expect(texts(page)).toContain('Hello Sara'))

  // The subscription is made before the text is sent, or the short pending state could be missed.
  // A Set keeps the order in which values were first added, so the comparison below checks the
  // order of the states too, and fails if there is a third.
  const states = new Set<string>()
  page.conversation.messages.subscribe(() => {
    const last = page.conversation.messages.getState().messages.at(-1)
    if (last?.isOut) states.add(last.state)
  })
  page.conversation.type('Hello Daniel')
  page.conversation.sendText()
  await clock.pass(1000)
  await vi.waitFor(() => expect([...states]).toEqual(['pending', 'sent']))
  expect(daniel.heard('messagereceive').at(-1)).toMatchObject({ message: { text: 'Hello Daniel' } })

  const group = await sara.wait(sara.api.createGroup('Notes', null, [], 'note'))
  const state = page.featureState<{ notes: { rid: string; text: string; isDone: boolean }[] }>(group.id)
  state.subscribe(() => {})
  await sara.wait(page.notes.sendNoteMessage(group, 'buy milk', clock.now(), false))
  await vi.waitFor(() => expect(state.getState()?.notes).toMatchObject([{ text: 'buy milk', pending: false }]))
  // Only isDone is handed over. That the text is still 'buy milk' afterwards shows that the rest
  // of the note is kept.
  await sara.wait(page.notes.editNoteMessage(group, state.getState()!.notes[0]!.rid, { isDone: true }))
  await vi.waitFor(() => expect(state.getState()?.notes).toMatchObject([{ text: 'buy milk', isDone: true }]))
  const shown = texts(page)
  expect(shown).toEqual(expect.arrayContaining(['Hello Sara', 'Hello Daniel']))
  // This is never sent, so after the restart it can only come from what was kept on the device.
  page.conversation.type('half a sen')
  page.selectDialogPeer(null)
  page.close()

  // The network goes before the engine starts again, so everything that the second page shows has
  // to come from storage. Its messages are compared with the whole earlier list, including their
  // order.
  sara.stop()
  network.isOnline = false
  const later = await startPage(sara.start())
  later.selectDialogPeer(chat)
  await vi.waitFor(() => expect(texts(later)).toEqual(shown))
  expect(later.conversation.compose.getState().text).toBe('half a sen')
  const stored = later.featureState<{ notes: unknown[] }>(group.id)
  stored.subscribe(() => {})
  await vi.waitFor(() => expect(stored.getState()?.notes).toMatchObject([{ text: 'buy milk', isDone: true }]))
  later.selectDialogPeer(null)
  later.close()
})

test('settings made on another device hold here as soon as they are made', async () => {
  const { gateway } = await startService()
  const office = await new TestMessenger(gateway, clock).logIn(SARA)
  const phone = await new TestMessenger(gateway, clock).logIn(SARA)
  ends.push(
    () => office.stop(),
    () => phone.stop(),
  )
  await startPage(office)
  const { PreferencesStore } = await import('../account/preferences')
  // The value before the change is checked too, as the false below would prove nothing if the
  // setting had been off from the beginning.
  expect(PreferencesStore.getState().isSendByEnterEnabled).toBe(true)
  phone.api.changeSendByEnter(false)
  await clock.pass(1000)
  expect(PreferencesStore.getState().isSendByEnterEnabled).toBe(false)
})

test('what is changed without a connection leaves alone what another device changed meanwhile', async () => {
  const { gateway, network, phone, office, page } = await startTwoDevices()
  const group = await phone.wait(phone.api.createGroup('Notes', null, [], 'note'))
  const state = page.featureState<{ notes: { rid: string; text: string; isDone: boolean; pending: boolean }[] }>(group.id)
  state.subscribe(() => {})
  await phone.wait(page.notes.sendNoteMessage(group, 'call Omid', clock.now(), false))
  // Finds the note only under its first text and only when it is no longer pending, so the rid is
  // taken from a note that the service has answered for.
  const sent = () => state.getState()?.notes.find(({ text, pending }) => text === 'call Omid' && !pending)
  await vi.waitFor(() => expect(sent()).toBeDefined())
  const { rid } = sent()!

  network.isOnline = false
  gateway.cut()
  await clock.pass(1000)
  // Not awaited here, since the change can't reach the service before the network is back. The
  // promise is kept and awaited after that.
  const done = page.notes.editNoteMessage(group, rid, { isDone: true })
  // The office writes the whole note and says nothing of isDone. The result must have the new text
  // from here and isDone from the phone; if the phone sent its old copy as a whole, 'call Omid'
  // would come back.
  const note = { dataType: 'note', data: { text: 'call Omid at ten', date: String(clock.now()) } }
  await office.wait(office.api.editJsonMessage(group, rid, JSON.stringify(note)))
  network.isOnline = true
  await phone.wait(done, 60_000)
  await vi.waitFor(() =>
    expect(state.getState()?.notes).toContainEqual(expect.objectContaining({ rid, text: 'call Omid at ten', isDone: true })),
  )
  page.close()
})

test('what is changed without a connection is handed over by the next start', async () => {
  const { gateway, network, phone, office, page } = await startTwoDevices()
  const group = await phone.wait(phone.api.createGroup('Notes', null, [], 'note'))
  const follow = (from: typeof page) => {
    const state = from.featureState<{ notes: { rid: string; text: string; isDone: boolean; pending: boolean }[] }>(group.id)
    state.subscribe(() => {})
    // Compares only the beginning, so that the same search finds the note before and after the
    // office has added 'at ten' to it.
    return () => state.getState()?.notes.find(({ text, pending }) => text.startsWith('pay the printer') && !pending)
  }
  const before = follow(page)
  await phone.wait(page.notes.sendNoteMessage(group, 'pay the printer', clock.now(), false))
  await vi.waitFor(() => expect(before()).toBeDefined())

  network.isOnline = false
  gateway.cut()
  await clock.pass(1000)
  void page.notes.editNoteMessage(group, before()!.rid, { isDone: true })
  await clock.pass(1000)
  page.close()
  phone.stop()
  const note = { dataType: 'note', data: { text: 'pay the printer at ten', date: String(clock.now()) } }
  // The first page is closed by now, but its state can still be read and gives the rid. The edit
  // is made while the phone is stopped, so the phone can learn of it only after its next start.
  await office.wait(office.api.editJsonMessage(group, before()!.rid, JSON.stringify(note)))
  network.isOnline = true
  const after = follow(await startPage(phone.start()))
  await clock.pass(5000)
  await vi.waitFor(() => expect(after()).toMatchObject({ text: 'pay the printer at ten', isDone: true }))
  // The change must also be gone from the list that is kept for the next start, not just be
  // visible on the page.
  await vi.waitFor(() => expect(phone.api.preferencesGetString('item-changes')).toBeFalsy())
})

test('a text that could not be sent outlives its writer being invited to the group again', async () => {
  const { gateway, network, surroundings } = await startService()
  const sara = await new TestMessenger(gateway, clock).logIn(SARA)
  const daniel = await new TestMessenger(gateway, clock, { surroundings }).logIn(DANIEL)
  ends.push(
    () => sara.stop(),
    () => daniel.stop(),
  )
  const page = await startPage(daniel)
  const group = await sara.wait(sara.api.createGroup('Office', null, [daniel.api.getUid()], 'group'))
  await clock.pass(1000)
  page.selectDialogPeer(group)
  // Pairs each text with its state. What others wrote shows as 'unknown' here; of the texts below
  // only Daniel's own gets to 'error'.
  const texts = () => page.conversation.messages.getState().messages.map(({ content, state }) => 'text' in content && [content.text, state])
  sara.api.sendTextMessage(group, 'before')
  await clock.pass(1000)
  await vi.waitFor(() => expect(texts()).toContainEqual(['before', 'unknown']))
  network.isOnline = false
  gateway.cut()
  page.conversation.type('the minutes')
  page.conversation.sendText()
  await clock.pass(1000)
  // Has to be done before the network returns. Otherwise the text would reach the service while
  // Daniel is still a member, and nothing would be refused.
  await sara.wait(sara.api.kickMember(group.id, daniel.api.getUid()))
  network.isOnline = true
  await clock.pass(60_000)
  await vi.waitFor(() => expect(texts()).toContainEqual(['the minutes', 'error']))
  await sara.wait(sara.api.inviteMember(group.id, daniel.api.getUid()))
  sara.api.sendTextMessage(group, 'welcome back')
  await clock.pass(5000)
  await vi.waitFor(() => expect(texts()).toContainEqual(['welcome back', 'unknown']))
  await vi.waitFor(() => expect(texts()).toContainEqual(['before', 'unknown']))
  // Checked last and without waiting: the old and the new message of the group are both shown by
  // now, and the refused text, which the service never took, must still stand beside them.
  expect(texts()).toContainEqual(['the minutes', 'error'])
  page.close()
})

test('what was changed in an absence so long that everything is loaded anew is done on what others made of it meanwhile', async () => {
  const { gateway, network, phone, office, page } = await startTwoDevices()
  const group = await phone.wait(phone.api.createGroup('Notes', null, [], 'note'))
  const state = page.featureState<{ notes: { rid: string; text: string; pending: boolean }[] }>(group.id)
  state.subscribe(() => {})
  await phone.wait(page.notes.sendNoteMessage(group, 'call Omid', clock.now(), false))
  const sent = () => state.getState()?.notes.find(({ text, pending }) => text === 'call Omid' && !pending)
  await vi.waitFor(() => expect(sent()).toBeDefined())
  const { rid } = sent()!

  network.isOnline = false
  gateway.cut()
  await clock.pass(1000)
  void page.notes.editNoteMessage(group, rid, { isDone: true })
  const note = { dataType: 'note', data: { text: 'call Omid at ten', date: String(clock.now()) } }
  await office.wait(office.api.editJsonMessage(group, rid, JSON.stringify(note)))
  // Set while the phone is offline, so that the error meets its request for the difference once it
  // is connected again. The phone's engine restarts over this, which is what the wait on
  // phone.restarts is for.
  gateway.failNext('SEQUENCE_EXPIRED', GetDifference.header)
  network.isOnline = true
  await clock.until(() => phone.restarts > 0)
  page.close()
  phone.stop()
  // With the page's databases gone, the next page can't take the note from them. They are closed
  // before this, as IndexedDB holds a deletion back while a connection is open.
  const { deleteDatabases } = await import('../storage/database')
  await deleteDatabases()

  const next = await startPage(phone.start())
  await clock.pass(5000)
  const after = next.featureState<{ notes: unknown[] }>(group.id)
  after.subscribe(() => {})
  await vi.waitFor(() =>
    expect(after.getState()?.notes).toContainEqual(expect.objectContaining({ text: 'call Omid at ten', isDone: true })),
  )
  await vi.waitFor(() => expect(phone.api.preferencesGetString('item-changes')).toBeFalsy())
  next.close()
})

test('whoever is invited to a group again finds its items as the others left them, and changes these', async () => {
  const { gateway } = await startService()
  const sara = await new TestMessenger(gateway, clock).logIn(SARA)
  const daniel = await new TestMessenger(gateway, clock).logIn(DANIEL)
  ends.push(
    () => sara.stop(),
    () => daniel.stop(),
  )
  const page = await startPage(daniel)
  const { changeItem } = await import('../features/items')
  const group = await sara.wait(sara.api.createGroup('Office', null, [daniel.api.getUid()], 'workgroup'))
  await clock.pass(1000)
  const state = page.featureState<{ task: { rid: string; _title: string; _status: string }[] }>(group.id)
  state.subscribe(() => {})
  const rid = sara.api.createRandomId()
  // Each write carries the whole item with the status OPEN, so DONE at the end can only come from
  // Daniel's change.
  const write = (_title: string) => JSON.stringify({ dataType: 'task', data: { _title, _status: 'OPEN' } })
  sara.api.sendJsonMessage(group, write('one'), null, rid, null, null, null)
  await clock.pass(1000)
  const title = () => state.getState()?.task[0]?._title
  await vi.waitFor(() => expect(title()).toBe('one'))
  await sara.wait(sara.api.editJsonMessage(group, rid, write('two')))
  await vi.waitFor(() => expect(title()).toBe('two'))

  await sara.wait(sara.api.kickMember(group.id, daniel.api.getUid()))
  // Written while Daniel is out of the group. His page last showed 'two', so 'three' has to come
  // with the new invitation.
  await sara.wait(sara.api.editJsonMessage(group, rid, write('three')))
  await sara.wait(sara.api.inviteMember(group.id, daniel.api.getUid()))
  await clock.pass(5000)
  await vi.waitFor(() => expect(title()).toBe('three'))
  // Changes the status alone. Done on an outdated copy of the item, this would set the title back
  // to 'two', which the next line would notice.
  await daniel.wait(changeItem(group as never, rid, { _status: 'DONE' }))
  await vi.waitFor(() => expect(state.getState()?.task).toMatchObject([{ _title: 'three', _status: 'DONE' }]))
  page.close()
})

test('who wrote under an item without a network, while it was deleted, has the words back', async () => {
  const { gateway, network, surroundings } = await startService()
  const sara = await new TestMessenger(gateway, clock).logIn(SARA)
  const daniel = await new TestMessenger(gateway, clock, { surroundings }).logIn(DANIEL)
  ends.push(
    () => sara.stop(),
    () => daniel.stop(),
  )
  const page = await startPage(daniel)
  // Imported only after startPage, to get the very copy of the store that the page writes to. An
  // import at the top of the file would give another one, which stays as it was.
  const { ToldStore } = await import('../refusals')
  const group = await sara.wait(sara.api.createGroup('Questions', null, [daniel.api.getUid()], 'forum'))
  // Two items that differ only in their rid. The one that stays shows that words are given back
  // because their item is gone, and not because they were written offline.
  const [kept, deleted] = [sara.api.createRandomId(), sara.api.createRandomId()]
  for (const rid of [kept, deleted])
    sara.api.sendJsonMessage(group, '{"dataType":"subject","data":{"title":"Stairs","sort_key":"1"}}', null, rid, null, true, null)
  await clock.pass(1000)
  network.isOnline = false
  gateway.cut()
  await clock.pass(1000)
  daniel.api.sendTextMessage(group, 'Use oak', null, kept)
  daniel.api.sendTextMessage(group, 'Varnish it twice', null, deleted)
  sara.api.deleteMessage(group, deleted)
  await clock.pass(1000)
  network.isOnline = true
  await clock.pass(60_000)
  await vi.waitFor(() => expect(ToldStore.getState()).toContain('Varnish it twice'))
  // This comes after the wait for the other text, when the phone is connected and its waiting
  // texts have been dealt with. Asked earlier, it would hold without proving anything.
  expect(ToldStore.getState()).not.toContain('Use oak')
  page.close()
})

test('who wrote to a group without a network, while it was deleted, has the words back', async () => {
  const { gateway, network, surroundings } = await startService()
  const sara = await new TestMessenger(gateway, clock).logIn(SARA)
  const daniel = await new TestMessenger(gateway, clock, { surroundings }).logIn(DANIEL)
  ends.push(
    () => sara.stop(),
    () => daniel.stop(),
  )
  const page = await startPage(daniel)
  const { ToldStore } = await import('../refusals')
  const group = await sara.wait(sara.api.createGroup('Stairs', null, [daniel.api.getUid()], 'group'))
  await clock.pass(1000)
  network.isOnline = false
  gateway.cut()
  await clock.pass(1000)
  daniel.api.sendTextMessage(group, 'Use oak')
  daniel.api.sendTextMessage(group, 'Varnish it twice')
  await sara.wait(sara.api.deleteGroup(group.id))
  network.isOnline = true
  await clock.pass(60_000)
  // Both texts come back in one notice, in the order in which they were written and with an empty
  // line between them.
  await vi.waitFor(() => expect(ToldStore.getState()).toMatch(/Use oak\n\nVarnish it twice/))
  page.close()
})

test('what was changed in a new item comes back with it when the service refuses that, and is not called deleted', async () => {
  const { gateway, network, phone, page } = await startTwoDevices()
  const { ToldStore } = await import('../refusals')
  const { addItem, changeItem } = await import('../features/items')
  const group = await phone.wait(phone.api.createGroup('Stairs', null, [], 'project'))
  await clock.pass(1000)
  network.isOnline = false
  gateway.cut()
  await clock.pass(1000)
  // addItem gives the rid at once and the outcome later as sent, so the item can be changed before
  // the service has ever heard of it.
  const { rid, sent } = addItem(group, 'task', { _title: 'Saw the steps' })
  const changed = changeItem(group, rid, { _description: 'Oak, and dry' })
  // Collected right away, because both promises are rejected while the clock runs below, and a
  // rejection that nobody handles yet would be reported as an error of its own.
  const outcomes = Promise.allSettled([sent, changed])
  await clock.pass(1000)
  // The first message to be sent after the return is the new item itself. Once it is refused there
  // is nothing left to change, so the change has to fail along with it.
  gateway.failNext('NO_PERMISSION', SendMessage.header)
  network.isOnline = true
  await clock.pass(60_000)
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  // Compared as a whole, so a second notice saying that the item was deleted would fail here.
  expect(ToldStore.getState()).toBe('Not sent\n\nOak, and dry')
  page.close()
})

test('a new device begins at the first unread message, and finds the last read one just before it', async () => {
  const { gateway } = await startService()
  const daniel = await new TestMessenger(gateway, clock).logIn(DANIEL)
  const office = await new TestMessenger(gateway, clock).logIn(SARA)
  const group = await daniel.wait(daniel.api.createGroup('Office', null, [office.api.getUid()], 'group'))
  for (let n = 1; n <= 60; n++) daniel.api.sendTextMessage(group, `${n}`)
  await clock.pass(3000)
  // Index 19 is the twentieth text, '20'. Its rid leads from the messagesend event to the
  // messagesent event, whose date is used to mark how far Sara has read.
  const read = daniel.heard('messagesent').find(({ rid }) => rid === daniel.heard('messagesend')[19]!.rid)!
  // With everything up to '20' read, 60 - 20 = 40 texts are left unread.
  office.api.readMessages(group, String(read.date.getTime()), 40)
  await clock.pass(1000)
  // Logs in only now, so this device has heard none of the messages arrive and must ask the
  // service where reading stopped.
  const phone = await new TestMessenger(gateway, clock).logIn(SARA)
  ends.push(
    () => daniel.stop(),
    () => office.stop(),
    () => phone.stop(),
  )
  // Groups of other tests here have the same number.
  await (await import('../storage/database')).deleteDatabases()
  const page = await startPage(phone)
  await clock.pass(1000)
  page.selectDialogPeer(group)
  const texts = () => page.conversation.messages.getState().messages.map(({ content }) => ('text' in content ? content.text : ''))
  // Moves the clock a little before each check. Loading needs the engine's time as well as real
  // time, and with vi.waitFor alone the clock would stand still.
  const until = (check: () => void) =>
    vi.waitFor(async () => {
      await clock.pass(100)
      check()
    })
  await until(() => expect(texts()[0]).toBe('21'))
  page.conversation.loadMore('older')
  // Counted from the end, as it isn't known how many older texts a load brings. The unread ones,
  // '21' to '60', take the last 40 places, so the two places from -41 on hold '20' and '21', with
  // no gap or repetition between them.
  await until(() => expect(texts().slice(-41, -39)).toEqual(['20', '21']))
  page.selectDialogPeer(null)
  page.close()
})
