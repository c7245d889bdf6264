// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type ConnectState, type JsDialog, type JsUser, type Operations } from '../../api'
import { LoadStore, loadIdOf, setDialogLoadProgress, startHistoryLoad } from '../history/load-status'
import { type Extent, MessagesDB } from '../messages/database'
import type { MessageRow, UiMessage } from '../messages/message'
import { endPage } from '../messages/pages'
import { groupPeer, userPeer } from '../peers/peer'
import { ToldStore } from '../refusals'
import { loadTexts } from '../texts'
import { deleteMessage, forwardMessage } from './chat'
import { conversation, openThread, selectDialogPeer } from './conversation'
import { setConversations } from './dialogs'
import { emptyList, getDisplayState, isNewest, mayMarkRead, reduceMessages, unreadAfter, unreadAmong } from './message-list'

const ME = 1
/**
 * Anna and the course have the number 12 in common on purpose: whatever is stored by number alone,
 * without the type, would mix the two up.
 */
const ANNA = userPeer(12)
const COURSE = groupPeer(12)
/**
 * Holds each recorded engine call as its name, a space and its arguments as JSON. The tests match
 * on the start of these strings and on their order.
 */
const calls: string[] = []
const drafts = new Map<string, { draft: string; rid: string }>()
/**
 * Lets the latest wait for the engine end. Each onAppReady makes a new promise and replaces this
 * function, so a test calls it again for each later step that waits.
 */
let ready: () => void = () => {}
let operations: Partial<Operations>

/**
 * Preferences lie in localStorage, so that they outlive a change of the operations within a test.
 * Null and an empty string both remove the key.
 */
const preferences = {
  bindConnectState: () => ({ unbind() {} }),
  preferencesGetString: (key: string) => localStorage.getItem(key),
  preferencesPutString: (key: string, value: string | null) => (value ? localStorage.setItem(key, value) : localStorage.removeItem(key)),
}

/**
 * The main chat has no parent, so its key ends in a space; a discussion's key ends in the parent's
 * rid.
 */
const draftKey = (peer: { type: string; id: number }, parent?: unknown) => `${peer.type}${peer.id} ${parent ?? ''}`

// The engine is built anew for each test, after the calls, drafts and preferences of the last one
// are cleared. A test that needs another behaviour applies its own operations over these, and the
// next test starts from here again.
beforeEach(() => {
  calls.length = 0
  drafts.clear()
  localStorage.clear()
  const called =
    (name: string) =>
    (...args: unknown[]) =>
      void calls.push(`${name} ${JSON.stringify(args)}`)
  operations = {
    getUid: () => ME,
    getUser: (id: number) => ({ id, completeName: `Person ${id}` }) as JsUser,
    getGroup: (id: number) => ({ id, type: 'education', members: [] }) as never,
    // Read by me up to 2: of rows dated by their rid, the third is thus the first unread one
    // wherever a test says nothing else.
    getConversation: () => ({ isLoaded: true, receiveDate: 3, readDate: 2, readByMeDate: 2 }),
    // The empty fields come first, so that a saved draft overrides them and a missing one leaves
    // an empty draft.
    loadDraft: (peer: never) => ({ parentId: '', draft: '', rid: '', ...drafts.get(draftKey(peer)) }),
    loadDraftWithParentId: (peer: never, parent: never) => ({ parentId: '', draft: '', rid: '', ...drafts.get(draftKey(peer, parent)) }),
    saveDraft: (peer: never, draft: string, rid: string, parent: never) =>
      void drafts.set(draftKey(peer, parent), { draft, rid: rid ?? '' }),
    ...preferences,
    onAppReady: () => new Promise<void>((done) => (ready = done)),
    createExtBool: (key: string, value: string) => ({ content: 'bool', key, value }),
    onTyping: () => {},
    // Each id is the same, which is why the tests can end any page under '1'.
    createRandomId: () => '1',
    prepareFile: async () => {},
    ...Object.fromEntries(
      ['sendTextMessage', 'sendVoiceMessage', 'onConversationOpen', 'onConversationClosed', 'readMessages', 'loadMoreHistory'].map(
        (name) => [name, called(name)],
      ),
    ),
  } as unknown as Partial<Operations>
  applyOperations(operations)
})

// The conversation is closed before the messages of both peers are deleted. The tests use the same
// rids again and again, so rows left behind would turn up in the next one.
afterEach(async () => {
  selectDialogPeer(null)
  for (const key of [ANNA.key, COURSE.key]) await MessagesDB(key).delete()
})

/**
 * A row's date is its rid times 1000, while read dates and sortDate are on the scale of the rid
 * itself: rid 3 has the date 3000 and is unread where things are read up to 2. Tests that need
 * another order or moment pass it in more.
 */
const row = (peer: typeof ANNA, rid: number, more: Partial<MessageRow> = {}): MessageRow => ({
  rid: String(rid),
  peer: { type: peer.type === 'group' ? 'GROUP' : 'PRIVATE', id: peer.id },
  senderUid: 12,
  date: rid * 1000,
  message: { header: 1, text: `text ${rid}` },
  isSeen: false,
  isSeenByMe: false,
  reactions: [],
  state: 'unknown',
  isArchived: false,
  views: 0,
  ...more,
})

