/*
 * Pins down how the reports count, against one fixed time: which tasks still need days, what the
 * deadline is when none is open, and how tasks are grouped under searched names.
 */
import { expect, test } from 'vitest'
import type { ProjectTaskStatus } from '../model'
import { figuresOf, groupTasks, remainingDays } from './figures'

/**
 * Dates without a zone are read as local time, here and in due, so the distances in days do not
 * depend on where the tests run.
 */
const now = new Date('2026-05-10T15:00').getTime()
const due = (status: ProjectTaskStatus, date?: string) => ({
  status,
  ...(date && { dueDate: String(new Date(`${date}T09:00`).getTime()) }),
})

test('what is done or canceled is never late, and needs no more time', () => {
  const tasks = [
    due('DONE', '2026-05-09'),
    due('REJECTED', '2026-05-09'),
    due('STOPPED', '2026-05-01'),
    due('CANCELED', '2026-06-30'),
    due('DOING'),
  ]
  // The last open date is 9 May, a day before now, so the days are held at 0; the canceled task of
  // 30 June is passed over.
  expect(figuresOf(tasks, now)).toMatchObject({ total: 5, done: 1, donePercent: 20, overdue: 1, requiredDays: 0 })
  expect(remainingDays([...tasks, due('DOING', '2026-05-12')], now)).toBe(2)
})

test('when nothing is left to do, a person still has a last date, and the project no days left', () => {
  const tasks = [due('DONE', '2026-05-20'), due('CANCELED', '2026-05-13')]
  // With no open task the deadline falls back to the later closed one, 20 May, ten days on.
  // remainingDays has no such fallback.
  expect(figuresOf(tasks, now)).toMatchObject({ deadline: Number(tasks[0]!.dueDate), requiredDays: 10 })
  expect(remainingDays(tasks, now)).toBe(0)
  expect(figuresOf([], now)).toMatchObject({ donePercent: 0, deadline: null })
})

test('a task counts for each of its people, and people are found however their name is typed', () => {
  const people = [{ name: 'Daniel Novak' }, { name: 'Sara' }, { name: 'Nobody' }]
  const tasks = [['Daniel Novak', 'Sara'], ['Sara']]
  const found = (search: string) =>
    groupTasks(people, tasks, (task, { name }) => task.includes(name), search).map(({ owner, tasks: own }) => [owner.name, own.length])
  expect(found('')).toEqual([
    ['Daniel Novak', 1],
    ['Sara', 2],
  ])
  expect(found('  NOVAK ')).toEqual([['Daniel Novak', 1]])
})
