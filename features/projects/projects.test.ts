import 'fake-indexeddb/auto'
import { describe, expect, test } from 'vitest'
import type { ItemEvent } from '../../app/features/feature'
import { groupPeer } from '../../app/peers/peer'
import { openDatabase } from '../../app/storage/database'
import type { ProjectRows } from '../../app/tables/projects'
import { placeBefore } from './board/drop'
import { filterProjectTasks } from './board/filter'
import { resolveTaskDependencyDates, withDescendants } from './dependencies'
import code from './items'
import { bySortKey, type CompiledTask, midpointSortKey, projectProgress, specialFields, taskRights } from './model'
import { formOf, toTaskFields } from './task/form'
import { NO_FILTERS } from './view'
import { toItem } from './writes'

const DAY = 86_400_000
const task = (rid: string, more: Partial<CompiledTask> = {}): CompiledTask => ({
  ...{ RANDOM_ID: rid, SENDER_USER_ID: 1, DATE: 1, TITLE: rid, STATUS: 'DOING', IS_ARCHIVED: false },
  ...{ TAGS: [], MEMBER_USER_IDS: [], SUPERVISOR_IDS: [] },
  ...more,
})

describe('places on the board', () => {
  const keys = ['-50', '10', '11', '12', '500']
  const items = keys.map((SORT_KEY, index) => ({ RANDOM_ID: 'abcde'[index]!, SORT_KEY }))
  const orderAfter = (moved: string, before: string | null) => {
    const placed = placeBefore(items, moved, before, 1000)
    const next = items.map((item) => ({ ...item, SORT_KEY: placed.get(item.RANDOM_ID) ?? item.SORT_KEY }))
    const sorted = next.sort(bySortKey)
    expect(new Set(sorted.map(({ SORT_KEY }) => SORT_KEY)).size).toBe(items.length)
    return sorted.map(({ RANDOM_ID }) => RANDOM_ID).join('')
  }
  test.each([
    ['c', 'a', 'cabde'],
    ['a', null, 'bcdea'],
    ['e', 'c', 'abecd'], // between neighbours that leave no number between them
    ['a', 'd', 'bcade'],
    ['b', 'c', 'abcde'], // where it stands already
    ['b', 'b', 'abcde'],
  ])('%s before %s gives %s', (moved, before, order) => expect(orderAfter(moved, before)).toBe(order))

  test('a new one in an empty list, and one from another list', () => {
    expect(placeBefore([], 'x', null, 1000)).toEqual(new Map([['x', '-1000']]))
    expect(placeBefore(items, 'x', 'b', 1000)).toEqual(new Map([['x', '-20']]))
  })

  test('halves go away from zero', () => {
    expect([midpointSortKey(1, 2), midpointSortKey(-3, -2), midpointSortKey(10, 20), midpointSortKey(-1, 1)]).toEqual([
      '2',
      '-3',
      '15',
      '0',
    ])
  })
})

test('a hundred drops into one place of a dense list change few of its items', () => {
  let items = Array.from({ length: 375 }, (_, index) => ({ RANDOM_ID: `${index}`, SORT_KEY: `${index * 8}` }))
  const order = () => [...items].sort((a, b) => Number(a.SORT_KEY) - Number(b.SORT_KEY)).map(({ RANDOM_ID }) => RANDOM_ID)
  let edits = 0
  for (let drop = 0; drop < 100; drop++) {
    const moved = `${drop % 2 ? drop : 374 - drop}`
    const expected = order().filter((id) => id !== moved)
    expected.splice(expected.indexOf('187'), 0, moved)
    const keys = placeBefore(items, moved, '187')
    edits += keys.size
    items = items.map((item) => ({ ...item, SORT_KEY: keys.get(item.RANDOM_ID) ?? item.SORT_KEY }))
    expect(order()).toEqual(expected)
  }
  expect(edits).toBeLessThan(600)
})