const shown = (messages: readonly UiMessage[]) => messages.map(({ rid }) => rid)

test('a conversation opens from the device; the engine hears of it once it is ready', async () => {
  await MessagesDB(ANNA.key).addMessages(
    [1, 2, 3].map((rid) => row(ANNA, rid)),
    true,
  )
  drafts.set(draftKey(ANNA), { draft: 'half a', rid: '2' })
  selectDialogPeer(ANNA)
  await vi.waitFor(() => expect(shown(conversation.messages.getState().messages)).toEqual(['1', '2', '3']))
  // The third is the only one after what was read, and the draft finds the message that it answers.
  expect(conversation.messages.getState()).toMatchObject({ unreadId: '3' })
  expect(conversation.compose.getState()).toMatchObject({ text: 'half a', replySource: { rid: '2' } })
  // The list and the draft are there although ready has not been called: no recorded call may have
  // gone out before it.
  expect(calls).toEqual([])
  ready()
  await vi.waitFor(() => expect(calls.map((call) => call.split(' ')[0])).toEqual(['onConversationOpen']))
  // Only what lies before all that is here is asked for.
  conversation.loadMore('older')
  ready()
  // The oldest message here is rid 1, so the page is asked for backward from its date, 1000.
  await vi.waitFor(() => expect(calls.at(-1)).toMatch(/^loadMoreHistory .*{"loadMode":"backward","lastLoadedMessageDate":1000},false,/))
})

test('a single message that this device holds, such as an own one, is joined by those before it and after it', async () => {
  await MessagesDB(ANNA.key).addMessages([row(ANNA, 5)])
  // The piece says which stretch of time the device holds without gaps. Here it begins and ends at
  // the one message, so both sides of it are open.
  await MessagesDB(ANNA.key).addPiece({ from: 5000, to: 5000 })
  selectDialogPeer(ANNA)
  const { getState } = conversation.messages
  // Each poll lets the engine be ready again, since a page waits for it anew. Calls without a load
  // mode show up as undefined, which would make the comparison fail.
  const asked = (): (string | undefined)[] => {
    ready()
    return calls.map((call) => /"loadMode":"(\w+)"/.exec(call)?.[1])
  }
  await vi.waitFor(() => expect(getState().count).toBe(1))
  calls.length = 0
  conversation.loadMore('newer')
  conversation.loadMore('older')
  // Both directions are asked for at once, but only the newer page goes out. The older one follows
  // when the first has ended.
  await vi.waitFor(() => expect(asked()).toEqual(['forward']))
  endPage('1', true)
  await vi.waitFor(() => expect(asked()).toEqual(['forward', 'backward']))
})

test('a chat that this device has never held opens at its first unread message, however late the answer comes', async () => {
  const { getState } = conversation.messages
  // Reports its state within the binding itself, before the caller has got the object with unbind.
  const connecting = (deliver: (state: ConnectState) => void) => {
    deliver('connecting')
    return { unbind() {} }
  }
  // Then the list waits a moment only.
  applyOperations({ ...operations, bindConnectState: connecting })
  setConversations([{ peer: { peer: ANNA }, type: 'other', counter: 150, fullDate: new Date(152_000) } as unknown as JsDialog])
  selectDialogPeer(ANNA)
  // Nothing came in time, so the list shows what the device holds.
  await vi.waitFor(() => expect(getState().isLoaded).toBe(true))
  ready()
  // The conversation is read up to 2, so the first page runs forward from 2000 and not backward
  // from the newest message.
  await vi.waitFor(() => expect(calls.at(-1)).toMatch(/^loadMoreHistory .*{"loadMode":"forward","lastLoadedMessageDate":2000},false,/))
  // These are rids 3 to 52, and the piece reaches back to the read date 2000. Without that reach
  // there would be a gap between what was read and the first message here.
  await MessagesDB(ANNA.key).addMessages(Array.from({ length: 50 }, (_, index) => row(ANNA, index + 3)))
  await MessagesDB(ANNA.key).addPiece({ from: 2000, to: 52_000 })
  endPage('1', true)
  await vi.waitFor(() => expect(getState()).toMatchObject({ count: 50, unreadId: '3' }))
  // Only 50 of the 150 unread messages have come, so the end of this list is not the end of the
  // conversation.
  expect(isNewest(getState())).toBe(false)
  // The list of conversations is not cleared by beforeEach; left as it is, it would reach the next
  // tests.
  setConversations([])
})

test('what comes into a course while it is open is no news afterwards', async () => {
  const reads = () => calls.filter((call) => call.startsWith('readMessages')).length
  // Puts the course into the list with the given date of its latest message and a counter of 0, so
  // that only the date can tell that something came.
  const listed = (date: number) =>
    setConversations([{ peer: { peer: COURSE }, type: 'education', counter: 0, fullDate: new Date(date) } as unknown as JsDialog])
  selectDialogPeer(COURSE)
  ready()
  await vi.waitFor(() => expect(reads()).toBe(1))
  listed(2)
  await vi.waitFor(() => expect(reads()).toBe(2))
  // The same date again is no news, a later one is: together they make one more read, the third,
  // not two.
  listed(2)
  listed(3)
  selectDialogPeer(null)
  expect(reads()).toBe(3)
  // The course is closed by now, so a later message in it must not be marked as read, nor may
  // opening another conversation do so.
  listed(4)
  selectDialogPeer(ANNA)
  expect(reads()).toBe(3)
})

