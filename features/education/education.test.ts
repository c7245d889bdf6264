/*
 * Checks two rules of a course without drawing anything: the order of the steps through an
 * outline, and which messages of a lesson a teacher sees. Both work on small made-up data, with
 * the ids doubling as titles and sort keys where that helps reading.
 */
import { expect, test } from 'vitest'
import type { UiMessage } from '../../app/messages/message'
import { type EntryItem, outlineOf } from '../../ui/elements/outline/entries'
import { belongs } from './belongs'
import { neighbours } from './steps'

const item = (rid: string, sort_key: string, section_id = ''): EntryItem => ({
  ...{ rid, sort_key, section_id, title: rid, description: '', avatar_info: undefined, isNew: false },
})

test('the way through a course leads into a section, through it and out behind it', () => {
  const outline = outlineOf({
    section: [item('2', '2')],
    lesson: [item('1', '1'), item('3', '3', '2'), item('4', '4', '2'), item('5', '5')],
  })
  // The expected order: a section is a step of its own, before its lessons.
  const way = [
    { kind: 'lesson', itemId: '1' },
    { sectionId: '2' },
    { sectionId: '2', kind: 'lesson', itemId: '3' },
    { sectionId: '2', kind: 'lesson', itemId: '4' },
    { kind: 'lesson', itemId: '5' },
  ]
  for (const [at, place] of way.entries()) expect(neighbours(outline, place).next).toEqual(way[at + 1] ?? null)
  // Back isn't the mirror of on: from lesson 5 it leads to section 2, not to lesson 4, the last
  // one inside.
  expect(way.map((place) => neighbours(outline, place).previous)).toEqual([null, way[0], way[1], way[2], way[1]])
  // An item that isn't in the outline has no neighbours, so both steps are null.
  expect(neighbours(outline, { kind: 'lesson', itemId: 'gone' })).toEqual({ previous: null, next: null })
})

test('what one student and the teachers say to each other stays out of every other view', () => {
  // Fills in just the sender and `ext`, the parts `belongs` reads, hence the cast.
  const say = (sender: number, ext: UiMessage['ext'] = null) => ({ sender: { peer: { id: sender } }, ext }) as UiMessage
  // Sender 1 is the teacher: his messages are public or name a receiver. Those of 7 and 8 have
  // neither and count as questions.
  const messages = { toAll: say(1, { 'is-public': 'true' }), question: say(7), answer: say(1, { 'receiver-id': '7' }), other: say(8) }
  const shown = (student?: number) => Object.entries(messages).flatMap(([name, message]) => (belongs(message, student) ? [name] : []))
  expect(shown()).toEqual(['toAll'])
  expect(shown(7)).toEqual(['toAll', 'question', 'answer'])
  expect(shown(8)).toEqual(['toAll', 'other'])
  // Nor is a teacher taken for somebody who asks.
  expect(shown(1)).toEqual(['toAll'])
})
