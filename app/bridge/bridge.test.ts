// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import Dexie from 'dexie'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { EntityEvent, JsGroup, JsUser, Operations } from '../../api'
import { localContent } from '../../engine/model/content/document'
import { contentFromApi } from '../../engine/model/content/factory'
import { localPhoto } from '../../engine/model/content/local-document'
import { type Message, makeMessage, messageJson } from '../../engine/model/message'
import * as service from '../../engine/schema'
import { toJson } from '../../engine/schema/forms'
import { MessageContentChanged } from '../../engine/schema/updates'
import type { Extent } from '../messages/database'
import type { UiMessage } from '../messages/message'
import { groupPeer, userPeer } from '../peers/peer'

// The records come from the engine's own writer, so these tests notice when its form changes.

const ME = 1
const OTHER = 2
/**
 * What kind of group a number stands for is decided by `getGroup` in `startPage`: 8 is a project,
 * any other number a group of notes. Messages lie in a database named by the peer's key, the items
 * made from them in one named by the bare number.
 */
const NOTES = groupPeer(7)
const PROJECT = groupPeer(8)
const CHAT = userPeer(OTHER)
const start = Date.UTC(2024, 0, 1)

const person = (id: number, completeName: string) =>
  ({ id, completeName, nick: null, avatar: null, placeholder: 'blue' }) as unknown as JsUser

const text = (words: string) => contentFromApi(service.TextMessage({ text: words, mentions: [] }))
/**
 * An item travels as a JSON message: `dataType` names its kind and `data` holds its fields. `more`
 * is spread last, so it can add fields or replace the ones given here.
 */
const note = (words: string, more = {}) =>
  contentFromApi(
    service.JsonMessage({ rawJson: JSON.stringify({ dataType: 'note', data: { text: words, date: start, sort_key: '5', ...more } }) }),
  )

type Values = { rid: bigint; content: object; senderId?: number; messageState?: 'PENDING' | 'SENT'; quote?: object; parentId?: bigint }
/**
 * The date follows from the rid, whose last six digits are added to `start` as milliseconds: rid
 * 331 is dated `start + 331`, and 5893274982374982371 is dated `start + 982371`. Tests about
 * places in a history count on this.
 */
const record = (values: Values): Message =>
  makeMessage({ date: start + Number(values.rid % 1000000n), senderId: OTHER, messageState: 'SENT', ...values } as Message)

type Told = 'messageload' | 'messagereceive' | 'messagesend' | 'messagechange'
/**
 * Leaves `message` null and hands the record over as text, so the page has to read what the
 * engine's writer made. The rid leaves the bigint here and goes on as decimal text.
 */
function event(content: Told, peer: typeof CHAT, message: Message): Extract<EntityEvent, { rawMessage: string; peer: unknown }> {
  const { rid, date, senderId } = message
  return { content, peer, rid: String(rid), senderId, date: new Date(date), message: null, rawMessage: messageJson(message) }
}

/**
 * Both outlive `startPage`, so a second page still finds the persons whom the first one loaded,
 * and `sent` goes on across a restart. `beforeEach` renews them for the next test.
 */
let users: Map<number, JsUser>
let sent: string[]
let closePage = () => {}

/** A page that has just been loaded, over what the device holds. */
async function startPage() {
  // Closes the databases of the page before, while its function for that is still at hand. What
  // the page held in memory goes with its modules; IndexedDB and `localStorage` stay, as at a real
  // reload.
  closePage()
  // From here on `import()` gives new copies of the modules, with nothing in their stores. A test
  // therefore imports what it needs after `startPage`, or it would look at the store of another
  // page. The static imports at the top keep their first copy.
  vi.resetModules()
  closePage = (await import('../storage/database')).closeDatabases
  const { applyOperations } = await import('../../api')
  const { setTexts } = await import('../texts')
  setTexts({ locale: 'en', appName: '', messages: {} }, 'en')
  // Stands in for the engine with what these tests reach. Calls that would go out to the service
  // are noted in `sent` as short texts, so a test can check what was asked, how often and in which
  // order.
  applyOperations({
    getUid: () => ME,
    getUser: (uid: number) => users.get(uid) ?? null,
    // Puts the person among `users` as well, so that `getUser`, which answers null for a stranger,
    // finds him from then on.
    loadAndGetUser: async (uid: number) => {
      const user = person(uid, `Person ${uid}`)
      users.set(uid, user)
      return user
    },
    getGroup: (id: number) => ({ id, type: id === PROJECT.id ? 'project' : 'note', members: [] }) as unknown as JsGroup,
    getFileUrl: async () => 'https://files/1',
    onAppReady: async () => {},
    loadMoreHistory: (peer: { id: number }, filter: unknown) => void sent.push(`load ${peer.id} ${JSON.stringify(filter)}`),
    dialogLastMessage: async (_: unknown, message: { rid: string }) => void sent.push(`last ${message.rid}`),
    // `push` returns the new length, which is at least 1, so this answers true for each edit.
    writeItem: async (_: unknown, rid: string, json: string) => sent.push(`edit ${rid} ${json}`) > 0,
    sendJsonMessage: (_: unknown, json: string, __: unknown, rid: string) => void sent.push(`send ${rid} ${json}`),
    // The rid of a new item is '99' each time, so a test can add one item at most before two share
    // a rid.
    createRandomId: () => '99',
    preferencesGetString: () => null,
    preferencesPutString: () => {},
  } as unknown as Partial<Operations>)
  const bridge = { ...(await import('./busy')), ...(await import('./events')), ...(await import('./updates')) }
  const { MessagesDB } = await import('../messages/database')
  const { featureState } = await import('../features/group-items')

  // Hands over all events without a pause and waits once at the end, so they can be worked through
  // together. A test that needs the first one finished before the second comes calls this twice.
  const hear = async (...events: EntityEvent[]) => {
    for (const one of events) bridge.onEntityEvent(one)
    await bridge.whenHandled()
  }
  /** What a view of the conversation shows. */
  const show = (peer: typeof CHAT, page?: number) => {
    const view = { messages: [] as UiMessage[], extent: null as Extent | null, news: [] as string[] }
    // Without `page` the spreads add nothing, and the view has no `addMessages`: it gets its whole
    // list through `setMessages`. With `page` it is a list that begins somewhere and grows.
    const binding = MessagesDB(peer.key).bindMessages({
      ...(page && { page }),
      setMessages: (messages, extent) => Object.assign(view, { messages, extent }),
      ...(page && {
        addMessages(more, extent, news) {
          // Keyed by rid, so a message that comes again replaces its older copy instead of
          // standing there twice. Sorting has to follow, since the messages that are added may be
          // older than those already shown.
          const all = new Map([...view.messages, ...more].map((message) => [message.rid, message]))
          view.messages = [...all.values()].sort((a, b) => a.sortDate - b.sortDate)
          view.extent = extent
          view.news.push(...news.map(({ rid }) => rid))
        },
      }),
      // Lays the changed parts over the one message and leaves its other fields as they are. For a
      // rid that isn't in the list nothing changes.
      setSingleMessage(rid, parts) {
        view.messages = view.messages.map((message) => (message.rid === rid ? { ...message, ...parts } : message))
      },
    })
    // Returns `view` itself with the binding added. A copy would keep the values of this moment,
    // since the callbacks go on writing to the first object.
    return Object.assign(view, { binding })
  }
  return { ...bridge, hear, show, MessagesDB, featureState }
}