test('a course that a browser opens again by itself is read once somebody looks at it', async () => {
  const reads = () => calls.filter((call) => call.startsWith('readMessages')).length
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  setConversations([{ peer: { peer: COURSE }, type: 'education', counter: 4, fullDate: new Date(2) } as unknown as JsDialog])
  selectDialogPeer(COURSE)
  ready()
  await vi.waitFor(() => expect(calls.some((call) => call.startsWith('onConversationOpen'))).toBe(true))
  // The engine has already heard of the opening, so the missing read is due to the hidden page and
  // not to a wait.
  expect(reads()).toBe(0)
  visibility.mockRestore()
  // Restoring the property fires no event, so the test sends the one that a browser would send
  // when the page comes into sight.
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(reads()).toBe(1))
})

test('the chat of a group that shows its work first still begins with what was unread when the group was opened', async () => {
  await MessagesDB(COURSE.key).addMessages(
    [1, 2, 3].map((rid) => row(COURSE, rid)),
    true,
  )
  selectDialogPeer(COURSE)
  // The read date moves from 2 to 3 before the list is shown. The unread line must still stand
  // above rid 3, as at the opening, while readByMeDate already tells 3.
  conversation.setRead({ readByMeDate: 3, unreadCount: 0 })
  expect(conversation.messages.getState().isLoaded).toBe(false)
  conversation.showList()
  await vi.waitFor(() => expect(conversation.messages.getState()).toMatchObject({ count: 3, unreadId: '3', readByMeDate: 3 }))
})

test('what is typed in one place never turns up in another', async () => {
  selectDialogPeer(COURSE)
  conversation.type('to all')
  // Three places share this post: the discussion open to all, the one with receiver 20 and the one
  // with receiver 21. Parent and peer alone do not tell them apart.
  const lesson = { peer: COURSE, parentId: '5' }
  const toBob = openThread({ ...lesson, receiverId: 20 })
  toBob.type('only for Bob')
  const open = openThread({ ...lesson, isPublic: true })
  expect(open.compose.getState().text).toBe('')
  open.sendText('x'.repeat(5000))
  const sent = () => calls.filter((call) => call.startsWith('sendTextMessage'))
  // In a discussion a text is not cut into parts, so 5000 characters still make one call.
  expect(sent()).toHaveLength(1)
  // The mark is-public goes along only where there is a parent and the place is public. The last
  // argument, the receiver, is null here.
  expect(sent()[0]).toContain('"5",[{"content":"bool","key":"is-public","value":"true"}],true,null]')
  toBob.sendCommand('/start')
  // A command to one receiver has no mark and names the receiver as a string. The text typed for
  // Bob is neither sent nor emptied by it, as is seen below.
  expect(sent()[1]).toContain('"/start",null,"5",[],null,"20"]')
  toBob.close()
  open.close()
  expect(openThread({ ...lesson, receiverId: 21 }).compose.getState().text).toBe('')
  expect(openThread({ ...lesson, receiverId: 20 }).compose.getState().text).toBe('only for Bob')
  expect(conversation.compose.getState().text).toBe('to all')
  // The engine's drafts are kept by peer and parent and know no receiver. A text for one person
  // saved there could come back in front of another, so it must not be among them.
  expect(JSON.stringify([...drafts])).not.toContain('Bob')

  selectDialogPeer(ANNA)
  expect(conversation.compose.getState().text).toBe('')
  selectDialogPeer(COURSE)
  expect(conversation.compose.getState().text).toBe('to all')
})

test('a voice note says its length in milliseconds', async () => {
  selectDialogPeer(ANNA)
  // The length is given in seconds: 2.5004 is 2500.4 milliseconds and goes out as the whole number
  // 2500.
  await conversation.sendFile({ kind: 'voice', file: new File(['a'], 'voice.opus'), duration: 2.5004 })
  expect(calls.at(-1)).toMatch(/^sendVoiceMessage \[{[^}]*},2500,/)
})

