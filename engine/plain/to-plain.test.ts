/*
 * Checks the conversions from the engine's model to the plain objects of the API, with the made-up
 * people and texts of `testContext`. Ann (1, the own user), Ben (2) and the group Office (7) are
 * built once and shared, so a test that needs something else makes its own or spreads a copy. Most
 * checks use `toMatchObject`, which ignores fields that aren't named: a new field doesn't break
 * them, but isn't covered either.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { JsDialog } from '../../api/types'
import { createTextContent } from '../model/content/text'
import { makeDialog } from '../model/dialog'
import { makeMessage, removedQuote } from '../model/message'
import { groupPeer, userPeer } from '../model/peer'
import { setLogHandler } from '../runtime/log'
import * as api from '../schema'
import { toDialog } from './dialog'
import { toExt } from './ext'
import { toGroup } from './group'
import { toMessage } from './message'
import { buildPeerInfo, placeholder, toJsPeer } from './peer-info'
import { avatarRecord, testContext, testGroup, testUser } from './test-context'
import { toUser } from './user'

// Swallows log lines, such as the one `buildPeerInfo` writes for an unknown user.
beforeEach(() => setLogHandler(() => {}))
afterEach(() => setLogHandler(null))

const ann = testUser(1, 'Ann')
/**
 * Ben has a `localName` besides his name, so that the tests can tell which one is shown: they
 * expect `Boss`.
 */
const ben = testUser(2, 'Ben', { surname: 'Lee', localName: 'Boss', avatar: avatarRecord(50n), nick: 'ben' })
const office = testGroup(7, 'Office', { groupType: 'WORKGROUP' })
const context = testContext([ann, ben], [office])

test.each([
  [userPeer(5), { type: 'user', id: 5, key: 'u5' }],
  [{ peerType: 'PRIVATE_ENCRYPTED', peerId: 5 } as const, { type: 'user', id: 5, key: 'u5' }],
  [groupPeer(7), { type: 'group', id: 7, key: 'g7' }],
])('%o is named %o', (peer, plain) => {
  expect(toJsPeer(peer)).toEqual(plain)
})

test('every peer has its colour', () => {
  // 14, 15 and 16 leave 0, 1 and 2 when divided by 7, and -15 counts as 15. `map` also passes an
  // index, which `placeholder` doesn't take.
  expect([14, 15, 16, -15, 0].map(placeholder)).toEqual(['lblue', 'blue', 'purple', 'blue', 'lblue'])
})

test('a person who is not known yet shows without a name, never under the own one', () => {
  // No title is passed, so it stays empty. The colour needs no lookup: 9 % 7 = 2, `'purple'`.
  expect(buildPeerInfo(context, userPeer(9))).toMatchObject({ peer: { id: 9 }, title: '', avatar: null, placeholder: 'purple' })
  expect(buildPeerInfo(context, userPeer(2))).toMatchObject({ title: 'Boss', userName: 'ben', avatar: '/files/50' })
  // The call is wrapped in a function, as otherwise it would throw before `expect` could catch
  // anything.
  expect(() => buildPeerInfo(context, groupPeer(9))).toThrow('Unable to find object #9')
})

test('a user', () => {
  const contactInfo = [api.ContactRecord({ type: 'PHONE', longValue: 9n, title: 'Home' })]
  const full = testUser(2, 'Ben', { localName: 'Boss' }, api.FullUser({ id: 2, contactInfo }))
  // Only `user` is replaced; `isContact` and the presence with state 2 still come from the
  // context.
  expect(toUser(context, { ...context.user(2)!, user: full })).toMatchObject({
    name: 'Boss',
    completeName: 'Boss',
    presence: 'seen 60 UNKNOWN',
    isOnline: false,
    isContact: true,
    phones: [{ number: '9', title: 'Home' }],
  })
  const bot = testUser(3, 'Bot', { isBot: true })
  // The presence is the same as above, so being online comes from `isBot` alone.
  expect(toUser(context, { ...context.user(2)!, user: bot })).toMatchObject({ presence: 'presence.bot', isOnline: true })
})

test('a group lists its members by name', () => {
  const member = (uid: number, inviterUid: number) => api.Member({ uid, inviterUid, date: 0 })
  // Neither in the order of the ids nor of the names, so the order in the result must come from
  // sorting.
  const members = [member(3, 1), member(2, 2), member(1, 1)]
  const group = testGroup(7, 'Office', { membersCount: 12, groupType: 'WORKGROUP' }, api.GroupFull({ id: 7, createDate: 0, members }))
  const plain = toGroup(testContext([ann, ben, testUser(3, 'abe')]), { group, onlineCount: 3 })
  // `abe` stands before `Ann` because the comparison goes by locale; by character codes the
  // capital would come first. Ben sorts as `Boss`. He is the one who can't be kicked: his inviter
  // is 2, while the other two were invited by the own uid 1.
  expect(plain.members.map((one) => [one.peerInfo.title, one.canKick])).toEqual([
    ['abe', true],
    ['Ann', true],
    ['Boss', false],
  ])
  expect(plain).toMatchObject({ presence: '12 members, 3 online', type: 'workgroup', membersCount: '12' })
  // With nobody online the second part is left out, instead of reading `0 online`.
  expect(toGroup(context, { group, onlineCount: 0 }).presence).toBe('12 members')
})