/**
 * Content without a text appears by the name of its kind, which is how a message that can't be
 * read comes to stand as 'unsupported' in the expected lists.
 */
const texts = (messages: readonly UiMessage[]) => messages.map(({ content }) => ('text' in content ? content.text : content.content))

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {}) // databases that a test's end closes under late readers
  users = new Map([
    [ME, person(ME, 'Me')],
    [OTHER, person(OTHER, 'Other')],
  ])
  sent = []
  localStorage.clear()
})

afterEach(async () => {
  // Real functions come back first, so that closing and deleting don't run into a mocked IndexedDB
  // method that throws.
  vi.restoreAllMocks()
  closePage()
  // Clears the message databases, named by key, and the item databases, named by number. They are
  // closed by now, since an open connection can hold up a deletion.
  for (const name of [CHAT.key, NOTES.key, String(NOTES.id), PROJECT.key, String(PROJECT.id)]) await Dexie.delete(name)
})

test('a message and a note arrive, and are there after a restart without a network', async () => {
  const page = await startPage()
  const view = page.show(CHAT)
  const state = page.featureState<{ notes: { text: string; pending: boolean }[] }>(NOTES.id)
  // Subscribing stands for a view that shows the group. The listener is empty because the test
  // reads the state itself.
  state.subscribe(() => {})
  // A rid above 2^53, which a `number` could not hold exactly. The expected text below has all 19
  // digits, so the value must stay text or bigint the whole way.
  await page.hear(event('messagereceive', CHAT, record({ rid: 5893274982374982371n, content: text('hello') })))
  expect(view.messages[0]).toMatchObject({
    rid: '5893274982374982371',
    sender: { title: 'Other' },
    isOut: false,
    content: { text: 'hello' },
  })
  await page.hear(event('messagesend', NOTES, record({ rid: 8n, senderId: ME, messageState: 'PENDING', content: note('milk') })))
  await vi.waitFor(() => expect(state.getState()?.notes).toMatchObject([{ text: 'milk', pending: true }]))
  // Names `start + 9` as the time of sending, yet the note is expected to keep `start`, the date
  // in its own data. What changes is `pending`.
  await page.hear({ content: 'messagesent', peer: NOTES, senderId: ME, date: new Date(start + 9), rid: '8' })
  await vi.waitFor(() => expect(state.getState()?.notes).toMatchObject([{ rid: '8', pending: false, date: start }]))

  // The engine remembers what it has loaded and only announces the end.
  const next = await startPage()
  const later = next.show(CHAT)
  await later.binding.ready
  expect(texts(later.messages)).toEqual(['hello'])
  // The first page stored the note, and the event below brings no message with it. So the one note
  // that is expected can come from nowhere but the device.
  const stored = next.featureState<{ notes: unknown[] }>(NOTES.id)
  stored.subscribe(() => {})
  await next.hear({ content: 'loadcomplete', peer: NOTES, conductorId: '1' })
  await vi.waitFor(() => expect(stored.getState()?.notes).toHaveLength(1))
})

test('an item that somebody forwards is none of the group that has the same number', async () => {
  const page = await startPage()
  const state = page.featureState<{ notes: unknown[] }>(NOTES.id)
  state.subscribe(() => {})
  await page.hear(event('messagereceive', NOTES, record({ rid: 8n, content: note('milk') })))
  // Goes to the person whose id is 7, the same number as the group of notes. A page that went by
  // the number alone would put this item into the group's tables.
  await page.hear(event('messagereceive', userPeer(NOTES.id), record({ rid: 9n, content: note('forwarded') })))
  // Comes last on purpose: once 'bread' shows, the forwarded item before it has been worked
  // through, so its absence is no matter of time.
  await page.hear(event('messagereceive', NOTES, record({ rid: 10n, content: note('bread') })))
  await vi.waitFor(() => expect(JSON.stringify(state.getState())).toContain('bread'))
  expect(state.getState()?.notes).toMatchObject([{ text: 'bread' }, { text: 'milk' }])
})

