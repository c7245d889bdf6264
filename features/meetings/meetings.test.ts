/*
 * Checks the meeting logic without a screen or a service, on an IndexedDB that lives in memory.
 * The first test sends raw items through `process` and `read` and back through `toWire`. The
 * others hand plain objects to the functions that merge people, grant rights, collect
 * dependencies, sort and parse. No state is shared between the tests, so they can run in any
 * order.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { signersOf } from '../../api/items'
import type { ItemEvent } from '../../app/features/feature'
import { type Data, members } from '../../app/features/fields'
import { groupPeer } from '../../app/peers/peer'
import { openDatabase } from '../../app/storage/database'
import code, { peopleToWire } from './meetings'
import type { Meeting, MeetingsState } from './model'
import { readMeeting, toWire } from './model'
import { approvalsOf, getDependencies, inOrder, phoneOf, rightsIn, rolesToGive } from './rules'

/**
 * `fields` is spread last and so wins over the defaults that `readMeeting` fills in. Sender 7 has
 * no standing of its own, yet later tests count on it being ADMIN.
 */
const meeting = (fields: Partial<Meeting>): Meeting => ({
  ...{ rid: '1', sortKey: '1', senderId: 7, sentAt: 1, isNew: false },
  ...readMeeting({ title: 'Weekly' }),
  ...fields,
})

test('items of a group are read whatever they lack, and change back into the form in which they came', async () => {
  const database = openDatabase<never>(code.tables, '12')
  // The kind `messageload` keeps `process` from starting its check for closed minutes, which looks
  // at `messagesent` alone.
  const event = (rid: string, dataType: string, data: object, parentId: string | null = null) =>
    ({
      kind: 'messageload',
      rid,
      peer: groupPeer(12),
      date: 5,
      senderId: 2,
      isArchived: false,
      parentId,
      item: { dataType, data },
    }) as ItemEvent
  await code.process(database, [
    event('1', 'admin_meeting', {
      ...{ title: 'A', date: '1700000000000', status: 9, tags: ['9007199254740993'], member_user_ids: [4], guest_user_ids: [5, 4] },
      ...{ location_coordinates: { latitude: '35.7', longitude: '51.3' }, user_info: [{ id: 4, roles: 'SECRETARY' }, null] },
    }),
    event('2', 'admin_agenda', { meeting_id: '1', sort_key: '20' }),
    event('3', 'admin_agenda', { meeting_id: '1', sort_key: '3' }),
    event('4', 'admin_guest', { name: 'Parisa', phone_number: '0912' }, '1'),
    event('5', 'admin_tag', { title: 'T', color: '#ff43a047' }),
  ])
  // Status 9 is no index into `STATUSES` and falls back to 0, and a missing type reads as 1,
  // online. Members [4] and guests [5, 4] join without the duplicate to [4, 5].
  const state = await code.read(database)
  expect(state.meetings[0]).toMatchObject({
    status: 0,
    type: 1,
    members: [4, 5],
    standings: { 4: { role: 'SECRETARY', presence: 'UNSET' } },
  })
  // Sort keys are texts but compare as numbers: 3 comes before 20, where a comparison of texts
  // would put "20" first.
  expect(state.agendas.map(({ rid }) => rid)).toEqual(['3', '2'])
  // A guest's data doesn't name the meeting; it comes from the parent of the message.
  expect(state.guests[0]).toMatchObject({ meetingId: '1', name: 'Parisa' })
  expect(state.tags[0]!.color).toBe('#43a047')
  const { date, place, tags } = state.meetings[0]!
  // The tag id is 2^53 + 1, which a JavaScript number can't hold, so it has to stay text all the
  // way.
  expect(toWire('meeting', { date, place, tags })).toEqual({
    ...{ date: '1700000000000', location_coordinates: { latitude: '35.7', longitude: '51.3' }, tags: ['9007199254740993'] },
  })
  expect([toWire('meeting', { date: null }), toWire('approval', { agendaId: '' })]).toEqual([{ date: null }, { agenda_id: null }])
})