test('an edit leaves the new text alone, and one that is refused is open again', async () => {
  const message = {
    rid: '9',
    content: { content: 'text', text: 'old' },
    sender: { peer: userPeer(ME) },
    isOut: true,
  } as unknown as UiMessage
  selectDialogPeer(ANNA)
  conversation.type('new message')
  conversation.startEdit(message)
  conversation.type('edited')
  selectDialogPeer(COURSE)
  // An edit belongs to its conversation. The course opens with an empty composer, and on return
  // both the new message and the edited text are back, each in its own field.
  expect(conversation.compose.getState()).toMatchObject({ text: '', editMessage: null })
  selectDialogPeer(ANNA)
  expect(conversation.compose.getState()).toMatchObject({ text: 'new message', editText: 'edited' })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // From here on the service refuses each edit at once, and the engine is never ready, so nothing
  // that waits for it can disturb the composer.
  applyOperations({
    ...preferences,
    getUid: () => ME,
    editMessage: () => Promise.reject(new Error('no connection')),
    getConversation: () => null,
    loadDraft: () => ({ draft: '', rid: '', parentId: '' }),
    saveDraft: () => {},
    onAppReady: () => new Promise(() => {}),
    onConversationClosed: () => {},
    getGroup: () => null,
  } as unknown as Partial<Operations>)
  // When this has ended, the refusal has been dealt with: the edit is open again with its text,
  // and the new message beside it is untouched.
  await conversation.saveEdit()
  const edited = { editText: 'edited', editMessage: { rid: '9' } }
  expect(conversation.compose.getState()).toMatchObject({ text: 'new message', ...edited })
  // Whoever has gone elsewhere meanwhile finds it on coming back.
  const saved = conversation.saveEdit()
  // Leaves before the refusal is dealt with. The edit must then not open in the course, which is
  // in front now, but is kept until Anna's conversation opens.
  selectDialogPeer(COURSE)
  await saved
  expect(conversation.compose.getState().editMessage).toBeNull()
  selectDialogPeer(ANNA)
  expect(conversation.compose.getState()).toMatchObject(edited)
  // Ends the edit, so that none waits for the later tests that open the same conversation.
  conversation.cancelEdit()
})

test('an answer or edit ends when its message is deleted, also by somebody else', async () => {
  await MessagesDB(ANNA.key).addMessages(
    [1, 2, 3].map((rid) => row(ANNA, rid)),
    true,
  )
  selectDialogPeer(ANNA)
  const { messages, compose } = conversation
  await vi.waitFor(() => expect(messages.getState().count).toBe(3))
  const [first, second, third] = messages.getState().messages
  conversation.type('well')
  conversation.openReply(second!)
  conversation.startEdit(third!)
  // The first message is neither answered nor edited, so deleting it must leave both as they are.
  await MessagesDB(ANNA.key).deleteMessages([first!.rid])
  expect(compose.getState()).toMatchObject({ replySource: second, editMessage: third })
  await MessagesDB(ANNA.key).deleteMessages([second!.rid, third!.rid])
  // The third message's text was never changed in the edit, so nothing is added to the composer
  // when it goes.
  expect(compose.getState()).toMatchObject({ text: 'well', replySource: null, editMessage: null })
  conversation.startEdit(first!)
  conversation.type('a better first')
  await MessagesDB(ANNA.key).addMessages([row(ANNA, 1)], true)
  await MessagesDB(ANNA.key).deleteMessages([first!.rid])
  // This edit did hold new words. They are not lost with the message but join the text below it,
  // on a line of their own.
  expect(compose.getState()).toMatchObject({ text: 'well\na better first', editMessage: null })
})

test('two conversations with one number have load records of their own, which outlive the page', () => {
  const filters = { loadMode: 'backward', justArchive: false } as const
  // The id depends on the filters alone, not on the peer or on the order in which the filters are
  // written. The peer comes in one level above, as the next checks show.
  expect(loadIdOf(ANNA, filters).id).toBe(loadIdOf(COURSE, { justArchive: false, loadMode: 'backward' }).id)
  // Stored records stand under these: they must never change.
  expect(loadIdOf(ANNA, { loadMode: 'backward' }).id).toBe('4127942334812274287')
  const { conductorId } = startHistoryLoad(ANNA, filters)
  setDialogLoadProgress(ANNA, 90, 60, conductorId)
  const loads = LoadStore.getState()
  // A progress of 100 does not end a load by itself: the record still says that it is loading.
  expect(loads.u12![conductorId]).toMatchObject({ loadProgress: 100, isLoading: true })
  // Records of a person stand under u and the number, those of a group under the bare number.
  // Twelve is both here, and only Anna's has an entry.
  expect(loads['12']?.[conductorId]).toBeUndefined()
  expect(JSON.parse(localStorage.getItem('dialogs-status-data')!).u12[conductorId].isLoading).toBe(true)
})

test('the badge counts each unread message once, muted conversations apart, and leaves out showcases', () => {
  const sent: unknown[] = []
  // Stands in for the desktop host and keeps the arguments of each message sent to it, among them
  // the counts of the badge.
  window.host = { platform: 'linux', keepOwn() {}, listen: () => () => {}, send: (_, args) => void sent.push(args) }
  const dialog = (id: number, counter: number, isNotificationsEnabled: boolean, type = 'group', parentId: number | null = null) =>
    ({ counter, isNotificationsEnabled, type, parentId, peer: { peer: userPeer(id) } }) as unknown as JsDialog
  // The network is a group with the number 5, the one that the parentId of the last two rows
  // points to.
  const network = { ...dialog(5, 9, true, 'network'), peer: { peer: groupPeer(5) } } as JsDialog
  const rows = [dialog(1, 2, true), dialog(2, 3, true, 'showcase'), dialog(3, 5, false), dialog(4, 7, false, 'showcase')]
  // The network's nine hold those of its group, not those of the network below it.
  setConversations([...rows, network, dialog(6, 9, true, 'project', 5), dialog(7, 20, true, 'network', 5)])
  // Counted are 2 of the first, 9 of the network and 20 of the network below it, which makes 31.
  // The 9 of the project are already in its network's, and the 3 of the showcase with
  // notifications stay out. The muted ones are 5 and 7, which makes 12.
  expect(sent).toEqual([{ count: 31, mutedCount: 12 }])
  delete window.host
})

