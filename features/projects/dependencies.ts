import { isKeptDay } from '../../app/texts'
import { addDays, isTime } from './days'
import type { ProjectTask } from './model'

// A task may follow another one: some of its dates then come from its parent's, and are never stored.

const DAY = 86_400_000
export const TaskRelationshipType = { START_START: 0, END_END: 1, START_END: 2 } as const

type Task = Pick<
  ProjectTask,
  | 'rid'
  | 'relatedTaskId'
  | 'relationshipType'
  | 'timeRelationshipType'
  | 'timeRelationshipDuration'
  | 'approximateTime'
  | 'startDate'
  | 'dueDate'
>
type Dates = Pick<ProjectTask, 'startDate' | 'dueDate'>

/**
 * A date so many days later. Another program may keep a day as its midnight somewhere, and not every day has 24 hours. Nothing for what lies
 * beyond every calendar: it may also have written any number of days.
 */
const moved = (date: string, days: number): string | undefined => {
  const time = isKeptDay(Number(date)) ? Number(date) + days * DAY : addDays(Number(date), days)
  return isTime(time) ? String(time) : undefined
}

export const addDaysToDate = (date: string | undefined, days: number | undefined): string | undefined =>
  !date || !days || days < 0 ? undefined : moved(date, days)

/** When a task ends: its due date, or its start and how long it takes. */
export const getTaskEndDate = (task: Pick<Task, 'startDate' | 'dueDate' | 'approximateTime'>): string | undefined =>
  task.dueDate || addDaysToDate(task.startDate, task.approximateTime)

/** The dates of a task that follow from its parent; the others are its own. */
export function computeDependentTaskDates(parent: Omit<Task, 'rid'>, child: Omit<Task, 'rid'>): Dates {
  const type = child.relationshipType ?? TaskRelationshipType.START_START
  const offset = (child.timeRelationshipDuration ?? 0) * (child.timeRelationshipType === 1 ? 1 : -1)
  const days = child.approximateTime
  if (type === TaskRelationshipType.END_END) {
    const end = getTaskEndDate(parent)
    if (!end) return {}
    const dueDate = moved(end, offset)
    const startDate = dueDate && days && moved(dueDate, -days)
    return { ...(dueDate && { dueDate }), ...(startDate && { startDate }) }
  }
  const from =
    type === TaskRelationshipType.START_START ? parent.startDate : type === TaskRelationshipType.START_END ? getTaskEndDate(parent) : null
  if (!from) return {}
  const startDate = moved(from, offset)
  const dueDate = addDaysToDate(startDate, days)
  return { ...(startDate && { startDate }), ...(dueDate && { dueDate }) }
}

/** The tasks with the dates that follow from their parents. Tasks that wait for each other in a circle keep their own. */
export function resolveTaskDependencyDates<T extends Task>(tasks: readonly T[]): readonly T[] {
  if (!tasks.some(({ relatedTaskId }) => relatedTaskId)) return tasks
  const children = new Map<string, T[]>(tasks.map(({ rid }) => [rid, []]))
  const queue: T[] = []
  for (const task of tasks) (children.get(task.relatedTaskId ?? '') ?? queue).push(task)
  const resolved = new Map<string, T>()
  for (const parent of queue) {
    if (resolved.has(parent.rid)) continue
    resolved.set(parent.rid, parent)
    for (const child of children.get(parent.rid) ?? []) queue.push({ ...child, ...computeDependentTaskDates(parent, child) })
  }
  return tasks.map((task) => resolved.get(task.rid) ?? task)
}

/** The task and all that follow it: none of them can become its parent. */
export function withDescendants(rid: string, tasks: readonly Task[]): ReadonlySet<string> {
  const found = new Set([rid])
  for (const id of found) for (const task of tasks) if (task.relatedTaskId === id) found.add(task.rid)
  return found
}
