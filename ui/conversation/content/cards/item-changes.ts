import { flag, list, text } from '../../../../api/read'
import { type JsonEnvelope, readJsonMessage } from '../../../../app/messages/json'
import { equal } from '../../../../app/state'
import { timeHere } from '../../../elements/entry-day'
import { plainAnswer } from '../../../elements/form/answer-words'
import { FILE_TYPES, type FormElement, readCells, readList, readRids } from '../../../elements/form/element'
import { lineOf, numberOf } from './data'
import { isStatus } from './Task'

export interface CheckItem {
  title: string
  isChecked: boolean
}

/** What a value is, and how it is held here. */
interface Kinds {
  text: string
  status: string
  number: string
  percent: string
  minutes: string
  /** One of a few, by the id of its name. */
  choice: string
  /** In the one calendar in which tasks are kept. */
  date: number
  /** In the calendar of the page, as on the item's own card. */
  time: number
  people: readonly number[]
  /** Items and files, which are shown by their names. */
  names: readonly string[]
  checks: readonly CheckItem[]
}
type Kind = keyof Kinds

/** One field of an item before and after a change; null where it had no value. */
export type ItemChange = {
  [K in Kind]: {
    nameId: string
    kind: K
    before: Kinds[K] | null
    after: Kinds[K] | null
    /** Of a field that the group has added. */
    title?: string
  }
}[Kind]

type Field = readonly [field: string, kind: Kind, nameId: string, choices?: Readonly<Record<string, string>>]

const YES_NO = { true: 'form.yesNoTypes.yes', false: 'form.yesNoTypes.no', '': 'form.yesNoTypes.no' }
const RELATIONSHIPS = 'modal.editTask.relationships'
const TIME_TRACK = 'modals.workgroup.workgroupTimeTrackAddOrUpdate'

/** What the record of an item tells, in this order. Places among others are left out. */
const FIELDS: Readonly<Record<string, readonly Field[]>> = {
  task: [
    ['_status', 'status', 'message.diffs.statusChange'],
    ['_description', 'text', 'message.diffs.descriptionChange'],
    ['_title', 'text', 'message.diffs.titleChange'],
    ['_due_date', 'date', 'message.diffs.dueDate'],
    ['_start_date', 'date', 'message.diffs.startDate'],
    ['_supervision_date', 'date', 'modals.task.provisionDate'],
    ['member_user_ids', 'people', 'message.diffs.assigneeChange'],
    ['supervisor_ids', 'people', 'modals.task.supervisors'],
    ['_list_id', 'names', 'message.diffs.listChange'],
    ['_checklist', 'checks', 'message.diffs.changedCheckList'],
    ['admin_accepted', 'choice', 'modals.task.accepted', YES_NO],
    ['_budget', 'number', 'modals.task.budget'],
    ['_estimated_time', 'number', 'modals.task.estimatedTime'],
    ['_spent_time', 'number', 'modals.task.spentTime'],
    ['_weight', 'number', 'modals.task.weight'],
    ['_progress', 'percent', 'modals.task.progress'],
    ['_tag_ids', 'names', 'modals.task.tags'],
    ['is_confidential', 'choice', 'modals.task.confidential', YES_NO],
    ['_related_task_id', 'names', `${RELATIONSHIPS}.relatedTask`],
    [
      '_relationship_type',
      'choice',
      `${RELATIONSHIPS}.relationshipType`,
      { 0: `${RELATIONSHIPS}.startStart`, 1: `${RELATIONSHIPS}.endEnd`, 2: `${RELATIONSHIPS}.startEnd` },
    ],
    [
      '_time_relationship_type',
      'choice',
      `${RELATIONSHIPS}.timeRelationshipType`,
      { 0: `${RELATIONSHIPS}.offsetNegative`, 1: `${RELATIONSHIPS}.offsetPositive` },
    ],
    ['_time_relationship_duration', 'number', `${RELATIONSHIPS}.timeRelationshipDuration`],
    ['_time_relationship_estimate', 'number', `${RELATIONSHIPS}.taskApproximateTime`],
  ],
  transaction: [
    ['amount', 'number', 'modals.transaction.amount'],
    ['type', 'choice', 'modals.workgroup.workgroupTransactionAddOrUpdate.type', { IN: 'finance.income', OUT: 'finance.expense' }],
    ['title', 'text', 'modals.transaction.description'],
    ['transaction_date', 'time', 'modals.transaction.date'],
    ['member_user_ids', 'people', 'modals.transaction.assignee'],
    ['source_id', 'names', 'modals.transaction.source'],
    ['category_id', 'names', 'modals.transaction.category'],
    ['tag_ids', 'names', 'modals.transaction.tags'],
  ],
  time_track: [
    ['start_date', 'time', `${TIME_TRACK}.entranceTime`],
    ['end_date', 'time', `${TIME_TRACK}.leavingTime`],
    ['miscellaneous_duration', 'minutes', `${TIME_TRACK}.miscellaneous`],
    ['description', 'text', `${TIME_TRACK}.description`],
  ],
}

