import type { Table } from 'dexie'
import { type Database, openDatabase } from '../../app/storage/database'
import { PROJECT_LISTS } from '../../app/tables/project-lists'
import { TASK_ROWS, type TaskValues } from './task-fields'

// A project's lists, tasks and tags, as its messages say. The project's screens read all of them once and find tasks by list, date
// and tag in what they read, so hardly anything has an index. Ids, dates and sort keys are decimal texts.

export interface ProjectListRow {
  rid: string
  title: string
  sortKey: string
  isArchived: boolean
}

export interface ProjectTagRow {
  rid: string
  title: string
  color: string
  sortKey: string
}

/** The item's fields, and what its message says. */
export type ProjectTask = TaskValues & {
  senderId: number
  rid: string
  /** Epoch milliseconds of the message. */
  date: number
  isArchived: boolean
  pending?: boolean
}

export type ProjectTaskRow = Omit<ProjectTask, 'tags' | 'memberIds' | 'supervisorIds'>

/** The stored names of the fields. */
const COLUMNS: Readonly<Record<string, string>> = {
  senderId: 'SENDER_USER_ID',
  rid: 'RANDOM_ID',
  date: 'DATE',
  isArchived: 'IS_ARCHIVED',
  color: 'COLOR',
  ...Object.fromEntries(TASK_ROWS.flatMap(([name, { column }]) => (column ? [[name, column]] : []))),
}
const FIELDS = new Map(Object.entries(COLUMNS).map(([field, column]) => [column, field]))

type Stored = Record<string, unknown>
const toStored = (row: object): Stored => Object.fromEntries(Object.entries(row).map(([field, value]) => [COLUMNS[field] ?? field, value]))
/** A loop, since a project has thousands of tasks. */
function fromStored<Row>(stored: Stored): Row {
  const row: Record<string, unknown> = {}
  for (const column in stored) row[FIELDS.get(column) ?? column] = stored[column]
  return row as Row // only `toStored` writes these
}

interface PersonLink {
  TASK_ID: string
  USER_ID: number
}

export interface ProjectRows {
  project_lists: Stored
  project_tasks: Stored
  project_tags: Stored
  project_task_tags: { TASK_ID: string; TAG_ID: string }
  project_task_members: PersonLink
  project_task_supervisors: PersonLink
}

export const PROJECT_TABLES: Record<keyof ProjectRows, string> = {
  ...PROJECT_LISTS,
  project_tasks: '&[SENDER_USER_ID+RANDOM_ID], RANDOM_ID',
  project_tags: '&RANDOM_ID, SORT_KEY',
  project_task_tags: '&[TASK_ID+TAG_ID], TASK_ID',
  project_task_members: '&[TASK_ID+USER_ID], TASK_ID',
  project_task_supervisors: '&[TASK_ID+USER_ID], TASK_ID',
}

const MANY = 50
const LINKS = ['project_task_tags', 'project_task_members', 'project_task_supervisors'] as const

const openProject = (gid: number): Database<ProjectRows> => openDatabase<ProjectRows>(PROJECT_TABLES, String(gid))

