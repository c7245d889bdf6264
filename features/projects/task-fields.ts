import { parseLong } from '../../api/exact-json'
import { flag, list, long, number, numberOrNull, people, text, textOrNull, timeOrNull } from '../../api/read'
import { answer, asText, type Data, type Field, ids, latest, lines, members, orNone, rows } from '../../app/features/fields'
import type { ItemRules } from '../../app/features/judge'
import { called, type Description, last, merged, mergingOf, moment, newLines, said, wordsBy } from '../../app/features/plain-items'
import { numberText, percentText } from '../../app/texts'
import { answerWords } from '../../ui/elements/form/answer-words'
import {
  type Cell,
  type FieldValue,
  type FormElement,
  FormFieldType,
  parseStoredValue,
  toStoredValue,
} from '../../ui/elements/form/element'
import { answersBy } from '../../ui/elements/form/merging'
import {
  type ChecklistItem,
  type CustomFieldDefinition,
  isStatus,
  type ProjectSpecialField,
  type ProjectTaskStatus,
  readChecklist,
  readCustomValues,
} from './model'

// All that is known of a task's fields, one row each. From it follow how a task is read, stored, written, merged, edited and exported.

type OwnFields = readonly CustomFieldDefinition[]

/** What a field holds, in the item and in the editor. */
interface ValueType<Value, Typed> {
  /** Whatever stands in the item; null where that says nothing. */
  read(stored: unknown): Value
  edit(value: NonNullable<Value> | undefined, own: OwnFields): Typed
  save(typed: Typed, own: OwnFields): Value | null
  /** How changes of several people are put together. Left out, it is decided: the first one counts, and the other person reads his own. */
  // biome-ignore lint/suspicious/noExplicitAny: each field is merged in its own form
  merge?(own: () => OwnFields): Field<any>
  /** The same in an open editor: of such a field only what somebody did counts, the rest follows the task. */
  // biome-ignore lint/suspicious/noExplicitAny: as above
  follow?(own: OwnFields): Field<any>
  /** How a decision reads, beside its name. */
  show?(value: Value): string
  /** What somebody has written, where that needs no name. */
  say?(own: () => OwnFields): (value: string, before: string) => string
}

const same = <Value>(value: Value): Value => value

const byLast = { merge: () => latest }
const bare = { say: () => newLines }
const title: ValueType<string, string> = { ...bare, read: text, edit: (value) => value ?? '', save: (typed) => typed.trim() }
const prose: ValueType<string | null, string> = {
  ...bare,
  read: (stored) => text(stored) || null,
  edit: (value) => value ?? '',
  save: same,
  merge: () => lines,
}
/** Kept as it is typed. */
const typed: ValueType<string | null, string> = {
  read: (stored) => text(stored) || null,
  edit: (value) => value ?? '',
  save: same,
  show: (value) => numberText(value ?? ''),
}
const amount: ValueType<number | null, string> = {
  read: numberOrNull,
  edit: (value) => (value === undefined ? '' : String(value)),
  save: (text) => (text === '' ? null : Number(text)),
  show: (value) => numberText(value ?? ''),
}
const percent: ValueType<number | null, number> = {
  read: numberOrNull,
  edit: (value) => value ?? 0,
  save: same,
  show: (value) => percentText(value ?? 0),
}
const choice: ValueType<number | null, number | null> = { read: numberOrNull, edit: (value) => value ?? null, save: same }
/** What names nothing is none: nobody could take such a predecessor away, or find out that it is gone. */
const id: ValueType<string | null, string | null> = {
  read: (stored) => (parseLong(long(stored)) === null ? null : text(stored)),
  edit: (value) => value ?? null,
  save: same,
}
/** The list in which a task stands. */
const lane = { ...id, ...byLast }
/** A place among others; what is dropped beside it gets a number of its own. */
export const place: ValueType<string | null, string | null> = {
  ...id,
  ...byLast,
  read: (stored) => (Math.abs(Number(text(stored))) <= Number.MAX_SAFE_INTEGER ? text(stored) || null : null),
}
export const date: ValueType<string | null, number | null> = {
  read: (stored) => (timeOrNull(stored) === null ? null : textOrNull(stored)),
  edit: (value) => number(value) || null,
  save: (time) => (time === null ? null : String(time)),
  show: moment,
}
const yes: ValueType<boolean | null, boolean> = { ...byLast, read: (stored) => flag(stored) || null, edit: (value) => !!value, save: same }
const status: ValueType<ProjectTaskStatus, ProjectTaskStatus> = {
  ...byLast,
  // Other programs write an accepted task so.
  read: (stored) => (isStatus(stored) ? stored : stored === 'ACCEPTED' ? 'DONE' : 'NOT_STARTED'),
  edit: (value) => value ?? 'NOT_STARTED',
  save: same,
}
const many = <Id extends string | number>(read: (stored: unknown) => readonly Id[]): ValueType<readonly Id[], readonly Id[]> => ({
  ...{ read, edit: (value) => value ?? [], save: same },
  ...{ merge: () => orNone(ids), follow: () => ids },
})

