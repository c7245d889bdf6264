/*
 * Checks the workspace's rules on plain data, without drawing a page: the bounds of a month, the
 * reading of dates, whose tasks appear when, the state of a sync, the choice of a notes group and
 * the search for an occasion. Times are written with their zone or in UTC, and the month tests
 * name Tehran, so those don't depend on the machine's zone.
 */
import { expect, test } from 'vitest'
import type { JsGroup } from '../../api'
import { chooseNotesGroup } from '../notes/notes-group'
import type { CompiledTask } from '../projects/model'
import { type Agenda, tasksIn } from './agenda'
import { dayAround, isIn, monthAround, normalizeEpochMs } from './calendar'
import { syncStateOf } from './loading'
import { occasionOf, readOccasions } from './occasions'
import { eventsOf } from './timeline'

const TEHRAN = 'Asia/Tehran'
const at = (text: string) => Date.parse(text)

test('a month is that of the own calendar, its last evening included', () => {
  const dey = monthAround(at('2026-12-31T08:00Z'), 'persian', TEHRAN)
  // 20:30 UTC on the 21st is midnight of the 22nd in Tehran, at three and a half hours ahead. The
  // end of the span is exclusive: 23:30 on 20 January is inside, the midnight after it is not.
  expect(new Date(dey.from).toISOString()).toBe('2026-12-21T20:30:00.000Z')
  expect(isIn(dey, at('2027-01-20T23:30+03:30'))).toBe(true)
  expect(isIn(dey, at('2027-01-21T00:00+03:30'))).toBe(false)
  const december = monthAround(at('2026-12-31T08:00Z'), 'gregory', TEHRAN)
  expect(isIn(december, at('2026-12-31T23:30+03:30'))).toBe(true)
})

test('a date in seconds is a date; an empty one is none', () => {
  // Ten digits are taken as seconds and multiplied by 1000; thirteen are milliseconds already.
  expect(normalizeEpochMs('1798704000')).toBe(1798704000000)
  expect(normalizeEpochMs('1798704000000')).toBe(1798704000000)
  for (const none of [null, undefined, '', 'soon', 0]) expect(normalizeEpochMs(none)).toBeNull()
})

const group = { id: 5, name: 'نمایشگاه' } as JsGroup
/**
 * Unless a test says otherwise, user 1 does the task and user 2 supervises it.
 */
const task = (fields: Partial<CompiledTask>) =>
  ({ rid: '1', title: 'Task', memberIds: [1], supervisorIds: [2], tags: [], isArchived: false, ...fields }) as CompiledTask

test('one sees what one does, looks after and begins, each at its own time', () => {
  const day = at('2026-12-31T08:00Z')
  // The first task mixes seconds and milliseconds on purpose, the second is archived and the third
  // has no dates, so only the first may appear.
  const tasks = [
    task({ rid: '1', dueDate: String(day / 1000), startDate: String(day - 3_600_000), supervisionDate: String(day) }),
    task({ rid: '2', dueDate: String(day), isArchived: true }),
    task({ rid: '3' }),
  ]
  const span = dayAround(day)
  const own = tasksIn([{ group, tasks }], span, 1)
  expect([own.tasks, own.starts, own.supervisions].map((list) => list.map((entry) => entry.task.rid))).toEqual([['1'], ['1'], []])
  expect(tasksIn([{ group, tasks }], span, 2)).toMatchObject({ tasks: [], starts: [], supervisions: [{ time: day }] })
  const agenda: Agenda = { ...own, meetings: [], approvals: [] }
  // The start lies an hour before the due time and is therefore listed first.
  expect(eventsOf(agenda, span).map(({ tag, time }) => [tag, time - day])).toEqual([
    ['start', -3_600_000],
    ['project', 0],
  ])
})

test('a group that was never loaded asks for it, one under way does not', () => {
  const record = { conductorId: '', loadProgress: 0, isLoading: false, loadComplete: false, loadFailed: false }
  const done = { ...record, loadComplete: true }
  expect(syncStateOf([])).toBe('complete')
  expect(syncStateOf([done, null])).toBe('needed')
  // A group that was complete before stays complete while it loads again.
  expect(syncStateOf([done, { ...record, isLoading: true, wasComplete: true }])).toBe('complete')
  expect(syncStateOf([done, { ...record, loadFailed: true }])).toBe('failed')
  // One group under way outweighs a failed one.
  expect(
    syncStateOf([
      { ...record, loadFailed: true },
      { ...record, isLoading: true },
    ]),
  ).toBe('loading')
})

test('two devices agree on one group of notes, and never on one that a colleague has made', () => {
  const groups = [
    { id: 9, parentId: null, membersCount: '1' },
    { id: 3, parentId: 7, membersCount: '1' },
    { id: 6, parentId: null, membersCount: '1' },
    { id: 1, parentId: null, membersCount: '2' },
  ]
  // Group 3 has a parent and group 1 has two members, which leaves 9 and 6. The lower id wins, and
  // reversing the list shows that order plays no part.
  expect(chooseNotesGroup(groups)?.id).toBe(6)
  expect(chooseNotesGroup([...groups].reverse())?.id).toBe(6)
  expect(chooseNotesGroup([])).toBeNull()
})

test('an occasion is found by its day in the Jalali year, and an unreadable one is left out', () => {
  // The first value is broken JSON. The second gives its day as text, which has to become a number
  // before it can match 30 Azar, the day before Dey begins.
  const occasions = readOccasions([
    { id: 1, value: '{' },
    { id: 2, value: '{"day":"30","month":9,"persianDescription":"شب یلدا"}' },
  ])
  expect(occasionOf(occasions, at('2026-12-21T08:00Z'))?.persianDescription).toBe('شب یلدا')
  expect(occasionOf(occasions, at('2026-12-23T08:00Z'))).toBeUndefined()
})
