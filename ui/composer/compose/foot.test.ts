/*
 * Checks `footOf` against a table of users and groups, each with the options of the conversation
 * and the foot expected for it. The builders make a plain person and a plain member, and a row
 * changes only what its case is about.
 */
import { expect, test } from 'vitest'
import { applyOperations, type JsGroup, type JsUser } from '../../../api'
import { type FootOptions, footOf } from './foot'

const ME = 1
// The guest row rests on this: its member carries the same id that `getUid` returns here.
applyOperations({ getUid: () => ME })

/**
 * `isBlocked` has to be present even when false, because `footOf` tells a user from a group by
 * that key alone.
 */
const user = (more: Partial<JsUser> = {}) => ({ id: 2, isBlocked: false, isBot: false, isDeleted: false, ...more }) as JsUser
const group = (more: Partial<JsGroup> = {}) =>
  ({ id: 2, type: 'group', isMember: true, canSendMessage: true, canEditAdmins: false, members: [], ...more }) as unknown as JsGroup
const asGuest = [{ isGuest: true, peerInfo: { peer: { id: ME } } }] as unknown as JsGroup['members']

// Some rows fix the order of the checks. The blocked bot in an empty chat would also fit "start",
// but blocking is asked first; the deleted channel would also fit "join", but deletion goes before
// membership.
test.each<[string, JsUser | JsGroup | null, FootOptions, ReturnType<typeof footOf>]>([
  ['nobody yet', null, {}, null],
  ['a person', user(), {}, 'composer'],
  ['a blocked bot', user({ isBlocked: true, isBot: true }), { isEmpty: true }, 'unblock'],
  ['a bot before the first message', user({ isBot: true }), { isEmpty: true }, 'start'],
  ['a bot afterwards', user({ isBot: true }), {}, 'composer'],
  ['a deleted person', user({ isDeleted: true }), {}, 'deleteChat'],
  ['a deleted person while messages are selected', user({ isDeleted: true }), { hasSelection: true }, 'empty'],
  ['a member', group(), {}, 'composer'],
  ['a guest', group({ members: asGuest }), {}, 'readOnly'],
  ['a member who may not write', group({ canSendMessage: false }), {}, 'readOnly'],
  ['a reader of a channel', group({ type: 'channel' }), {}, 'notifications'],
  ['who runs a channel', group({ type: 'channel', canEditAdmins: true }), {}, 'composer'],
  ['a stranger to a channel', group({ type: 'channel', isMember: false }), {}, 'join'],
  ['a stranger to its discussions', group({ type: 'channel', isMember: false }), { isThread: true }, 'notMember'],
  ['a stranger to a group', group({ isMember: false }), {}, 'notMember'],
  ['a deleted channel', group({ type: 'channel', isMember: false, isDeleted: true }), {}, 'deleteChat'],
])('%s', (_, info, options, foot) => {
  expect(footOf(info, options)).toBe(foot)
})