test('nobody vanishes from a meeting when somebody marks who came', () => {
  const stored = meeting({ members: [7, 8, 9], standings: { 8: { role: 'GUEST', presence: 'PRESENT' } } })
  // Only 9 is marked here. The lists must still name everybody, since they travel whole.
  const wire = peopleToWire(stored, { standings: { 9: { role: 'SECRETARY', presence: 'ABSENT' } } }, ['555'])
  expect(wire.member_user_ids).toEqual([7, 8, 9])
  // 9 has become a secretary and so isn't listed, while 8 is still a guest.
  expect(wire.guest_user_ids).toEqual([8])
  expect(wire.user_info).toEqual([
    { id: 7, roles: 'ADMIN', presence_status: 'UNSET' },
    { id: 8, roles: 'GUEST', presence_status: 'PRESENT' },
    { id: 9, roles: 'SECRETARY', presence_status: 'ABSENT' },
    { id: '555', roles: 'GUEST', presence_status: 'UNSET' },
  ])

  // Nor whom somebody else has added and marked in the meantime.
  const people = members(code.rules.admin_meeting!.fields)
  const as = (data: object) => JSON.parse(JSON.stringify(data)) as Data
  // Meanwhile somebody else has added 10 and marked 7 as present.
  const now = peopleToWire({ ...stored, members: [7, 8, 9, 10] }, { standings: { 7: { role: 'ADMIN', presence: 'PRESENT' } } }, ['555'])
  // The difference between what was seen and what was wanted concerns 9 alone, so applying it to
  // the newer item leaves 7 and 10 as they are.
  const both = people.apply(as(now), people.diff(as(peopleToWire(stored, {}, ['555'])), as(wire))!)
  expect(both.member_user_ids).toEqual([7, 8, 9, 10])
  expect(both.user_info).toMatchObject([
    { id: 7, presence_status: 'PRESENT' },
    { id: 8, presence_status: 'PRESENT' },
    { id: 9, presence_status: 'ABSENT', roles: 'SECRETARY' },
    { id: 10, presence_status: 'UNSET' },
    { id: '555' },
  ])
})

test('what each may do with a meeting', () => {
  const open = meeting({ standings: { 8: { role: 'SECRETARY', presence: 'UNSET' }, 9: { role: 'GUEST', presence: 'UNSET' } } })
  const closed = { ...open, isFinalized: true }
  // `Object.values` follows the order in which `rightsIn` creates its keys, so reordering them
  // there breaks these expectations.
  const rights = (of: Meeting, uid: number, isAdmin = false, isGuest = false) => Object.values(rightsIn(of, { uid, isAdmin, isGuest }))
  // [edit, move, delete]
  expect(rights(open, 1, true)).toEqual([true, true, true])
  expect(rights(open, 7)).toEqual([true, true, true])
  expect(rights(open, 8)).toEqual([true, false, false])
  expect(rights(open, 9)).toEqual([false, false, false])
  expect(rights(closed, 7)).toEqual([false, false, false])
  // Closing the minutes binds the sender, but not an administrator of the group.
  expect(rights(closed, 1, true)).toEqual([true, true, true])
  expect(rights(open, 7, false, true)).toEqual([false, false, false])

  expect(rolesToGive('SECRETARY', 'ADMIN', false)).toEqual([])
  expect(rolesToGive('SECRETARY', 'GUEST', false)).toEqual(['SECRETARY', 'GUEST'])
  expect(rolesToGive('GUEST', 'ADMIN', true)).toHaveLength(3)
})

test('an item goes with what makes no sense without it, and with nothing else', () => {
  const item = (rid: string, fields: object) => ({ rid, meetingId: '', agendaId: '', ...fields })
  const state = {
    meetings: [item('1', {}), item('2', {})],
    agendas: [item('10', { meetingId: '1' }), item('20', { meetingId: '2' })],
    approvals: [item('11', { agendaId: '10' }), item('12', { meetingId: '1' }), item('21', { meetingId: '2', agendaId: '20' })],
    guests: [item('13', { meetingId: '1' })],
    tags: [item('30', {})],
    positions: [],
  } as unknown as MeetingsState
  // Approval 11 names only agenda 10 and is found through it; 12 names the meeting itself.
  expect(approvalsOf(state, '1').map(({ rid }) => rid)).toEqual(['11', '12'])
  expect(getDependencies(state, '1')).toEqual(['1', '10', '11', '12', '13'])
  // Dependencies run downwards only: agenda 20 takes approval 21 along, but not meeting 2.
  expect(getDependencies(state, '20')).toEqual(['20', '21'])
  expect(getDependencies(state, '30')).toEqual(['30'])
})

test('meetings without a date stand first, then the latest', () => {
  const dates = [
    { date: 10, sentAt: 1 },
    { date: null, sentAt: 2 },
    { date: 30, sentAt: 3 },
    { date: null, sentAt: 4 },
  ]
  // `sentAt` tells the entries apart here, and also puts the later of the two undated ones first.
  expect(inOrder(dates).map(({ sentAt }) => sentAt)).toEqual([4, 2, 3, 1])
})

test('numbers and signatures as people and other programs write them', () => {
  for (const typed of ['9123456789', '0912 345 6789', '00989123456789', '+98 912 345 6789', '۰۹۱۲۳۴۵۶۷۸۹'])
    expect(phoneOf(typed)).toBe('09123456789')
  expect(['0532 123 45 67', '+20 100 123 4567'].map(phoneOf)).toEqual(['05321234567', '+201001234567'])
  for (const typed of ['0812 345 678', '912345678', '']) expect(phoneOf(typed)).toBeNull()
  const reactions = [
    { code: '❤️', users: [1, 2] },
    { code: '👍', users: [2, 3] },
    { code: '😂', users: [4] },
  ]
  // Hearts and thumbs up count as signatures, laughter doesn't, and 2, who gave both, is listed
  // once.
  expect(signersOf(reactions)).toEqual([1, 2, 3])
})