const steps = rows('title', { checked: latest }, true)
const titlesIn = (list: string): string =>
  readChecklist(list)
    .map(({ title }) => title)
    .join('\n')
const checklist: ValueType<string | null, readonly ChecklistItem[]> = {
  read: textOrNull,
  edit: readChecklist,
  save: (items) => (items.length > 0 ? JSON.stringify(items) : null),
  merge: () => orNone(asText(steps)),
  say: () => (value, before) => newLines(titlesIn(value), titlesIn(before)),
  follow: () => steps,
}

const cellsOf = (value: string): Cell[] => Object.entries(readCustomValues(value)).map(([tag, value]) => ({ tag, value }))

/** The answers to the project's own fields, by the tag of their field. */
const answers: ValueType<string | null, Readonly<Record<string, FieldValue>>> = {
  read: textOrNull,
  edit(value, own) {
    const values = readCustomValues(value)
    const known = own.flatMap((field) => (field.tag ? [[field.tag, parseStoredValue(values[field.tag], field)]] : []))
    // Answers to fields that are gone stay with the task.
    return { ...values, ...Object.fromEntries(known) }
  },
  save(values, own) {
    const types = new Map(own.map(({ tag, type }) => [tag, type]))
    const entries = Object.entries(values).map(([tag, value]) => ({ tag, value: toStoredValue(value, types.get(tag) ?? 1) }))
    return JSON.stringify(entries.filter(({ value }) => value !== ''))
  },
  merge: (own) => orNone(asText(answersBy((tag) => own().find((field) => field.tag === tag)))),
  say: (own) => (value, before) => answerWords(own() as readonly FormElement[], cellsOf(value), cellsOf(before)),
  follow: (own) =>
    members(Object.fromEntries(own.flatMap(({ tag, type }) => (tag && type === FormFieldType.PICKER_MULTI ? [[tag, ids]] : []))), answer),
}

interface Row {
  /** Its name in the item. */
  as: string
  // biome-ignore lint/suspicious/noExplicitAny: each field holds something else
  is: ValueType<any, any>
  /** Zero, false and the empty text mean something; elsewhere they are left out of the item. */
  keepsEmpty?: true
  /** Only the service sets it. */
  isFromService?: true
  /** The project's option that brings it into exports, in the order of these rows. */
  option?: ProjectSpecialField
  /** What it is called where no option names it. */
  label?: string
}

/** What a task waits for, and how long. */
const RELATION = 'modal.editTask.relationships.title'

export const TASK_FIELDS = {
  title: { as: '_title', is: title, keepsEmpty: true },
  description: { as: '_description', is: prose },
  status: { as: '_status', is: status },
  listId: { as: '_list_id', is: lane },
  sortKey: { as: '_sort_key', is: place },
  startDate: { as: '_start_date', is: date, option: 'startDate' },
  dueDate: { as: '_due_date', is: date, option: 'dueDate' },
  supervisionDate: { as: '_supervision_date', is: date, label: 'modals.task.provisionDate' },
  weight: { as: '_weight', is: amount, option: 'weight' },
  budget: { as: '_budget', is: typed, option: 'budget' },
  estimatedTime: { as: '_estimated_time', is: amount, option: 'estimatedTime' },
  spentTime: { as: '_spent_time', is: amount, option: 'spentTime' },
  isAccepted: { as: 'admin_accepted', is: yes },
  progress: { as: '_progress', is: percent, option: 'progress' },
  checklist: { as: '_checklist', is: checklist, option: 'checklist' },
  number: { as: 'num', is: choice, option: 'taskNum', isFromService: true },
  tags: { as: '_tag_ids', is: many((stored) => [...new Set(list(stored).map(text))]) },
  memberIds: { as: 'member_user_ids', is: many(people) },
  supervisorIds: { as: 'supervisor_ids', is: many(people) },
  isConfidential: { as: 'is_confidential', is: yes, keepsEmpty: true },
  relatedTaskId: { as: '_related_task_id', is: id, label: RELATION },
  relationshipType: { as: '_relationship_type', is: choice, keepsEmpty: true, label: RELATION },
  timeRelationshipType: { as: '_time_relationship_type', is: choice, keepsEmpty: true, label: RELATION },
  timeRelationshipDuration: { as: '_time_relationship_duration', is: choice, keepsEmpty: true, label: RELATION },
  approximateTime: { as: '_time_relationship_estimate', is: choice, keepsEmpty: true, label: RELATION },
  customFields: { as: '_custom_fields', is: answers },
} as const satisfies Record<string, Row>