test('ticks follow the dates up to which the other side received and read', () => {
  const own = { sender: { peer: userPeer(ME) }, isOut: true, state: 'sent', sortDate: 5 } as UiMessage
  // The message has the date 5. Read up to 4, it is only received; read up to 5, it is read, so
  // the date itself counts in.
  expect([4, 5].map((date) => getDisplayState(own, ME, 9, date))).toEqual(['received', 'read'])
  // A message still waiting to be sent stays so whatever the dates say, and one seen by a user who
  // did not write it has no ticks.
  expect(getDisplayState({ ...own, state: 'pending' }, ME, 9, 9)).toBe('pending')
  expect(getDisplayState(own, 2, 9, 9)).toBe('unknown')
})

/**
 * A stretch that covers all time, with nothing beyond either end.
 */
const all: Extent = { piece: { from: Number.NEGATIVE_INFINITY, to: Number.POSITIVE_INFINITY }, hasOlder: false, hasNewer: false }
/**
 * Takes its ends on the scale of the rids and stores them times 1000, as the pieces have them. It
 * keeps hasOlder and hasNewer false, so only the piece tells what is missing.
 */
const piece = (from: number, to: number): Extent => ({ ...all, piece: { from: from * 1000, to: to * 1000 } })
const message = (rid: number, sender = 12) =>
  ({ rid: String(rid), sortDate: rid, sender: { peer: userPeer(sender) }, isOut: sender === ME }) as UiMessage

test('the unread line stays where the list opened, whatever comes at both ends; a sent message takes its new place', () => {
  const opened = reduceMessages(
    { ...emptyList, readByMeDate: 4 },
    { type: 'MESSAGES_CHANGED', messages: [3, 4, 5, 6].map((rid) => message(rid)), extent: piece(3, 6) },
  )
  // Read up to 4, so the line stands above 5, the first later one.
  expect(opened).toMatchObject({ unreadId: '5', count: 4 })
  const more = reduceMessages(opened, { type: 'MESSAGES_ADDED', messages: [message(2), message(7)], extent: all, news: [] })
  expect(more).toMatchObject({ unreadId: '5', count: 6 })
  // The message is the same object as before, now second after rid 2: adding at the ends must not
  // rebuild those already there.
  expect(more.messages[1]).toBe(opened.messages[0])
  // Rid 3 moves from the date 3 to 11, behind 7. The list is put in order again by sortDate, not
  // by rid.
  const moved = reduceMessages(more, { type: 'SINGLE_MESSAGE_CHANGED', rid: '3', parts: { sortDate: 11 } })
  expect(shown(moved.messages)).toEqual(['2', '4', '5', '6', '7', '3'])
})

test('what is left unread is the counter of the conversation less what was read, also where most of it is not here', () => {
  const messages = [4, 5, 6].map((rid) => message(rid))
  const open = (extent: Extent) =>
    reduceMessages({ ...emptyList, readByMeDate: 4, unreadCount: 900 }, { type: 'MESSAGES_CHANGED', messages, extent })
  const far = open(piece(4, 6))
  // The piece begins at 4, where reading ended, so nothing is missing between. Up to 6, two of the
  // 900 have been read, which leaves 898.
  expect([mayMarkRead(far), unreadAfter(far, 4), unreadAfter(far, 6)]).toEqual([true, 900, 898])
  // One more is written, far from here.
  const news = reduceMessages(far, { type: 'MESSAGES_ADDED', messages: [], extent: far.extent, news: [message(99)] })
  // The new one makes 901, and 5 has been read, which leaves 900. It counts although it is not in
  // the list.
  expect(unreadAfter(news, 5)).toBe(900)
  // The list reaches the end: what is there counts.
  expect(unreadAfter(open({ ...all, piece: { from: 4000, to: Number.POSITIVE_INFINITY } }), 5)).toBe(1)
  // Between what was read and these, something is missing.
  expect(mayMarkRead(open(piece(5, 6)))).toBe(false)
  // Nothing is, where there are as many as are unread.
  const end = { ...all, piece: { from: 5000, to: Number.POSITIVE_INFINITY } }
  // Two messages are here, 5 and 6, and the piece begins after the read date 4. With a count of 2
  // these are all the unread ones; with 3 one must lie in the gap, so no line is drawn and nothing
  // may be marked as read.
  const [two, three] = [2, 3].map((unreadCount) =>
    reduceMessages({ ...emptyList, readByMeDate: 4, unreadCount }, { type: 'MESSAGES_CHANGED', messages: messages.slice(1), extent: end }),
  )
  expect([two, three].map((state) => [mayMarkRead(state!), state!.unreadId])).toEqual([
    [true, '5'],
    [false, null],
  ])
  // Whoever asks for the newest messages means it, once they are there.
  const choose = (extent: Extent) => mayMarkRead(reduceMessages(open(extent), { type: 'MESSAGES_CHOOSE_NEWEST' }))
  // Choosing the newest is not enough by itself: the first piece ends at 6, so the newest may not
  // be there yet. The second is open towards later, and there the choice takes effect.
  expect([choose(piece(5, 6)), choose({ ...all, piece: { from: 5000, to: Number.POSITIVE_INFINITY } })]).toEqual([false, true])
})

