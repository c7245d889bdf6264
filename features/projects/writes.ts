import { serviceNow } from '../../app/account/service-time'
import { featureState } from '../../app/features/group-items'
import { sendHeldFilesLater } from '../../app/features/held-files'
import { addItem, archiveItems, changeItem } from '../../app/features/items'
import type { UiPeer } from '../../app/peers/peer'
import { formatText } from '../../app/texts'
import type { ProjectState } from './model'
import { type TaskFields, toItem } from './task-fields'
import { keepInSight } from './view'

const sentence = (gid: number, listId: string | null | undefined): string => {
  const list = featureState<ProjectState>(gid)
    .getState()
    ?.lists.find(({ rid }) => rid === listId)
  return formatText('entities.project.task', { list: list?.title ?? '' })
}

/** Rejects when the service refuses it. */
export const addList = (peer: UiPeer, title: string): Promise<void> =>
  addItem(peer, 'admin_list', { title, sort_key: String(serviceNow()), text: formatText('entities.project.list') }).sent

export const addTag = (peer: UiPeer, title: string, color: string): Promise<void> =>
  addItem(peer, 'admin_tag', {
    title,
    color: color.slice(0, 7),
    sort_key: String(serviceNow()),
    text: formatText('entities.project.tag'),
  }).sent

/** A colour of another program, with its transparency, stays until somebody chooses one. */
export const updateTag = (peer: UiPeer, rid: string, { title, color }: { title?: string; color?: string }, seen: object): Promise<void> =>
  changeItem(
    peer,
    rid,
    { ...(title !== undefined && { title: title.trim() }), ...(color !== undefined && { color: color.slice(0, 7) }) },
    { seen },
  )

/** The files that its own fields name follow a task, and belong to it: who may see them is who may see the task. */
const sendFiles = (peer: UiPeer, rid: string, { customFields }: TaskFields): void =>
  void (customFields && sendHeldFilesLater({ peer, submissionId: rid }, customFields))

/** A task is written under its list. New ones come first there. Rejects when the service refuses it. */
export function addTask(peer: UiPeer, listId: string, fields: TaskFields): Promise<void> {
  const { rid, sent } = addItem(
    peer,
    'task',
    {
      ...toItem({ sortKey: String(-serviceNow()), ...fields, status: fields.status ?? 'NOT_STARTED', listId }),
      text: sentence(peer.id, listId),
    },
    { parent: listId },
  )
  sendFiles(peer, rid, fields)
  keepInSight(peer.id, rid)
  return sent
}

/** Some programs write by the status alone that a task is accepted. Whoever takes that back changes both. */
function withStatus(gid: number, task: string, fields: TaskFields): TaskFields {
  if (fields.isAccepted === undefined || fields.status) return fields
  const { status } =
    featureState<ProjectState>(gid)
      .getState()
      ?.tasks.find(({ rid }) => rid === task) ?? {}
  return status ? { ...fields, status } : fields
}

/** `seen` is what the person saw of the same fields. Rejects when the service refuses the change. */
export function updateTask(peer: UiPeer, rid: string, changes: TaskFields, seen?: TaskFields): Promise<void> {
  const fields = withStatus(peer.id, rid, changes)
  const changed = changeItem(
    peer,
    rid,
    { ...toItem(fields), ...(fields.listId && { text: sentence(peer.id, fields.listId) }) },
    // Where a card stands in its list is no news to anybody.
    { ...(seen && { seen: toItem(seen) }), isQuiet: Object.keys(fields).join() === 'sortKey' },
  )
  sendFiles(peer, rid, fields)
  return changed
}

export const renameList = (peer: UiPeer, rid: string, title: string, seen: object): Promise<void> =>
  changeItem(peer, rid, { title }, { seen })

export const moveList = (peer: UiPeer, rid: string, sortKey: string): Promise<void> =>
  changeItem(peer, rid, { sort_key: sortKey }, { isQuiet: true })

/** Takes items into the archive or out of it. */
export const archive = (peer: UiPeer, rids: readonly string[], isArchived = true): void => archiveItems(peer, rids, isArchived)

export { attempt, removeItems } from '../../app/features/items'
