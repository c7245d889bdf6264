/*
 * Checks the rules of projects through their plain functions: places on the board, dates that
 * follow from other tasks, filters, rights, progress, and what a form saves. Only the test of
 * stored items needs a database, which the first import supplies in memory; the others build tasks
 * with a small factory and compare results. Where the time matters it is passed in or fixed, so
 * the outcome doesn't depend on when the tests run.
 */
import 'fake-indexeddb/auto'
import { describe, expect, test } from 'vitest'
import type { JsGroup } from '../../api'
import type { ItemEvent } from '../../app/features/feature'
import type { ItemRows } from '../../app/features/item-rows'
import { groupPeer } from '../../app/peers/peer'
import { openDatabase } from '../../app/storage/database'
import { loadTexts } from '../../app/texts'
import { placeBefore } from './board/drop'
import { filterProjectTasks } from './board/filter'
import { resolveTaskDependencyDates, withDescendants } from './dependencies'
import { listsOf } from './gantt/rows'
import code from './items'
import {
  bySortKey,
  type CompiledTask,
  midpointSortKey,
  newReaders,
  type Placed,
  projectProgress,
  specialFields,
  taskRights,
  writeSpecialFields,
} from './model'
import { keysFor } from './task/Checklist'
import { formOf, toTaskFields } from './task/form'
import { toItem } from './task-fields'
import { NO_FILTERS } from './view'

const DAY = 86_400_000
/**
 * The author is user 1 unless a test says otherwise, so user 7, as whom the tests of filters and
 * rights look, has a part in a task only where it is given. `more` is spread last and wins over
 * the defaults.
 */
const task = (rid: string, more: Partial<CompiledTask> = {}): CompiledTask => ({
  ...{ rid, senderId: 1, date: 1, title: rid, status: 'DOING', isArchived: false, isNew: false },
  ...{ tags: [], memberIds: [], supervisorIds: [] },
  ...more,
})

test('the plan names the list of tasks whose own is gone as the board does', async () => {
  await loadTexts('en')
  // "b" and "c" have list ids but no list name, so `laneOf` gives both the empty id and the map
  // joins them into one entry. The texts have to be loaded first, as the title of that entry is a
  // translated one.
  const lists = listsOf([task('a', { listId: '7', listName: 'Works' }), task('b', { listId: '8' }), task('c', { listId: '9' })])
  expect(lists.map(({ id, title }) => [id, title])).toEqual([
    ['7', 'Works'],
    ['', 'Temporary'],
  ])
})

