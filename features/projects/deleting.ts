import { featureState } from '../../app/features/group-items'
import { removeItems } from '../../app/features/items'
import { countComments } from '../../app/messages/threads'
import { ask } from '../../app/modals'
import type { UiPeer } from '../../app/peers/peer'
import type { ProjectState, ProjectTask } from './model'
import { archive } from './writes'

// What can't be had back is deleted after a question, which says what else it changes.

/** All tasks of the project as they are now: a filter may hide some, and others add more while somebody reads a question. */
const tasksOf = (peer: UiPeer): readonly ProjectTask[] => featureState<ProjectState>(peer.id).getState()?.tasks ?? []

/** Says whether the task was deleted. */
export async function deleteTask(peer: UiPeer, rid: string): Promise<boolean> {
  const comments = await countComments(peer, rid)
  const tasks = tasksOf(peer)
  const followers = tasks.filter(({ relatedTaskId }) => relatedTaskId === rid).length
  const isSure = await ask('modals.confirm.deleteTask', {
    what: tasks.find((task) => task.rid === rid)?.title,
    effects: [
      ['comments', comments],
      ['followingTasks', followers],
    ],
  })
  return isSure && removeItems(peer, [rid])
}

/** Takes a list into the archive or out of it with all its tasks: others would be left without a list. */
export function archiveList(peer: UiPeer, rid: string, isArchived: boolean): void {
  const own = tasksOf(peer).filter((task) => task.listId === rid && !!task.isArchived !== isArchived)
  archive(peer, [rid, ...own.map(({ rid }) => rid)], isArchived)
}

/** The tasks of a deleted list stay. Whoever wants to be rid of both is offered the archive, which gives them back together. */
export async function deleteList(peer: UiPeer, rid: string, isArchived = false): Promise<void> {
  const own = tasksOf(peer).filter(({ listId }) => listId === rid).length
  const what = featureState<ProjectState>(peer.id)
    .getState()
    ?.lists.find((list) => list.rid === rid)?.title
  const remove = () => void removeItems(peer, [rid])
  if (own === 0) return remove()
  const effect = ['tasksOfList', own] as const
  if (isArchived) {
    if (await ask('modals.confirm.deleteList', { what, effects: [effect] })) remove()
    return
  }
  const isArchiving = await ask('modals.confirm.deleteList', {
    what,
    effects: [effect, ['archivedTasks', own]],
    answerId: 'button.archive',
    other: { answerId: 'button.delete', run: remove },
  })
  if (isArchiving) archiveList(peer, rid, true)
}