test('a new note that is refused after a restart comes back to its writer with its words', async () => {
  const page = await startPage()
  const { ToldStore } = await import('../refusals')
  for (const [rid, words] of [
    [8n, 'milk'],
    [9n, 'two loaves'],
  ] as const) {
    await page.hear(event('messagesend', NOTES, record({ rid, senderId: ME, messageState: 'PENDING', content: note(words) })))
    // Brings no words along, as `message` is null. What the writer gets back has to come from the
    // page's own copy of the note.
    await page.hear({ content: 'messageerror', peer: NOTES, senderId: ME, rid: String(rid), message: null })
  }
  // Both texts in the order of their refusals: the second one joins the first and doesn't replace
  // it.
  expect(ToldStore.getState()).toMatch(/milk\s+two loaves/)
})

test('tables that fell behind are filled again from the stored messages', async () => {
  const page = await startPage()
  await page.hear(...[1n, 2n, 3n].map((rid) => event('messageload', NOTES, record({ rid, content: note(`note ${rid}`) }))))
  // Takes away the item tables alone. The messages stay under `NOTES.key`, so the next page has
  // them to fill the tables from.
  await Dexie.delete(String(NOTES.id))

  const next = await startPage()
  const state = next.featureState<{ notes: { text: string }[] }>(NOTES.id)
  state.subscribe(() => {})
  await vi.waitFor(() => expect(state.getState()?.notes.map(({ text }) => text)).toEqual(['note 1', 'note 2', 'note 3']))
})

test('after an update a task shows all that its message says, and what an older version kept of it is gone', async () => {
  const page = await startPage()
  const data = { _title: 'Dig', _budget: '90', member_user_ids: [OTHER] }
  const task = contentFromApi(service.JsonMessage({ rawJson: JSON.stringify({ dataType: 'task', data }) }))
  await page.hear(event('messageload', PROJECT, record({ rid: 1n, content: task })))
  // The database has to be closed before it is deleted and built again below in its older form.
  // The message itself stays in the other database.
  closePage()
  await Dexie.delete(String(PROJECT.id))
  const older = new Dexie(String(PROJECT.id))
  // The older form has its own table for tasks, with a key of two columns. The row put into it
  // knows just the title, so the budget and the members that are expected later can come only from
  // the stored message.
  older.version(1).stores({ project_tasks: '&[SENDER_USER_ID+RANDOM_ID]', filled: '&id' })
  await older.table('project_tasks').put({ SENDER_USER_ID: OTHER, RANDOM_ID: '1', TITLE: 'Dig' })
  // Even with this mark in place the next page has to fill the tables again; going by it would
  // leave the task without its budget and members.
  await older.table('filled').put({ id: 'items' })
  older.close()

  const next = await startPage()
  const state = next.featureState<{ tasks: object[] }>(PROJECT.id)
  state.subscribe(() => {})
  await vi.waitFor(() => expect(state.getState()?.tasks).toMatchObject([{ title: 'Dig', budget: '90', memberIds: [OTHER] }]))
  // Opened without declaring a version, Dexie takes the tables as they are on the disk, so the
  // check sees what is really left there.
  const now = await new Dexie(String(PROJECT.id)).open()
  expect(now.tables.map(({ name }) => name)).not.toContain('project_tasks')
  now.close()
})

test('an own change and a new item show at once, whatever the page still has to work through', async () => {
  const page = await startPage()
  const { addItem, changeItem } = await import('../features/items')
  const { default: code } = await import('../../features/notes/notes')
  await page.hear(event('messageload', NOTES, record({ rid: 1n, content: note('old') })))
  const state = page.featureState<{ notes: { text: string }[] }>(NOTES.id)
  state.subscribe(() => {})
  // Hides the outer `texts` within this test: here the words come from the notes in the state, not
  // from messages.
  const texts = () => state.getState()?.notes.map(({ text }) => text)
  await vi.waitFor(() => expect(texts()).toEqual(['old']))

  let goOn = () => {}
  // Taken before the spy replaces it. Inside the mock, `code.process` would be the spy and not the
  // work that is to go on.
  const { process } = code
  // Holds up the first call until `goOn` is called; later calls run the real function. This is the
  // work that the page still has before it while the person goes on editing.
  vi.spyOn(code, 'process').mockImplementationOnce(async (...all) => {
    await new Promise<void>((resolve) => (goOn = resolve))
    await process(...all)
  })
  // Not through `hear`, which waits until all is handled and so could hang on the call that is
  // held up.
  page.onEntityEvent(event('messagereceive', NOTES, record({ rid: 2n, content: note('theirs') })))
  await vi.waitFor(() => expect(texts()).toEqual(['old', 'theirs']))
  // The outcome of the edit is of no interest here, and the empty `catch` keeps a refusal from
  // failing the test from outside. What counts is that the text changes while `process` still
  // waits.
  changeItem(NOTES, '1', { text: 'own' }).catch(() => {})
  await vi.waitFor(() => expect(texts()).toEqual(['own', 'theirs']))
  addItem(NOTES, 'note', { text: 'new', date: start, sort_key: '5' })
  await vi.waitFor(() => expect(texts()).toEqual(['own', 'theirs', 'new']))
  goOn()
  await page.whenHandled()
  // Looks once more after the held work has ended: it began before the own change and must not lay
  // the older text over it.
  expect(texts()).toEqual(['own', 'theirs', 'new'])
})

