import { dayHere, formatText } from '../../../app/texts'
import { getTaskEndDate, TaskRelationshipType } from '../dependencies'
import { type CompiledTask, type ProjectTaskStatus, type specialFields, taskProgress } from '../model'
import type { ChartTask } from './chart/tasks'

const time = (date: string | undefined): number | null => (date ? dayHere(Number(date)) : null)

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
  id: task.rid,
  name: task.title,
  start: time(task.startDate),
  end: time(getTaskEndDate(task)),
  _no_date: !task.startDate || !getTaskEndDate(task),
  color: COLORS[task.status],
  progress: task.status === 'DONE' ? 100 : (taskProgress(task, fields) ?? task.progress ?? 0),
  dependencies: task.relatedTaskId ? [{ id: task.relatedTaskId, type: task.relationshipType ?? TaskRelationshipType.START_END }] : [],
})

/** The list that a task stands in; empty where that is gone, as on the board. */
export const laneOf = ({ listId = '', listName }: CompiledTask): string => (listName === undefined ? '' : listId)

/** The lists that tasks stand in, in the order in which they first occur. */
export function listsOf(tasks: readonly CompiledTask[]): { id: string; title: string }[] {
  const lists = new Map(tasks.map((task) => [laneOf(task), task.listName ?? formatText('entities.project.temporary')]))
  return [...lists].map(([id, title]) => ({ id, title }))
}
