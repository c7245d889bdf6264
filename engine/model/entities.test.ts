/*
 * Checks the models of users, groups and stickers on small records built in place: the helpers
 * fill in a basic record and each test overrides what it is about. The records go through makeUser
 * or makeGroup, and the tests look at the values derived from them, at the copies that the change
 * functions return, and at what is left after encoding and decoding. The tests share no changing
 * state.
 */
import { expect, test } from 'vitest'
import * as api from '../schema'
import { decode, encode, i32, of, str, struct } from '../schema/codec'
import { decodeGroup, encodeGroup, makeGroup, withMemberRole, withMembers, withShortName } from './group'
import { decodeSticker } from './sticker'
import { changeFullUser, decodeUser, displayName, encodeUser, makeUser } from './user'

const user = (more: Partial<api.User> = {}) => api.User({ id: 7, accessHash: 9n, name: 'Ann', createdDate: 0, ...more })
const fullUser = (more: Partial<api.FullUser> = {}) => api.FullUser({ id: 7, ...more })
const group = (more: Partial<api.Group> = {}) => api.Group({ id: 3, accessHash: 9n, title: 'Office', ...more })
const fullGroup = (more: Partial<api.GroupFull> = {}) => api.GroupFull({ id: 3, createDate: 0, ...more })
/**
 * No role is given, so memberFromApi reads all three role flags as false.
 */
const member = (uid: number) => api.Member({ uid, inviterUid: 1, date: 5 })

test('a user is called by the name that the own user gave', () => {
  expect(displayName(makeUser(user({ surname: 'Lee' })))).toBe('Ann Lee')
  expect(displayName(makeUser(user({ surname: 'Lee', localName: 'Boss' })))).toBe('Boss')
  expect(displayName(makeUser(user({ localName: 'Ann', localSurname: 'Work' })))).toBe('Ann Work')
})

test.each([
  ['{"date":"1402"}', true],
  ['{"date":""}', false],
  ['{"date":5}', false],
  ['null', false],
  ['not json', false],
  ['', false],
])('verified info %s: %s', (verifiedInfo, isVerified) => {
  expect(makeUser(user({ verifiedInfo })).isVerified).toBe(isVerified)
})

test('contact records take their value from the field of their kind; unknown kinds are skipped', () => {
  const contactInfo = [
    api.ContactRecord({ type: 'PHONE', longValue: 989120000000n }),
    api.ContactRecord({ type: 'EMAIL', stringValue: 'a@b.c', title: 'Work' }),
    api.ContactRecord({ type: 'UNSUPPORTED_VALUE', stringValue: '?' }),
  ]
  expect(makeUser(user(), fullUser({ contactInfo })).contactRecords).toEqual([
    { kind: 'phone', value: '989120000000', title: undefined },
    { kind: 'email', value: 'a@b.c', title: 'Work' },
  ])
})

test('stored users and groups keep what the service sent, fields of later versions included', () => {
  // A profile as a later version sends it.
  const Later = struct('FullUser', { id: i32(1), mood: str(99) })
  // Field 99 is written through Later and read as api.FullUser. It has to survive that decode, the
  // change of another detail and the stored form before Later can read it again.
  const full = decode(api.FullUser, encode(Later, Later({ id: 7, mood: 'calm' })))
  const changed = changeFullUser(makeUser(user({ nick: 'ann' }), full), { about: 'Hello' })
  const back = decodeUser(encodeUser(changed))
  expect(back).toEqual(changed)
  expect(decode(Later, encode(api.FullUser, back.full!)).mood).toBe('calm')

  const office = makeGroup(group({ permissions: 65n, groupType: 'NOTE' }), fullGroup({ members: [member(1)], shortName: 'office' }))
  expect(decodeGroup(encodeGroup(office))).toEqual(office)
})

test('what has no record, or stems from an old version, is refused', () => {
  const Unmarked = struct('User', { record: of(10, api.User) })
  expect(() => decodeUser(encode(Unmarked, Unmarked({ record: user() })))).toThrow('Unsupported obsolete format')
  // Empty bytes decode to a StoredGroup with neither field set, so it is the unwrapping of the
  // absent record that throws.
  expect(() => decodeGroup(new Uint8Array())).toThrow('Unable to deserialize wrapped object')
  expect(() => decodeSticker(new Uint8Array())).toThrow('Unable to deserialize wrapped object')
})

test('a group without details', () => {
  // 65 is 64 + 1: bits 0 and 6 allow messages and files, while bit 3, for deleting, is clear.
  const plain = makeGroup(group({ shortName: 'office', accountNumber: '12', permissions: 65n }))
  expect(plain).toMatchObject({ isMember: true, shortName: 'office', accountNumber: undefined, ownerUid: 0, members: [] })
  expect(plain).toMatchObject({ canSendMessage: true, canSendFile: true, canDelete: false, canEditInfo: false })
  // With no member list to change, the very same object has to come back, not an equal copy.
  expect(withMemberRole(plain, 1, { isAdmin: true, isGuest: false, isModerator: false })).toBe(plain)
  // The count lives in the record, so it changes even though the list itself has no details to go
  // into.
  expect(withMembers(plain, [member(1), member(2)]).membersCount).toBe(2)
})

test('a group with details', () => {
  // 193 is 128 + 64 + 1, so bits 0, 6 and 7 of the details' permissions are set.
  const whole = makeGroup(
    group({ shortName: 'office', accountNumber: '12' }),
    fullGroup({ permissions: 193n, members: [member(1), member(2)] }),
  )
  // The details carry no short name, and that outweighs the one in the record.
  expect(whole).toMatchObject({ shortName: undefined, accountNumber: '12', canEditInfo: true, canViewAdmins: true, canEditAdmins: true })
  const changed = withShortName(withMemberRole(whole, 2, { isAdmin: true, isGuest: false, isModerator: false }), 'bureau')
  expect(changed.members.map((one) => one.isAdmin)).toEqual([false, true])
  expect(changed.shortName).toBe('bureau')
  expect(whole.members[1]!.isAdmin).toBe(false)
})