test('items that are loaded anew stay in sight until all are here; only what is missing then was deleted', async () => {
  const page = await startPage()
  const load = (rid: bigint, words: string) => event('messageload', NOTES, record({ rid, content: note(words) }))
  await page.hear(load(1n, 'one'), load(2n, 'two'), load(3n, 'archived'))
  const state = page.featureState<{ notes: { text: string }[] }>(NOTES.id)
  state.subscribe(() => {})
  const shown: unknown[] = []
  const texts = () => state.getState()?.notes.map(({ text }) => text)
  await vi.waitFor(() => expect(texts()).toEqual(['one', 'two', 'archived']))
  // Subscribed only after the first filling, so the states in `shown` are those during the new
  // load. Each one is checked below for 'archived'; a list that was empty for a moment would fail
  // there.
  state.subscribe(() => shown.push(texts()))

  // With `comesBack` the items are to be loaded again, so all three stay in sight. Whether one was
  // deleted can be told only when the load has ended.
  await page.hear({ content: 'dialogdelete', peer: NOTES, keepsUnsent: true, comesBack: true })
  await page.hear(load(1n, 'ONE'))
  // Ends the main part of the history, in which 'ONE' came again. 'two' and 'archived' are both
  // missing now, but one of them is still on its way, so neither may go yet.
  await page.hear({ content: 'loadcomplete', peer: NOTES, conductorId: '' })
  // The archive comes last.
  const { ARCHIVE, loadIdOf } = await import('../history/load-status')
  // The archive has a load id of its own, and its end completes the whole. Now 'two' is the one
  // that didn't come again, and it is removed.
  await page.hear(load(3n, 'archived'), { content: 'loadcomplete', peer: NOTES, conductorId: loadIdOf(NOTES, ARCHIVE).id })
  await vi.waitFor(() => expect(texts()).toEqual(['ONE', 'archived']))
  expect(shown.filter((texts) => !(texts as string[]).includes('archived'))).toEqual([])
  // Emptied for good, nothing is waited for.
  await page.hear({ content: 'dialogdelete', peer: NOTES, keepsUnsent: false, comesBack: false })
  await vi.waitFor(() => expect(texts()).toEqual([]))
})

test('an edit that comes only as an update reaches the item, and keeps what nobody touched', async () => {
  const page = await startPage()
  const { changeItem } = await import('../features/items')
  await page.hear(event('messageload', NOTES, record({ rid: 1n, content: note('old', { colour: 'green', big: 1 }) })))
  const state = page.featureState<{ notes: { text: string }[] }>(NOTES.id)
  state.subscribe(() => {})

  // Changes one field and takes another away: null removes `big` from the item. `colour` isn't
  // named, so it has to be in the JSON that is sent, as the service gets the item whole.
  await changeItem(NOTES, '1', { text: 'new', big: null })
  // `writeItem` noted the edit as 'edit 1 ' and the JSON after it; cutting off these seven
  // characters leaves what was written.
  const json = sent[0]!.slice('edit 1 '.length)
  const data = { text: 'new', date: String(start), sort_key: '5', colour: 'green', _edit: expect.anything() }
  expect(JSON.parse(json)).toEqual({ dataType: 'note', data })
  expect(sent).toHaveLength(1)

  const peer = service.Peer({ type: 'GROUP', id: 7 })
  const message = service.JsonMessage({ rawJson: json })
  // Gives the page the same JSON back in the form in which the engine passes on an update. No
  // event with a whole record comes along, so the new text must be taken from this alone.
  page.onUpdate(toJson(MessageContentChanged, { ...MessageContentChanged({ peer, rid: 1n, message }), updateDate: 0 }))
  await page.whenHandled()
  await vi.waitFor(() => expect(state.getState()?.notes[0]?.text).toBe('new'))
})

test('of several edits that wait the last one is stored', async () => {
  const page = await startPage()
  await page.hear(event('messageload', CHAT, record({ rid: 1n, content: text('one') })))
  // Watches from here on, so the write that stored the message 'one' isn't among the calls that
  // are counted at the end.
  const written = vi.fn()
  page.MessagesDB(CHAT.key).watch(written)
  const peer = service.Peer({ type: 'PRIVATE', id: OTHER })
  // No wait between the three, so they pile up. The page then stores 'four' in a single write and
  // leaves out the two states that nobody would see.
  for (const words of ['two', 'three', 'four']) {
    const message = service.TextMessage({ text: words, mentions: [] })
    page.onUpdate(toJson(MessageContentChanged, { ...MessageContentChanged({ peer, rid: 1n, message }), updateDate: start }))
  }
  await page.whenHandled()
  const [row] = await page.MessagesDB(CHAT.key).getMessages(['1'])
  expect(row?.message).toMatchObject({ text: 'four' })
  expect(written).toHaveBeenCalledOnce()
})

test('a new item that was changed several times while it waited is stored once, as it is now', async () => {
  const page = await startPage()
  const written = vi.fn()
  page.MessagesDB(NOTES.key).watch(written)
  // Handed over without waiting, so the message isn't stored yet when the edits arrive. They have
  // to be laid over the waiting record and not over a row of the database.
  page.onEntityEvent(event('messagereceive', NOTES, record({ rid: 1n, content: note('one') })))
  const peer = service.Peer({ type: 'GROUP', id: NOTES.id })
  for (const [at, words] of ['two', 'three', 'four'].entries()) {
    const message = service.JsonMessage({ rawJson: JSON.stringify({ dataType: 'note', data: { text: words, date: start } }) })
    // `at` counts 0, 1, 2, so the edits are dated `start + 5` to `start + 7`. The stored row must
    // carry the date of the last one, along with the person who made it.
    const edit = { ...MessageContentChanged({ peer, rid: 1n, message, modifierUserId: OTHER }), updateDate: start + 5 + at }
    page.onUpdate(toJson(MessageContentChanged, edit))
  }
  await page.whenHandled()
  expect(written).toHaveBeenCalledOnce()
  const [row] = await page.MessagesDB(NOTES.key).getMessages(['1'])
  expect(row).toMatchObject({ updatedBy: OTHER, updateDate: start + 7 })
  const state = page.featureState<{ notes: { text: string }[] }>(NOTES.id)
  state.subscribe(() => {})
  await vi.waitFor(() => expect(state.getState()?.notes.map(({ text }) => text)).toEqual(['four']))
})

