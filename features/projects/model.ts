import type { JsGroup } from '../../api'
import { parseJson } from '../../api/exact-json'
import { flag } from '../../api/read'
import { serviceNow } from '../../app/account/service-time'
import { byId } from '../../app/features/feature'
import type { ItemBase } from '../../app/features/item-rows'
import { allows, setting } from '../../app/peers/group'
import { isTag, withFlags, withTexts } from '../../ui/elements/form/element'
import { endOf } from './days'
import type { TaskValues } from './task-fields'

// Ids, dates and sort keys are decimal texts.

export interface ProjectListRow {
  rid: string
  title: string
  sortKey: string
  isArchived: boolean
}

export interface ProjectTagRow {
  rid: string
  title: string
  color: string
  sortKey: string
}

/** The item's fields, and what its message says. */
export type ProjectTask = TaskValues & Omit<ItemBase, 'parentId'>

/** What one project holds, each in its order. */
export interface ProjectState {
  lists: readonly ProjectListRow[]
  tags: readonly ProjectTagRow[]
  tasks: readonly ProjectTask[]
}

/** A task as the screens show it: with its tags, the name of its list, and the dates that follow from its parent. */
export interface CompiledTask extends Omit<ProjectTask, 'tags'> {
  tags: readonly ProjectTagRow[]
  listName?: string
}

// Statuses. "ACCEPTED" is shown and filtered by, never stored: a done task whose outcome an administrator confirmed.

export const STORED_STATUSES = ['NOT_STARTED', 'DOING', 'STOPPED', 'CANCELED', 'DONE', 'REJECTED'] as const
export const PROJECT_STATUS_ORDER = [...STORED_STATUSES, 'ACCEPTED'] as const
export type ProjectTaskStatus = (typeof PROJECT_STATUS_ORDER)[number]

export const PROJECT_STATUS_LABELS: Readonly<Record<ProjectTaskStatus, string>> = {
  NOT_STARTED: 'project.statuses.notStarted',
  DOING: 'project.statuses.inProgress',
  STOPPED: 'project.statuses.stopped',
  CANCELED: 'project.statuses.canceled',
  DONE: 'project.statuses.done',
  REJECTED: 'project.statuses.rejected',
  ACCEPTED: 'project.statuses.accepted',
}

export const STATUS_COLORS: Readonly<Record<ProjectTaskStatus, string>> = {
  NOT_STARTED: '#90a4ae',
  DOING: '#64b5f6',
  STOPPED: '#ffb74d',
  CANCELED: '#e57373',
  DONE: '#81c784',
  REJECTED: '#ba68c8',
  ACCEPTED: '#4caf50',
}

export const isStatus = (value: unknown): value is ProjectTaskStatus => STORED_STATUSES.some((status) => status === value)

export function countTasksByStatus(tasks: readonly Pick<ProjectTask, 'status'>[]): Record<ProjectTaskStatus, number> {
  const counts = Object.fromEntries(PROJECT_STATUS_ORDER.map((status) => [status, 0])) as Record<ProjectTaskStatus, number>
  for (const { status: ownStatus } of tasks) {
    const status = ownStatus || 'NOT_STARTED'
    if (status in counts) counts[status]++
  }
  return counts
}

/** What a task is shown as. */
export const shownStatus = ({ status, isAccepted }: { status: ProjectTaskStatus; isAccepted?: boolean | undefined }): ProjectTaskStatus =>
  status === 'DONE' && isAccepted ? 'ACCEPTED' : status

const OPEN_STATUSES: readonly ProjectTaskStatus[] = ['NOT_STARTED', 'DOING', 'REJECTED']

/** Due before now, and still to be done. */
export const isTaskOverdue = ({ dueDate, status }: Pick<ProjectTask, 'dueDate' | 'status'>, now = serviceNow()): boolean =>
  !!dueDate && endOf(Number(dueDate)) < now && OPEN_STATUSES.includes(status || 'NOT_STARTED')

// Order. Sort keys are decimal texts of whole numbers, compared as numbers.

export interface Placed {
  rid: string
  sortKey?: string
}
export const bySortKey = (a: Placed, b: Placed): number => Number(a.sortKey ?? 0) - Number(b.sortKey ?? 0) || byId(a, b)