test('where nobody has told a date, the number of unread messages tells where they begin', () => {
  // The index serves as rid and date; rid 2 is an own message, the others are from somebody else.
  const messages = [12, 12, ME, 12, 12, 12].map((id, index) => message(index, id))
  const unreadId = (unreadCount: number) => {
    // Without a conversation there is no read date, so the counter is all that the line can be
    // drawn from.
    const opened = reduceMessages(emptyList, { type: 'BIND_DIALOG_PEER', conversation: null, unreadCount })
    return reduceMessages(opened, { type: 'MESSAGES_CHANGED', messages, extent: all }).unreadId
  }
  // Counting from the end, two unread ones begin at 4 and three at 3. With 40 the line still stops
  // at 3, since it does not go back past the own message at 2.
  expect([0, 2, 3, 40].map(unreadId)).toEqual([null, '4', '3', '3'])
})

test('a list that shows only some messages begins with the first of those that is unread', () => {
  // The others' are read up to 4; of a discussion, 2 and 5 were seen.
  const messages = [1, 2, 3, 4, 5, 6, 7].map((rid) => ({ ...message(rid, rid === 6 ? ME : 12), isSeenByMe: [2, 5].includes(rid) }))
  // Gives the unread line of the whole list and beside it the first unread one among those shown.
  const among = (isThread: boolean, ...rids: number[]) => {
    const state = reduceMessages({ ...emptyList, isThread, readByMeDate: 4 }, { type: 'MESSAGES_CHANGED', messages, extent: all })
    const shown = messages.filter(({ rid }) => rids.includes(Number(rid)))
    return [state.unreadId, unreadAmong(shown, state)]
  }
  // Here the date decides: 3 is read, 6 is an own message, so 7 is the first. Without 7 nothing
  // unread is shown, though the whole list still begins at 5.
  expect([among(false, 3, 6, 7), among(false, 3, 6)]).toEqual([
    ['5', '7'],
    ['5', null],
  ])
  // In a discussion each message's isSeenByMe decides instead of the date. So 1 is unread there
  // although it lies before 4; of 2, 3 and 7 the first is 3, and 2, 5 and the own 6 leave none.
  expect([among(true, 2, 3, 7), among(true, 2, 5, 6)]).toEqual([
    ['1', '3'],
    ['1', null],
  ])
})

test('older messages come from the device page by page, none twice and none left out, also where many share a moment', async () => {
  await MessagesDB(ANNA.key).addMessages(
    Array.from({ length: 400 }, (_, index) => row(ANNA, 1000 + index, { date: Math.ceil(index / 90) })),
    true,
  )
  selectDialogPeer(ANNA)
  const { messages } = conversation
  await vi.waitFor(() => expect(messages.getState().count).toBeGreaterThan(0))
  // The limit of 20 rounds only keeps the test from running on forever if hasOlder never turned
  // false.
  for (let page = 0; page < 20 && messages.getState().extent.hasOlder; page++) {
    const { count, extent } = messages.getState()
    conversation.loadMore('older')
    // A page may bring messages or only tell a new extent, so either one ends the wait.
    await vi.waitFor(() => expect(messages.getState().count > count || messages.getState().extent !== extent).toBe(true))
  }
  const rids = shown(messages.getState().messages)
  // The set shows that none of the 400 is missing, the length below that none is there twice.
  expect(new Set(rids).size).toBe(400)
  expect(rids).toHaveLength(400)
})

test('what waits to be sent stands below all that is sent, in the order of writing, and hides nothing unread', async () => {
  const messages = MessagesDB(ANNA.key)
  // By their dates, 3 to 5 would stand between 1 and 8. They are still pending, so they belong
  // below 8, and the unread line has to look past them to 8.
  const own = [3, 4, 5].map((rid) => row(ANNA, rid, { senderUid: ME, state: 'pending' }))
  await messages.addMessages([row(ANNA, 1), ...own, row(ANNA, 8)], true)
  selectDialogPeer(ANNA)
  const { getState } = conversation.messages
  await vi.waitFor(() => expect(shown(getState().messages)).toEqual(['1', '8', '3', '4', '5']))
  expect(getState().unreadId).toBe('8')
  for (const [index, { rid }] of own.entries()) {
    // They are sent one after another with dates from 9000 on, later than 8. The order must hold
    // after each step, also while some are sent and others still wait.
    await messages.updateMessages([rid], { date: 9000 + index, state: 'sent' })
    expect(shown(getState().messages)).toEqual(['1', '8', '3', '4', '5'])
  }
  await messages.addMessages([row(ANNA, 10)], true)
  expect(shown(getState().messages).at(-1)).toBe('10')
  selectDialogPeer(null)
  selectDialogPeer(ANNA)
  // Opened again, the list is read from the device and must give the same six messages and the
  // same line.
  await vi.waitFor(() => expect(getState()).toMatchObject({ count: 6, unreadId: '8' }))
})

