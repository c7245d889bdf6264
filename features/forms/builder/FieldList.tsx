/*
 * Shows form fields as rows that can be edited, deleted and dragged. The component holds no order
 * of its own: a drop computes the new array and hands it to `onMove`, and the rows move once the
 * parent passes that array back as `fields`. A field's tag is both the id of its row and the key
 * that drag and drop reports, so tags have to be unique within a list.
 */
import { Button } from 'react-aria-components/Button'
import { GridList, GridListItem } from 'react-aria-components/GridList'
import { useDragAndDrop } from 'react-aria-components/useDragAndDrop'
import { useIntl } from 'react-intl'
import { capital, nameOf } from '../../../app/texts'
import type { FormElement } from '../../../ui/elements/form/element'
import { cx } from '../../../ui/kit/components/cx'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { DeleteIcon, DragHandleIcon, EditIcon } from '../../../ui/kit/icons'
import { cutOff } from '../../../ui/kit/text/cut-off'
import { EmojiText } from '../../../ui/kit/text/EmojiText'

/** Fields one below the other; mouse, finger and keyboard bring them into another order. */
export function FieldList({
  fields,
  onEdit,
  onDelete,
  onMove,
}: {
  fields: readonly FormElement[]
  /**
   * Gets the field as it stood when its row was last rendered.
   */
  onEdit: (field: FormElement) => void
  /** Left out while nobody knows what goes with a field. */
  onDelete: ((field: FormElement) => void) | undefined
  onMove: (fields: FormElement[]) => void
}) {
  const intl = useIntl()
  const { dragAndDropHooks } = useDragAndDrop({
    // Dragging needs some data for each key; the title serves, or an empty text where a field has
    // none.
    getItems: (keys) => [...keys].map((key) => ({ 'text/plain': fields.find(({ tag }) => tag === key)?.title ?? '' })),
    onReorder({ keys, target }) {
      // Filtering the list, not walking the keys, keeps several moved fields in the order they had
      // among themselves.
      const moved = fields.filter(({ tag }) => keys.has(tag))
      const others = fields.filter(({ tag }) => !keys.has(tag))
      // The place is counted among the fields that stay, so nothing has to be corrected for those
      // taken out. With A, B, C, D and A dropped after C, the others are B, C, D, `at` is 1 + 1 =
      // 2, and the result is B, C, A, D.
      const at = others.findIndex(({ tag }) => tag === target.key) + (target.dropPosition === 'after' ? 1 : 0)
      // `toSpliced` counts a negative index from the end, so -1, for a target not found among the
      // others, is raised to 0. It returns a copy, and `fields` stays untouched.
      onMove(others.toSpliced(Math.max(0, at), 0, ...moved))
    },
  })
  // Stands in for a missing title, both on the row and in the text by which the list knows it, so
  // a row is never nameless.
  const typeOf = ({ type }: FormElement) => intl.formatMessage({ id: nameOf('form.fieldTypes', type) })
  return (
    <GridList
      aria-label={intl.formatMessage({ id: 'modals.formFields.modalTitle' })}
      items={fields}
      // Rows of unchanged fields are kept, and would go on with the list as it was before the last change.
      dependencies={[onEdit, onDelete]}
      dragAndDropHooks={dragAndDropHooks}
      className="flex flex-col outline-none"
    >
      {(field) => (
        <GridListItem
          id={field.tag}
          textValue={field.title || typeOf(field)}
          data-testid="form-field-row"
          className="flex min-h-14 items-center gap-2 rounded-lg px-2 -outline-offset-2 data-hovered:bg-background-backgroundLight data-dragging:opacity-40 data-focus-visible:outline-2 data-focus-visible:outline-primary"
        >
          <Button slot="drag" className="flex size-8 shrink-0 cursor-grab items-center justify-center rounded-md">
            <DragHandleIcon color="secondary" className="w-5" />
          </Button>
          <span className="flex min-w-0 flex-1 flex-col">
            <span dir="auto" className={cx(cutOff(field.title ?? ''), 'page-side text-sm text-typo-primary')}>
              <EmojiText text={field.title || typeOf(field)} />
              {field.required && <span className="ms-1 text-error">*</span>}
            </span>
            <span className="truncate text-typo-secondary text-xs">{capital(typeOf(field))}</span>
          </span>
          <IconButton
            size="small"
            aria-label={intl.formatMessage({ id: 'button.edit' })}
            onPress={() => onEdit(field)}
            data-testid="form-field-edit"
          >
            <EditIcon fontSize="small" color="secondary" />
          </IconButton>
          <IconButton
            size="small"
            aria-label={intl.formatMessage({ id: 'button.delete' })}
            onPress={() => onDelete?.(field)}
            disabled={!onDelete}
            data-testid="form-field-delete"
          >
            <DeleteIcon fontSize="small" color="error" />
          </IconButton>
        </GridListItem>
      )}
    </GridList>
  )
}
