import { answer, ids, members, rows } from '../../../app/features/fields'
import { type FieldValue, type FormElement, FormFieldType, parseStoredValue, toStoredValue } from '../../../ui/elements/form/element'
import { problemOf } from '../../../ui/elements/form/rules'
import { computeDependentTaskDates, TaskRelationshipType } from '../dependencies'
import {
  type ChecklistItem,
  type CompiledTask,
  type CustomFieldDefinition,
  type ProjectTaskStatus,
  readChecklist,
  readCustomValues,
} from '../model'
import type { TaskFields } from '../writes'

/** A task while it is being edited. Numbers stand as they are typed, dates in epoch milliseconds. */
export interface TaskForm {
  title: string
  description: string
  status: ProjectTaskStatus
  listId: string | null
  startDate: number | null
  dueDate: number | null
  supervisionDate: number | null
  weight: string
  budget: string
  estimatedTime: string
  spentTime: string
  isAccepted: boolean
  progress: number
  checklist: readonly ChecklistItem[]
  tags: readonly string[]
  memberIds: readonly number[]
  supervisorIds: readonly number[]
  isConfidential: boolean
  relatedTaskId: string | null
  relationshipType: number | null
  timeRelationshipType: number | null
  timeRelationshipDuration: number | null
  approximateTime: number | null
  /** By the tag of their field. */
  customFields: Readonly<Record<string, FieldValue>>
}

const toDate = (text: string | undefined): number | null => (text ? Number(text) || null : null)
const toTyped = (value: string | number | undefined): string => (value === undefined ? '' : String(value))

export function formOf(task: CompiledTask | undefined, listId: string | null, fields: readonly CustomFieldDefinition[]): TaskForm {
  const values = readCustomValues(task?.customFields)
  return {
    title: task?.title ?? '',
    description: task?.description ?? '',
    status: task?.status ?? 'NOT_STARTED',
    listId: task?.listId ?? listId,
    startDate: toDate(task?.startDate),
    dueDate: toDate(task?.dueDate),
    supervisionDate: toDate(task?.supervisionDate),
    weight: toTyped(task?.weight),
    budget: toTyped(task?.budget),
    estimatedTime: toTyped(task?.estimatedTime),
    spentTime: toTyped(task?.spentTime),
    isAccepted: !!task?.isAccepted,
    progress: task?.progress ?? 0,
    checklist: readChecklist(task?.checklist),
    tags: task?.tags.map(({ rid }) => rid) ?? [],
    memberIds: task?.memberIds ?? [],
    supervisorIds: task?.supervisorIds ?? [],
    isConfidential: !!task?.isConfidential,
    relatedTaskId: task?.relatedTaskId ?? null,
    relationshipType: task?.relationshipType ?? null,
    timeRelationshipType: task?.timeRelationshipType ?? null,
    timeRelationshipDuration: task?.timeRelationshipDuration ?? null,
    approximateTime: task?.approximateTime ?? null,
    // Answers to fields that are gone stay with the task.
    customFields: {
      ...values,
      ...Object.fromEntries(fields.flatMap((field) => (field.tag ? [[field.tag, parseStoredValue(values[field.tag], field)]] : []))),
    },
  }
}

/** Of these only what somebody did counts: the rest follows the task while its dialog is open. */
export const taskLists = (fields: readonly CustomFieldDefinition[]) => ({
  tags: ids,
  memberIds: ids,
  supervisorIds: ids,
  checklist: rows('title', {}, true),
  customFields: members(
    Object.fromEntries(fields.flatMap(({ tag, type }) => (tag && type === FormFieldType.PICKER_MULTI ? [[tag, ids]] : []))),
    answer,
  ),
})

/** Which dates follow from the parent task, and what they are. */
export function datesFromParent(form: TaskForm, parent: CompiledTask | undefined) {
  const type = form.relationshipType ?? TaskRelationshipType.START_START
  const days = form.approximateTime
  const fixesStart = form.relatedTaskId !== null && type !== TaskRelationshipType.END_END
  const fixesDue = form.relatedTaskId !== null && (type === TaskRelationshipType.END_END || !!days)
  const computed = parent
    ? computeDependentTaskDates(parent, {
        relationshipType: type,
        ...(form.timeRelationshipType !== null && { timeRelationshipType: form.timeRelationshipType }),
        ...(form.timeRelationshipDuration !== null && { timeRelationshipDuration: form.timeRelationshipDuration }),
        ...(days && { approximateTime: days }),
      })
    : {}
  return {
    fixesStart: fixesStart || computed.startDate !== undefined,
    fixesDue: fixesDue || computed.dueDate !== undefined,
    start: toDate(computed.startDate),
    due: toDate(computed.dueDate),
  }
}

/** A field as the form elements know it. */
export const elementOf = (field: CustomFieldDefinition): FormElement => ({ ...field, tag: field.tag ?? field.title })

/** Whether all own fields that this person may fill in are in order. */
export const areCustomFieldsValid = (
  fields: readonly CustomFieldDefinition[],
  values: TaskForm['customFields'],
  isAdmin: boolean,
): boolean =>
  fields.every((field) => !field.tag || (field.readOnlyForNonAdmins && !isAdmin) || !problemOf(elementOf(field), values[field.tag] ?? null))

export function writeCustomFields(values: TaskForm['customFields'], fields: readonly CustomFieldDefinition[]): string {
  const types = new Map(fields.map(({ tag, type }) => [tag, type]))
  const entries = Object.entries(values).map(([tag, value]) => ({ tag, value: toStoredValue(value, types.get(tag) ?? 1) }))
  return JSON.stringify(entries.filter(({ value }) => value !== ''))
}

const toText = (time: number | null | undefined) => (time === undefined ? undefined : time === null ? null : String(time))
const toNumber = (typed: string | undefined) => (typed === undefined ? undefined : typed === '' ? null : Number(typed))

/** A task that follows no other. */
export const NO_PARENT = {
  relatedTaskId: null,
  relationshipType: null,
  timeRelationshipType: null,
  timeRelationshipDuration: null,
  approximateTime: null,
} satisfies Partial<TaskForm>

/** What the changes of the form mean for the stored task. Fields that nobody touched aren't named, and so stay. */
export function toTaskFields(changes: Partial<TaskForm>, form: TaskForm, fields: readonly CustomFieldDefinition[]): TaskFields {
  const { fixesStart, fixesDue } = datesFromParent(form, undefined)
  const { checklist, customFields, tags, startDate, dueDate, supervisionDate, weight, estimatedTime, spentTime, ...same } = changes
  // A date that follows from another task is never stored. One that no longer does becomes the task's own, as the form shows it.
  const isTied = Object.keys(NO_PARENT).some((name) => name in changes)
  const given = {
    ...same,
    ...(same.title !== undefined && { title: same.title.trim() }),
    startDate: toText(isTied ? (fixesStart ? null : form.startDate) : startDate),
    dueDate: toText(isTied ? (fixesDue ? null : form.dueDate) : dueDate),
    supervisionDate: toText(supervisionDate),
    weight: toNumber(weight),
    estimatedTime: toNumber(estimatedTime),
    spentTime: toNumber(spentTime),
    tags,
    ...(checklist && { checklist: checklist.length > 0 ? JSON.stringify(checklist) : null }),
    ...(customFields && { customFields: writeCustomFields(customFields, fields) }),
  }
  return Object.fromEntries(Object.entries(given).filter(([, value]) => value !== undefined)) as TaskFields
}
