// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { applyOperations, type JsGroup } from '../../../api'
import { emptyList } from '../../../app/chat/message-list'
import type { UiMessage } from '../../../app/messages/message'
import { groupPeer, userPeer } from '../../../app/peers/peer'
import { type MessagePlace, messageActions } from './message-actions'

/**
 * The own user's id. `message` takes sender 2 unless told otherwise, so a message is somebody
 * else's until ME is passed.
 */
const ME = 1
/**
 * What the replaced `Api.getGroup` answers. `canDelete` asks the Api for the group and doesn't use
 * the one in `MessagePlace`, so a case with a group needs it in both places.
 */
let shownGroup: JsGroup | null = null
// `canEdit` and `canDelete` read the user and the group through these. The closure sees each later
// assignment to `shownGroup`.
applyOperations({ getUid: () => ME, getGroup: () => shownGroup })

/**
 * Both peers have the id 12, so only their kind tells them apart.
 */
const ANNA = userPeer(12)
const TEAM = groupPeer(12)

/**
 * The casts allow a message with just a few fields. Its rid '9' is the one that `pinned` names.
 */
const message = (content: object, sender = 2, quote: object | null = null): UiMessage =>
  ({ rid: '9', content, sender: { peer: userPeer(sender) }, quote, reactions: [] }) as unknown as UiMessage
const text = { content: 'text', text: 'hello' }
const album = { content: 'json', dataType: 'album', data: {} }

/**
 * Turns the menu into one string of short names: 'contextmenu.messageItem.copy' becomes 'copy'.
 * Falsy entries stand for actions that aren't offered and are dropped, so an expected string
 * checks both the choice and the order.
 */
const names = (shown: UiMessage, { peer = ANNA, parentId = null as string | null, ...more }: object & Record<string, unknown> = {}) => {
  // Set anew on each call, or a case without a group would see that of the case before.
  shownGroup = (more.group as JsGroup | undefined) ?? null
  // `more` is spread last, so that a case can override `group` and `canWrite`. `peer` and
  // `parentId` travel in the chat's target instead.
  return messageActions({
    message: shown,
    chat: { target: () => ({ peer, parentId }), messages: { getState: () => emptyList } } as unknown as MessagePlace['chat'],
    group: null,
    canWrite: true,
    ...more,
  } as MessagePlace)
    .filter((command) => command)
    .map((command) => command || null)
    .map((command) => command?.textId?.replace(/^.*\./, ''))
    .join(' ')
}

/**
 * With `canEditAdmins` one may delete, pin and colour what others wrote.
 */
const admin = { type: 'group', canEditAdmins: true } as JsGroup
/**
 * The pin is kept in the group's ext as JSON text. It holds the rid '9' of the test messages,
 * which turns pinMessage into unpinMessage.
 */
const pinned = { ...admin, ext: { 'meta-pinned-message': '{"rid":"9","date":"5"}' } } as unknown as JsGroup

// All rows are worked out while this table is built, before the first test runs. Sharing
// `shownGroup` still works because `messageActions` checks the rights at once, not later when a
// command is run.
test.each([
  ["somebody's text", names(message(text)), 'reply copy forward delete'],
  ['an own text', names(message(text, ME)), 'reply edit copy colorSelect forward delete'],
  ['an own answer', names(message(text, ME, { isForward: false })), 'reply edit copy colorSelect forward delete'],
  ['a text sent on', names(message(text, ME, { isForward: true })), 'reply copy colorSelect forward delete'],
  ['one that the service refused', names({ ...message(text, ME), state: 'error' }), 'copy forward delete'],
  ['a clicked link', names(message(text), { link: 'a.ir' }), 'reply copy copyLink forward delete'],
  ['a photo', names(message({ content: 'photo', fileUrl: 'https://x/1' })), 'reply save forward delete'],
  ['a photo with words', names(message({ content: 'photo', fileUrl: '', caption: text })), 'reply copy forward delete'],
  ['a contact', names(message({ content: 'contact', phones: ['98912'], emails: [] }), { link: '98912' }), 'reply copy forward delete'],
  ['a document in a browser', names(message({ content: 'document', fileUrl: 'https://x/1' })), 'reply forward delete'],
  ['where one only reads', names(message(text), { canWrite: false }), 'copy forward delete'],
  ['for who runs the group', names(message(text), { peer: TEAM, group: admin }), 'reply copy pinMessage colorSelect forward delete'],
  ['the pinned one', names(message(text), { peer: TEAM, group: pinned }), 'reply copy unpinMessage colorSelect forward delete'],
  ['in a discussion', names(message(text), { peer: TEAM, group: admin, parentId: '5' }), 'reply copy colorSelect forward delete'],
  ["somebody's in a group", names(message(text), { peer: TEAM, group: { type: 'group' } }), 'reply copy forward'],
  ['an own one there', names(message(text, ME), { peer: TEAM, group: { type: 'group' } }), 'reply edit copy colorSelect forward delete'],
  [
    'a file that was sent with a request',
    names({ ...message({ content: 'document', fileUrl: '' }, ME), ext: { attachment: 'file' } }, { peer: TEAM, group: { type: 'form' } }),
    'reply forward',
  ],
  ["somebody's photos there", names(message(album), { peer: TEAM, group: { type: 'group' } }), 'reply forward'],
  ["somebody's photos among work", names(message(album), { peer: TEAM, group: { type: 'workgroup' } }), 'reply forward'],
  [
    "somebody's task",
    names(message({ content: 'json', dataType: 'task', data: {} }), { peer: TEAM, group: { type: 'workgroup' } }),
    'reply edit forward delete',
  ],
  ['something that happened', names(message({ content: 'service', text: 'joined' })), 'delete'],
])('%s', (_, found, expected) => {
  expect(found).toBe(expected)
})

test('with several selected, all of them are copied in their order, each below its writer', async () => {
  const writeText = vi.fn(async () => {})
  // jsdom has no clipboard of its own, so one is defined on its navigator.
  Object.defineProperty(navigator, 'clipboard', { configurable: true, value: { writeText } })
  const said = (title: string, words: string, sortDate: number) => {
    const one = message({ content: 'text', text: words })
    return { peer: ANNA, message: { ...one, sortDate, sender: { ...one.sender, title } } }
  }
  // Sara stands first but has the later `sortDate`, 2 against 1. The expected text starts with
  // Daniel, which shows that the date decides and not the order of selection.
  const selected = [said('Sara', "I'll help", 2), said('Daniel', 'Who comes?', 1)]
  const clearSelected = vi.fn()
  const chat = { target: () => ({ peer: ANNA }), messages: { getState: () => ({ ...emptyList, selected }) }, clearSelected }
  // The menu belongs to Sara's message, yet Copy must take both, as more than one is selected.
  const place = { message: selected[0]!.message, chat: chat as unknown as MessagePlace['chat'], group: null, canWrite: true }
  const copy = messageActions(place).find((command) => command && command.icon === 'Copy')
  if (copy) copy.run(document.body)
  // Nothing is awaited after `run`, so `copyText` has to reach the clipboard within the same turn.
  expect(writeText).toHaveBeenCalledWith("Daniel:\nWho comes?\n\nSara:\nI'll help")
  expect(clearSelected).toHaveBeenCalled()
})
