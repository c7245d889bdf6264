import { ids, members, rows } from '../../../app/features/fields'
import { type FieldValue, type FormElement, parseStoredValue, toStoredValue } from '../../../ui/elements/form/element'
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
  TITLE: string
  DESCRIPTION: string
  STATUS: ProjectTaskStatus
  LIST_ID: string | null
  START_DATE: number | null
  DUE_DATE: number | null
  SUPERVISION_DATE: number | null
  WEIGHT: string
  BUDGET: string
  ESTIMATED_TIME: string
  SPENT_TIME: string
  ACCEPTED: boolean
  PROGRESS: number
  CHECKLIST: readonly ChecklistItem[]
  TAGS: readonly string[]
  MEMBER_USER_IDS: readonly number[]
  SUPERVISOR_IDS: readonly number[]
  IS_CONFIDENTIAL: boolean
  RELATED_TASK_ID: string | null
  RELATIONSHIP_TYPE: number | null
  TIME_RELATIONSHIP_TYPE: number | null
  TIME_RELATIONSHIP_DURATION: number | null
  TASK_APPROXIMATE_TIME: number | null
  /** By the tag of their field. */
  CUSTOM_FIELDS: Readonly<Record<string, FieldValue>>
}

const toDate = (text: string | undefined): number | null => (text ? Number(text) || null : null)
const toTyped = (value: string | number | undefined): string => (value === undefined ? '' : String(value))

export function formOf(task: CompiledTask | undefined, listId: string | null, fields: readonly CustomFieldDefinition[]): TaskForm {
  const values = readCustomValues(task?.CUSTOM_FIELDS)
  return {
    TITLE: task?.TITLE ?? '',
    DESCRIPTION: task?.DESCRIPTION ?? '',
    STATUS: task?.STATUS ?? 'NOT_STARTED',
    LIST_ID: task?.LIST_ID ?? listId,
    START_DATE: toDate(task?.START_DATE),
    DUE_DATE: toDate(task?.DUE_DATE),
    SUPERVISION_DATE: toDate(task?.SUPERVISION_DATE),
    WEIGHT: toTyped(task?.WEIGHT),
    BUDGET: toTyped(task?.BUDGET),
    ESTIMATED_TIME: toTyped(task?.ESTIMATED_TIME),
    SPENT_TIME: toTyped(task?.SPENT_TIME),
    ACCEPTED: !!task?.ACCEPTED,
    PROGRESS: task?.PROGRESS ?? 0,
    CHECKLIST: readChecklist(task?.CHECKLIST),
    TAGS: task?.TAGS.map(({ RANDOM_ID }) => RANDOM_ID) ?? [],
    MEMBER_USER_IDS: task?.MEMBER_USER_IDS ?? [],
    SUPERVISOR_IDS: task?.SUPERVISOR_IDS ?? [],
    IS_CONFIDENTIAL: !!task?.IS_CONFIDENTIAL,
    RELATED_TASK_ID: task?.RELATED_TASK_ID ?? null,
    RELATIONSHIP_TYPE: task?.RELATIONSHIP_TYPE ?? null,
    TIME_RELATIONSHIP_TYPE: task?.TIME_RELATIONSHIP_TYPE ?? null,
    TIME_RELATIONSHIP_DURATION: task?.TIME_RELATIONSHIP_DURATION ?? null,
    TASK_APPROXIMATE_TIME: task?.TASK_APPROXIMATE_TIME ?? null,
    // Answers to fields that are gone stay with the task.
    CUSTOM_FIELDS: {
      ...values,
      ...Object.fromEntries(fields.flatMap((field) => (field.tag ? [[field.tag, parseStoredValue(values[field.tag], field)]] : []))),
    },
  }
}

/** Of these only what somebody did counts: the rest follows the task while its dialog is open. */
export const TASK_LISTS = {
  TAGS: ids,
  MEMBER_USER_IDS: ids,
  SUPERVISOR_IDS: ids,
  CHECKLIST: rows('title', {}, true),
  CUSTOM_FIELDS: members(),
}

