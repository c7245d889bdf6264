/*
 * Draws titled rows, each with a button to edit and one to delete, and a button to add below them.
 * It keeps no state: the buttons only report to the caller, which opens a dialog or asks before
 * deleting, and then passes the new rows. The tabs for questions and for the sign-up form both use
 * it.
 */
import type { ReactNode } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { asRead } from '../../../api/direction'
import { Button } from '../../../ui/kit/components/Button'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { AddIcon, DeleteIcon, EditIcon } from '../../../ui/kit/icons'

/**
 * The common shape to which questions and form elements are reduced for display.
 */
export interface Row {
  /**
   * A question's id or an element's tag. It is the React key and what the callbacks receive, so it
   * must be unique within the list.
   */
  id: string
  /**
   * May be empty; a dash is then shown in its place.
   */
  title: string
  /**
   * A node and not a string, so that callers can pass a component that translates itself.
   */
  kind: ReactNode
}

/** A list that one adds to, changes and shortens. */
export function Rows({
  rows,
  onEdit,
  onDelete,
  onAdd,
  addTestId,
}: {
  rows: readonly Row[]
  onEdit: (id: string) => void
  /** Left out while nobody knows what goes with a row. */
  onDelete: ((id: string) => unknown) | undefined
  onAdd: () => void
  addTestId: string
}) {
  const intl = useIntl()
  return (
    <>
      <ul className="divide-y divide-dividerBorder">
        {rows.map(({ id, title, kind }) => (
          <li key={id} className="flex items-center gap-1 py-2" data-testid="exam-settings-row">
            <span className="flex min-w-0 flex-1 flex-col">
              <bdi className="max-w-full self-start truncate text-sm text-typo-primary leading-6">{asRead(title) || '—'}</bdi>
              <span className="text-typo-secondary text-xs leading-5">{kind}</span>
            </span>
            <IconButton
              aria-label={`${intl.formatMessage({ id: 'button.edit' })}: ${title}`}
              color="secondary"
              onPress={() => onEdit(id)}
              data-testid="PencilIconButton"
            >
              <EditIcon />
            </IconButton>
            <IconButton
              aria-label={`${intl.formatMessage({ id: 'button.delete' })}: ${title}`}
              color="error"
              disabled={!onDelete}
              onPress={() => onDelete?.(id)}
              data-testid="deleteIconButton"
            >
              <DeleteIcon />
            </IconButton>
          </li>
        ))}
      </ul>
      <div className="flex justify-center py-3">
        <Button variant="tonal" startIcon={<AddIcon className="w-5" />} onPress={onAdd} data-testid={addTestId}>
          <FormattedMessage id="button.add" />
        </Button>
      </div>
    </>
  )
}