describe('places on the board', () => {
  const keys = ['-50', '10', '11', '12', '500']
  const items = keys.map((sortKey, index) => ({ rid: 'abcde'[index]!, sortKey }))
  // Applies only the keys that `placeBefore` returns and sorts as the board does. The keys must
  // also all differ: with two equal ones the id would decide, and the order could come out right
  // by chance.
  const orderAfter = (moved: string, before: string | null) => {
    const placed = placeBefore(items, moved, before, 1000)
    const next = items.map((item) => ({ ...item, sortKey: placed.get(item.rid) ?? item.sortKey }))
    const sorted = next.sort(bySortKey)
    expect(new Set(sorted.map(({ sortKey }) => sortKey)).size).toBe(items.length)
    return sorted.map(({ rid }) => rid).join('')
  }
  // Null stands for the end of the list. The keys 10, 11 and 12 lie side by side on purpose: "e"
  // before "c" would need a whole number between 10 and 11, so more than the moved item has to get
  // a new key.
  test.each([
    ['c', 'a', 'cabde'],
    ['a', null, 'bcdea'],
    ['e', 'c', 'abecd'], // between neighbours that leave no number between them
    ['a', 'd', 'bcade'],
    ['b', 'c', 'abcde'], // where it stands already
    ['b', 'b', 'abcde'],
  ])('%s before %s gives %s', (moved, before, order) => expect(orderAfter(moved, before)).toBe(order))

  // With no neighbour at all the key lies one step of 1000 below zero. Before "b" it is the middle
  // between -50 and 10, which is -20.
  test('a new one in an empty list, and one from another list', () => {
    expect(placeBefore([], 'x', null, 1000)).toEqual(new Map([['x', '-1000']]))
    expect(placeBefore(items, 'x', 'b', 1000)).toEqual(new Map([['x', '-20']]))
  })

  // Both people reckon from the same list, so both items get the same key. `bySortKey` then falls
  // back to the ids, which gives one order whichever item comes first in the input.
  test('what two people drop into one place at once stands in one order for everybody', () => {
    const [d, e] = ['d', 'e'].map((rid) => ({ rid, sortKey: placeBefore(items, rid, 'b', 1000).get(rid)! })) as [Placed, Placed]
    expect(d.sortKey).toBe(e.sortKey)
    expect([e, d].sort(bySortKey)).toEqual([d, e].sort(bySortKey))
  })

  // A step of 1000 beyond either end would leave the range in which whole numbers are exact. The
  // key stops at the limit instead, even though it then equals that of the neighbour.
  test('beside what another program has put at the very end a task gets a place that can be read', () => {
    const ends = [`${Number.MIN_SAFE_INTEGER}`, '5', `${Number.MAX_SAFE_INTEGER}`].map((sortKey, index) => ({
      rid: 'abc'[index]!,
      sortKey,
    }))
    const keyBefore = (before: string | null) => Number(placeBefore(ends, 'x', before, 1000).get('x'))
    expect([keyBefore('a'), keyBefore(null)]).toEqual([Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER])
  })

  // `Math.round` alone would turn -2.5 into -2. Rounding the amount and putting the sign back
  // gives -3, the mirror image of 1.5 becoming 2.
  test('halves go away from zero', () => {
    expect([midpointSortKey(1, 2), midpointSortKey(-3, -2), midpointSortKey(10, 20), midpointSortKey(-1, 1)]).toEqual([
      '2',
      '-3',
      '15',
      '0',
    ])
  })
})

// Neighbours start 8 apart, so the gap before "187", from 1488 to 1496, can be halved three times,
// to 1492, 1494 and 1495. After that others have to move too, and the test bounds how many.
test('a hundred drops into one place of a dense list change few of its items', () => {
  let items = Array.from({ length: 375 }, (_, index) => ({ rid: `${index}`, sortKey: `${index * 8}` }))
  // Compares the keys alone, without the ids that `bySortKey` would fall back to.
  const order = () => [...items].sort((a, b) => Number(a.sortKey) - Number(b.sortKey)).map(({ rid }) => rid)
  let edits = 0
  for (let drop = 0; drop < 100; drop++) {
    // Takes even ids from the end and odd ones from the start: 374, 1, 372, 3 and so on. No item
    // is moved twice, and "187", the target, is never moved itself.
    const moved = `${drop % 2 ? drop : 374 - drop}`
    const expected = order().filter((id) => id !== moved)
    expected.splice(expected.indexOf('187'), 0, moved)
    const keys = placeBefore(items, moved, '187')
    edits += keys.size
    items = items.map((item) => ({ ...item, sortKey: keys.get(item.rid) ?? item.sortKey }))
    expect(order()).toEqual(expected)
  }
  // Counts the written keys, the moved items' own included: fewer than six for each drop on
  // average, where numbering the whole list anew would take 375 each time.
  expect(edits).toBeLessThan(600)
})