test('dates follow from the parent task through a chain, and circles keep their own', () => {
  const after = { TIME_RELATIONSHIP_TYPE: 1 }
  const tasks = [
    task('child', { RELATED_TASK_ID: 'parent', RELATIONSHIP_TYPE: 0, ...after, TIME_RELATIONSHIP_DURATION: 2, TASK_APPROXIMATE_TIME: 3 }),
    task('grandchild', { RELATED_TASK_ID: 'child', RELATIONSHIP_TYPE: 2, START_DATE: '7' }),
    task('parent', { START_DATE: '1000', TASK_APPROXIMATE_TIME: 1 }),
    task('end', { RELATED_TASK_ID: 'parent', RELATIONSHIP_TYPE: 1, TIME_RELATIONSHIP_DURATION: 1, TASK_APPROXIMATE_TIME: 2 }),
    task('x', { RELATED_TASK_ID: 'y', START_DATE: '5' }),
    task('y', { RELATED_TASK_ID: 'x' }),
    task('orphan', { RELATED_TASK_ID: 'gone', START_DATE: '6' }),
  ]
  const dates = Object.fromEntries(resolveTaskDependencyDates(tasks).map((one) => [one.RANDOM_ID, [one.START_DATE, one.DUE_DATE]]))
  expect(dates).toMatchObject({
    child: ['172801000', '432001000'],
    grandchild: ['432001000', undefined],
    end: [String(1000 - 2 * DAY), '1000'],
    x: ['5', undefined],
    orphan: ['6', undefined],
  })
  expect([...withDescendants('parent', tasks)].sort()).toEqual(['child', 'end', 'grandchild', 'parent'])
})

test('filters', () => {
  const now = new Date(2026, 5, 15, 12).getTime()
  const tag = { RANDOM_ID: 't', TITLE: '', COLOR: '', SORT_KEY: '' }
  const tasks = [
    task('late', { DUE_DATE: String(now - 1), NUM: 12, TAGS: [tag], DATE: now }),
    task('stopped', { DUE_DATE: String(now - 1), STATUS: 'STOPPED', MEMBER_USER_IDS: [7], DATE: now - DAY }),
    task('accepted', { STATUS: 'DONE', ACCEPTED: true, DESCRIPTION: 'Ask the PRINTER' }),
    task('done', { STATUS: 'DONE' }),
    task('secret', { IS_CONFIDENTIAL: true, SUPERVISOR_IDS: [7] }),
    task('hidden', { IS_CONFIDENTIAL: true }),
  ]
  const pass = (filters: Partial<typeof NO_FILTERS>) =>
    filterProjectTasks(tasks, { ...NO_FILTERS, ...filters }, { isAdmin: false, uid: 7, now }).map(({ RANDOM_ID }) => RANDOM_ID)
  expect(pass({})).toHaveLength(6)
  expect(pass({ text: 'printer ' })).toEqual(['accepted'])
  for (const text of ['#1', '#۱۲', '۱۲', '١٢']) expect(pass({ text })).toEqual(['late'])
  expect(pass({ status: ['DONE'] })).toEqual(['done'])
  expect(pass({ status: ['ACCEPTED', 'STOPPED'] })).toEqual(['stopped', 'accepted'])
  expect(pass({ tags: ['t'] })).toEqual(['late'])
  expect(pass({ showMine: true })).toEqual(['stopped'])
  expect(pass({ showOnlyExpired: true })).toEqual(['late'])
  expect(pass({ showConfidential: true })).toEqual(['secret'])
  expect(pass({ untilDue: now })).toEqual(['late', 'stopped'])
  expect(pass({ fromCreation: now, untilCreation: now })).toEqual(['late'])
})

test('who may do what with a task', () => {
  const group = (ext: Record<string, boolean> = {}, canEditAdmins = false) => ({ ext, canEditAdmins })
  const mine = task('a', { SENDER_USER_ID: 7 })
  const given = task('b', { MEMBER_USER_IDS: [7] })
  const drags = { 'meta-project-member-can-reorder-task': true }
  expect(taskRights(mine, group(), false, 7)).toEqual({ canEdit: true, isOwner: true, canChangeStatus: true, canDrag: false })
  expect(taskRights(given, group(drags), false, 7)).toEqual({ canEdit: true, isOwner: false, canChangeStatus: true, canDrag: true })
  expect(taskRights(given, group({ 'meta-project-member-can-change-status': false }), false, 7).canChangeStatus).toBe(false)
  expect(taskRights(task('c'), group(drags), false, 7)).toEqual({ canEdit: false, isOwner: false, canChangeStatus: false, canDrag: false })
  expect(Object.values(taskRights(mine, group(drags), true, 7))).toEqual([false, false, false, false])
  expect(Object.values(taskRights(task('c'), group({}, true), false, 7))).toEqual([true, true, true, true])
})