export function midpointSortKey(a: string | number, b: string | number): string {
  const middle = (Number(a) + Number(b)) / 2
  // Halves go away from zero.
  return String(Math.sign(middle) * Math.round(Math.abs(middle)) || 0)
}

// Settings of the project.

const SPECIAL_FIELDS = [
  ...(['checklist', 'progress', 'startDate', 'dueDate', 'weight', 'budget', 'estimatedTime', 'spentTime'] as const),
  ...(['supervision', 'taskNum', 'statusShow', 'taskListShow', 'preferedPercent', 'relationship'] as const),
] as const
export type ProjectSpecialField = (typeof SPECIAL_FIELDS)[number]
export const DEFAULT_SPECIAL_FIELDS: readonly ProjectSpecialField[] = ['dueDate', 'checklist', 'statusShow', 'taskListShow']

type Group = Pick<JsGroup, 'ext'> | null | undefined

/** Which optional fields the project's tasks have. */
export function specialFields(group: Group): ReadonlySet<ProjectSpecialField> {
  const stored = setting(group, 'meta-special-fields')
  return new Set(stored ? SPECIAL_FIELDS.filter((field) => stored.split(',').includes(field)) : DEFAULT_SPECIAL_FIELDS)
}

/** The text that the setting holds; names that this version doesn't know stay. An empty one would stand for the usual fields. */
export function writeSpecialFields(group: Group, chosen: ReadonlySet<ProjectSpecialField>): string {
  const known: readonly string[] = SPECIAL_FIELDS
  const foreign = (setting(group, 'meta-special-fields') ?? '').split(',').filter((name) => name && !known.includes(name))
  return [...SPECIAL_FIELDS.filter((field) => chosen.has(field)), ...foreign].join(',') || ','
}

export interface CustomFieldDefinition {
  type: number
  title: string
  required?: boolean
  /** Names the field in the tasks. A headline has none. */
  tag?: string
  readOnlyForNonAdmins?: boolean
  options?: readonly string[]
  positiveText?: string
  negativeText?: string
  schema?: string
}

export const readList = <Entry extends object>(text: unknown): Entry[] => {
  try {
    const list: unknown = typeof text === 'string' && text ? parseJson(text) : text
    // What other clients wrote may hold anything.
    return Array.isArray(list) ? list.filter((entry) => typeof entry === 'object' && entry !== null) : []
  } catch {
    return []
  }
}

export const customFields = (group: Group): CustomFieldDefinition[] =>
  readList<Record<string, unknown>>(setting(group, 'meta-custom-fields')).flatMap(({ options, ...field }) => {
    // A headline has no tag.
    if (field.tag !== undefined && !isTag(field.tag)) return []
    const texts = withTexts(withFlags(field, ['required', 'readOnlyForNonAdmins']), ['tag', 'positiveText', 'negativeText', 'schema'])
    const known = { type: Number(field.type), title: String(field.title ?? '') }
    return [{ ...texts, ...known, ...(Array.isArray(options) && { options: options.map(String) }) }]
  })

// What a task holds as JSON text.

export interface ChecklistItem {
  title: string
  checked: boolean
}

export const readChecklist = (text: unknown): ChecklistItem[] =>
  readList<Partial<ChecklistItem>>(text).map(({ title, checked }) => ({ title: String(title ?? ''), checked: flag(checked) }))

/** Values by the tag of their field. */
export const readCustomValues = (text: unknown): Record<string, string> =>
  Object.fromEntries(readList<{ tag?: unknown; value?: unknown }>(text).map(({ tag, value }) => [String(tag), String(value ?? '')]))

/** How far a task has come, 0 to 100, by its checklist or by the percentage that somebody set; null without either. */
export function taskProgress(task: Pick<ProjectTask, 'progress' | 'checklist'>, fields: ReadonlySet<ProjectSpecialField>): number | null {
  if (fields.has('preferedPercent')) return task.progress ? Math.round(task.progress * 100) / 100 : null
  const items = fields.has('checklist') ? readChecklist(task.checklist) : []
  return items.length > 0 ? Math.round((items.filter(({ checked }) => checked).length / items.length) * 10_000) / 100 : null
}

