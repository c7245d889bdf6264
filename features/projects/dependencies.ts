import type { ProjectTaskRow } from '../../app/tables/projects'

// A task may follow another one: some of its dates then come from its parent's, and are never stored.

const DAY = 86_400_000
export const TaskRelationshipType = { START_START: 0, END_END: 1, START_END: 2 } as const

type Task = Pick<
  ProjectTaskRow,
  | 'RANDOM_ID'
  | 'RELATED_TASK_ID'
  | 'RELATIONSHIP_TYPE'
  | 'TIME_RELATIONSHIP_TYPE'
  | 'TIME_RELATIONSHIP_DURATION'
  | 'TASK_APPROXIMATE_TIME'
  | 'START_DATE'
  | 'DUE_DATE'
>
type Dates = Pick<ProjectTaskRow, 'START_DATE' | 'DUE_DATE'>

export function addDaysToDate(date: string | undefined, days: number | undefined): string | undefined {
  if (!date || !days || days < 0 || Number.isNaN(Number(date))) return undefined
  return String(Number(date) + days * DAY)
}

/** When a task ends: its due date, or its start and how long it takes. */
export const getTaskEndDate = (task: Pick<Task, 'START_DATE' | 'DUE_DATE' | 'TASK_APPROXIMATE_TIME'>): string | undefined =>
  task.DUE_DATE || addDaysToDate(task.START_DATE, task.TASK_APPROXIMATE_TIME)

/** The dates of a task that follow from its parent; the others are its own. */
export function computeDependentTaskDates(parent: Omit<Task, 'RANDOM_ID'>, child: Omit<Task, 'RANDOM_ID'>): Dates {
  const type = child.RELATIONSHIP_TYPE ?? TaskRelationshipType.START_START
  const offset = (child.TIME_RELATIONSHIP_DURATION ?? 0) * DAY * (child.TIME_RELATIONSHIP_TYPE === 1 ? 1 : -1)
  const days = child.TASK_APPROXIMATE_TIME
  if (type === TaskRelationshipType.END_END) {
    const end = getTaskEndDate(parent)
    if (!end) return {}
    const due = Number(end) + offset
    return { DUE_DATE: String(due), ...(days && { START_DATE: String(due - days * DAY) }) }
  }
  const from =
    type === TaskRelationshipType.START_START ? parent.START_DATE : type === TaskRelationshipType.START_END ? getTaskEndDate(parent) : null
  if (!from) return {}
  const start = String(Number(from) + offset)
  const due = addDaysToDate(start, days)
  return { START_DATE: start, ...(due && { DUE_DATE: due }) }
}

/** The tasks with the dates that follow from their parents. Tasks that wait for each other in a circle keep their own. */
export function resolveTaskDependencyDates<T extends Task>(tasks: readonly T[]): readonly T[] {
  const children = new Map<string, T[]>(tasks.map(({ RANDOM_ID }) => [RANDOM_ID, []]))
  const queue: T[] = []
  for (const task of tasks) (children.get(task.RELATED_TASK_ID ?? '') ?? queue).push(task)
  if (queue.length === tasks.length) return tasks
  const resolved = new Map<string, T>()
  for (const parent of queue) {
    if (resolved.has(parent.RANDOM_ID)) continue
    resolved.set(parent.RANDOM_ID, parent)
    for (const child of children.get(parent.RANDOM_ID) ?? []) queue.push({ ...child, ...computeDependentTaskDates(parent, child) })
  }
  return tasks.map((task) => resolved.get(task.RANDOM_ID) ?? task)
}

/** The task and all that follow it: none of them can become its parent. */
export function withDescendants(rid: string, tasks: readonly Task[]): ReadonlySet<string> {
  const found = new Set([rid])
  for (const id of found) for (const task of tasks) if (task.RELATED_TASK_ID === id) found.add(task.RANDOM_ID)
  return found
}