test('an edit reaches the item although the page ended between storing the message and the item', async () => {
  const before = await startPage()
  await before.hear(event('messageload', NOTES, record({ rid: 1n, content: note('old') })))
  const message = service.JsonMessage({ rawJson: JSON.stringify({ dataType: 'note', data: { text: 'new', date: start } }) })
  const edit = MessageContentChanged({ peer: service.Peer({ type: 'GROUP', id: 7 }), rid: 1n, message })
  // Writes the new content straight into the stored message, past the bridge. That is what a page
  // leaves behind when it ends after the message but before the item: the message says 'new', the
  // note still says 'old'.
  await before.MessagesDB(NOTES.key).updateMessages(['1'], { message: JSON.parse(toJson(MessageContentChanged, edit)).message })

  const page = await startPage()
  const state = page.featureState<{ notes: { text: string }[] }>(NOTES.id)
  state.subscribe(() => {})
  await vi.waitFor(() => expect(state.getState()?.notes[0]?.text).toBe('old'))
  // The engine tells the edit again, as it never counted as stored. The message already says the
  // same, so a page that skipped updates without a difference would leave the note at 'old' for
  // good.
  page.onUpdate(toJson(MessageContentChanged, { ...edit, updateDate: 9 }))
  await vi.waitFor(() => expect(state.getState()?.notes[0]?.text).toBe('new'))
})

test('a full device loses nothing: shown at once, and told again after a restart, since it never counted as stored', async () => {
  const page = await startPage()
  const view = page.show(CHAT)
  await view.binding.ready
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Each `put` fails as on a full disk, in whichever database it is tried. Reading still works.
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('no room', 'QuotaExceededError')
  })
  const [first, second] = [1n, 2n].map((rid) => event('messagereceive', CHAT, record({ rid, content: text(`message ${rid}`) })))
  await page.hear(first!, { content: 'loadcomplete', peer: CHAT, conductorId: '17' })
  expect(texts(view.messages)).toEqual(['message 1'])
  expect((await import('../notices')).NoticeStore.getState()).toMatchObject([{ textId: 'storage.full' }])
  const { getDialogStatus } = await import('../history/load-status')
  // The end of the load was told after a message that could not be stored. If it counted as
  // complete, nobody would load that message again.
  expect(getDialogStatus(CHAT, '17')).toMatchObject({ loadComplete: false, loadFailed: true })

  const stored = vi.fn()
  void page.whenStored().then(stored)
  await page.hear(event('messagereceive', CHAT, record({ rid: 3n, content: text('message 3') })))
  // One failure is enough to keep `whenStored` open, also for what comes after it. The engine
  // takes its end as leave to forget what it told, so ending now would lose message 1.
  expect(stored).not.toHaveBeenCalled()

  const next = await startPage()
  full.mockRestore()
  const later = next.show(CHAT)
  await next.hear(event('messageload', CHAT, record({ rid: 1n, content: text('message 1') })), second!)
  expect(texts(later.messages)).toEqual(['message 1', 'message 2'])
  // With room on the device this has to end; otherwise the test would run into its time limit
  // here.
  await next.whenStored()
})

test('a change that came while the device could not be read never counts as stored', async () => {
  const page = await startPage()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await page.hear(event('messagereceive', CHAT, record({ rid: 1n, content: text('message 1') })))
  await page.whenStored()
  // Reading fails for the one change below and works again before the next message comes, so it is
  // the lost change alone that can hold `whenStored` back.
  const broken = vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(() => {
    throw new DOMException('the disk is away', 'UnknownError')
  })
  page.onMessageUpdate({ content: 'update', peer: CHAT, rids: ['1'], fields: { isSeen: true } })
  await page.whenHandled()
  broken.mockRestore()
  const stored = vi.fn()
  void page.whenStored().then(stored)
  await page.hear(event('messagereceive', CHAT, record({ rid: 2n, content: text('message 2') })))
  expect(stored).not.toHaveBeenCalled()
})

test('items that came while their tables had fallen behind are there when the tables are filled again', async () => {
  const page = await startPage()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const hear = (rid: bigint, more = {}) => page.hear(event('messagereceive', NOTES, record({ rid, content: note(`note ${rid}`), ...more })))
  await hear(1n)
  const { openDatabase } = await import('../storage/database')
  const { notes } = openDatabase<{ notes: object }>({ notes: '&rid, text, date, isDone, sortKey, pending' }, String(NOTES.id))
  // The method is not the table's own but sits on its prototype, so the mock is set there. It
  // holds for other tables that share the prototype as well.
  const full = vi.spyOn(Object.getPrototypeOf(notes), 'bulkPut').mockImplementation(async () => {
    throw new DOMException('no room', 'QuotaExceededError')
  })
  await hear(2n)
  full.mockRestore()
  const stored = vi.fn()
  void page.whenStored().then(stored)
  await hear(3n)
  // Note 3 could be written again, but the tables still lack note 2. As long as they are behind,
  // nothing may count as stored.
  expect(stored).not.toHaveBeenCalled()
  // Somebody looks before the device is tried again.
  const state = page.featureState<{ notes: { text: string; pending: boolean }[] }>(NOTES.id)
  // Looking at the group fills the tables from the stored messages, and note 2 is among them
  // although its own write failed. After that `whenStored` can end as well.
  state.subscribe(() => {})
  await vi.waitFor(() => expect(state.getState()?.notes).toHaveLength(3))
  await hear(4n)
  await vi.waitFor(() => expect(state.getState()?.notes).toHaveLength(4))
  expect(stored).toHaveBeenCalled()
})