test('progress counts the done tasks and the parts of the others', () => {
  const half = JSON.stringify([{ title: 'a', checked: true }, { title: 'b' }])
  const tasks = [task('a', { STATUS: 'DONE' }), task('b', { CHECKLIST: half, PROGRESS: 10 }), task('c', { CHECKLIST: 'broken' }), task('d')]
  expect(projectProgress(tasks, null)).toBe(38)
  expect(projectProgress(tasks, { ext: { 'meta-special-fields': 'preferedPercent' } })).toBe(28)
  expect(projectProgress(tasks, { ext: { 'meta-project-progress-setting': 'projectProgressByConfirmedTask' } })).toBe(0)
  expect(projectProgress([], null)).toBe(0)
  expect([...specialFields({ ext: { 'meta-special-fields': '' } })]).toContain('dueDate')
})

test('items become rows whatever other programs wrote, and a deleted list leaves its tasks', async () => {
  const database = openDatabase<ProjectRows>(code.tables, '77')
  const event = (rid: string, dataType: string, data: object, more: Partial<ItemEvent> = {}): ItemEvent => ({
    ...{ kind: 'messageload', rid, peer: groupPeer(77), date: 5, senderId: 1, isArchived: false, parentId: null },
    item: { dataType, data: data as never },
    ...more,
  })
  await code.process(database, [
    event('9', 'admin_list', { title: 'To do', sort_key: '1' }),
    event('1', 'task', { _title: 'old', _list_id: '9', _tag_ids: ['4', '4'] }),
    event(
      '1',
      'task',
      { _title: 'new', _list_id: '9', _status: 'LATER', _supervision_date: 12, _weight: '1e999', member_user_ids: [3, 3, 'x'] },
      { kind: 'messagechange' },
    ),
  ])
  expect((await code.read(database)).tasks).toMatchObject([
    { TITLE: 'new', STATUS: 'NOT_STARTED', SUPERVISION_DATE: '12', TAGS: [], MEMBER_USER_IDS: [3], LIST_ID: '9' },
  ])
  expect((await code.read(database)).tasks[0]).not.toHaveProperty('WEIGHT')
  await code.process(database, [{ ...event('', '', {}), kind: 'messagedelete', rids: ['9'] }])
  const { lists, tasks } = await code.read(database)
  expect([lists.length, tasks.length]).toEqual([0, 1])
})

test('saving names only what was touched; a date that follows from the parent is taken away, one that was shown stays', () => {
  const stored = task('a', { START_DATE: '5', CUSTOM_FIELDS: '[{"tag":"old","value":"kept"}]' })
  const fields = [{ type: 10, title: 'Colours', tag: 'f1', options: ['Red', 'Green, dark'] }]
  const form = { ...formOf(stored, null, fields), RELATED_TASK_ID: 'b', CUSTOM_FIELDS: { old: 'kept', f1: ['Red', 'Green, dark'] } }
  expect(toTaskFields({ WEIGHT: '2.5', BUDGET: '' }, formOf(stored, null, fields), fields)).toEqual({ WEIGHT: 2.5, BUDGET: '' })
  expect(toTaskFields({ RELATED_TASK_ID: 'b', CUSTOM_FIELDS: form.CUSTOM_FIELDS }, form, fields)).toEqual({
    RELATED_TASK_ID: 'b',
    START_DATE: null,
    DUE_DATE: null,
    CUSTOM_FIELDS: '[{"tag":"old","value":"kept"},{"tag":"f1","value":"Red, Green, dark"}]',
  })
  const alone = { ...formOf(task('a', { START_DATE: '5', DUE_DATE: '9' }), null, []), RELATED_TASK_ID: null }
  expect(toTaskFields({ RELATED_TASK_ID: null }, alone, [])).toEqual({ RELATED_TASK_ID: null, START_DATE: '5', DUE_DATE: '9' })
  expect(toItem({ PROGRESS: 0, RELATIONSHIP_TYPE: 0, IS_CONFIDENTIAL: false, MEMBER_USER_IDS: [] })).toEqual({
    _progress: null,
    _relationship_type: 0,
    is_confidential: false,
    member_user_ids: null,
  })
})
