import { getTaskEndDate, TaskRelationshipType } from '../dependencies'
import { type CompiledTask, type ProjectTaskStatus, type specialFields, taskProgress } from '../model'
import type { ChartTask } from './chart/tasks'

const time = (date: string | undefined): number | null => (date ? Number(date) : null)

/** The colours that the statuses have elsewhere. */
const COLORS: Readonly<Partial<Record<ProjectTaskStatus, string>>> = {
  DOING: 'var(--color-info)',
  STOPPED: 'var(--color-warning)',
  CANCELED: 'var(--color-error)',
  DONE: 'var(--color-success)',
  ACCEPTED: 'var(--color-success)',
  REJECTED: 'var(--color-error)',
}

/** A task of the project as a row of the chart. Without a kind of relationship it follows the end of the other one. */
export const toChartTask = (task: CompiledTask, fields: ReturnType<typeof specialFields>): ChartTask => ({
  id: task.RANDOM_ID,
  name: task.TITLE,
  start: time(task.START_DATE),
  end: time(getTaskEndDate(task)),
  _no_date: !task.START_DATE || !getTaskEndDate(task),
  color: COLORS[task.STATUS],
  progress: task.STATUS === 'DONE' ? 100 : (taskProgress(task, fields) ?? task.PROGRESS ?? 0),
  dependencies: task.RELATED_TASK_ID ? [{ id: task.RELATED_TASK_ID, type: task.RELATIONSHIP_TYPE ?? TaskRelationshipType.START_END }] : [],
})

/** The lists that tasks stand in, in the order in which they first occur. */
export function listsOf(tasks: readonly CompiledTask[]): { id: string; title: string }[] {
  const lists = new Map<string, string>()
  for (const { LIST_ID, LIST_NAME } of tasks) if (LIST_ID && !lists.has(LIST_ID)) lists.set(LIST_ID, LIST_NAME ?? '')
  return [...lists].map(([id, title]) => ({ id, title }))
}
