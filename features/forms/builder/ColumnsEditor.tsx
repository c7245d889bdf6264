/*
 * Edits the columns of a table field as a list, with a modal for one column at a time. The list of
 * columns belongs to the parent: adding, replacing, removing and moving each hand a new array to
 * `onChange`. Which column is being edited is state of the editor, and the modal keeps its own
 * draft until it is saved. Tags identify columns throughout, for replacing and removing as well as
 * for telling whether a column is already saved.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { equal } from '../../../app/state'
import { capital } from '../../../app/texts'
import { type FormElement, FormFieldType as T, typesFor } from '../../../ui/elements/form/element'
import { Button } from '../../../ui/kit/components/Button'
import { SwitchField } from '../../../ui/kit/components/fields/choices'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { FieldFrame, type FieldProps, useField } from '../../../ui/kit/components/fields/field'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { AddIcon } from '../../../ui/kit/icons'
import { FieldList } from './FieldList'
import { type FieldDraft, isUsed, problemsOf, toDraft, toElement } from './field'

const COLUMN_TYPES = typesFor('column')

/** The columns of a table. */
export function ColumnsEditor({
  saved,
  mayDelete,
  ...props
}: FieldProps<readonly FormElement[]> & {
  /** As the table has them by now. */
  saved: readonly FormElement[]
  /** Asks, and says what goes with a column. Left out while nobody knows that. */
  mayDelete: ((column: FormElement) => Promise<boolean>) | undefined
}) {
  const intl = useIntl()
  const { value, onChange } = props
  const { frame } = useField({ ...props, labelId: 'modals.formFieldAddOrUpdate.editColumns', required: true })
  // Three cases: null keeps the modal closed, 'new' opens it without a column, and an element
  // opens it for that column.
  const [editing, setEditing] = useKept<FormElement | 'new' | null>('editedColumn', null)
  const remove = async (column: FormElement) => {
    // Without `mayDelete` the awaited value is undefined and nothing is removed. A refusal leaves
    // the columns as they are, too.
    if (await mayDelete?.(column)) onChange(value.filter(({ tag }) => tag !== column.tag))
  }
  // `mayDelete && …` passes undefined on while deleting can't be judged, and the list then
  // disables its delete buttons.
  return (
    <FieldFrame {...frame}>
      <div className="rounded-xl border border-dividerBorder p-1">
        <FieldList fields={value} onEdit={setEditing} onDelete={mayDelete && ((column) => void remove(column))} onMove={onChange} />
        <Button startIcon={<AddIcon className="w-5" />} fullWidth onPress={() => setEditing('new')} data-testid={props.testId}>
          {intl.formatMessage({ id: 'button.add' })}
        </Button>
      </div>
      {editing && (
        <FormTableFieldAddOrUpdateModal
          column={editing === 'new' ? null : editing}
          isSaved={editing !== 'new' && saved.some(({ tag }) => tag === editing.tag)}
          columns={value}
          onClose={() => setEditing(null)}
          onSave={(column) => {
            // Decided by the tag of what comes back, not by how the modal was opened. An unknown
            // tag goes to the end; a known one is replaced where it stands, so editing the first
            // of three columns leaves the order alone.
            const isNew = !value.some(({ tag }) => tag === column.tag)
            onChange(isNew ? [...value, column] : value.map((one) => (one.tag === column.tag ? column : one)))
          }}
        />
      )}
    </FieldFrame>
  )
}

/**
 * Holds one column as a draft and gives it out as an element once it has no problems. Nothing
 * reaches the table before that, so closing the modal drops the changes.
 */
function FormTableFieldAddOrUpdateModal({
  column,
  isSaved,
  columns,
  onClose,
  onSave,
}: {
  column: FormElement | null
  /**
   * Locks the type, since the cells of the saved table were filled in under it.
   */
  isSaved: boolean
  columns: readonly FormElement[]
  onClose: () => void
  onSave: (column: FormElement) => void
}) {
  const intl = useIntl()
  // Kept from the first render, so a later change of the `column` prop does not move the ground
  // under the draft. A new column starts as a single line of text.
  const [before] = useState<Partial<FormElement>>(() => column ?? { type: T.EDITTEXT_TEXT_SINGLELINE })
  // The point of comparison for `hasChanges`; it must stay the same while the draft changes.
  const [stored] = useState(() => toDraft(before))
  const [draft, setDraft] = useKept('column', stored)
  // Builds on the latest draft instead of the rendered one, so two calls in a row don't undo each
  // other.
  const set = <Name extends keyof FieldDraft>(name: Name, value: FieldDraft[Name]) => setDraft((now) => ({ ...now, [name]: value }))
  const [isTried, setTried] = useState(false)
  // The column itself is left out by its tag, so that it isn't compared with its own earlier
  // state. For a new one there is no tag to leave out, and all columns take part.
  const problems = problemsOf(
    draft,
    columns.filter(({ tag }) => tag !== column?.tag),
  )
  // Ties a text field to the draft and to the problem of the same name. Errors exist from the
  // start but stay hidden until the first attempt to save.
  const shared = (name: 'title' | 'hint' | 'options' | 'code') => ({
    labelId: `modals.formFieldAddOrUpdate.${name}`,
    value: draft[name],
    onChange: (value: string) => set(name, value),
    error: problems[name] ? intl.formatMessage({ id: problems[name] }) : null,
    showError: isTried,
    testId: `form-column-${name}`,
  })
  const save = () => {
    setTried(true)
    if (Object.keys(problems).length > 0) return
    // Gets the element from before as well as the draft, and the tags of all columns, the edited
    // one included.
    onSave(
      toElement(
        draft,
        before,
        columns.map(({ tag }) => tag),
      ),
    )
    onClose()
  }
  // A column may have a type that is no longer among those offered. It is added at the end, so the
  // select can still show it: with 1 and 2 on offer and a column of type 7, the choices are 1, 2
  // and 7.
  const types = column && !COLUMN_TYPES.includes(column.type) ? [...COLUMN_TYPES, column.type] : COLUMN_TYPES
  return (
    <ModalFrame
      onClose={onClose}
      hasChanges={!equal(draft, stored)}
      isPart
      width="xs"
      titleFormattedMessageId="modals.formFieldAddOrUpdate.addOrUpdateColumn"
      onSubmit={save}
      submitTextId="button.save"
      testId="form-column"
    >
      <Select<number>
        labelId="modals.formFieldAddOrUpdate.type"
        value={draft.type}
        onChange={(type) => type !== null && set('type', type)}
        options={types.map((type) => ({ id: type, label: capital(intl.formatMessage({ id: `form.fieldTypes.${type}` })) }))}
        // What stands in its cells could not be read any more.
        disabled={isSaved}
        testId="form-column-type"
      />
      <TextField {...shared('title')} required autoFocus />
      <TextField {...shared('hint')} />
      {isUsed('options', draft.type) && (
        <TextField {...shared('options')} lines={3} required hint={intl.formatMessage({ id: 'modals.formFieldAddOrUpdate.optionsHint' })} />
      )}
      <TextField {...shared('code')} isLatin />
      <SwitchField labelId="modals.formFieldAddOrUpdate.required" value={draft.required} onChange={(value) => set('required', value)} />
    </ModalFrame>
  )
}
