/*
 * A dialog that adds a custom field to a project or edits an existing one, depending on whether a
 * fieldId is given. It takes the list of fields once at the start, fills a draft from the chosen
 * field, and on saving turns the draft into a definition and sends the whole changed list. The tag
 * of a new field outlives a reload of the page, so that saving again replaces the field instead of
 * adding a second. The tasks of the project are needed only to tell how many answers a deleted
 * column would take along.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { ask } from '../../../app/modals'
import { capital } from '../../../app/texts'
import { type FormElement, FormFieldType, hasColumn, readElements } from '../../../ui/elements/form/element'
import { useGone } from '../../../ui/elements/use-gone'
import { CheckboxField } from '../../../ui/kit/components/fields/choices'
import { useDraft, useKept } from '../../../ui/kit/components/fields/draft'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ColumnsEditor } from '../../forms/builder/ColumnsEditor'
import { customFields, readCustomValues } from '../model'
import { useWholeProject } from '../use-project'
import { changeCustomFields, type FieldForm, hasOptions, idOf, toDefinition } from './custom-fields'
import { ProjectSettingsDialogShell, withGroup } from './ProjectSettingsDialogShell'

const TEXTS = 'modals.addOrUpdateCustomField.'
/**
 * The types offered for a new field, in the order of the menu. An existing field may have another
 * one, which is added to the menu below.
 */
const TYPES = [
  FormFieldType.HEADER,
  FormFieldType.EDITTEXT_TEXT_SINGLELINE,
  FormFieldType.EDITTEXT_TEXT_MULTILINE,
  FormFieldType.EDITTEXT_NUMBER,
  FormFieldType.PICKER_SINGLE,
  FormFieldType.PICKER_MULTI,
  FormFieldType.SWITCH,
  FormFieldType.TABLE,
] as const

/** One field of the project's own making. */
export default withGroup<'addOrUpdateCustomField'>(function AddOrUpdateCustomFieldModal({ group, dialog: { fieldId, isOpen, onClose } }) {
  const intl = useIntl()
  // Others may add and delete fields meanwhile.
  const [all] = useState(() => customFields(group))
  // The id is worked out against the same kept list in which the field is sought, so changes by
  // others cannot make it point to another field while the dialog is open.
  const field = all.find((one) => idOf(one, all) === fieldId)
  // Deleted while the program was closed.
  const isGone = fieldId !== undefined && !field
  useGone(isGone, { isOpen, onClose }, undefined, ({ title, options }) => [title, options].filter(Boolean).join('\n'))
  const { project, isLoading } = useWholeProject(group)
  // Asks before a column is deleted and names the number of tasks with an answer in it. That
  // number is right only with all tasks at hand, so the columns editor does not get this function
  // while the project is loading.
  const mayDeleteColumn = ({ tag: column, title: what }: FormElement) => {
    const says = ({ customFields }: { customFields?: string }) =>
      hasColumn(readCustomValues(customFields)[field?.tag ?? ''] ?? null, column)
    const answered = (project?.tasks ?? []).filter(says).length
    return ask('modals.confirm.deleteCustomField', { what, effects: [['answersToField', answered]] })
  }
  // The options are edited as text with one on each line, and the columns are read from the
  // field's schema. Without a field the draft starts as an optional single line of text that
  // everybody may fill in.
  const { fields, set, hasChanges } = useDraft<FieldForm>({
    title: field?.title ?? '',
    type: field?.type ?? FormFieldType.EDITTEXT_TEXT_SINGLELINE,
    options: field?.options?.join('\n') ?? '',
    required: field?.required ?? false,
    readOnlyForNonAdmins: field?.readOnlyForNonAdmins ?? false,
    columns: readElements(field?.schema),
  })
  /** Of a new one. A page that goes while it is being saved opens this again, and it must not become two fields. */
  const [newTag, setNewTag] = useKept<string | undefined>('newTag', undefined)
  // Comes after the last hook, because React needs the same hooks on each render, also when the
  // field is gone.
  if (isGone) return null

  const isNamed = fields.title.trim() !== ''
  const save = () => {
    if (!isNamed) return false
    const next = toDefinition({ ...fields, title: fields.title.trim() }, field, all, newTag)
    // Kept before the request is sent, so a page that goes away in the middle of saving finds the
    // same tag again.
    if (!field) setNewTag(next.tag)
    // Takes out a copy that an earlier attempt already saved: if the list holds A and B, and the
    // new field carries the tag of B, only A remains and the new one goes behind it. Fields
    // without a tag cannot be such a copy and stay.
    const others = all.filter(({ tag }) => !tag || tag !== next.tag)
    // An edited field is swapped where it stands, so the order of the fields holds. Comparing by
    // identity works because the field was taken from this very list.
    return changeCustomFields(group.id, all, field ? all.map((one) => (one === field ? next : one)) : [...others, next])
  }
  // An existing field of a type that is not offered gets its own type appended, or the select
  // would have no entry for its value.
  const types: number[] = field && !TYPES.some((type) => type === field.type) ? [...TYPES, field.type] : [...TYPES]
  return (
    <ProjectSettingsDialogShell
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      titleFormattedMessageId={`${TEXTS}${field ? 'updateTitle' : 'addTitle'}`}
      isSubmitDisabled={!isNamed}
      save={save}
    >
      <TextField
        labelId={`${TEXTS}title`}
        value={fields.title}
        onChange={(title) => set('title', title)}
        required
        autoFocus
        testId="custom-field-title"
      />
      <Select<number>
        labelId={`${TEXTS}type`}
        value={fields.type}
        onChange={(type) => set('type', type ?? FormFieldType.EDITTEXT_TEXT_SINGLELINE)}
        options={types.map((id) => ({ id, label: capital(intl.formatMessage({ id: `form.fieldTypes.${id}` })) }))}
        // The answers of all tasks were given to this one.
        disabled={!!field}
        testId="custom-field-type"
      />
      {hasOptions(fields.type) && (
        <TextField
          labelId={`${TEXTS}options`}
          value={fields.options}
          onChange={(options) => set('options', options)}
          lines={4}
          testId="custom-field-options"
        />
      )}
      {fields.type === FormFieldType.TABLE && (
        <ColumnsEditor
          value={fields.columns}
          onChange={(columns) => set('columns', columns)}
          saved={readElements(field?.schema)}
          mayDelete={isLoading ? undefined : mayDeleteColumn}
          testId="custom-field-columns"
        />
      )}
      {fields.type !== FormFieldType.HEADER && (
        <>
          <CheckboxField
            labelId="modals.projectAdvancedOptions.required"
            value={fields.required}
            onChange={(isOn) => set('required', isOn)}
          />
          <CheckboxField
            labelId="modals.projectAdvancedOptions.readOnlyForNonAdmins"
            value={fields.readOnlyForNonAdmins}
            onChange={(isOn) => set('readOnlyForNonAdmins', isOn)}
          />
        </>
      )}
    </ProjectSettingsDialogShell>
  )
})