test('a draft finds the message that it answers also far from where the list opens', async () => {
  await MessagesDB(ANNA.key).addMessages(
    Array.from({ length: 300 }, (_, index) => row(ANNA, index + 1)),
    true,
  )
  drafts.set(draftKey(ANNA), { draft: 'well', rid: '3' })
  selectDialogPeer(ANNA)
  // The list holds 100 of the 300 messages. The answered one has to be found whether or not it is
  // among them.
  await vi.waitFor(() => expect(conversation.messages.getState().count).toBe(100))
  await vi.waitFor(() => expect(conversation.compose.getState()).toMatchObject({ text: 'well', replySource: { rid: '3' } }))
})

test('an edit under way outlives an opening where no message has come yet', async () => {
  const message = {
    rid: '9',
    content: { content: 'text', text: 'old' },
    sender: { peer: userPeer(ME) },
    isOut: true,
  } as unknown as UiMessage
  selectDialogPeer(ANNA)
  conversation.startEdit(message)
  conversation.type('edited')
  selectDialogPeer(null)
  selectDialogPeer(ANNA)
  // The device holds no message here, so rid 9 is nowhere to be found. An empty list must not be
  // taken as proof that the message was deleted.
  await vi.waitFor(() => expect(conversation.messages.getState().isLoaded).toBe(true))
  expect(conversation.compose.getState()).toMatchObject({ editText: 'edited', editMessage: { rid: '9' } })
  // Where nothing was changed yet, what is written on return is a message of its own.
  conversation.type('old')
  selectDialogPeer(null)
  selectDialogPeer(ANNA)
  expect(conversation.compose.getState().editMessage).toBeNull()
})

test('a reaction shows at once, and goes again when it is refused', async () => {
  await MessagesDB(ANNA.key).addMessages([row(ANNA, 1, { reactions: [{ code: '👍', users: [12] }] })], true)
  selectDialogPeer(ANNA)
  const { getState } = conversation.messages
  await vi.waitFor(() => expect(getState().count).toBe(1))
  const given = () => getState().messages[0]!.reactions.map(({ reaction, uids }) => `${reaction}${uids}`)
  let refuse = () => {}
  const asked: string[] = []
  applyOperations({
    ...preferences,
    getUid: () => ME,
    saveDraft: () => {},
    onConversationClosed: () => {},
    // Only the praying hands wait until the test refuses them; other reactions are taken at once.
    // Thus a refusal can come after later clicks.
    addReaction: (_: unknown, _rid: unknown, emoji: string) => {
      asked.push(`+${emoji}`)
      return emoji === '🙏' ? new Promise((_, reject) => (refuse = () => reject(new Error('no')))) : Promise.resolve()
    },
    removeReaction: async (_: unknown, _rid: unknown, emoji: string) => void asked.push(`-${emoji}`),
  } as unknown as Partial<Operations>)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const react = (emoji: string) => conversation.react(getState().messages[0]!, emoji)
  void react('👍')
  const refused = react('🙏')
  // Checked before anything is awaited: both reactions show while their requests are still under
  // way.
  expect(given()).toEqual(['👍12,1', '🙏1'])
  // The own thumb is set by now, so the same call takes it back.
  void react('👍')
  expect(given()).toEqual(['👍12', '🙏1'])
  refuse()
  await refused
  // The refusal takes away only its own reaction. It works on the reactions as they are now;
  // putting back those from before the click would bring the own thumb back too.
  expect(given()).toEqual(['👍12'])
  expect(asked).toEqual(['+👍', '+🙏', '-👍'])
})

test('an emoji that programs write in two ways is one reaction, and is taken back as it was given', async () => {
  // The same heart, with and without the variation selector U+FE0F. User 13 has given both forms.
  const reactions = [
    { code: '\u2764\ufe0f', users: [12, 13] },
    { code: '\u2764', users: [ME, 13] },
  ]
  await MessagesDB(ANNA.key).addMessages([row(ANNA, 1, { reactions })], true)
  selectDialogPeer(ANNA)
  const { getState } = conversation.messages
  await vi.waitFor(() => expect(getState().count).toBe(1))
  const removeReaction = vi.fn(async (..._: unknown[]) => {})
  applyOperations({
    ...preferences,
    getUid: () => ME,
    saveDraft: () => {},
    onConversationClosed: () => {},
    removeReaction,
  } as unknown as Partial<Operations>)
  // Both forms become one reaction in which 13 counts once. It is written as the own user gave it,
  // without the selector.
  expect(getState().messages[0]!.reactions).toEqual([{ isOwnSet: true, reaction: '\u2764', uids: [12, 13, ME] }])
  await conversation.react(getState().messages[0]!, '\u2764\ufe0f')
  // The click came with the selector, but the third argument is the form that was given: the
  // request names the reaction found on the message, not the one clicked.
  expect(removeReaction.mock.lastCall?.[2]).toBe('\u2764')
})

