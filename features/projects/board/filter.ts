/*
 * Narrows a project's tasks to those that pass a whole set of filters. Within tags, persons and
 * statuses one match is enough, and a filter that isn't set lets everything through. The search
 * text is prepared once and then tried on each task, while two helpers decide about days and
 * statuses.
 */
import { searchFor } from '../../../api/search'
import { serviceNow } from '../../../app/account/service-time'
import { dayHere } from '../../../app/texts'
import { endOfDay, startOfDay } from '../days'
import { type CompiledTask, isTaskOverdue, isTaskVisibleToUser, type ProjectTaskStatus } from '../model'
import type { Filters } from '../view'

/** Both days included. Without any bound everything passes, also what has no date. */
function isWithin(time: number | null, from: number | null, until: number | null): boolean {
  if (from === null && until === null) return true
  // Bounds widen to whole days: the same day as from and until covers 00:00:00.000 to
  // 23:59:59.999. With one bound set, a task without a date fails.
  return time !== null && (from === null || time >= startOfDay(from)) && (until === null || time <= endOfDay(until))
}

/** Accepted tasks stand under a heading of their own, not under what they were before. */
function hasStatus({ status: ownStatus, isAccepted }: CompiledTask, status: ProjectTaskStatus): boolean {
  // A task that is DONE and accepted matches ACCEPTED but not DONE; on one that is DOING the flag
  // changes nothing.
  if (status === 'ACCEPTED') return ownStatus === 'DONE' && !!isAccepted
  return ownStatus === status && !(isAccepted && (status === 'DONE' || status === 'REJECTED'))
}

/** The tasks that pass all filters, in their order. */
export function filterProjectTasks(
  tasks: readonly CompiledTask[],
  filters: Filters,
  { isAdmin, uid, now = serviceNow() }: { isAdmin: boolean; uid: number; now?: number },
): readonly CompiledTask[] {
  const holds = searchFor(filters.text)
  // The uid within the persons check is a member's and hides the own one, which showMine and
  // showConfidential compare with.
  return tasks.filter(
    (task) =>
      (filters.tags.length === 0 || task.tags.some(({ rid }) => filters.tags.includes(rid))) &&
      (filters.persons.length === 0 || task.memberIds.some((uid) => filters.persons.includes(uid))) &&
      (!filters.text.trim() || holds(task.title) || holds(task.description ?? '') || holds(`#${task.number ?? ''}`)) &&
      (filters.status.length === 0 || filters.status.some((status) => hasStatus(task, status))) &&
      isWithin(task.date, filters.fromCreation, filters.untilCreation) &&
      isWithin(task.dueDate ? dayHere(Number(task.dueDate)) : null, filters.fromDue, filters.untilDue) &&
      (!filters.showMine || task.memberIds.includes(uid)) &&
      (!filters.showOnlyExpired || isTaskOverdue(task, now)) &&
      (!filters.showConfidential || (!!task.isConfidential && isTaskVisibleToUser(task, isAdmin, uid))),
  )
}
