/*
 * Checks the outline's pure functions without rendering anything: ordering and placing entries,
 * reading and writing addresses, and counting unseen messages. The helper below builds entries
 * whose title is their id, so the expectations can name entries by id alone.
 */
import { expect, test } from 'vitest'
import type { MessageRow } from '../../../app/messages/message'
import { type EntryItem, nextSortKey, outlineOf } from './entries'
import { pathOf, readPlace } from './place'
import { countUnseen, unseenTalk } from './unseen'

const item = (rid: string, sort_key: string, section_id = ''): EntryItem => ({
  ...{ rid, sort_key, section_id, title: rid, description: '', avatar_info: undefined, isNew: false },
})

test('entries stand in the order of their keys as numbers, and those of a deleted section can still be reached', () => {
  // As text, "1000" would come before "999" and "30" before "4". Section 77 isn't among the
  // sections, so item 5 moves to the root and loses its section id.
  const { root, inside, byRid } = outlineOf({
    section: [item('1', '1000')],
    lesson: [item('2', '999'), item('3', '30', '1'), item('4', '4', '1'), item('5', '2000', '77')],
  })
  expect(root.map(({ rid }) => rid)).toEqual(['2', '1', '5'])
  expect(inside.get('1')!.map(({ rid }) => rid)).toEqual(['4', '3'])
  expect(byRid.get('5')!.sectionId).toBe('')
})

test('a new entry stands last, also where another program has put one as far back as it can', () => {
  // Item 2 already has the largest key that is read, so the new key is capped to the same number.
  // The tie is settled by the stable sort, which leaves item 3 behind item 2 as it was passed in.
  const lesson = [item('1', '1000'), item('2', `${Number.MAX_SAFE_INTEGER}`)]
  const { root } = outlineOf({ lesson: [...lesson, item('3', nextSortKey(outlineOf({ lesson })))] })
  expect(root.map(({ rid }) => rid)).toEqual(['1', '2', '3'])
})

// 9007199254740993 is 2^53 + 1, which a number can't hold: the item id survives because it stays a
// string, while a student's id becomes a number.
test.each([
  ['/im/g15', {}],
  ['/im/n-3/g15/section/-8/lesson/9007199254740993', { sectionId: '-8', kind: 'lesson', itemId: '9007199254740993' }],
  ['/im/g-15/students', { tab: 'students' }],
  ['/im/g15/students/7/lesson/3', { tab: 'students', studentId: 7, kind: 'lesson', itemId: '3' }],
])('%s can be read and written', (path, place) => {
  const read = readPlace(path)
  expect(read.place).toEqual(place)
  expect(pathOf(read.base, read.place)).toBe(path)
})

test('only what others said and nobody has seen counts, for the item and its section', () => {
  const row = (parentId: string | null, more: Partial<MessageRow> = {}) =>
    ({ parentId, senderUid: 2, isSeenByMe: false, message: { header: 1 }, ...more }) as MessageRow
  // The first three rows count. The fourth passes the filter but names no entry of the outline;
  // the others are dropped before counting, as `?? []` makes flatMap skip undefined.
  const talk = [
    row('3'),
    row('3'),
    row('2'),
    row('unknown'),
    row(null),
    row('3', { senderUid: 1 }),
    row('3', { isSeenByMe: true }),
    row('3', { message: { header: 2 } }),
    row('3', { message: { header: 4 } }),
  ].flatMap((one) => unseenTalk(one, 1) ?? [])
  const { all, byEntry } = countUnseen(talk, outlineOf({ section: [item('1', '1')], lesson: [item('2', '2'), item('3', '3', '1')] }))
  // Item 3's two messages count again under its section 1, yet once each in the total: 2 + 1 = 3.
  expect([all, Object.fromEntries(byEntry)]).toEqual([3, { 1: 2, 2: 1, 3: 2 }])
})
