/*
 * Checks that tasks and their links, which lie in separate tables, are written, joined and removed
 * together. Each test opens a project number of its own, so their rows don't mix in the shared
 * memory.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { ProjectDB, type ProjectTask } from './projects'

const task = (rid: string, more: Partial<ProjectTask> = {}): ProjectTask => ({
  ...{ SENDER_USER_ID: 1, RANDOM_ID: rid, DATE: 1, TITLE: rid, STATUS: 'DOING', IS_ARCHIVED: false },
  ...{ TAGS: [], MEMBER_USER_IDS: [], SUPERVISOR_IDS: [] },
  ...more,
})

test('a task written again has only the tags and people it names now', async () => {
  const project = ProjectDB(5)
  await project.putTasks([task('a', { TAGS: ['1', '2'], MEMBER_USER_IDS: [7] }), task('b', { TAGS: ['1'], SORT_KEY: '10' })])
  // The link rows of "a" are deleted before the new ones are written; otherwise tag 1 and member 7
  // would still be joined to it.
  await project.putTasks([task('a', { TAGS: ['2'], SUPERVISOR_IDS: [8], SORT_KEY: '-9', pending: true })])
  expect(await project.getTask('a')).toMatchObject({ TAGS: ['2'], MEMBER_USER_IDS: [], SUPERVISOR_IDS: [8] })
  expect((await project.getAllTasks()).map(({ RANDOM_ID, TAGS }) => [RANDOM_ID, TAGS])).toEqual([
    ['a', ['2']],
    ['b', ['1']],
  ])
  await project.updateTaskDate(9, 'a')
  expect(await project.getTask('a')).toMatchObject({ DATE: 9, pending: false })
  await project.removeTasks(['a'])
  expect(await project.getTask('a')).toBeNull()
})

test('tasks are found by their dates, both ends included', async () => {
  const project = ProjectDB(6)
  const days = [1, 2, 3].map((day) => Date.UTC(2024, 0, day))
  await project.putTasks(days.map((day) => task(String(day), { DUE_DATE: String(day) })))
  // Rows come in the order of the primary key, sender and then id. The ids are texts of equal
  // length, so that is also the order of the days.
  expect((await project.getTasksBetween('DUE_DATE', days[1]!, days[2]!)).map(({ RANDOM_ID }) => Number(RANDOM_ID))).toEqual([
    days[1],
    days[2],
  ])
})
