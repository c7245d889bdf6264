import { searchFor } from '../../../api/search'
import { dayHere, formatDateByLocale } from '../../../app/texts'
import { daysBetween } from '../days'
import { type CompiledTask, countTasksByStatus, isTaskOverdue, type ProjectTaskStatus, type STORED_STATUSES } from '../model'

type Task = Pick<CompiledTask, 'status' | 'dueDate'>

/** What a report says about some tasks: a person's, a tag's or the whole project's. */
export interface Figures {
  counts: Record<ProjectTaskStatus, number>
  total: number
  done: number
  donePercent: number
  overdue: number
  /** Day on which the last of them is due. Those that are done or canceled only count when nothing else is left. */
  deadline: number | null
  /** Days until the last open one is due. */
  requiredDays: number
}

const isOpen = ({ status }: Task) => status !== 'DONE' && status !== 'CANCELED'
const latest = (tasks: readonly Task[]): number | null => {
  const dates = tasks.flatMap(({ dueDate }) => (dueDate ? [dayHere(Number(dueDate))] : []))
  return dates.length > 0 ? dates.reduce((a, b) => Math.max(a, b)) : null
}

export const percentOf = (count: number, total: number): number => Math.round((count / (total || 1)) * 100)

export function figuresOf(tasks: readonly Task[], now: number): Figures {
  const counts = countTasksByStatus(tasks)
  const deadline = latest(tasks.filter(isOpen)) ?? latest(tasks)
  return {
    counts,
    total: tasks.length,
    done: counts.DONE,
    donePercent: percentOf(counts.DONE, tasks.length),
    overdue: tasks.filter((task) => isTaskOverdue(task, now)).length,
    deadline,
    requiredDays: deadline === null ? 0 : Math.max(0, daysBetween(now, deadline)),
  }
}

/** Days until the last open task of the project is due. What is done needs no more time. */
export function remainingDays(tasks: readonly Task[], now: number): number {
  const last = latest(tasks.filter(isOpen))
  return last === null ? 0 : Math.max(0, daysBetween(now, last))
}

/** The order in which the report lists what state the tasks are in. */
export const REPORT_STATUSES: readonly (typeof STORED_STATUSES)[number][] = [
  'NOT_STARTED',
  'DOING',
  'REJECTED',
  'DONE',
  'CANCELED',
  'STOPPED',
]

/** Tasks by what they belong to, in the order of the owners. Owners without tasks are left out, and those that a search hides. */
export function groupTasks<Owner extends { name: string }, T>(
  owners: readonly Owner[],
  tasks: readonly T[],
  belongs: (task: T, owner: Owner) => boolean,
  search: string,
): { owner: Owner; tasks: T[] }[] {
  const isFound = searchFor(search)
  return owners
    .filter(({ name }) => isFound(name))
    .map((owner) => ({ owner, tasks: tasks.filter((task) => belongs(task, owner)) }))
    .filter((group) => group.tasks.length > 0)
}

/** A date with its day of the week. */
export const formatReportDate = (time: number): string => formatDateByLocale(time, 'dddd, D MMMM YYYY', 'dddd jYYYY/jMM/jDD')