// "child" starts two days after the start of "parent", 1000 + 172800000, and ends three days
// later. "grandchild" starts where "child" ends, in place of its own "7", and gets no due date
// because it has no duration. "end" is due when "parent" starts; its distance of 1 doesn't count,
// as it lacks the `timeRelationshipType` that `after` gives. "child" and "grandchild" stand before
// "parent", so the order of the list must not matter.
test('dates follow from the parent task through a chain, and circles keep their own', () => {
  const after = { timeRelationshipType: 1 }
  const tasks = [
    task('child', { relatedTaskId: 'parent', relationshipType: 0, ...after, timeRelationshipDuration: 2, approximateTime: 3 }),
    task('grandchild', { relatedTaskId: 'child', relationshipType: 2, startDate: '7' }),
    task('parent', { startDate: '1000', approximateTime: 1 }),
    task('end', { relatedTaskId: 'parent', relationshipType: 1, timeRelationshipDuration: 1, approximateTime: 2 }),
    task('x', { relatedTaskId: 'y', startDate: '5' }),
    task('y', { relatedTaskId: 'x' }),
    task('orphan', { relatedTaskId: 'gone', startDate: '6' }),
  ]
  const dates = Object.fromEntries(resolveTaskDependencyDates(tasks).map((one) => [one.rid, [one.startDate, one.dueDate]]))
  expect(dates).toMatchObject({
    child: ['172801000', '432001000'],
    grandchild: ['432001000', undefined],
    end: [String(1000 - 2 * DAY), '1000'],
    x: ['5', undefined],
    orphan: ['6', undefined],
  })
  // The task itself belongs to the result, and the search goes on below its direct children.
  expect([...withDescendants('parent', tasks)].sort()).toEqual(['child', 'end', 'grandchild', 'parent'])
})

test('filters', () => {
  const now = new Date(2026, 5, 15, 12).getTime()
  const tag = { rid: 't', title: '', color: '', sortKey: '' }
  const tasks = [
    task('late', { dueDate: String(now - 1), number: 12, tags: [tag], date: now }),
    task('stopped', { dueDate: String(now - 1), status: 'STOPPED', memberIds: [7], date: now - DAY }),
    task('accepted', { status: 'DONE', isAccepted: true, description: 'Ask the PRINTER' }),
    task('done', { status: 'DONE' }),
    task('secret', { isConfidential: true, supervisorIds: [7] }),
    task('hidden', { isConfidential: true }),
  ]
  const pass = (filters: Partial<typeof NO_FILTERS>) =>
    filterProjectTasks(tasks, { ...NO_FILTERS, ...filters }, { isAdmin: false, uid: 7, now }).map(({ rid }) => rid)
  // Without a filter all six come through, "hidden" included; only `showConfidential` looks at who
  // has a part in a task.
  expect(pass({})).toHaveLength(6)
  expect(pass({ text: 'printer ' })).toEqual(['accepted'])
  // A part of the number is enough, with or without "#", and Persian and Arabic digits count like
  // Latin ones.
  for (const text of ['#1', '#۱۲', '۱۲', '١٢']) expect(pass({ text })).toEqual(['late'])
  expect(pass({ status: ['DONE'] })).toEqual(['done'])
  // The result keeps the order of the tasks, not that of the chosen statuses. "accepted" is stored
  // as done but is found only by the status it is shown as.
  expect(pass({ status: ['ACCEPTED', 'STOPPED'] })).toEqual(['stopped', 'accepted'])
  expect(pass({ tags: ['t'] })).toEqual(['late'])
  // Being a supervisor, as in "secret", doesn't make a task one's own here.
  expect(pass({ showMine: true })).toEqual(['stopped'])
  expect(pass({ showOnlyExpired: true })).toEqual(['late'])
  expect(pass({ showConfidential: true })).toEqual(['secret'])
  expect(pass({ untilDue: now })).toEqual(['late', 'stopped'])
  // Both bounds are inclusive: "late" was created exactly at `now`.
  expect(pass({ fromCreation: now, untilCreation: now })).toEqual(['late'])
})