/** The tables of one project, by its group or from the database that a feature was handed. */
export function ProjectDB(project: number | Database<ProjectRows>) {
  const db = typeof project === 'number' ? openProject(project) : project

  const removeLinks = (rids: readonly string[]) =>
    Promise.all(
      LINKS.map((table) =>
        db[table]
          .where('TASK_ID')
          .anyOf([...rids])
          .delete(),
      ),
    )

  /** One look-up a kind of link, however many tasks there are. */
  async function join(stored: readonly Stored[]): Promise<ProjectTask[]> {
    const tasks = stored.map((task) => fromStored<ProjectTaskRow>(task))
    const rids = tasks.map(({ rid }) => rid)
    const of = <Link extends { TASK_ID: string }>(table: Table<Link>) =>
      // Looking for each of many is slower than reading all.
      rids.length > MANY ? table.toArray() : table.where('TASK_ID').anyOf(rids).toArray()
    const linked = <Link extends { TASK_ID: string }, Id>(links: readonly Link[], idOf: (link: Link) => Id) => {
      const found = new Map<string, Id[]>()
      for (const link of links) {
        const ids = found.get(link.TASK_ID)
        if (ids) ids.push(idOf(link))
        else found.set(link.TASK_ID, [idOf(link)])
      }
      return (rid: string): Id[] => found.get(rid) ?? []
    }
    const [tags, members, supervisors] = await Promise.all([
      of(db.project_task_tags),
      of(db.project_task_members),
      of(db.project_task_supervisors),
    ])
    const tagsOf = linked(tags, ({ TAG_ID }) => TAG_ID)
    const membersOf = linked(members, ({ USER_ID }) => USER_ID)
    const supervisorsOf = linked(supervisors, ({ USER_ID }) => USER_ID)
    return tasks.map((task) =>
      Object.assign(task, { tags: tagsOf(task.rid), memberIds: membersOf(task.rid), supervisorIds: supervisorsOf(task.rid) }),
    )
  }

  return {
    putLists: (lists: readonly ProjectListRow[]) => db.project_lists.bulkPut(lists.map(toStored)),
    getAllLists: async () => (await db.project_lists.orderBy('SORT_KEY').toArray()).map((list) => fromStored<ProjectListRow>(list)),
    removeLists: (rids: readonly string[]) => db.project_lists.bulkDelete([...rids]),

    /** Writes tasks with their tags and people; links that a task no longer names go. */
    async putTasks(tasks: readonly ProjectTask[]): Promise<void> {
      await removeLinks(tasks.map(({ rid }) => rid))
      await db.project_tasks.bulkPut(tasks.map(({ tags: _, memberIds: __, supervisorIds: ___, ...row }) => toStored(row)))
      const people = (name: 'memberIds' | 'supervisorIds') =>
        tasks.flatMap((task) => task[name].map((USER_ID) => ({ TASK_ID: task.rid, USER_ID })))
      await db.project_task_tags.bulkPut(tasks.flatMap(({ rid: TASK_ID, tags }) => tags.map((TAG_ID) => ({ TASK_ID, TAG_ID }))))
      await db.project_task_members.bulkPut(people('memberIds'))
      await db.project_task_supervisors.bulkPut(people('supervisorIds'))
    },
    /** The service has taken the task, and gave it its date. */
    updateTaskDate: (DATE: number, rid: string) => db.project_tasks.where('RANDOM_ID').equals(rid).modify({ DATE, pending: false }),
    async getTask(rid: string): Promise<ProjectTask | null> {
      const task = await db.project_tasks.where('RANDOM_ID').equals(rid).first()
      return task ? (await join([task]))[0]! : null
    },
    /** Tasks without a sort key stand last. */
    async getAllTasks(): Promise<ProjectTask[]> {
      const tasks = await join(await db.project_tasks.toArray())
      return tasks.sort((a, b) => Number(a.sortKey ?? Number.POSITIVE_INFINITY) - Number(b.sortKey ?? Number.POSITIVE_INFINITY))
    },
    /** Tasks whose date lies in the range, both ends included; epoch milliseconds. */
    async getTasksBetween(date: 'startDate' | 'dueDate' | 'supervisionDate', from: number, to: number): Promise<ProjectTask[]> {
      const tasks = await join(await db.project_tasks.toArray())
      return tasks.filter((task) => task[date] && Number(task[date]) >= from && Number(task[date]) <= to)
    },
    getTasksByRelatedTaskId: async (rid: string) =>
      (await join(await db.project_tasks.toArray())).filter(({ relatedTaskId }) => relatedTaskId === rid),
    async removeTasks(rids: readonly string[]): Promise<void> {
      await db.project_tasks
        .where('RANDOM_ID')
        .anyOf([...rids])
        .delete()
      await removeLinks(rids)
    },

    putTags: (tags: readonly ProjectTagRow[]) => db.project_tags.bulkPut(tags.map(toStored)),
    getAllTags: async () => (await db.project_tags.orderBy('SORT_KEY').toArray()).map((tag) => fromStored<ProjectTagRow>(tag)),
    removeTags: (rids: readonly string[]) => db.project_tags.bulkDelete([...rids]),
  }
}
