import type { Json } from '../../api/exact-json'
import { type FeatureCode, type ItemEvent, removedBy, withRows } from '../../app/features/feature'
import { asText, type Data, ids, lines, orNone, rows } from '../../app/features/fields'
import { writtenWords } from '../../app/features/outbox'
import { PROJECT_TABLES, ProjectDB, type ProjectListRow, type ProjectRows, type ProjectTagRow } from '../../app/tables/projects'
import { answersBy } from '../../ui/elements/form/merging'
import { isTime } from './days'
import { bySortKey, customFields, isStatus, type ProjectState, type ProjectTask, readChecklist, readCustomValues } from './model'

const text = (value: Json | undefined): string | undefined =>
  value === undefined || value === null || value === '' ? undefined : String(value)
const number = (value: Json | undefined): number | undefined => {
  const read = text(value)
  return read === undefined || !Number.isFinite(Number(read)) ? undefined : Number(read)
}
/** A place among others; what is dropped beside it gets a number of its own. */
const place = (value: Json | undefined): string | undefined =>
  Math.abs(Number(value)) <= Number.MAX_SAFE_INTEGER ? text(value) : undefined
/** Other programs write 0 for none. */
const id = (value: Json | undefined): string | undefined => (Number(value) === 0 ? undefined : text(value))
const time = (value: Json | undefined): string | undefined => (isTime(Number(value)) ? id(value) : undefined)
const flag = (value: Json | undefined): boolean => value === true || value === 'true'
const list = (value: Json | undefined): Json[] => (Array.isArray(value) ? value : [])
/** Ids that a task names twice count once. */
const idsIn = <Id>(value: Json | undefined, read: (entry: Json) => Id): Id[] => [...new Set(list(value).map(read))]
const people = (value: Json | undefined): number[] => idsIn(value, Number).filter((id) => Number.isSafeInteger(id) && id > 0)

/** A field that the item doesn't hold is no field of the row: an index leaves such rows out. */
const given = <Row extends object>(row: Row): Row =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => value !== undefined)) as Row

export function toTask({ kind, rid, date, senderId, isArchived, parentId, item }: ItemEvent): ProjectTask {
  const data = item!.data
  return given<{ [Name in keyof ProjectTask]: ProjectTask[Name] | undefined }>({
    senderId,
    rid,
    date,
    isArchived,
    pending: kind === 'messagesend',
    title: text(data._title) ?? '',
    description: text(data._description),
    // Other programs write an accepted task so.
    status: isStatus(data._status) ? data._status : data._status === 'ACCEPTED' ? 'DONE' : 'NOT_STARTED',
    listId: id(data._list_id) ?? parentId ?? undefined,
    sortKey: place(data._sort_key),
    startDate: time(data._start_date),
    dueDate: time(data._due_date),
    supervisionDate: time(data._supervision_date),
    weight: number(data._weight),
    budget: text(data._budget),
    estimatedTime: number(data._estimated_time),
    spentTime: number(data._spent_time),
    customFields: text(data._custom_fields),
    isAccepted: flag(data.admin_accepted) || data._status === 'ACCEPTED',
    progress: number(data._progress),
    number: number(data.num),
    checklist: text(data._checklist),
    isConfidential: flag(data.is_confidential),
    relatedTaskId: id(data._related_task_id),
    relationshipType: number(data._relationship_type),
    timeRelationshipType: number(data._time_relationship_type),
    timeRelationshipDuration: number(data._time_relationship_duration),
    approximateTime: number(data._time_relationship_estimate),
    tags: idsIn(data._tag_ids, String),
    memberIds: people(data.member_user_ids),
    supervisorIds: people(data.supervisor_ids),
  }) as ProjectTask
}

const toList = ({ rid, date, isArchived, item }: ItemEvent): ProjectListRow => ({
  rid,
  title: text(item!.data.title) ?? '',
  sortKey: place(item!.data.sort_key) ?? String(date),
  isArchived,
})

const toTag = ({ rid, date, item }: ItemEvent): ProjectTagRow => ({
  rid,
  title: text(item!.data.title) ?? '',
  color: text(item!.data.color) ?? '#757575',
  sortKey: place(item!.data.sort_key) ?? String(date),
})

const WRITTEN: readonly ItemEvent['kind'][] = ['messageload', 'messagereceive', 'messagesend', 'messagesent', 'messagechange']

/** The last word on an item counts; a page may hold it twice. */
const written = (events: readonly ItemEvent[], dataType: string) => [
  ...new Map(
    events.flatMap((event) => (event.item?.dataType === dataType && WRITTEN.includes(event.kind) ? [[event.rid, event] as const] : [])),
  ).values(),
]

/** What a person has written in a task, steps and own fields too. */
export function taskWords(to: Data, from: Data): string {
  const before = new Set(readChecklist(from._checklist).map(({ title }) => title))
  const steps = readChecklist(to._checklist).flatMap(({ title }) => (before.has(title) ? [] : [title]))
  const [was, is] = [readCustomValues(from._custom_fields), readCustomValues(to._custom_fields)]
  // Others hold numbers, or what was chosen.
  const isText = (value: string) => /\p{L}/u.test(value) && !/^\s*[[{]/.test(value)
  const answers = Object.entries(is).flatMap(([tag, value]) => (value !== was[tag] && isText(value) ? [value] : []))
  return [writtenWords(to, from), ...steps, ...answers].filter(Boolean).join('\n')
}

/** The answers to the project's own fields, each by itself. */
function ownAnswers(group: Parameters<typeof customFields>[0]) {
  let fields: ReturnType<typeof customFields> | undefined
  return answersBy((tag) => (fields ??= customFields(group)).find((field) => field.tag === tag))
}

const code: FeatureCode<ProjectRows, ProjectState> = {
  tables: PROJECT_TABLES,
  rules: (group) => ({
    task: {
      fields: {
        _description: lines,
        _tag_ids: orNone(ids),
        member_user_ids: orNone(ids),
        supervisor_ids: orNone(ids),
        _checklist: orNone(asText(rows('title', {}, true))),
        _custom_fields: orNone(asText(ownAnswers(group))),
      },
      words: taskWords,
    },
  }),
  async process(database, events) {
    const db = ProjectDB(database)
    const tasks = written(events, 'task').map(toTask)
    const lists = written(events, 'admin_list').map(toList)
    const tags = written(events, 'admin_tag').map(toTag)
    if (tasks.length > 0) await db.putTasks(tasks)
    if (lists.length > 0) await db.putLists(lists)
    if (tags.length > 0) await db.putTags(tags)
    // The tasks of a deleted list stay: the board shows them in a lane of their own.
    const gone = removedBy(events)
    if (gone.length > 0) await Promise.all([db.removeTasks(gone), db.removeLists(gone), db.removeTags(gone)])
  },
  async read(database) {
    const db = ProjectDB(database)
    const [lists, tags, tasks] = await Promise.all([db.getAllLists(), db.getAllTags(), db.getAllTasks()])
    return { lists, tags, tasks }
  },
  apply({ lists, tags, tasks }, events) {
    const gone = removedBy(events)
    const keep = <Row extends { rid: string; sortKey?: string }>(rows: readonly Row[], changed: readonly Row[]) =>
      withRows(rows, ({ rid }) => rid, changed, gone, bySortKey)
    return {
      lists: keep(lists, written(events, 'admin_list').map(toList)),
      tags: keep(tags, written(events, 'admin_tag').map(toTag)),
      tasks: keep(tasks, written(events, 'task').map(toTask)),
    }
  },
}
export default code