test('on a full disk a board shows what is done, and no longer what is deleted', async () => {
  const page = await startPage()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const task = (title: string) =>
    contentFromApi(service.JsonMessage({ rawJson: JSON.stringify({ dataType: 'task', data: { _title: title } }) }))
  const hear = (rid: bigint) => page.hear(event('messagereceive', PROJECT, record({ rid, content: task(`task ${rid}`) })))
  const state = page.featureState<{ tasks: { title: string }[] }>(PROJECT.id)
  state.subscribe(() => {})
  const shown = () => state.getState()?.tasks.map(({ title }) => title)
  await hear(1n)
  await vi.waitFor(() => expect(shown()).toEqual(['task 1']))
  const { items } = (await import('../storage/database')).openDatabase<{ items: object }>({ items: '&rid' }, String(PROJECT.id))
  vi.spyOn(Object.getPrototypeOf(items), 'bulkPut').mockImplementation(async () => {
    throw new DOMException('no room', 'QuotaExceededError')
  })
  // Neither this task nor the next can be written, so the board has to show them from memory,
  // along with task 1 from the tables.
  await hear(2n)
  await hear(3n)
  await vi.waitFor(() => expect(shown()).toContain('task 3'))
  // Task 1 was stored before the disk filled up. The state must not bring it back from there once
  // it is deleted.
  await page.hear({ content: 'messagedelete', peer: PROJECT, rids: ['1'], dates: [new Date(1)] })
  await vi.waitFor(() => expect(shown()).not.toContain('task 1'))
})

test('one damaged message neither vanishes nor takes others with it', async () => {
  const page = await startPage()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const view = page.show(CHAT)
  // The three bytes are no gzip stream, so unpacking them fails. The record around them is whole,
  // which makes this another kind of damage than the cut JSON of message 2.
  const packed = contentFromApi(service.JsonMessage({ rawJson: '', compress: 'gz', rawBytes: new Uint8Array([1, 2, 3]) }))
  await page.hear(
    event('messageload', CHAT, record({ rid: 1n, content: text('one') })),
    Object.assign(event('messageload', CHAT, record({ rid: 2n, content: text('two') })), { rawMessage: '{"rid":2,' }),
    event('messageload', CHAT, record({ rid: 3n, content: packed })),
    event('messageload', CHAT, record({ rid: 4n, content: text('four') })),
  )
  // Both damaged messages keep their places between the others, so the reader sees that something
  // was there.
  expect(texts(view.messages)).toEqual(['one', 'unsupported', 'unsupported', 'four'])
})

test('a damaged row of the database hides no other', async () => {
  const page = await startPage()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const rids = [1n, 2n, 3n, 4n, 5n]
  await page.hear(...rids.map((rid) => event('messageload', CHAT, record({ rid, content: text(`text ${rid}`) }))))
  // Four kinds of damage for rows 1 to 4: a peer that is gone, reactions that are no list, a list
  // with an empty entry, and an extension whose entry has no value. Row 5 stays whole. None of it
  // touches the text, so all five have to show.
  const damage = [{ peer: undefined }, { reactions: 'none' }, { reactions: [null] }, { ext: { items: [{ key: 'mark' }] } }]
  for (const [index, fields] of damage.entries()) await page.MessagesDB(CHAT.key).updateMessages([String(index + 1)], fields as never)
  const view = page.show(CHAT)
  await vi.waitFor(() => expect(texts(view.messages)).toEqual(rids.map((rid) => `text ${rid}`)))
})

test('what the device can no longer read comes again from the service', async () => {
  const page = await startPage()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const whole = [1n, 2n, 3n].map((rid) => event('messageload', CHAT, record({ rid, content: text(`text ${rid}`) })))
  await page.hear(...whole)
  await page.MessagesDB(CHAT.key).updateMessages(['1'], { message: null } as never)
  await page.MessagesDB(CHAT.key).updateMessages(['3'], { message: { header: 4, rawJson: '{"dataTy' } })
  const view = page.show(CHAT)
  await view.binding.ready
  // One request names both messages, and leaves out message 2, which can be read. Until the answer
  // comes they stand in the list as 'unsupported'.
  await vi.waitFor(() => expect(sent).toEqual([`load ${CHAT.id} {"loadMode":"forward","randomIds":["1","3"]}`]))
  expect(texts(view.messages)).toEqual(['unsupported', 'text 2', 'unsupported'])
  await page.hear(whole[0]!, whole[2]!)
  expect(texts(view.messages)).toEqual(['text 1', 'text 2', 'text 3'])
})

test('a list never waits for people and files, which come afterwards', async () => {
  const page = await startPage()
  const stranger = 77
  // The file's number is 2^53 + 1, which a `number` would round to 9007199254740992. The name has
  // two dots, and the expected extension 'jpg' is what follows the last one.
  const photo = contentFromApi(
    service.DocumentMessage({
      ...{ fileId: 9007199254740993n, accessHash: -5n, fileSize: 2048, name: 'sea.side.jpg', mimeType: 'image/jpeg' },
      ext: service.DocumentExPhoto({ w: 40, h: 30 }),
    }),
  )
  await page.hear(event('messageload', CHAT, record({ rid: 1n, senderId: stranger, content: photo })))
  const view = page.show(CHAT)
  await view.binding.ready
  // The first list shows an empty name and address instead of waiting. Sender 77 isn't among
  // `users`, so his name needs a request, as does the address of the file.
  expect(view.messages[0]).toMatchObject({
    sender: { title: '', peer: { key: 'u77' } },
    content: {
      content: 'photo',
      fileUrl: '',
      fileExtension: 'jpg',
      w: 40,
      fileReference: { fileId: '9007199254740993', accessHash: '-5' },
    },
  })
  await vi.waitFor(() =>
    expect(view.messages[0]).toMatchObject({ sender: { title: 'Person 77' }, content: { fileUrl: 'https://files/1' } }),
  )
})