test('who may do what with a task', () => {
  const group = (ext: Record<string, boolean> = {}, canEditAdmins = false, isMember = true) => ({ ext, canEditAdmins, isMember })
  const mine = task('a', { senderId: 7 })
  const given = task('b', { memberIds: [7] })
  const drags = { 'meta-project-member-can-reorder-task': true }
  // With no settings stored, a person with a part in a task may change its status but not drag it;
  // the two permissions have opposite defaults.
  expect(taskRights(mine, group(), false, 7)).toEqual({ canEdit: true, isOwner: true, canChangeStatus: true, canDrag: false })
  expect(taskRights(given, group(drags), false, 7)).toEqual({ canEdit: true, isOwner: false, canChangeStatus: true, canDrag: true })
  expect(taskRights(given, group({ 'meta-project-member-can-change-status': false }), false, 7).canChangeStatus).toBe(false)
  expect(taskRights(task('c'), group(drags), false, 7)).toEqual({ canEdit: false, isOwner: false, canChangeStatus: false, canDrag: false })
  // A guest has no rights even in a task of their own, an administrator has all of them in
  // anybody's, and whoever left the project loses even those of an author.
  expect(Object.values(taskRights(mine, group(drags), true, 7))).toEqual([false, false, false, false])
  expect(Object.values(taskRights(task('c'), group({}, true), false, 7))).toEqual([true, true, true, true])
  expect(Object.values(taskRights(mine, group(drags, false, false), false, 7))).toEqual([false, false, false, false])
})

test('progress counts the done tasks and the parts of the others', () => {
  const half = JSON.stringify([{ title: 'a', checked: true }, { title: 'b' }])
  const tasks = [task('a', { status: 'DONE' }), task('b', { checklist: half, progress: 10 }), task('c', { checklist: 'broken' }), task('d')]
  // The shares are 1, 0.5, 0 and 0, since a broken checklist counts as none: 1.5 / 4 is 37.5,
  // rounded to 38. By percentage "b" gives 0.1 instead, and 27.5 becomes 28. By confirmed tasks
  // the result is 0, because "a" is done but not accepted.
  expect(projectProgress(tasks, null)).toBe(38)
  expect(projectProgress(tasks, { ext: { 'meta-special-fields': 'preferedPercent' } })).toBe(28)
  expect(projectProgress(tasks, { ext: { 'meta-project-progress-setting': 'projectProgressByConfirmedTask' } })).toBe(0)
  expect(projectProgress([], null)).toBe(0)
  // An empty setting stands for the usual fields. That is why `writeSpecialFields` stores "," when
  // nothing is chosen: it isn't empty, yet names no field.
  expect([...specialFields({ ext: { 'meta-special-fields': '' } })]).toContain('dueDate')
  // Whoever wants none of them has none.
  expect([...specialFields({ ext: { 'meta-special-fields': writeSpecialFields(null, new Set()) } })]).toEqual([])
})

test('items become rows whatever other programs wrote, and a deleted list leaves its tasks', async () => {
  const database = openDatabase<ItemRows>(code.tables, '77')
  const event = (rid: string, dataType: string, data: object, more: Partial<ItemEvent> = {}): ItemEvent => ({
    ...{ kind: 'messageload', rid, peer: groupPeer(77), date: 5, senderId: 1, isArchived: false, parentId: null },
    item: { dataType, data: data as never },
    ...more,
  })
  // The change replaces the whole item rather than merging into it, so the tags of the first
  // version are gone. A value that can't be read must not cost the task: its field falls back or
  // is left out.
  await code.process(database, [
    event('9', 'admin_list', { title: 'To do', sort_key: '1' }),
    event('1', 'task', { _title: 'old', _list_id: '9', _tag_ids: ['4', '4'] }),
    event(
      '1',
      'task',
      {
        ...{ _title: 'new', _list_id: '9', _status: 'LATER', _weight: '1e999', member_user_ids: [3, 3, 'x', -1] },
        ...{ _sort_key: 'first', _start_date: 'soon', _due_date: 1e300, _supervision_date: 12, _related_task_id: '1e308' },
      },
      { kind: 'messagechange' },
    ),
  ])
  expect((await code.read(database)).tasks).toMatchObject([
    { title: 'new', status: 'NOT_STARTED', supervisionDate: '12', tags: [], memberIds: [3], listId: '9' },
  ])
  // These keys must be missing altogether; one that is present with the value undefined would fail
  // here.
  for (const name of ['weight', 'sortKey', 'startDate', 'dueDate', 'relatedTaskId'])
    expect((await code.read(database)).tasks[0]).not.toHaveProperty(name)
  await code.process(database, [{ ...event('', '', {}), kind: 'messagedelete', rids: ['9'] }])
  const { lists, tasks } = await code.read(database)
  expect([lists.length, tasks.length]).toEqual([0, 1])
})

