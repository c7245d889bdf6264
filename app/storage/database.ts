import Dexie, { type Table } from 'dexie'

export { liveQuery } from 'dexie'

/**
 * Table name to index list: the first entry is the primary key ("&" unique, "++" counted up, "[a+b]" of several fields), the
 * others are indexes. Fields that aren't listed are stored all the same. Only numbers, dates, texts and lists of them can be
 * found by an index.
 */
export type Schema = Record<string, string>

export type Tables<Rows> = { [Name in keyof Rows]: Table<Rows[Name]> }
export type Database<Rows = Record<string, Record<string, unknown>>> = Tables<Rows> &
  Pick<Dexie, 'name' | 'transaction'> & { delete(): Promise<void> }

interface Opened {
  schema: Schema
  dexie: Dexie
  database: Database<never>
}

// One connection a name: a second one would only wait for the first.
const opened = new Map<string, Opened>()

const covers = (known: Schema, asked: Schema) => Object.entries(asked).every(([table, indexes]) => known[table] === indexes)

/**
 * The database of that name, created when missing. The first use of a table opens it. Tables and indexes that the schema adds to
 * an older database are made then.
 */
export function openDatabase<Rows>(schema: Schema, name: string): Database<Rows> {
  const known = opened.get(name)
  if (known && covers(known.schema, schema)) return known.database as unknown as Database<Rows>

  const whole = { ...known?.schema, ...schema }
  const dexie = new Dexie(name, { chromeTransactionDurability: 'relaxed' })
  dexie.version(1).stores(whole)
  known?.dexie.close({ disableAutoOpen: false })
  const database: Record<string, unknown> = {
    name,
    transaction: dexie.transaction.bind(dexie),
    // Whoever still holds the database starts with an empty one.
    delete: () => dexie.delete({ disableAutoOpen: false }),
  }
  for (const table of Object.keys(whole)) database[table] = dexie.table(table)
  opened.set(name, { schema: whole, dexie, database: database as never })
  return database as unknown as Database<Rows>
}

/** What the opening of a failing device left undone, such as a new table, is done when the database is next used. */
export const reopenDatabase = (name: string): void => opened.get(name)?.dexie.close({ disableAutoOpen: false })

/** Closes every database, so that all can be deleted. The page is loaded again afterwards. */
export function closeDatabases(): void {
  for (const { dexie } of opened.values()) dexie.close()
  opened.clear()
}

const DELETE_WITHIN = 5000

/** Deletes every database of the page. Waits for it, but not for one that another tab holds. */
export async function deleteDatabases(): Promise<void> {
  const names = (await indexedDB.databases()).flatMap(({ name }) => (name ? [name] : []))
  const all = Promise.allSettled(names.map((name) => Dexie.delete(name)))
  await Promise.race([all, new Promise((done) => setTimeout(done, DELETE_WITHIN))])
}

const STORAGE_ERRORS = [
  'QuotaExceededError',
  'AbortError',
  'DatabaseClosedError',
  'OpenFailedError',
  'MissingAPIError',
  'UnknownError',
  'InvalidStateError',
  'TimeoutError',
]

const causes = (error: unknown): string[] => {
  const { name, inner } = (error ?? {}) as { name?: string; inner?: unknown }
  return name ? [name, ...causes(inner)] : []
}

/** The device failed, not what was to be stored. */
export const isStorageError = (error: unknown): boolean => causes(error).some((name) => STORAGE_ERRORS.includes(name))
export const isOutOfRoom = (error: unknown): boolean => causes(error).includes('QuotaExceededError')
