// @vitest-environment jsdom
import { ModalStore } from '../../../app/modals'
import 'fake-indexeddb/auto'
import '../../kit/testing'
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type JsGroup, type JsUser, type Operations } from '../../../api'
import type { Chat, ChatTarget } from '../../../app/chat/chat'
import { conversation, openThread, selectDialogPeer } from '../../../app/chat/conversation'
import { MessagesDB } from '../../../app/messages/database'
import type { UiMessage } from '../../../app/messages/message'
import { groupPeer, userPeer } from '../../../app/peers/peer'
import { getMessages, loadTexts } from '../../../app/texts'
import { ChatContext } from '../../conversation/chat-context'
import { show } from '../../kit/testing'
import { ComposeSection } from './section'

const ME = 1
/**
 * The person and the group share the number 12 on purpose: only the kind of peer keeps their
 * conversations apart.
 */
const ANNA = userPeer(12)
const COURSE = groupPeer(12)
/**
 * What was asked of the server, in order, one string for each call.
 */
const calls: string[] = []
let operations: object

beforeAll(() => loadTexts('en'))
beforeEach(() => {
  calls.length = 0
  const drafts = new Map<string, string>()
  // Only string arguments are written down, so numeric ids and objects don't show. An empty string
  // does: a caption taken away reads "caption|".
  const called =
    (name: string) =>
    (...args: unknown[]) => {
      calls.push([name, ...args.filter((arg) => typeof arg === 'string')].join('|'))
      return Promise.resolve()
    }
  // Delivers the value during the binding itself, so the user or group is known without waiting.
  const bound = (value: unknown) => (_: unknown, deliver: (value: unknown) => void) => {
    deliver(value)
    return { unbind() {} }
  }
  const anna = { id: 12, completeName: 'Anna', isBlocked: false, isBot: false, isDeleted: false } as JsUser
  const course = { id: 12, type: 'education', isMember: true, canSendMessage: true, members: [] } as unknown as JsGroup
  // Kept outside the hook so that a test can spread it and replace single operations.
  operations = {
    getUid: () => ME,
    getUser: () => anna,
    getGroup: () => course,
    bindUser: bound(anna),
    bindGroup: bound(course),
    getConversation: () => null,
    // Never settles, so whatever waits for the app to be ready doesn't run in these tests.
    onAppReady: () => new Promise(() => {}),
    onConversationClosed: () => {},
    onTyping: () => {},
    createExtBool: () => null,
    findMentions: () => null,
    loadDraft: ({ type }: { type: string }) => ({ parentId: '', rid: '', draft: drafts.get(type) ?? '' }),
    loadDraftWithParentId: (_: unknown, parent: string) => ({ parentId: parent, rid: '', draft: drafts.get(parent) ?? '' }),
    // A draft is kept under the parent id in a discussion and under the type of the peer
    // elsewhere, as the two loaders expect. The map is new for each test.
    saveDraft: ({ type }: { type: string }, draft: string, _: unknown, parent?: string) => void drafts.set(parent ?? type, draft),
    preferencesGetString: () => null,
    preferencesPutString: () => {},
    unblockUser: called('unblock'),
    joinGroup: called('join'),
    sendTextMessage: called('send'),
    editMessage: called('edit'),
    editDocumentMessage: called('caption'),
  }
  applyOperations(operations as unknown as Partial<Operations>)
  selectDialogPeer(ANNA)
})

// A field left over from the test before would make `getByTestId` find two and throw.
afterEach(cleanup)

const draw = (chat: Chat, target: ChatTarget) =>
  show(
    <MemoryRouter>
      <ChatContext value={chat}>
        <ComposeSection target={target} />
      </ChatContext>
    </MemoryRouter>,
    getMessages(),
  )

const field = () => screen.getByTestId<HTMLTextAreaElement>('compose-field')
/**
 * Replaces the whole text of the field; nothing is appended.
 */
const write = (text: string) => fireEvent.change(field(), { target: { value: text } })
/**
 * `more` comes last and so wins over the key code set here, which is how a test passes 229 for
 * Enter.
 */
