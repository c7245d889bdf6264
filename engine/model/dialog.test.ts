/*
 * Checks how dialogs are made, changed, stored and written as JSON, mostly on one shared group
 * dialog. The cases centre on the two dates of a dialog: `sortDate`, which a child may lift, and
 * `originalEngineSort`, which is its own.
 */
import { expect, test } from 'vitest'
import { parseJson } from '../../api/exact-json'
import * as api from '../schema'
import { makeAvatar } from './avatar'
import { changeDialog, decodeDialog, dialogJson, encodeDialog, makeDialog, ownMessageState, raiseDate } from './dialog'
import { groupPeer, userPeer } from './peer'

const avatar = makeAvatar(
  api.Avatar({
    smallImage: api.AvatarImage({ fileLocation: api.FileLocation({ fileId: 5n, accessHash: 6n }), width: 10, height: 10, fileSize: 99 }),
  }),
)
/**
 * `rid` is 2 ** 53 + 1, the first whole number that a double can't hold, so a detour through
 * `number` would show. The two marks lie on either side of the border: 99 is below `sortDate`, 100
 * reaches it.
 */
const dialog = makeDialog({
  peer: groupPeer(7),
  dialogTitle: 'Office',
  dialogAvatar: avatar,
  groupType: 'PROJECT',
  messageType: 'VOICE',
  rid: 9007199254740993n,
  sortDate: 100,
  date: 100,
  senderId: 3,
  knownReadDate: 99,
  knownReceiveDate: 100,
  parentId: 2,
  shortName: 'office',
  mentioned: true,
})

test('a stored dialog comes back as it was, without what only the list shows', () => {
  expect(decodeDialog(encodeDialog(dialog))).toEqual(dialog)
  // The lifted date is set after `makeDialog`, which would otherwise take 500 as the own date as
  // well. Encoding writes the own date, 100, and leaves out the first unread date and the child's
  // count.
  const lifted = { ...makeDialog({ ...dialog, firstUnreadDate: 5 }), sortDate: 500, childUnreadCount: 4 }
  expect(decodeDialog(encodeDialog(lifted))).toEqual(dialog)
})

// 32 UTF-16 units fit. Of 33, the first 31 stay and the ellipsis makes 32. With an emoji at units
// 30 and 31 the cut moves back to 30; at 29 and 30 it stays whole.
test.each([
  ['a'.repeat(32), 'a'.repeat(32)],
  ['a'.repeat(33), `${'a'.repeat(31)}…`],
  // The emoji's halves stand on both sides of the cut.
  [`${'a'.repeat(30)}😀bc`, `${'a'.repeat(30)}…`],
  [`${'a'.repeat(29)}😀bcd`, `${'a'.repeat(29)}😀…`],
])('%s is shown as %s', (text, shown) => {
  expect(makeDialog({ peer: userPeer(1), dialogTitle: text, text })).toMatchObject({ dialogTitle: shown, text: shown })
})

test('a change keeps the own date of a dialog that was lifted by a child', () => {
  const lifted = { ...dialog, sortDate: 500 }
  // The own date stays at 100 although the copy is built from 500; only an explicit `sortDate`, as
  // in the next line, replaces both.
  expect(changeDialog(lifted, { dialogTitle: 'Bureau' })).toMatchObject({ sortDate: 500, originalEngineSort: 100, dialogTitle: 'Bureau' })
  expect(changeDialog(lifted, { sortDate: 600 })).toMatchObject({ sortDate: 600, originalEngineSort: 600 })
})

test('marks rise and never fall', () => {
  expect([raiseDate(20, 10), raiseDate(5, 10), raiseDate(undefined, 10), raiseDate(5, undefined)]).toEqual([20, 10, 10, 5])
  // The last message, dated 100, is above the read mark of 99 but not above the received mark of
  // 100.
  expect(ownMessageState(dialog)).toBe('RECEIVED')
  expect(ownMessageState(changeDialog(dialog, { knownReadDate: 100 }))).toBe('READ')
  expect(ownMessageState(changeDialog(dialog, { knownReadDate: 100, pending: true }))).toBe('PENDING')
})

test('its JSON text holds ids with all their digits', () => {
  // The child is added by a spread because `makeDialog` always leaves it undefined.
  const parent = { ...dialog, child: makeDialog({ peer: userPeer(1), dialogTitle: '"quoted"' }) }
  const text = dialogJson(parent)
  // Looked up in the raw text, where a rounded last digit would be visible.
  expect(text).toContain('"rid":9007199254740993,')
  // The unique id of group 7 is 2 ** 32 + 7. Members that are undefined in the dialog are expected
  // as null.
  expect(parseJson(text)).toMatchObject({
    peer: { peerType: 'GROUP', peerId: 7, uniqueId: 4294967303, unmappedObjects: null },
    dialogAvatar: { smallImage: { fileReference: { fileId: 5, fileLocation: { fileId: 5 } } }, largeImage: null },
    groupType: 'PROJECT',
    messageType: 'VOICE',
    read: false,
    received: true,
    firstUnreadDate: null,
    child: { dialogTitle: '"quoted"', child: null },
    engineId: 4294967303,
    originalEngineSort: 100,
  })
})
