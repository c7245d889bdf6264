/*
 * Checks that tasks written to a project's database come back with the right links, order and date
 * range. `fake-indexeddb/auto` stands first because it installs the global IndexedDB that Dexie
 * looks for when it loads. Each test uses a project number of its own, so neither sees the other's
 * rows.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { ProjectDB, type ProjectTask } from './tables'

const task = (rid: string, more: Partial<ProjectTask> = {}): ProjectTask => ({
  ...{ senderId: 1, rid: rid, date: 1, title: rid, status: 'DOING', isArchived: false },
  ...{ tags: [], memberIds: [], supervisorIds: [] },
  ...more,
})

test('a task written again has only the tags and people it names now', async () => {
  const project = ProjectDB(5)
  await project.putTasks([task('a', { tags: ['1', '2'], memberIds: [7] }), task('b', { tags: ['1'], sortKey: '10' })])
  await project.putTasks([task('a', { tags: ['2'], supervisorIds: [8], sortKey: '-9', pending: true })])
  // Tag '1' and member 7 came from the first write and must be gone, not merged with the second.
  expect(await project.getTask('a')).toMatchObject({ tags: ['2'], memberIds: [], supervisorIds: [8] })
  // Sort key -9 comes before 10. Task 'b' still has tag '1', though the link from 'a' to that tag
  // was deleted.
  expect((await project.getAllTasks()).map(({ rid, tags }) => [rid, tags])).toEqual([
    ['a', ['2']],
    ['b', ['1']],
  ])
  await project.updateTaskDate(9, 'a')
  expect(await project.getTask('a')).toMatchObject({ date: 9, pending: false })
  await project.removeTasks(['a'])
  expect(await project.getTask('a')).toBeNull()
})

test('tasks are found by their dates, both ends included', async () => {
  const project = ProjectDB(6)
  const days = [1, 2, 3].map((day) => Date.UTC(2024, 0, day))
  await project.putTasks(days.map((day) => task(String(day), { dueDate: String(day) })))
  expect((await project.getTasksBetween('dueDate', days[1]!, days[2]!)).map(({ rid }) => Number(rid))).toEqual([days[1], days[2]])
})
