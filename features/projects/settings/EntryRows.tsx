/*
 * Draws entries as rows with an edit and a delete button, or an empty screen when there are none.
 * It has neither a frame nor a loading state: the caller supplies both and passes a finished
 * array.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { DeleteIcon, EditIcon } from '../../../ui/kit/icons'

/**
 * The two callbacks run directly on a press, so any question before deleting belongs into
 * `remove`.
 */
export interface Entry {
  /**
   * Used as the React key; two entries with the same id would confuse React's matching of rows.
   */
  id: string
  /**
   * Read out after the button's own text, so that a row named "Backlog" has buttons that can be
   * told from those of its neighbours.
   */
  name: string
  content: ReactNode
  edit: () => void
  remove: () => void
}

/** Lists, tags or fields of a project, each with its two buttons. */
export function EntryRows({ entries }: { entries: readonly Entry[] }) {
  const intl = useIntl()
  // Has to stay below `useIntl`, since hooks must run in the same order on every render.
  if (entries.length === 0) return <EmptyScreen text={intl.formatMessage({ id: 'menu.projectFilter.nothingToShow' })} />
  return (
    <ul className="-mx-2">
      {entries.map(({ id, name, content, edit, remove }) => (
        <li key={id} className="flex min-h-13 items-center gap-1 rounded-xl ps-2 hover:bg-background-backgroundLight">
          <div className="min-w-0 flex-1">{content}</div>
          <IconButton
            size="small"
            color="secondary"
            aria-label={`${intl.formatMessage({ id: 'common.edit' })}: ${name}`}
            tooltip={false}
            onPress={edit}
          >
            <EditIcon className="w-5" />
          </IconButton>
          <IconButton
            size="small"
            color="secondary"
            aria-label={`${intl.formatMessage({ id: 'common.delete' })}: ${name}`}
            tooltip={false}
            onPress={remove}
          >
            <DeleteIcon className="w-5" />
          </IconButton>
        </li>
      ))}
    </ul>
  )
}