test('saving names only what was touched; a date that follows from the parent is taken away, one that was shown stays', () => {
  const stored = task('a', { startDate: '5', customFields: '[{"tag":"old","value":"kept"}]' })
  const fields = [{ type: 10, title: 'Colours', tag: 'f1', options: ['Red', 'Green, dark'] }]
  const form = { ...formOf(stored, null, fields), relatedTaskId: 'b', customFields: { old: 'kept', f1: ['Red', 'Green, dark'] } }
  // Only the names in the first argument are saved. A number is read from its text, while an
  // emptied one stays an empty text.
  expect(toTaskFields({ weight: '2.5', budget: '' }, formOf(stored, null, fields), fields)).toEqual({ weight: 2.5, budget: '' })
  // Once a task follows another its own dates are cleared. The value "old" has no field definition
  // any more and is still written back.
  expect(toTaskFields({ relatedTaskId: 'b', customFields: form.customFields }, form, fields)).toEqual({
    relatedTaskId: 'b',
    startDate: null,
    dueDate: null,
    customFields: '[{"tag":"old","value":"kept"},{"tag":"f1","value":"Red, Green, dark"}]',
  })
  const alone = { ...formOf(task('a', { startDate: '5', dueDate: '9' }), null, []), relatedTaskId: null }
  expect(toTaskFields({ relatedTaskId: null }, alone, [])).toEqual({ relatedTaskId: null, startDate: '5', dueDate: '9' })
  // A progress of 0 and an empty list of people are stored as null, but relationship 0 is a real
  // kind and false a real answer, so a plain test for falsy values would lose them.
  expect(toItem({ progress: 0, relationshipType: 0, isConfidential: false, memberIds: [] })).toEqual({
    _progress: null,
    _relationship_type: 0,
    is_confidential: false,
    member_user_ids: null,
  })
})

test.each([
  ['a b c', 'b c', [1, 2]], // somebody else has removed one above
  ['a b c', 'x a b c', [3, 0, 1, 2]],
  ['a b c', 'a bb c', [0, 1, 2]], // being written
  ['ab b', 'b b', [0, 1]], // and for a moment like another one
  ['a b', 'b a', [1, 0]],
])('steps of a checklist that were "%s" and are "%s" keep their rows', (before, after, keys) => {
  // The old keys are the positions 0, 1, 2, so each expected number tells which old row a step
  // keeps; 3 in the second case is the first unused key.
  const list = (titles: string) => titles.split(' ').map((title) => ({ title, checked: false }))
  expect(keysFor(list(after), { value: list(before), keys: list(before).map((_, index) => index) })).toEqual(keys)
})

test('a confidential task has new readers where somebody comes to it who could not read it before', () => {
  const members = [{ isAdmin: true, peerInfo: { peer: { id: 4 } } }] as unknown as JsGroup['members']
  const before = task('a', { isConfidential: true, memberIds: [2], supervisorIds: [3] })
  // User 1 is the author, 3 a supervisor already and 4 an administrator, so they could read the
  // task before. 5 comes in both lists but is named once.
  expect(newReaders(before, { memberIds: [1, 3, 4, 5], supervisorIds: [5, 6] }, { members })).toEqual([5, 6])
  expect(newReaders({ ...before, isConfidential: false }, { memberIds: [5], supervisorIds: [] }, { members })).toEqual([])
})
