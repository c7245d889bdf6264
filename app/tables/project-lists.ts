import { openDatabase } from '../storage/database'

/** The lists of a project, under the names that their columns have. Conversations name them too. */
export const PROJECT_LISTS = { project_lists: '&RANDOM_ID, SORT_KEY' }

interface Stored {
  project_lists: { RANDOM_ID: string; TITLE: string }
}

/** What the lists of a project are called, by their ids. */
export async function listTitles(gid: number): Promise<ReadonlyMap<string, string>> {
  const lists = await openDatabase<Stored>(PROJECT_LISTS, String(gid)).project_lists.toArray()
  return new Map(lists.map(({ RANDOM_ID, TITLE }) => [RANDOM_ID, TITLE]))
}