type Rows = typeof TASK_FIELDS
type TaskFieldName = keyof Rows
type Value<Name extends TaskFieldName> = ReturnType<Rows[Name]['is']['read']>

/** What a task's item says. A field that may say nothing is no field of the row then. */
export type TaskValues = { [Name in TaskFieldName as null extends Value<Name> ? never : Name]: Value<Name> } & {
  [Name in TaskFieldName as null extends Value<Name> ? Name : never]?: NonNullable<Value<Name>>
}

/** A task while it is being edited. */
export type TaskForm = { -readonly [Name in TaskFieldName]: ReturnType<Rows[Name]['is']['edit']> }

/** Some fields of a task, to be written; `null` empties one. */
export type TaskFields = { readonly [Name in TaskFieldName]?: Value<Name> | null }

export const TASK_ROWS = Object.entries(TASK_FIELDS) as readonly [TaskFieldName, Row][]
const rowOf = (name: string): Row | undefined => (Object.hasOwn(TASK_FIELDS, name) ? TASK_FIELDS[name as TaskFieldName] : undefined)

/** A loop, since a project has thousands of tasks. */
export function readTask(data: Data): TaskValues {
  const values: Record<string, unknown> = {}
  for (const [name, { as, is }] of TASK_ROWS) {
    const value = is.read(data[as])
    if (value !== null) values[name] = value
  }
  return values as TaskValues
}

/** The fields under the names that they have in the item. What a task holds besides, as a copied one does, is left out. */
export const toItem = (fields: TaskFields): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(fields).flatMap(([name, value]) => {
      const row = rowOf(name)
      if (!row || row.isFromService || value === undefined) return []
      const isEmpty = !value || (Array.isArray(value) && value.length === 0)
      return [[row.as, isEmpty && !row.keepsEmpty ? null : value]]
    }),
  )

/** How several people change one task. */
export function taskRules(own: () => OwnFields): ItemRules {
  const describe = ({ is, label, option, isFromService }: Row): Description[string] => {
    if (isFromService) return last(is.read)
    const read = is.merge ? merged(is.read, is.merge(own)) : is.read
    if (is.say) return said(read, is.say(own))
    const name = label ?? (is.show && `modals.projectAdvancedOptions.${option}`)
    return name ? called(name, read, is.show ?? (() => null)) : read
  }
  const task = Object.fromEntries(TASK_ROWS.map(([, row]) => [row.as, describe(row)]))
  return {
    fields: { ...mergingOf(task), text: latest },
    words: wordsBy(task),
    together: TASK_ROWS.flatMap(([, { as, label }]) => (label === RELATION ? as : [])),
  }
}

/** The same while an editor is open. */
export const taskFollowing = (own: OwnFields): { readonly [Name in TaskFieldName]?: Field<unknown> } =>
  Object.fromEntries(TASK_ROWS.flatMap(([name, { is }]) => (is.follow ? [[name, is.follow(own)]] : [])))

export const editTask = (values: Partial<TaskValues>, own: OwnFields): TaskForm =>
  Object.fromEntries(TASK_ROWS.map(([name, { is }]) => [name, is.edit(values[name], own)])) as TaskForm

export const saveTask = (typed: Partial<TaskForm>, own: OwnFields): TaskFields =>
  Object.fromEntries(Object.entries(typed).map(([name, value]) => [name, TASK_FIELDS[name as TaskFieldName].is.save(value as never, own)]))
