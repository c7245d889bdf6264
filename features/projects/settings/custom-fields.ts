import { type Data, rows } from '../../../app/features/fields'
import { amendSetting, type Whole } from '../../../app/features/settings'
import { type FormElement, FormFieldType, generateElementTag } from '../../../ui/elements/form/element'
import { type CustomFieldDefinition, customFields } from '../model'

const HEADLINE = ': '

/** Definitions are plain data, as they are stored. A headline has no tag: it is known by what it says. */
const rowsOf = (fields: readonly CustomFieldDefinition[]): readonly Data[] =>
  fields.map((field) => ({ ...field, tag: field.tag ?? HEADLINE + field.title }) as unknown as Data)

/** Headlines that say the same are told apart by their order. */
export function idOf(field: CustomFieldDefinition, fields: readonly CustomFieldDefinition[]): string {
  const twins = fields.filter(({ tag, title }) => tag === undefined && title === field.title)
  return field.tag ?? `${HEADLINE}${field.title}\n${twins.indexOf(field)}`
}

const FIELDS: Whole<readonly Data[]> = {
  key: 'meta-custom-fields',
  field: rows('tag'),
  read: (stored) => rowsOf(customFields({ ext: { 'meta-custom-fields': stored ?? null } })),
  write: (fields) => JSON.stringify(fields.map(({ tag, ...field }) => (String(tag).startsWith(HEADLINE) ? field : { ...field, tag }))),
  said: { options: (options: readonly string[]) => options.join('\n') },
}

/** `from`: the fields as the person saw them. What others have changed since then stays. */
export const changeCustomFields = (
  gid: number,
  from: readonly CustomFieldDefinition[],
  to: readonly CustomFieldDefinition[],
): Promise<void> => amendSetting(gid, FIELDS, [{ from: rowsOf(from), to: rowsOf(to) }])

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
  tag = before?.tag ?? generateElementTag(fields.flatMap((field) => field.tag ?? [])),
): CustomFieldDefinition {
  if (type === FormFieldType.HEADER) return { type, title }
  return {
    ...(before?.type === type && before),
    type,
    title,
    required,
    tag,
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