/** An item before or after a change. A text that holds none counts as an item without fields. */
export function readItem(text: string | null): JsonEnvelope {
  try {
    if (text) return readJsonMessage(text)
  } catch (error) {
    console.warn('A change names an item that can not be read', error)
  }
  return { dataType: '', data: {} }
}

type Data = JsonEnvelope['data']

/** What was changed in an item, in a fixed order. `own`: the fields that the group has added to its tasks. */
export function itemChanges({ dataType, data }: JsonEnvelope, changed: Data, own: readonly FormElement[] = []): ItemChange[] {
  // Of a deleted item nothing is left to be told.
  if (Object.keys(changed).length === 0) return []
  const [before, after] = [data, changed].map(asShown) as [Data, Data]
  const fields = (Object.hasOwn(FIELDS, dataType) ? FIELDS[dataType]! : []).flatMap(([field, kind, nameId, choices]): ItemChange[] => {
    const [old, now] = [before[field], after[field]].map((value) => readValue(kind, value, choices))
    const isSame = equal(old, now) || (COUNTS.includes(kind) && Number(old) === 0 && Number(now) === 0)
    // A later program may know more states.
    return isSame || (kind === 'status' && now === null) ? [] : [{ nameId, kind, before: old, after: now } as ItemChange]
  })
  return [...fields, ...answerChanges(before._custom_fields, after._custom_fields, own)]
}

/** An accepted task is done, and shown as accepted; an entry's day is the one on which it was written down. */
function asShown(data: Data): Data {
  const { transaction_date, transaction_clock } = data
  if (transaction_date !== undefined)
    return { ...data, transaction_date: timeHere({ transaction_date: text(transaction_date), transaction_clock: text(transaction_clock) }) }
  if (data._status !== 'DONE') return data
  const { admin_accepted: isAccepted, ...rest } = data
  return flag(isAccepted) ? { ...rest, _status: 'ACCEPTED' } : rest
}

/** Some programs write zero, others nothing. */
const COUNTS: readonly Kind[] = ['number', 'percent', 'minutes']

/** Null where nothing stands there. */
function readValue(kind: Kind, value: unknown, choices?: Field[3]): Kinds[Kind] | null {
  const line = lineOf(value)
  switch (kind) {
    case 'people': {
      const people = peopleOf(value)
      return people.length > 0 ? people : null
    }
    case 'names': {
      const rids = (Array.isArray(value) ? list(value) : [value]).map(text).filter((rid) => Number(rid) !== 0)
      return rids.length > 0 ? rids : null
    }
    case 'checks': {
      const items = checksOf(value)
      return items.length > 0 ? items : null
    }
    case 'date':
    case 'time':
      return numberOf(value) || null
    case 'choice':
      return choices?.[typeof value === 'boolean' ? `${value}` : line] ?? null
    case 'status':
      return isStatus(line) ? line : null
    default:
      return line || null
  }
}

function answerChanges(stored: unknown, changed: unknown, own: readonly FormElement[]): ItemChange[] {
  const [before, after] = [stored, changed].map((cells) => new Map(readCells(readList(cells)).map(({ tag, value }) => [tag, value])))
  return own.flatMap((element): ItemChange[] => {
    const [old, now] = [before!, after!].map((answers) => answers.get(element.tag) ?? '') as [string, string]
    if (old === now) return []
    const about = { nameId: element.tag, title: element.title ?? '' }
    if (FILE_TYPES.includes(element.type))
      return [
        { ...about, kind: 'names', before: readValue('names', readRids(old)), after: readValue('names', readRids(now)) } as ItemChange,
      ]
    const [was, is] = [old, now].map((answer) => (answer && (plainAnswer(element, answer) ?? answer)) || null) as [
      string | null,
      string | null,
    ]
    return [{ ...about, kind: 'text', before: was, after: is }]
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
