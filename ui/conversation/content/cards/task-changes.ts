import { type JsonEnvelope, readJsonMessage } from '../../../../app/messages/json'
import { equal } from '../../../../app/state'
import { lineOf, numberOf } from './data'
import { isStatus } from './Task'

export interface CheckItem {
  title: string
  isChecked: boolean
}

/** One field of a task before and after a change; null where it had no value. */
export type TaskChange = { nameId: string } & (
  | { kind: 'text' | 'status' | 'list'; before: string | null; after: string }
  | { kind: 'date'; before: number | null; after: number }
  | { kind: 'people'; before: readonly number[]; after: readonly number[] }
  | { kind: 'checks'; before: readonly CheckItem[]; after: readonly CheckItem[] }
)

const FIELDS: readonly [field: string, kind: TaskChange['kind'], nameId: string][] = [
  ['_status', 'status', 'message.diffs.statusChange'],
  ['_description', 'text', 'message.diffs.descriptionChange'],
  ['_title', 'text', 'message.diffs.titleChange'],
  ['_due_date', 'date', 'message.diffs.dueDate'],
  ['_start_date', 'date', 'message.diffs.startDate'],
  ['_supervision_date', 'date', 'modals.task.provisionDate'],
  ['member_user_ids', 'people', 'message.diffs.assigneeChange'],
  ['supervisor_ids', 'people', 'modals.task.supervisors'],
  ['_list_id', 'list', 'message.diffs.listChange'],
  ['_checklist', 'checks', 'message.diffs.changedCheckList'],
]

/** An item before or after a change. A text that holds none counts as an item without fields. */
export function readItem(text: string | null): JsonEnvelope {
  try {
    if (text) return readJsonMessage(text)
  } catch (error) {
    console.warn('A change names an item that can not be read', error)
  }
  return { dataType: '', data: {} }
}

/** What was changed in a task, in a fixed order. A field that was emptied is no entry. */
export function taskChanges(before: JsonEnvelope['data'], after: JsonEnvelope['data']): TaskChange[] {
  return FIELDS.flatMap(([field, kind, nameId]): TaskChange[] => {
    const [old, now] = [before[field], after[field]]
    if (now === undefined || now === null || equal(old, now)) return []
    switch (kind) {
      case 'people': {
        const [people, others] = [peopleOf(old), peopleOf(now)]
        return equal(people, others) ? [] : [{ nameId, kind, before: people, after: others }]
      }
      case 'checks':
        return lineOf(now) ? [{ nameId, kind, before: checksOf(old), after: checksOf(now) }] : []
      case 'date': {
        const time = numberOf(now)
        return time ? [{ nameId, kind, before: numberOf(old) || null, after: time }] : []
      }
      default: {
        const text = lineOf(now)
        if (!text || lineOf(old) === text || (kind === 'status' && !isStatus(text))) return []
        return [{ nameId, kind, before: lineOf(old) || null, after: text }]
      }
    }
  })
}

/** Ids in a list, or in an object by their place. */
const peopleOf = (value: unknown): number[] =>
  typeof value === 'object' && value !== null ? Object.values(value).map(Number).filter(Number.isSafeInteger) : []

function checksOf(value: unknown): CheckItem[] {
  try {
    const list: unknown = JSON.parse(lineOf(value) || '{}')
    return Object.values(list ?? {}).map((item) => ({ title: lineOf(item?.title), isChecked: Boolean(item?.checked) }))
  } catch {
    return []
  }
}
