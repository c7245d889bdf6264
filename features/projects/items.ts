/*
 * Turns stored item rows into the lists, tags and tasks of a project, and keeps that state current
 * as events arrive. Opening a project and following its events go through the same function:
 * reading starts from an empty state and the rows of the database, applying starts from the
 * present state and the rows just written. Both ways therefore share the converters and the order
 * by sort key.
 */
import { text } from '../../api/read'
import { type FeatureCode, removedBy, withRows } from '../../app/features/feature'
import { latest } from '../../app/features/fields'
import { ITEM_TABLES, type ItemRow, type ItemRows, readRows, writeRows } from '../../app/features/item-rows'
import { text as title, wordsBy, writtenBy } from '../../app/features/plain-items'
import { bySortKey, customFields, type Placed, type ProjectListRow, type ProjectState, type ProjectTagRow, type ProjectTask } from './model'
import { place, readTask, taskRules } from './task-fields'

function toTask({ rid, date, senderId, isArchived, parentId, isNew, data }: ItemRow): ProjectTask {
  const task = readTask(data)
  // A task stands under its list.
  if (!task.listId && parentId) task.listId = parentId
  // Other programs write an accepted task so.
  if (data._status === 'ACCEPTED') task.isAccepted = true
  // Each task that is spread costs more than all its fields.
  return Object.assign(task, { rid, date, senderId, isArchived, isNew })
}

/**
 * Without a readable sort key a list or tag stands by the date of its message, so `bySortKey` has
 * a number to compare either way.
 */
const placeOf = ({ data, date }: ItemRow): string => place.read(data.sort_key) ?? String(date)

const toList = (row: ItemRow): ProjectListRow => ({
  rid: row.rid,
  title: text(row.data.title),
  sortKey: placeOf(row),
  isArchived: row.isArchived,
})

const toTag = (row: ItemRow): ProjectTagRow => ({
  rid: row.rid,
  title: text(row.data.title),
  color: text(row.data.color) || '#757575',
  sortKey: placeOf(row),
})

/** What the project holds after these rows were written and those items deleted. The tasks of a deleted list stay. */
function stateOf(written: readonly ItemRow[], gone: readonly string[], { lists, tags, tasks }: ProjectState): ProjectState {
  // The deleted ids carry no kind, so each of the three collections gets all of them, but only the
  // written rows of its own kind.
  const next = <Row extends Placed>(rows: readonly Row[], kind: string, read: (row: ItemRow) => Row) =>
    withRows(rows, ({ rid }) => rid, written.filter((row) => row.kind === kind).map(read), gone, bySortKey)
  return { lists: next(lists, 'admin_list', toList), tags: next(tags, 'admin_tag', toTag), tasks: next(tasks, 'task', toTask) }
}

export default {
  tables: ITEM_TABLES,
  rules(group) {
    // Parsed from the group's settings when first asked for, then reused until `rules` is called
    // again.
    let own: ReturnType<typeof customFields> | undefined
    const byPlace = { fields: { sort_key: latest, color: latest }, words: wordsBy({ title }) }
    return { task: taskRules(() => (own ??= customFields(group))), admin_list: byPlace, admin_tag: byPlace }
  },
  process: (database, events) => writeRows(database, writtenBy(events), removedBy(events)),
  read: async (database) => stateOf(await readRows(database), [], { lists: [], tags: [], tasks: [] }),
  apply: (state, events) => stateOf(writtenBy(events), removedBy(events), state),
} satisfies FeatureCode<ItemRows, ProjectState>
