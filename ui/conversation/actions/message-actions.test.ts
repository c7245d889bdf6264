// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { applyOperations, type JsGroup } from '../../../api'
import { emptyList } from '../../../app/chat/message-list'
import type { UiMessage } from '../../../app/messages/message'
import { groupPeer, userPeer } from '../../../app/peers/peer'
import { type MessagePlace, messageActions } from './message-actions'

const ME = 1
let shownGroup: JsGroup | null = null
applyOperations({ getUid: () => ME, getGroup: () => shownGroup })

const ANNA = userPeer(12)
const TEAM = groupPeer(12)

const message = (content: object, sender = 2, quote: object | null = null): UiMessage =>
  ({ rid: '9', content, sender: { peer: userPeer(sender) }, quote, reactions: [] }) as unknown as UiMessage
const text = { content: 'text', text: 'hello' }
const album = { content: 'json', dataType: 'album', data: {} }

const names = (shown: UiMessage, { peer = ANNA, parentId = null as string | null, ...more }: object & Record<string, unknown> = {}) => {
  shownGroup = (more.group as JsGroup | undefined) ?? null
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

const admin = { type: 'group', canEditAdmins: true } as JsGroup
const pinned = { ...admin, ext: { 'meta-pinned-message': '{"rid":"9","date":"5"}' } } as unknown as JsGroup

test.each([
  ["somebody's text", names(message(text)), 'reply copy forward delete'],
  ['an own text', names(message(text, ME)), 'reply edit copy colorSelect forward delete'],
  ['an own answer', names(message(text, ME, { isForward: false })), 'reply edit copy colorSelect forward delete'],
  ['a text sent on', names(message(text, ME, { isForward: true })), 'reply copy colorSelect forward delete'],
  ['one that the service refused', names({ ...message(text, ME), state: 'error' }), 'copy forward delete'],
  ['a clicked link', names(message(text), { link: 'a.ir' }), 'reply copy copyLink forward delete'],
  ['a photo', names(message({ content: 'photo', fileUrl: 'https://x/1' })), 'reply save forward delete'],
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
