/*
 * Lists the tasks of a workgroup with the picture of their status and their title, and opens the
 * editor for one of them or a new one. The editor's select uses the same status pictures.
 */
import { openModal } from '../../../app/modals'
import { TaskStatusIcons } from '../../../ui/kit/icons/status'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { ItemList } from '../ItemList'
import { type Task, work } from '../items'

export const StatusIcon = ({ status }: { status: string }) => {
  // The cast doesn't prove that a drawing exists: an unlisted status gives undefined, and then
  // nothing is drawn.
  const Drawing = TaskStatusIcons[status as keyof typeof TaskStatusIcons]
  return Drawing ? <Drawing className="size-5 shrink-0" /> : null
}

/**
 * Without a rid the spread in open adds no key at all, which the editor takes as a new task.
 */
export default function WorkgroupTasksModal({ peer, ...frame }: DialogProps<'workgroupTasks'>) {
  return (
    <ItemList<Task>
      {...frame}
      peer={peer}
      titleId="modals.workgroup.workgroupTasks.modalTitle"
      items={work.use(peer)?.task}
      open={(rid) => openModal('workgroupTaskAddOrUpdate', { peer, ...(rid && { rid }) })}
      testId="workgroup-tasks-modal"
      line={({ _status, _title }) => (
        <>
          <StatusIcon status={_status} />
          <bdi className="truncate">
            <EmojiText text={_title} />
          </bdi>
        </>
      )}
    />
  )
}
