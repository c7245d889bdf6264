import { Api } from '../../../api'
import { changeSetting } from '../../../app/peers/group'
import { type FormElement, FormFieldType, generateElementTag } from '../../../ui/elements/form/element'
import { type CustomFieldDefinition, customFields } from '../model'

/** Changes the fields as the group holds them now. */
export const changeCustomFields = (
  gid: number,
  change: (fields: readonly CustomFieldDefinition[]) => readonly CustomFieldDefinition[],
): Promise<void> => changeSetting(gid, 'meta-custom-fields', JSON.stringify(change(customFields(Api.getGroup(gid)))))

export interface FieldForm {
  title: string
  type: number
  /** One a line. */
  options: string
  required: boolean
  readOnlyForNonAdmins: boolean
  /** Of a table. */
  columns: readonly FormElement[]
}

export const hasOptions = (type: number): boolean => type === FormFieldType.PICKER_SINGLE || type === FormFieldType.PICKER_MULTI

/** What the form says, laid over the field as it was: members that this version doesn't know stay while the type does. */
export function toDefinition(
  { title, type, options, required, readOnlyForNonAdmins, columns }: FieldForm,
  before: CustomFieldDefinition | undefined,
  fields: readonly CustomFieldDefinition[],
): CustomFieldDefinition {
  if (type === FormFieldType.HEADER) return { type, title }
  return {
    ...(before?.type === type && before),
    type,
    title,
    required,
    tag: before?.tag ?? generateElementTag(fields.flatMap((field) => field.tag ?? [])),
    readOnlyForNonAdmins,
    ...(hasOptions(type) && {
      options: [
        ...new Set(
          options
            .split('\n')
            .map((option) => option.trim())
            .filter(Boolean),
        ),
      ],
    }),
    ...(type === FormFieldType.TABLE && { schema: JSON.stringify(columns) }),
    ...(type === FormFieldType.SWITCH && { positiveText: before?.positiveText ?? 'بله', negativeText: before?.negativeText ?? 'خیر' }),
  }
}
