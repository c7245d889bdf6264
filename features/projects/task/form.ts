import { equal } from '../../../app/state'
import type { FormElement } from '../../../ui/elements/form/element'
import { problemOf } from '../../../ui/elements/form/rules'
import { computeDependentTaskDates, TaskRelationshipType } from '../dependencies'
import type { CompiledTask, CustomFieldDefinition } from '../model'
import { editTask, saveTask, type TaskFields, type TaskForm } from '../task-fields'

const toDate = (text: string | undefined): number | null => (text ? Number(text) || null : null)

export const formOf = (task: CompiledTask | undefined, listId: string | null, fields: readonly CustomFieldDefinition[]): TaskForm =>
  editTask({ ...(listId !== null && { listId }), ...task, tags: task?.tags.map(({ rid }) => rid) ?? [] }, fields)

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

/**
 * Whether all own fields that this person may fill in are in order. `stands` holds the answers of somebody else: those that aren't touched
 * stay as they are, whatever a field has asked for since.
 */
export const areCustomFieldsValid = (
  fields: readonly CustomFieldDefinition[],
  values: TaskForm['customFields'],
  isAdmin: boolean,
  stands?: TaskForm['customFields'],
): boolean =>
  fields.every(({ tag, ...field }) => {
    if (!tag || (field.readOnlyForNonAdmins && !isAdmin)) return true
    const value = values[tag] ?? null
    return (stands && equal(value, stands[tag] ?? null)) || !problemOf(elementOf({ tag, ...field }), value)
  })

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
  // A date that follows from another task is never stored. One that no longer does becomes the task's own, as the form shows it.
  const isTied = Object.keys(NO_PARENT).some((name) => name in changes)
  const dates = { startDate: fixesStart ? null : form.startDate, dueDate: fixesDue ? null : form.dueDate }
  return saveTask({ ...changes, ...(isTied && dates) }, fields)
}
