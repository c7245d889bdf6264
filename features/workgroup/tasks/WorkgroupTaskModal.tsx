/*
 * Edits one task, or a new one when no rid is given. The stored task fills a draft, the fields
 * read and write that draft, and submitting hands it to useItemSaving together with what has
 * changed. ItemEditor supplies the frame, the buttons and the deletion.
 */
import { useIntl } from 'react-intl'
import { nameOf } from '../../../app/texts'
import { useName } from '../../../ui/elements/use-name'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { ItemEditor, itemOf } from '../ItemEditor'
import { work } from '../items'
import { useItemSaving } from '../use-item-saving'
import { StatusIcon } from './WorkgroupTasksModal'

const TEXTS = 'modals.workgroup.workgroupTaskAddOrUpdate'
/**
 * The select offers these in this order. A task with a status outside the list gets it as a
 * seventh option, so the select can show it and saving another field doesn't force a different
 * status.
 */
const STATUSES = ['NOT_STARTED', 'DOING', 'STOPPED', 'CANCELED', 'DONE', 'REJECTED']

export default function WorkgroupTaskModal({ isOpen, onClose, peer, rid }: DialogProps<'workgroupTaskAddOrUpdate'>) {
  const intl = useIntl()
  const named = useName()
  const tasks = work.use(peer)?.task
  const task = itemOf(tasks, rid)
  // The fallbacks serve a new task: empty texts and the status NOT_STARTED.
  const { fields, set, changes, seen, hasChanges } = useDraft({
    _title: task?._title ?? '',
    _description: task?._description ?? '',
    _status: task?._status ?? 'NOT_STARTED',
  })
  const { wasTried, submit } = useItemSaving(peer, 'task', rid, onClose)
  // A title of spaces alone counts as empty. The error text exists from the start, but the field
  // is told to show it only once wasTried is true.
  const isEmpty = !fields._title.trim()
  // An accepted task shows as what it is; here nobody can accept one.
  const statuses = STATUSES.includes(fields._status) || !fields._status ? STATUSES : [...STATUSES, fields._status]
  return (
    <ItemEditor
      {...{ isOpen, onClose, peer, rid, hasChanges }}
      items={tasks}
      texts={TEXTS}
      canDelete
      what={task?._title}
      onSubmit={() => submit(!isEmpty, fields, changes, seen)}
      testId="workgroup-task"
    >
      <TextField
        labelId={`${TEXTS}.title`}
        value={fields._title}
        onChange={(title) => set('_title', title)}
        error={isEmpty ? intl.formatMessage({ id: `${TEXTS}.error.title` }) : null}
        showError={wasTried}
        required
        autoFocus
        testId="workgroup-task-title"
      />
      <TextField
        labelId={`${TEXTS}.description`}
        value={fields._description}
        onChange={(description) => set('_description', description)}
        lines={3}
        testId="workgroup-task-description"
      />
      <Select
        labelId={`${TEXTS}.status`}
        options={statuses.map((id) => ({
          id,
          label: named(nameOf('modal.editTask.statuses', id)),
          picture: <StatusIcon status={id} />,
        }))}
        value={fields._status}
        onChange={(status) => status && set('_status', status)}
        testId="workgroup-task-status"
      />
    </ItemEditor>
  )
}
