/*
 * Draws the common dialog for editable entries: a row for each with edit and delete, and a button
 * below to add one. The callers build the entries and decide what the callbacks do; this component
 * holds no state and asks no questions. It tells three cases apart: undefined entries leave the
 * body blank, an empty array brings the empty screen, and anything else gives rows. While loading,
 * the empty screen is busy and has no text.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame, type ModalFrameProps } from '../../../ui/kit/components/ModalFrame'
import { AddIcon, DeleteIcon, EditIcon } from '../../../ui/kit/icons'

/**
 * `content` is what the row shows; `name` goes into the spoken labels of the two buttons, which
 * would otherwise sound alike in every row.
 */
export interface Entry {
  /**
   * Serves as the React key, so it must be unique in the list and stay the same between renders.
   */
  id: string
  name: string
  content: ReactNode
  edit: () => void
  /**
   * Runs straight from the button, so a caller that wants a confirmation has to ask for it in
   * here. A returned promise is not awaited.
   */
  remove: () => void
}

/** Lists, tags or fields of a project: each can be changed and deleted, and new ones added. */
export function EntriesModal({
  entries,
  isLoading,
  add,
  addTestId,
  ...frame
}: Pick<ModalFrameProps, 'isOpen' | 'onClose' | 'titleFormattedMessageId' | 'testId'> & {
  /** Undefined until they were read. */
  entries: readonly Entry[] | undefined
  /**
   * Locks delete but leaves edit and add usable.
   */
  isLoading?: boolean
  add: () => void
  addTestId: string
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  return (
    <ModalFrame
      {...frame}
      width="xs"
      foot={
        <Button variant="contained" startIcon={<AddIcon className="w-5" />} data-testid={addTestId} onPress={add}>
          {text('button.add')}
        </Button>
      }
    >
      {entries?.length === 0 && <EmptyScreen isBusy={isLoading} text={!isLoading && text('menu.projectFilter.nothingToShow')} />}
      <ul className="-mx-2">
        {entries?.map(({ id, name, content, edit, remove }) => (
          <li key={id} className="flex min-h-13 items-center gap-1 rounded-xl ps-2 hover:bg-background-backgroundLight">
            <div className="min-w-0 flex-1">{content}</div>
            {[
              { textId: 'common.edit', icon: <EditIcon className="w-5" />, run: edit },
              // Until all is here nobody knows what goes with it.
              { textId: 'common.delete', icon: <DeleteIcon className="w-5" />, run: remove, disabled: isLoading },
            ].map(({ textId, icon, run, disabled }) => (
              <IconButton
                key={textId}
                size="small"
                color="secondary"
                aria-label={`${text(textId)}: ${name}`}
                tooltip={false}
                disabled={disabled}
                onPress={run}
              >
                {icon}
              </IconButton>
            ))}
          </li>
        ))}
      </ul>
    </ModalFrame>
  )
}
