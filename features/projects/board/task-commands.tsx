/*
 * Builds the menu of a task's card from the task's state and the user's rights. An entry that
 * doesn't apply stays in the list as false, so whoever draws the menu has to pass over it.
 * Commands for moving come in ready made and are put between the status entries and forwarding.
 * Forwarding needs the stored message behind the task and reads it before its modal opens.
 */
import type { JsGroup } from '../../../api'
import { MessagesDB } from '../../../app/messages/database'
import { toUiMessage } from '../../../app/messages/message'
import { ask, openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import type { MenuCommand } from '../../../ui/kit/components/CommandMenu'
import { deleteTask } from '../deleting'
import { type CompiledTask, STORED_STATUSES, type TaskRights } from '../model'
import { copyTasks } from '../view'
import { archive, attempt, updateTask } from '../writes'
import { StatusIcon } from './TaskStatusChip'

/** What can be done with a task from its card. */
export function taskCommands(
  task: CompiledTask,
  group: JsGroup,
  rights: TaskRights,
  moving: readonly (MenuCommand | false)[] = [],
): (MenuCommand | false)[] {
  const { rid, status: ownStatus, isAccepted } = task
  const peer = groupPeer(group.id)
  // Acceptance is offered for a closed task alone, and a rejected one counts as closed too.
  const isClosed = ownStatus === 'DONE' || ownStatus === 'REJECTED'
  return [
    {
      textId: 'modals.task.copyTask',
      icon: 'Copy',
      run: () => void copyTasks([task]),
    },
    ...(rights.canChangeStatus && !isAccepted
      ? STORED_STATUSES.map(
          (status, index): MenuCommand => ({
            textId: `modals.task.statuses.${status}`,
            picture: <StatusIcon status={status} />,
            isOn: status === ownStatus,
            startsGroup: index === 0,
            testId: `context-menu-status-${status.toLowerCase().replace('_', '-')}`,
            // Only the status is handed over, not the whole task as this menu saw it.
            run: () => attempt(updateTask(peer, rid, { status })),
          }),
        )
      : []),
    group.canEditAdmins &&
      isClosed && {
        textId: 'modals.task.adminAccept',
        picture: <StatusIcon status={ownStatus} isAccepted />,
        isOn: !!isAccepted,
        startsGroup: true,
        testId: 'context-menu-checkbox',
        // Works both ways: on an accepted task it takes the acceptance back. The status entries
        // are left out while a task is accepted, so this is the way to reach them again.
        run: () => attempt(updateTask(peer, rid, { isAccepted: !isAccepted })),
      },
    ...moving,
    {
      textId: 'message.forward',
      icon: 'Forward',
      startsGroup: true,
      testId: 'context-menu-forward',
      run: () => attempt(forward(group.id, rid)),
    },
    rights.canEdit && {
      textId: 'button.archive',
      icon: 'Archive',
      testId: 'context-menu-archive',
      // Only administrators see the archive, and could take it out again.
      run: async () => (group.canEditAdmins || (await ask('modals.confirm.archiveTask', { what: task.title }))) && archive(peer, [rid]),
    },
    rights.isOwner && {
      textId: 'modals.task.statuses.DELETE',
      icon: 'Delete',
      isDanger: true,
      testId: 'context-menu-status-delete',
      // Asks its own question first; whether the task was deleted in the end makes no difference
      // here.
      run: () => void deleteTask(peer, rid),
    },
  ]
}

async function forward(gid: number, rid: string): Promise<void> {
  const peer = groupPeer(gid)
  // A task's rid is also the id of its message. If the database gives no row for it, no modal
  // opens.
  const [row] = await MessagesDB(peer.key).getMessages([rid])
  if (row) openModal('forward', { selectedMessages: [{ message: toUiMessage(row), peer }] })
}
