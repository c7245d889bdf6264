import { text } from '../../api/read'
import { type FeatureCode, type ItemEvent, removedBy, withRows } from '../../app/features/feature'
import type { Data } from '../../app/features/fields'
import { writtenWords } from '../../app/features/judge'
import { bySortKey, customFields, type ProjectState, readChecklist, readCustomValues } from './model'
import { PROJECT_TABLES, ProjectDB, type ProjectListRow, type ProjectRows, type ProjectTagRow, type ProjectTask } from './tables'
import { place, readTask, taskMerging } from './task-fields'

export function toTask({ kind, rid, date, senderId, isArchived, parentId, item }: ItemEvent): ProjectTask {
  const { data } = item!
  return {
    // A task stands under its list.
    ...(parentId && { listId: parentId }),
    ...readTask(data),
    // Other programs write an accepted task so.
    ...(data._status === 'ACCEPTED' && { isAccepted: true }),
    ...{ senderId, rid, date, isArchived, pending: kind === 'messagesend' },
  }
}

const placeOf = ({ item, date }: ItemEvent): string => place.read(item!.data.sort_key) ?? String(date)

const toList = (event: ItemEvent): ProjectListRow => ({
  rid: event.rid,
  title: text(event.item!.data.title),
  sortKey: placeOf(event),
  isArchived: event.isArchived,
})

const toTag = (event: ItemEvent): ProjectTagRow => ({
  rid: event.rid,
  title: text(event.item!.data.title),
  color: text(event.item!.data.color) || '#757575',
  sortKey: placeOf(event),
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

const code: FeatureCode<ProjectRows, ProjectState> = {
  tables: PROJECT_TABLES,
  rules(group) {
    let own: ReturnType<typeof customFields> | undefined
    return { task: { fields: taskMerging(() => (own ??= customFields(group))), words: taskWords } }
  },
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