type Progress = Pick<ProjectTask, 'status' | 'isAccepted' | 'progress' | 'checklist'>

/** How far the project has come, 0 to 100: by its done tasks and what is done of the others, or by the confirmed ones alone. */
export function projectProgress(tasks: readonly Progress[], group: Group): number {
  if (tasks.length === 0) return 0
  const isByConfirmed = setting(group, 'meta-project-progress-setting', 'default') !== 'default'
  const byPercent = specialFields(group).has('preferedPercent')
  const share = (task: Progress): number => {
    if (isByConfirmed) return task.isAccepted ? 1 : 0
    if (task.status === 'DONE') return 1
    if (task.isAccepted) return 0
    if (byPercent) return Math.min(100, task.progress ?? 0) / 100
    const items = readChecklist(task.checklist)
    return items.length > 0 ? items.filter(({ checked }) => checked).length / items.length : 0
  }
  return Math.round((tasks.reduce((sum, task) => sum + share(task), 0) / tasks.length) * 100)
}

// Who sees and changes what.

type People = Pick<ProjectTask, 'senderId' | 'memberIds' | 'supervisorIds'>

export const isConfidentialProjectGroup = (group: Pick<JsGroup, 'isNotificationTextHidden'> | null | undefined): boolean =>
  !!group?.isNotificationTextHidden

/** A confidential task is seen by those who have a part in it, and by administrators. */
export const isTaskVisibleToUser = (task: People & Pick<ProjectTask, 'isConfidential'>, isAdmin: boolean, uid: number): boolean =>
  !task.isConfidential || isAdmin || task.senderId === uid || task.supervisorIds.includes(uid) || task.memberIds.includes(uid)

/** Who would read a confidential task for the first time with these people in it. */
export function newReaders(
  task: People & Pick<ProjectTask, 'isConfidential'>,
  { memberIds, supervisorIds }: Pick<People, 'memberIds' | 'supervisorIds'>,
  { members }: Pick<JsGroup, 'members'>,
): readonly number[] {
  const isAdmin = (uid: number) => members.some(({ peerInfo, isAdmin }) => isAdmin && peerInfo.peer.id === uid)
  return [...new Set([...memberIds, ...supervisorIds])].filter((uid) => !isTaskVisibleToUser(task, isAdmin(uid), uid))
}

export interface TaskRights {
  /** Description, tags, start date, checklist and the like. */
  canEdit: boolean
  /** Title, due date and people too. */
  isOwner: boolean
  canChangeStatus: boolean
  canDrag: boolean
}

/** Whoever was taken out of the project may still read it. */
export function taskRights(
  task: People | null,
  group: Pick<JsGroup, 'ext' | 'canEditAdmins' | 'isMember'>,
  isGuest: boolean,
  uid: number,
): TaskRights {
  if (!group.isMember) return { canEdit: false, isOwner: false, canChangeStatus: false, canDrag: false }
  const isAdmin = group.canEditAdmins
  const mayAll = allows(group, 'meta-project-member-can-change-status')
  if (!task) return { canEdit: !isGuest, isOwner: !isGuest, canChangeStatus: isAdmin, canDrag: false }
  const isAuthor = task.senderId === uid
  const hasPart = isAuthor || task.memberIds.includes(uid)
  return {
    canEdit: !isGuest && (isAdmin || hasPart),
    isOwner: !isGuest && (isAdmin || isAuthor),
    canChangeStatus: !isGuest && (isAdmin || (hasPart && mayAll)),
    canDrag: !isGuest && (isAdmin || (hasPart && allows(group, 'meta-project-member-can-reorder-task'))),
  }
}

export const canCreateTask = (group: Pick<JsGroup, 'ext' | 'canEditAdmins' | 'isMember'>, isGuest: boolean): boolean =>
  group.isMember && !isGuest && (group.canEditAdmins || allows(group, 'meta-project-member-can-create-task'))

/** Other clients write colours as "#AARRGGBB"; style sheets want the transparency last. */
export const normalizeColor = (color: string): string => color.replace(/#(..)(.{6})/, '#$2$1')
