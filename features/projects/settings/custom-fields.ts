import { Api } from '../../../api'
import { changeSetting } from '../../../app/peers/group'
import type { FormElement } from '../../../ui/elements/form/element'
import { type CustomFieldDefinition, customFields, FieldType } from '../model'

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

export const hasOptions = (type: number): boolean => type === FieldType.CHOICE || type === FieldType.CHOICES

/** A tag that no other field has. */
export function freeTag(fields: readonly CustomFieldDefinition[]): string {
  const used = new Set(fields.map(({ tag }) => tag))
  for (;;) {
    const tag = `f${Math.floor(Math.random() * 10_000)}`
    if (!used.has(tag)) return tag
  }
}

/** What the form says, laid over the field as it was: members that this version doesn't know stay while the type does. */
export function toDefinition(
  { title, type, options, required, readOnlyForNonAdmins, columns }: FieldForm,
  before: CustomFieldDefinition | undefined,
  fields: readonly CustomFieldDefinition[],
): CustomFieldDefinition {
  if (type === FieldType.HEADER) return { type, title }
  return {
    ...(before?.type === type && before),
    type,
    title,
    required,
    tag: before?.tag ?? freeTag(fields),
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
    ...(type === FieldType.TABLE && { schema: JSON.stringify(columns) }),
    ...(type === FieldType.YES_NO && { positiveText: before?.positiveText ?? 'بله', negativeText: before?.negativeText ?? 'خیر' }),
  }
}