test('a photo on its way is a photo, and is replaced by the one on the server', async () => {
  const page = await startPage()
  const view = page.show(CHAT)
  // Describes a file that still lies on the device, so the view shows it as uploading, but already
  // with its kind and its width of 4.
  const local = localContent(localPhoto({ fileName: 'a.jpg', fileDescriptor: 'file://1', fileSize: 10, w: 4, h: 3 } as never))
  await page.hear(event('messagesend', CHAT, record({ rid: 1n, senderId: ME, messageState: 'PENDING', content: local })))
  expect(view.messages[0]).toMatchObject({ state: 'pending', isOut: true, content: { content: 'photo', isUploading: true, w: 4 } })
})

test('deleting a message empties the quotes of it and brings back the message before', async () => {
  const page = await startPage()
  const view = page.show(CHAT)
  const peer = { peerType: 'PRIVATE' as const, peerId: OTHER }
  // A quote carries its own copy of the words. Deleting message 2 must empty this copy too, or the
  // deleted text could still be read in the answer.
  const quote = { peer, rid: 2n, uid: OTHER, senderName: '', content: text('two'), removed: false } as never
  await page.hear(
    event('messagereceive', CHAT, record({ rid: 1n, content: text('one'), quote })),
    event('messagereceive', CHAT, record({ rid: 2n, content: text('two') })),
  )
  expect(view.messages[0]!.quote).toMatchObject({ rid: '2', isForward: false, content: { text: 'two' } })
  await page.hear({ content: 'messagedelete', peer: CHAT, rids: ['2'], dates: [new Date(start + 2)] })
  expect(texts(view.messages)).toEqual(['one'])
  expect(view.messages[0]!.quote).toMatchObject({ isRemoved: true, content: null })
  // Message 1 is now the newest in the conversation, and the engine is told so for the dialog
  // list.
  expect(sent).toEqual(['last 1'])

  // What was never sent is nothing that the service could tell of.
  for (const rid of [3n, 4n]) {
    await page.hear(event('messagesend', CHAT, record({ rid, senderId: ME, messageState: 'PENDING', content: text('no') })))
    await page.hear({ content: 'messageerror', peer: CHAT, rid: String(rid) } as EntityEvent)
  }
  // Nobody looks at that conversation.
  const { NoticeStore } = await import('../notices')
  // Two refusals in the same conversation make one notice, not two. It names the person, as no
  // view of the conversation is open in which the messages could show it.
  expect(NoticeStore.getState()).toMatchObject([{ textId: 'message.notSentTo', values: { name: 'Other' } }])
  const { hasRefused } = await import('../../api/refused')
  expect([hasRefused(CHAT.key), hasRefused(NOTES.key)]).toEqual([true, false])
  const { whenSent } = await import('./outcomes')
  const ended = vi.fn()
  void whenSent('4').then(ended)
  await page.hear({ content: 'messagedelete', peer: CHAT, rids: ['4'], dates: [new Date(start + 4)] })
  // An answer may wait for a file that its writer takes back.
  expect(ended).toHaveBeenCalled()
  // Of what is left, message 3 is the newest by date, but it was refused and the service doesn't
  // know it. So the dialog gets message 1 a second time.
  expect(sent).toEqual(['last 1', 'last 1'])
})

test('an answer quotes what its message says by now, also where that is not on the device, or all comes once more', async () => {
  const page = await startPage()
  const view = page.show(CHAT)
  const quote = { peer: { peerType: 'PRIVATE', peerId: OTHER }, rid: 2n, uid: OTHER, senderName: '', content: text('two'), removed: false }
  const answer = event('messagereceive', CHAT, record({ rid: 3n, content: text('three'), quote }))
  const peer = service.Peer({ type: 'PRIVATE', id: OTHER })
  const message = service.TextMessage({ text: 'TWO' })
  const edit = toJson(MessageContentChanged, { ...MessageContentChanged({ peer, rid: 2n, message }), updateDate: 0 })
  // Two rounds with the same answer, whose quote still says 'two'. In the first the quoted message
  // isn't on the device, so the edit has only the quote to change. In the second it is there, and
  // the answer comes again with its old words; the quote must end at 'TWO' both times.
  for (const before of [[], [event('messageload', CHAT, record({ rid: 2n, content: text('TWO') }))]]) {
    await page.hear(...before, answer)
    page.onUpdate(edit)
    await page.whenHandled()
    expect(view.messages.find(({ rid }) => rid === '3')!.quote).toMatchObject({ content: { text: 'TWO' } })
  }
})

test('an own message that turns out to have arrived long ago says nothing of what was written after it', async () => {
  const page = await startPage()
  const view = page.show(CHAT, 20)
  await page.hear(event('messagesend', CHAT, record({ rid: 1n, senderId: ME, messageState: 'PENDING', content: text('did it arrive?') })))
  await page.hear({ content: 'messagesent', peer: CHAT, rid: '1', date: new Date(start + 1) } as EntityEvent)
  // Everything was loaded anew since, so the service has to be asked.
  expect(await view.binding.show('newest')).toBe(false)
})

