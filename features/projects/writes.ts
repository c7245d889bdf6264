import { featureState } from '../../app/features/group-items'
import { addItem, archiveItems, changeItem, removeItems } from '../../app/features/items'
import { tell } from '../../app/notices'
import type { UiPeer } from '../../app/peers/peer'
import { formatText } from '../../app/texts'
import type { ProjectState, ProjectTask } from './model'

/** Where each field of a task stands in its item. */
const NAMES = {
  TITLE: '_title',
  DESCRIPTION: '_description',
  STATUS: '_status',
  LIST_ID: '_list_id',
  SORT_KEY: '_sort_key',
  START_DATE: '_start_date',
  DUE_DATE: '_due_date',
  SUPERVISION_DATE: '_supervision_date',
  WEIGHT: '_weight',
  BUDGET: '_budget',
  ESTIMATED_TIME: '_estimated_time',
  SPENT_TIME: '_spent_time',
  CUSTOM_FIELDS: '_custom_fields',
  ACCEPTED: 'admin_accepted',
  PROGRESS: '_progress',
  CHECKLIST: '_checklist',
  TAGS: '_tag_ids',
  MEMBER_USER_IDS: 'member_user_ids',
  SUPERVISOR_IDS: 'supervisor_ids',
  IS_CONFIDENTIAL: 'is_confidential',
  RELATED_TASK_ID: '_related_task_id',
  RELATIONSHIP_TYPE: '_relationship_type',
  TIME_RELATIONSHIP_TYPE: '_time_relationship_type',
  TIME_RELATIONSHIP_DURATION: '_time_relationship_duration',
  TASK_APPROXIMATE_TIME: '_time_relationship_estimate',
} as const satisfies Partial<Record<keyof ProjectTask, string>>

type Name = keyof typeof NAMES
/** Some fields of a task; `null` empties one. */
export type TaskFields = { readonly [Field in Name]?: ProjectTask[Field] | null }

/** Zero and false mean something here; elsewhere an empty value is left out of the item. */
const KEPT: readonly Name[] = [
  'RELATIONSHIP_TYPE',
  'TIME_RELATIONSHIP_TYPE',
  'TIME_RELATIONSHIP_DURATION',
  'TASK_APPROXIMATE_TIME',
  'IS_CONFIDENTIAL',
  'TITLE',
]

export const toItem = (fields: TaskFields): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(fields).flatMap(([name, value]) => {
      const to = NAMES[name as Name]
      if (!to || value === undefined) return []
      const isEmpty = !value || (Array.isArray(value) && value.length === 0)
      return [[to, isEmpty && !KEPT.includes(name as Name) ? null : value]]
    }),
  )

const sentence = (gid: number, listId: string | null | undefined): string => {
  const list = featureState<ProjectState>(gid)
    .getState()
    ?.lists.find(({ RANDOM_ID }) => RANDOM_ID === listId)
  return formatText('entities.project.task', { list: list?.TITLE ?? '' })
}

/** Tells the person when the service refuses a new item, which then disappears. */
const told = (added: ReturnType<typeof addItem>): Promise<void> => {
  added.sent.catch(() => tell('message.notSent'))
  return added.sent
}

export const addList = (peer: UiPeer, title: string): void =>
  void told(addItem(peer, 'admin_list', { title, sort_key: String(Date.now()), text: formatText('entities.project.list') }))

export const addTag = (peer: UiPeer, title: string, color: string): void =>
  void told(
    addItem(peer, 'admin_tag', { title, color: color.slice(0, 7), sort_key: String(Date.now()), text: formatText('entities.project.tag') }),
  )

export const updateTag = (peer: UiPeer, rid: string, title: string, color: string): Promise<void> =>
  changeItem(peer, rid, { title, color: color.slice(0, 7) })

/** A task is written under its list. New ones come first there. Rejects when the service refuses it. */
export const addTask = (peer: UiPeer, listId: string, fields: TaskFields): Promise<void> =>
  addItem(
    peer,
    'task',
    {
      ...toItem({ SORT_KEY: String(-Date.now()), ...fields, STATUS: fields.STATUS ?? 'NOT_STARTED', LIST_ID: listId }),
      text: sentence(peer.id, listId),
    },
    { parent: listId },
  ).sent

/** `seen` is what the person saw of the same fields. Rejects when the service refuses the change. */
export const updateTask = (peer: UiPeer, rid: string, fields: TaskFields, seen?: TaskFields): Promise<void> =>
  changeItem(
    peer,
    rid,
    { ...toItem(fields), ...(fields.LIST_ID && { text: sentence(peer.id, fields.LIST_ID) }) },
    // Where a card stands in its list is no news to anybody.
    { ...(seen && { seen: toItem(seen) }), isQuiet: Object.keys(fields).join() === 'SORT_KEY' },
  )

export const updateList = (peer: UiPeer, rid: string, { TITLE, SORT_KEY }: { TITLE?: string; SORT_KEY?: string }): Promise<void> =>
  changeItem(
    peer,
    rid,
    { ...(TITLE !== undefined && { title: TITLE }), ...(SORT_KEY !== undefined && { sort_key: SORT_KEY }) },
    { isQuiet: TITLE === undefined },
  )

/** Takes items into the archive or out of it. */
export const archive = (peer: UiPeer, rids: readonly string[], isArchived = true): void => archiveItems(peer, rids, isArchived)

/** A change that nobody waits for: whoever made it is told when it didn't last. */
export const attempt = (work: Promise<void>): void =>
  void work.catch((error: unknown) => {
    console.error('A project was not changed', error)
    tell('common.simpleError')
  })

export { removeItems }