const press = (key: string, more: object = {}) => fireEvent.keyDown(field(), { key, keyCode: key === 'Enter' ? 13 : 0, ...more })
const own = (content: object): UiMessage => ({ rid: '9', content, sender: { peer: userPeer(ME), title: 'Me' } }) as unknown as UiMessage

test('Enter sends what was typed as it was typed, but not while an input method composes', () => {
  draw(conversation, { peer: ANNA })
  write('  hello ')
  press('Enter', { isComposing: true })
  press('Enter', { keyCode: 229 })
  expect(calls).toEqual([])
  press('Enter')
  expect(calls).toEqual(['send|  hello '])
  expect(field().value).toBe('')
  // The zero-width non-joiner is no whitespace to `trim()`, yet a text of blanks and this sign
  // counts as empty: it isn't sent, and the field is cleared.
  write('  \u200c ')
  press('Enter')
  expect(calls).toHaveLength(1)
  expect(field().value).toBe('')
})

test('an edit stands beside the new text and ends without a request when nothing changed', () => {
  draw(conversation, { peer: ANNA })
  write('new')
  act(() => conversation.startEdit(own({ content: 'text', text: 'old' })))
  expect(field().value).toBe('old')
  press('Enter')
  expect(calls).toEqual([])
  // The new message written before the edit comes back once the edit ends.
  expect(field().value).toBe('new')

  // A blank text sends nothing either and leaves the edit open: the later "changed" still goes to
  // message 9 without another `startEdit`.
  act(() => conversation.startEdit(own({ content: 'text', text: 'old' })))
  write(' ')
  press('Enter')
  expect(calls).toEqual([])
  // Too long for one message: what was written stays.
  write('x'.repeat(4097))
  press('Enter')
  expect(calls).toEqual([])
  expect(field().value).toHaveLength(4097)
  expect(ModalStore.getState().info).toMatchObject({ isOpen: true, textId: 'modals.info.longMessage' })
  write('changed')
  press('Enter')
  expect(calls).toEqual(['edit|9|changed'])
  expect(field().value).toBe('new')
})

test('a caption can be taken away, and Escape leaves an edit', () => {
  draw(conversation, { peer: ANNA })
  const photo = own({ content: 'photo', preview: '', caption: { content: 'text', text: 'a lake' } })
  act(() => conversation.startEdit(photo))
  press('Escape')
  expect(conversation.compose.getState().editMessage).toBeNull()
  act(() => conversation.startEdit(photo))
  write('')
  // Unlike a blank text message, an empty caption is a valid edit, since the photo remains.
  press('Enter')
  expect(calls).toEqual(['caption|'])
})

test('a discussion has a text of its own, and its messages go there', () => {
  act(() => selectDialogPeer(COURSE))
  const target = { peer: COURSE, parentId: '5', receiverId: 20 }
  const thread = openThread(target)
  // Unmounted before the discussion is drawn, so there is one field at a time. Its text has to
  // outlive the component, as the check of the store at the end shows.
  const main = draw(conversation, { peer: COURSE })
  write('to all')
  main.unmount()
  draw(thread, target)
  expect(field().value).toBe('')
  write('to the teacher')
  press('Enter')
  // The parent and the receiver go along with the text; the receiver 20 arrives as a string, or it
  // wouldn't be listed.
  expect(calls).toEqual(['send|to the teacher|5|20'])
  expect(conversation.compose.getState().text).toBe('to all')
  thread.close()
})