test('what is refused shows as it was also where its conversation was opened again meanwhile', async () => {
  await MessagesDB(ANNA.key).addMessages([row(ANNA, 1)], true)
  const open = async () => {
    selectDialogPeer(ANNA)
    await vi.waitFor(() => expect(getState().count).toBe(1))
  }
  const { getState } = conversation.messages
  const shown = () => getState().messages[0]!.content
  let refuse = () => {}
  await open()
  applyOperations({
    ...preferences,
    getUid: () => ME,
    getUser: (id: number) => ({ id, completeName: `Person ${id}` }),
    getGroup: () => null,
    getConversation: () => null,
    loadDraft: () => ({ draft: '', rid: '', parentId: '' }),
    saveDraft: () => {},
    onAppReady: () => new Promise(() => {}),
    onConversationClosed: () => {},
    editMessage: () => new Promise((_, reject) => (refuse = () => reject(new Error('no')))),
  } as unknown as Partial<Operations>)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  conversation.startEdit(getState().messages[0]!)
  // Not awaited, since the edit stays under way until refuse is called. The new text shows
  // already.
  const saved = conversation.saveEdit('better')
  selectDialogPeer(COURSE)
  await open()
  // The conversation has been closed and opened again, and the edit that is still under way shows
  // here too.
  expect(shown()).toMatchObject({ text: 'better' })
  refuse()
  await saved
  // The refused edit began in the earlier opening, so it does not change this list directly. The
  // message is drawn again from the device, which takes a moment, hence the wait.
  await vi.waitFor(() => expect(shown()).toMatchObject({ text: 'text 1' }))
})

test('nothing is said of an edit that is refused because its writer has deleted the message since', async () => {
  await MessagesDB(ANNA.key).addMessages([row(ANNA, 1, { state: 'pending' })], true)
  const { messages, compose } = conversation
  selectDialogPeer(ANNA)
  await vi.waitFor(() => expect(messages.getState().count).toBe(1))
  let refuse = () => {}
  applyOperations({
    ...preferences,
    saveDraft: () => {},
    onConversationClosed: () => {},
    editMessage: () => new Promise((_, reject) => (refuse = () => reject({ tag: 'MESSAGE_NOT_FOUND' }))),
    deleteMessage: () => {},
  } as unknown as Partial<Operations>)
  conversation.startEdit(messages.getState().messages[0]!)
  const saved = conversation.saveEdit('better')
  // Deleting also removes the kept request of the edit, so that it is not sent again for a message
  // that is gone.
  deleteMessage(ANNA, '1', true)
  expect(localStorage.getItem('own-requests')).toBeNull()
  // The engine's deleteMessage does nothing here, so the test removes the row itself.
  await MessagesDB(ANNA.key).deleteMessages(['1'])
  refuse()
  await saved
  // Neither the edit nor its words come back, unlike for an edit refused while its message is
  // still there.
  expect(compose.getState()).toMatchObject({ text: '', editMessage: null })
})

test('what was written in a refused edit stays in sight while another one is open', async () => {
  // The refusal is told in words, so the texts must be loaded first.
  await loadTexts('en')
  await MessagesDB(ANNA.key).addMessages([row(ANNA, 1), row(ANNA, 2)], true)
  const { messages, compose } = conversation
  selectDialogPeer(ANNA)
  await vi.waitFor(() => expect(messages.getState().count).toBe(2))
  let refuse = () => {}
  applyOperations({
    ...preferences,
    saveDraft: () => {},
    onConversationClosed: () => {},
    editMessage: () => new Promise((_, reject) => (refuse = () => reject(new Error('no')))),
  } as unknown as Partial<Operations>)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const [first, second] = messages.getState().messages
  conversation.startEdit(first!)
  const saved = conversation.saveEdit('half an hour of words')
  // A second edit takes the place in which the refused one would open again.
  conversation.startEdit(second!)
  conversation.type('another one')
  refuse()
  await saved
  expect(compose.getState()).toMatchObject({ editText: 'another one', editMessage: { rid: '2' } })
  // Since the composer is taken, the refused words are shown in the notice instead, where they can
  // still be copied.
  expect(ToldStore.getState()).toContain('half an hour of words')
  conversation.cancelEdit()
})

test('a list that still asks for more when its conversation has closed does no harm', () => {
  const thread = openThread({ peer: ANNA, parentId: '5' })
  thread.close()
  expect(() => thread.loadMore('older')).not.toThrow()
})

test('whoever sends on a post reads that it is from the channel, as the others do', async () => {
  await MessagesDB(ANNA.key).addMessages([row(ANNA, 1)], true)
  selectDialogPeer(ANNA)
  await vi.waitFor(() => expect(conversation.messages.getState().count).toBe(1))
  const [message] = conversation.messages.getState().messages
  const sent = vi.fn()
  // Makes the peer of the forwarded message a group of the given type with the name News; the
  // other operations stay as beforeEach set them.
  const of = (type: string) => ({ getGroup: () => ({ type, name: 'News' }), forwardMessage: sent }) as unknown as Partial<Operations>
  for (const type of ['group', 'channel']) {
    applyOperations({ ...operations, ...of(type) })
    forwardMessage(ANNA, { message: message!, peer: groupPeer(5) })
  }
  // From a group the forwarded message names the person who wrote it, from a channel the channel
  // itself.
  expect(sent.mock.calls.map(([, , { sender }]) => sender.title)).toEqual(['Person 12', 'News'])
})