/** Which dates follow from the parent task, and what they are. */
export function datesFromParent(form: TaskForm, parent: CompiledTask | undefined) {
  const type = form.RELATIONSHIP_TYPE ?? TaskRelationshipType.START_START
  const days = form.TASK_APPROXIMATE_TIME
  const fixesStart = form.RELATED_TASK_ID !== null && type !== TaskRelationshipType.END_END
  const fixesDue = form.RELATED_TASK_ID !== null && (type === TaskRelationshipType.END_END || !!days)
  const computed = parent
    ? computeDependentTaskDates(parent, {
        RELATIONSHIP_TYPE: type,
        ...(form.TIME_RELATIONSHIP_TYPE !== null && { TIME_RELATIONSHIP_TYPE: form.TIME_RELATIONSHIP_TYPE }),
        ...(form.TIME_RELATIONSHIP_DURATION !== null && { TIME_RELATIONSHIP_DURATION: form.TIME_RELATIONSHIP_DURATION }),
        ...(days && { TASK_APPROXIMATE_TIME: days }),
      })
    : {}
  return {
    fixesStart: fixesStart || computed.START_DATE !== undefined,
    fixesDue: fixesDue || computed.DUE_DATE !== undefined,
    start: toDate(computed.START_DATE),
    due: toDate(computed.DUE_DATE),
  }
}

/** A field as the form elements know it. */
export const elementOf = (field: CustomFieldDefinition): FormElement => ({ ...field, tag: field.tag ?? field.title })

/** Whether all own fields that this person may fill in are in order. */
export const areCustomFieldsValid = (
  fields: readonly CustomFieldDefinition[],
  values: TaskForm['CUSTOM_FIELDS'],
  isAdmin: boolean,
): boolean =>
  fields.every((field) => !field.tag || (field.readOnlyForNonAdmins && !isAdmin) || !problemOf(elementOf(field), values[field.tag] ?? null))

export function writeCustomFields(values: TaskForm['CUSTOM_FIELDS'], fields: readonly CustomFieldDefinition[]): string {
  const types = new Map(fields.map(({ tag, type }) => [tag, type]))
  const entries = Object.entries(values).map(([tag, value]) => ({ tag, value: toStoredValue(value, types.get(tag) ?? 1) }))
  return JSON.stringify(entries.filter(({ value }) => value !== ''))
}

const toText = (time: number | null | undefined) => (time === undefined ? undefined : time === null ? null : String(time))
const toNumber = (typed: string | undefined) => (typed === undefined ? undefined : typed === '' ? null : Number(typed))

/** A task that follows no other. */
export const NO_PARENT = {
  RELATED_TASK_ID: null,
  RELATIONSHIP_TYPE: null,
  TIME_RELATIONSHIP_TYPE: null,
  TIME_RELATIONSHIP_DURATION: null,
  TASK_APPROXIMATE_TIME: null,
} satisfies Partial<TaskForm>

/** What the changes of the form mean for the stored task. Fields that nobody touched aren't named, and so stay. */
export function toTaskFields(changes: Partial<TaskForm>, form: TaskForm, fields: readonly CustomFieldDefinition[]): TaskFields {
  const { fixesStart, fixesDue } = datesFromParent(form, undefined)
  const { CHECKLIST, CUSTOM_FIELDS, TAGS, START_DATE, DUE_DATE, SUPERVISION_DATE, WEIGHT, ESTIMATED_TIME, SPENT_TIME, ...same } = changes
  // A date that follows from another task is never stored. One that no longer does becomes the task's own, as the form shows it.
  const isTied = Object.keys(NO_PARENT).some((name) => name in changes)
  const given = {
    ...same,
    ...(same.TITLE !== undefined && { TITLE: same.TITLE.trim() }),
    START_DATE: toText(isTied ? (fixesStart ? null : form.START_DATE) : START_DATE),
    DUE_DATE: toText(isTied ? (fixesDue ? null : form.DUE_DATE) : DUE_DATE),
    SUPERVISION_DATE: toText(SUPERVISION_DATE),
    WEIGHT: toNumber(WEIGHT),
    ESTIMATED_TIME: toNumber(ESTIMATED_TIME),
    SPENT_TIME: toNumber(SPENT_TIME),
    TAGS,
    ...(CHECKLIST && { CHECKLIST: CHECKLIST.length > 0 ? JSON.stringify(CHECKLIST) : null }),
    ...(CUSTOM_FIELDS && { CUSTOM_FIELDS: writeCustomFields(CUSTOM_FIELDS, fields) }),
  }
  return Object.fromEntries(Object.entries(given).filter(([, value]) => value !== undefined)) as TaskFields
}