test('members of a large group who are found later leave those in their places who could be chosen already', async () => {
  // jsdom has no `scrollIntoView`, and the mention list calls it on the active row.
  Element.prototype.scrollIntoView = () => {}
  let known = ['Omid Azad', 'Omid Zand']
  const mention = (title: string) => {
    // The sixth letter gives each person an id of his own: A is 65, K is 75 and Z is 90.
    const peer = { peer: userPeer(title.charCodeAt(5)), title, avatar: null, placeholder: null }
    return { peer, mentionText: title, mentionMatches: [{ start: 0, length: 2 }], secondText: null, secondMatches: [], isNick: false }
  }
  let answer = () => {}
  // Takes the resolve function out, so the test itself decides when the members arrive.
  const answered = new Promise<void>((resolve) => (answer = resolve))
  const loadMembers = async () => {
    await answered
    known = ['Omid Azad', 'Omid Karimi', 'Omid Zand']
    return { members: known }
  }
  const getGroup = () => ({ id: 12, type: 'group', members: [], asyncMembers: true })
  applyOperations({ ...operations, getGroup, loadMembers, findMentions: () => known.map(mention) } as unknown as Partial<Operations>)
  act(() => selectDialogPeer(COURSE))
  draw(conversation, { peer: COURSE })
  write('@om')
  // Moves from Azad to Zand, the second of the two known so far.
  press('ArrowDown')
  answer()
  // The pattern is needed because the row holds "Om" in bold apart from "id Karimi".
  await screen.findByText(/Karimi/)
  // In the new answer Karimi stands second. If the rows took that order and the index stayed,
  // Enter would choose him and not Zand.
  press('Enter')
  expect(field().value).toBe('@Omid Zand ')
})

// The group ends at "readOnly" and the channel at "notifications"; at both the unsent words are
// shown in a field that can't be changed.
test.each<[string, Partial<JsGroup>]>([
  ['group', { canSendMessage: false }],
  ['channel', { canEditAdmins: false }],
])('what somebody was writing in a %s stays in sight when he may only read there', (type, rights) => {
  const bindGroup = (_: unknown, deliver: (value: never) => void) => {
    deliver({ id: 12, type, isMember: true, canSendMessage: true, members: [], ...rights } as never)
    return { unbind() {} }
  }
  applyOperations({ ...operations, bindGroup, isNotificationsEnabled: () => true } as unknown as Partial<Operations>)
  act(() => selectDialogPeer(COURSE))
  // Written straight into the chat, because the foot drawn below has no field to type in.
  conversation.type('half an announcement')
  draw(conversation, { peer: COURSE })
  expect([field().value, field().readOnly]).toEqual(['half an announcement', true])
})

// The bot's row states `isBlocked: false` because `footOf` would take an info without that key for
// a group.
test.each<[string, Partial<JsUser & JsGroup>, ChatTarget, string, string]>([
  ['a blocked person is let in again', { isBlocked: true }, { peer: ANNA }, 'Unblock user', 'unblock'],
  ['a bot is asked to start', { isBlocked: false, isBot: true }, { peer: ANNA }, 'Start', 'send|/start'],
  ['a channel is joined', { type: 'channel', isMember: false }, { peer: COURSE }, 'Join', 'join'],
])('%s', async (_, info, target, label, call) => {
  const bound = (_: unknown, deliver: (value: never) => void) => {
    deliver({ id: 12, members: [], ...info } as never)
    return { unbind() {} }
  }
  applyOperations({ ...operations, bindUser: bound, bindGroup: bound } as unknown as Partial<Operations>)
  // Nobody has written there yet.
  await MessagesDB(target.peer.key).addPiece({ from: Number.NEGATIVE_INFINITY, to: Number.POSITIVE_INFINITY })
  act(() => selectDialogPeer(target.peer))
  conversation.showList()
  const isListThere = () => conversation.messages.getState().isLoaded
  // "start" is offered outside a discussion only when the chat is known to be empty, so the list
  // has to be loaded before the foot is drawn.
  await vi.waitUntil(isListThere)
  // Joining cuts "/g12" off this path and appends the id of the joined group, which gives
  // "/im/n5/g12" again.
  show(
    <MemoryRouter initialEntries={['/im/n5/g12']}>
      <ComposeSection target={target} />
    </MemoryRouter>,
    getMessages(),
  )
  fireEvent.click(await screen.findByText(label))
  // The button runs its action asynchronously, so the call may come after the click has returned.
  await vi.waitFor(() => expect(calls).toEqual([call]))
})