test('settings keep their names, whatever these are', () => {
  const item = (key: string, value: api.RawValueUnion) => api.MapValueItem({ key, value })
  const ext = api.MapValue({
    items: [
      item('__proto__', api.StringValue({ text: 'x' })),
      item('long', api.LongValue({ value: 9007199254740993n })),
      item('map', api.MapValue({ items: [item('flag', api.BoolValue({ value: false }))] })),
      item('later', { $: 'Unsupported', header: 9, body: new Uint8Array() }),
    ],
  })
  // `Object.entries` lists own properties only, so it proves that `__proto__` became a real entry.
  // The unsupported value keeps its key and shows as null.
  const plain = toExt(ext)!
  expect(Object.entries(plain)).toEqual([
    ['__proto__', 'x'],
    ['long', '9007199254740993'],
    ['map', { flag: false }],
    ['later', null],
  ])
  // The entry of that name must not have touched the real prototype.
  expect(Object.getPrototypeOf(plain)).toBe(Object.prototype)
})

test('a message', () => {
  // Uid 9 isn't in the context, so the sender's title can only come from `senderName`.
  const quote = { peer: userPeer(9), rid: 5n, uid: 9, senderName: 'Cem', content: undefined, removed: false }
  const reactions = [{ code: '👍', users: [2, 1] }]
  // No `sortDate` is given; the expected `sortKey` shows that `date` takes its place.
  const message = makeMessage({
    rid: -5n,
    date: 1500,
    senderId: 1,
    messageState: 'SENT',
    content: createTextContent('Hi'),
    quote,
    reactions,
  })
  // `sortDate` is the date divided by 1000, 1500 / 1000 = 1.5, while `sortKey` keeps 1500 as text.
  // `views` is missing in the message and shows as `'0'`.
  const plain = toMessage(context, message, groupPeer(7))
  expect(plain).toMatchObject({
    rid: '-5',
    sortKey: '1500',
    sortDate: 1.5,
    isOut: true,
    state: 'sent',
    isOnServer: true,
    content: { content: 'text', text: 'Hi', mentions: [] },
    reactions: [{ reaction: '👍', uids: [2, 1], isOwnSet: true }],
    quote: { rid: '5', sender: { title: 'Cem', placeholder: 'purple' }, isForward: true, isRemoved: false },
    parentId: null,
    views: '0',
  })
  expect(toMessage(context, { ...message, quote: removedQuote }, groupPeer(7)).quote).toMatchObject({ isRemoved: true, isForward: false })
})

/**
 * The base for the cases below, sent by the own user at 10. Each case changes only what it is
 * about.
 */
const own = { peer: userPeer(2), dialogTitle: 'Boss', senderId: 1, messageType: 'TEXT', text: 'Hi', date: 10, sortDate: 10 } as const
const child = makeDialog({
  peer: groupPeer(8),
  dialogTitle: 'Plans',
  groupType: 'PROJECT',
  senderId: 2,
  messageType: 'TASK',
  text: 'A',
  date: 20,
})
// The dates decide the state, and an equal one is enough: read up to 10 covers a message of 10,
// read up to 9 doesn't, and then received up to 10 counts. Pending wins even over a read date of
// 50. For somebody else's message the state is unknown, whatever was read.
test.each<[string, Parameters<typeof makeDialog>[0], Partial<JsDialog>]>([
  ['an own message', own, { text: '1 TEXT Hi 0 OTHER', state: 'sent', showSender: false, header: null }],
  ['one that is still being sent', { ...own, pending: true, knownReadDate: 50 }, { state: 'pending' }],
  ['one that was read', { ...own, knownReadDate: 10 }, { state: 'read' }],
  ['one that was received', { ...own, knownReadDate: 9, knownReceiveDate: 10 }, { state: 'received' }],
  ["somebody else's", { ...own, senderId: 2, knownReadDate: 10 }, { state: 'unknown' }],
  ['none', { peer: groupPeer(7), dialogTitle: 'Office' }, { date: '', sender: null, showSender: false, state: 'unknown' }],
])('a dialog whose last message is %s', (_, values, shown) => {
  expect(toDialog(context, makeDialog(values))).toMatchObject(shown)
})

test('a parent shows the last message of its child', () => {
  const office = makeDialog({ ...own, peer: groupPeer(7), dialogTitle: 'Office', groupType: 'NETWORK', unreadCount: 2 })
  const parent = { ...office, child, childUnreadCount: 3 }
  // Name and type stay the parent's, while text, sender and date are the child's. The counter is
  // 3, the child's count, neither the parent's own 2 nor the sum. The state is unknown because Ben
  // wrote the message, not the own user.
  expect(toDialog(context, parent)).toMatchObject({
    peer: { title: 'Office' },
    header: 'Plans',
    text: '2 TASK A 0 PROJECT',
    sender: { title: 'Boss' },
    showSender: true,
    state: 'unknown',
    counter: 3,
    type: 'network',
    date: 'ago 20',
  })
})
