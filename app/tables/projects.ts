import type { Table } from 'dexie'
import { type Database, openDatabase } from '../storage/database'

// A project's lists, tasks and tags, as its messages say. The project's screens read all of them once and find tasks by list, date
// and tag in what they read, so hardly anything has an index. Ids, dates and sort keys are decimal texts.

export interface ProjectListRow {
  RANDOM_ID: string
  TITLE: string
  SORT_KEY: string
  IS_ARCHIVED: boolean
}

export interface ProjectTagRow {
  RANDOM_ID: string
  TITLE: string
  COLOR: string
  SORT_KEY: string
}

export type ProjectTaskStatus = 'NOT_STARTED' | 'DOING' | 'STOPPED' | 'CANCELED' | 'DONE' | 'REJECTED' | 'ACCEPTED'

export interface ProjectTaskRow {
  SENDER_USER_ID: number
  RANDOM_ID: string
  /** Epoch milliseconds of the message. */
  DATE: number
  TITLE: string
  DESCRIPTION?: string
  STATUS: ProjectTaskStatus
  LIST_ID?: string
  SORT_KEY?: string
  START_DATE?: string
  DUE_DATE?: string
  SUPERVISION_DATE?: string
  WEIGHT?: number
  BUDGET?: string
  ESTIMATED_TIME?: number
  SPENT_TIME?: number
  CUSTOM_FIELDS?: unknown
  ACCEPTED?: boolean
  PROGRESS?: number
  NUM?: number
  CHECKLIST?: unknown
  IS_ARCHIVED: boolean
  IS_CONFIDENTIAL?: boolean
  RELATED_TASK_ID?: string
  RELATIONSHIP_TYPE?: number
  TIME_RELATIONSHIP_TYPE?: number
  TIME_RELATIONSHIP_DURATION?: number
  TASK_APPROXIMATE_TIME?: number
  pending?: boolean
}

export interface TaskLinks {
  /** In the order in which the task names them. */
  TAGS: readonly string[]
  MEMBER_USER_IDS: readonly number[]
  SUPERVISOR_IDS: readonly number[]
}

export type ProjectTask = ProjectTaskRow & TaskLinks

interface PersonLink {
  TASK_ID: string
  USER_ID: number
}

export interface ProjectRows {
  project_lists: ProjectListRow
  project_tasks: ProjectTaskRow
  project_tags: ProjectTagRow
  project_task_tags: { TASK_ID: string; TAG_ID: string }
  project_task_members: PersonLink
  project_task_supervisors: PersonLink
}

export const PROJECT_TABLES: Record<keyof ProjectRows, string> = {
  project_lists: '&RANDOM_ID, SORT_KEY',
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
  async function join(tasks: readonly ProjectTaskRow[]): Promise<ProjectTask[]> {
    const rids = tasks.map(({ RANDOM_ID }) => RANDOM_ID)
    const of = <Link extends { TASK_ID: string }>(table: Table<Link>) =>
      // Looking for each of many is slower than reading all.
      rids.length > MANY ? table.toArray() : table.where('TASK_ID').anyOf(rids).toArray()
    const linked = <Link extends { TASK_ID: string }, Id>(links: readonly Link[], idOf: (link: Link) => Id) => {
      const found = new Map<string, Id[]>(rids.map((rid) => [rid, []]))
      for (const link of links) found.get(link.TASK_ID)?.push(idOf(link))
      return (rid: string): Id[] => found.get(rid)!
    }
    const [tags, members, supervisors] = await Promise.all([
      of(db.project_task_tags),
      of(db.project_task_members),
      of(db.project_task_supervisors),
    ])
    const tagsOf = linked(tags, ({ TAG_ID }) => TAG_ID)
    const membersOf = linked(members, ({ USER_ID }) => USER_ID)
    const supervisorsOf = linked(supervisors, ({ USER_ID }) => USER_ID)
    return tasks.map((task) => {
      const rid = task.RANDOM_ID
      return { ...task, TAGS: tagsOf(rid), MEMBER_USER_IDS: membersOf(rid), SUPERVISOR_IDS: supervisorsOf(rid) }
    })
  }

  return {
    putLists: (lists: readonly ProjectListRow[]) => db.project_lists.bulkPut(lists),
    getAllLists: () => db.project_lists.orderBy('SORT_KEY').toArray(),
    removeLists: (rids: readonly string[]) => db.project_lists.bulkDelete([...rids]),

    /** Writes tasks with their tags and people; links that a task no longer names go. */
    async putTasks(tasks: readonly ProjectTask[]): Promise<void> {
      await removeLinks(tasks.map(({ RANDOM_ID }) => RANDOM_ID))
      await db.project_tasks.bulkPut(tasks.map(({ TAGS: _, MEMBER_USER_IDS: __, SUPERVISOR_IDS: ___, ...row }) => row))
      const people = (name: 'MEMBER_USER_IDS' | 'SUPERVISOR_IDS') =>
        tasks.flatMap((task) => task[name].map((USER_ID) => ({ TASK_ID: task.RANDOM_ID, USER_ID })))
      await db.project_task_tags.bulkPut(tasks.flatMap(({ RANDOM_ID: TASK_ID, TAGS }) => TAGS.map((TAG_ID) => ({ TASK_ID, TAG_ID }))))
      await db.project_task_members.bulkPut(people('MEMBER_USER_IDS'))
      await db.project_task_supervisors.bulkPut(people('SUPERVISOR_IDS'))
    },
    /** The service has taken the task, and gave it its date. */
    updateTaskDate: (DATE: number, rid: string) => db.project_tasks.where('RANDOM_ID').equals(rid).modify({ DATE, pending: false }),
    async getTask(rid: string): Promise<ProjectTask | null> {
      const task = await db.project_tasks.where('RANDOM_ID').equals(rid).first()
      return task ? (await join([task]))[0]! : null
    },
    /** Tasks without a sort key stand last. */
    async getAllTasks(): Promise<ProjectTask[]> {
      const tasks = await db.project_tasks.toArray()
      return join(tasks.sort((a, b) => Number(a.SORT_KEY ?? Number.POSITIVE_INFINITY) - Number(b.SORT_KEY ?? Number.POSITIVE_INFINITY)))
    },
    /** Tasks whose date lies in the range, both ends included; epoch milliseconds. */
    getTasksBetween: async (date: 'START_DATE' | 'DUE_DATE' | 'SUPERVISION_DATE', from: number, to: number) =>
      join(await db.project_tasks.filter((task) => Number(task[date] ?? Number.NaN) >= from && Number(task[date]) <= to).toArray()),
    getTasksByRelatedTaskId: (rid: string) => db.project_tasks.filter((task) => task.RELATED_TASK_ID === rid).toArray(),
    async removeTasks(rids: readonly string[]): Promise<void> {
      await db.project_tasks
        .where('RANDOM_ID')
        .anyOf([...rids])
        .delete()
      await removeLinks(rids)
    },

    putTags: (tags: readonly ProjectTagRow[]) => db.project_tags.bulkPut(tags),
    getAllTags: () => db.project_tags.orderBy('SORT_KEY').toArray(),
    removeTags: (rids: readonly string[]) => db.project_tags.bulkDelete([...rids]),
  }
}