test('a list begins anywhere in a history, grows at both ends and never jumps over what is missing', async () => {
  const page = await startPage()
  const message = (n: number) => record({ rid: BigInt(n), content: text(`${n}`) })
  // Loads the messages `from` to `to`, both included, and then tells which stretch of time is
  // complete with them. A null end stays null and means that the stretch is open: nothing is
  // missing on that side.
  const load = (from: number, to: number, stretch: { from: number | null; to: number | null }) =>
    page.hear(...Array.from({ length: to - from + 1 }, (_, index) => event('messageload', CHAT, message(from + index))), {
      ...{ content: 'loadprogress', peer: CHAT, value: 1, maximum: 1, isCollectionData: false, conductorId: '' },
      stretch: { from: stretch.from && start + stretch.from, to: stretch.to && start + stretch.to },
    })
  const view = page.show(CHAT, 20)
  // First and last text in the list, and whether the device holds more of the same piece on either
  // side.
  const ends = () => [texts(view.messages)[0], texts(view.messages).at(-1), view.extent?.hasOlder, view.extent?.hasNewer]
  expect(await view.binding.show('newest')).toBe(false)
  await load(300, 330, { from: 300, to: null })
  await load(100, 130, { from: 100, to: 130 })
  // Two pieces are on the device now, 100 to 130 and 300 onwards. `start + 50` lies in neither, so
  // there is nothing to show without asking the service.
  expect(await view.binding.show(start + 50)).toBe(false)
  expect(await view.binding.show(start + 110)).toBe(true)
  // A page of 20 from the piece that holds 110. It begins with 100, the first of the piece, and
  // ends with 119; 120 to 130 are still to come, hence `hasNewer`.
  expect(ends()).toEqual(['100', '119', false, true])
  // What is written meanwhile is news, but no part of this place.
  await page.hear(event('messagereceive', CHAT, message(331)))
  expect([...ends(), view.news]).toEqual(['100', '119', false, true, ['331']])
  // Asks for 50 and gets 11: the list stops at 130, where the piece ends. Going on with 300 would
  // hide that 131 to 299 are missing.
  await view.binding.loadMore('newer', 50)
  expect(ends()).toEqual(['100', '130', false, false])
  expect(view.extent?.piece).toEqual({ from: start + 100, to: start + 130 })

  // Touches the earlier piece at 130 and the later one at 300, so the three become one that
  // reaches from 100 to the newest message.
  await load(131, 299, { from: 130, to: 300 })
  await view.binding.loadMore('newer', 500)
  // 100 to 331 are 232 messages, with nothing left out. Now that the list reaches the newest,
  // message 332 joins it directly instead of being mere news.
  expect([view.messages.length, ...ends()]).toEqual([232, '100', '331', false, false])
  await page.hear(event('messagereceive', CHAT, message(332)))
  expect(texts(view.messages).at(-1)).toBe('332')

  // The next start finds the same places, also without a network.
  await page.whenStored()
  const next = await startPage()
  const later = next.show(CHAT, 20)
  expect(await later.binding.show(start + 200)).toBe(true)
  // The joined piece was stored with its open end, which shows as infinity. A page around 200 has
  // more of it on both sides.
  expect(later.extent).toEqual({ piece: { from: start + 100, to: Number.POSITIVE_INFINITY }, hasOlder: true, hasNewer: true })
})

test('a list that is shown while a page is being stored does not end with it', async () => {
  const page = await startPage()
  const view = page.show(CHAT, 50)
  const shown: Promise<boolean>[] = []
  // The answer was late, and the list takes what there is.
  page.MessagesDB(CHAT.key).watch(() => shown.push(view.binding.show('rest')))
  await page.hear(event('messageload', CHAT, record({ rid: 100n, content: text('the first unread one') })), {
    ...{ content: 'loadprogress', peer: CHAT, value: 1, maximum: 1, isCollectionData: false, conductorId: '' },
    stretch: { from: start + 100, to: start + 100 },
  })
  await Promise.all(shown)
  expect(texts(view.messages)).toEqual(['the first unread one'])
  // The stretch begins and ends at `start + 100`, so the piece is a single moment. The early
  // question must not leave the list with another extent than this one.
  expect(view.extent).toEqual({ piece: { from: start + 100, to: start + 100 }, hasOlder: false, hasNewer: false })
})

test('each item knows what was written under it', async () => {
  const page = await startPage()
  const { threadCount } = await import('../messages/threads')
  const counts = [threadCount(NOTES.key, '5'), threadCount(NOTES.key, '6')] as const
  const NONE = { messages: 0, unseen: 0, files: 0 }
  const show = (...expected: object[]) => vi.waitFor(() => expect(counts.map((count) => count.getState())).toEqual(expected))
  for (const count of counts) count.subscribe(() => {})
  // The spy lets calls through and counts them from here, after the subscriptions. The counts have
  // to follow the single changes; reading all messages under an item again for each one would be
  // slow.
  const readAll = vi.spyOn(page.MessagesDB(NOTES.key), 'getUnder')
  const under = (rid: bigint, more = {}) => event('messagereceive', NOTES, record({ rid, content: text('x'), parentId: 5n, ...more }))
  await page.hear(
    under(1n),
    under(2n, { senderId: ME }),
    under(3n, { seenByMeAt: start }),
    under(4n, { parentId: 6n }),
    under(9n, { parentId: undefined }),
  )
  // Under item 5 are messages 1, 2 and 3. Message 2 is the person's own and 3 has been seen, so
  // one is unseen. Message 4 belongs to item 6, and 9 has no parent and counts for neither.
  await show({ messages: 3, unseen: 1, files: 0 }, { messages: 1, unseen: 1, files: 0 })
  await page.hear({ content: 'messagedelete', peer: NOTES, rids: ['4'], dates: [new Date(start)] })
  await show({ messages: 3, unseen: 1, files: 0 }, NONE)
  expect(readAll).not.toHaveBeenCalled()
  // Deletes the messages of the whole group at once, with no event for a single one. The counts
  // still have to fall to zero.
  await page.MessagesDB(NOTES.key).delete()
  await show(NONE, NONE)
})
