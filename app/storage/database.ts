import Dexie, { type Table } from 'dexie'
import { isLasting } from '../../api/lasting'
import { createValue } from '../state'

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

const losses = new Set<(name: string) => void>()

/** Hears of databases that had to be made anew: what was loaded into them has to be loaded again. */
export const onDatabaseLost = (hear: (name: string) => void): void => void losses.add(hear)

/** Whether the browser's settings, or a rule of the company, allow this page no databases. Emptying its storage can't help then. */
export const DatabasesRefused = createValue(false)

function noteRefusal(error: Partial<Error> | null): void {
  if (error?.name === 'SecurityError' || error?.message?.includes('denied permission')) DatabasesRefused.set(true)
}

/** The key of a table can't be changed once it is made. */
function hasOtherKeys({ result, transaction }: IDBOpenDBRequest, tables: readonly Table[]): boolean {
  const there = tables.filter(({ name }) => result.objectStoreNames.contains(name))
  if (there.length === 0) return false
  const stores = transaction ?? result.transaction(there.map(({ name }) => name))
  return there.some(({ name, schema: { primKey } }) => {
    const { keyPath, autoIncrement } = stores.objectStore(name)
    return String(keyPath ?? '') !== String(primKey.keyPath ?? '') || autoIncrement !== Boolean(primKey.auto)
  })
}

/**
 * Opens a database for whoever sets the handlers of what this returns. One with other keys, as another version of the program may
 * have left it, is deleted first: everything in it can be had again.
 */
function openInForm(name: string, version: number | undefined, tables: () => readonly Table[]): IDBOpenDBRequest {
  let request: IDBOpenDBRequest
  const asked: Partial<IDBOpenDBRequest> = {
    get result() {
      return request.result
    },
    get transaction() {
      return request.transaction
    },
  }
  const makeAnew = () => {
    console.warn(`The database ${name} has another form and is made anew`)
    request.onerror = (event) => event.preventDefault()
    request.transaction?.abort()
    request.result.close()
    const deleted = indexedDB.deleteDatabase(name)
    deleted.onerror = (event) => asked.onerror?.call(request, event)
    deleted.onsuccess = () => {
      for (const hear of losses) hear(name)
      open()
    }
  }
  const open = () => {
    try {
      request = indexedDB.open(name, version)
    } catch (error) {
      noteRefusal(error as Error)
      throw error
    }
    request.onerror = (event) => {
      noteRefusal(request.error)
      asked.onerror?.call(request, event)
    }
    request.onblocked = (event) => asked.onblocked?.call(request, event)
    request.onupgradeneeded = (event) => (hasOtherKeys(request, tables()) ? makeAnew() : asked.onupgradeneeded?.call(request, event))
    request.onsuccess = (event) => (hasOtherKeys(request, tables()) ? makeAnew() : asked.onsuccess?.call(request, event))
  }
  open()
  return asked as IDBOpenDBRequest
}

/** Dexie opens through this. */
const databasesInForm = (tables: () => readonly Table[]): IDBFactory => ({
  cmp: (a, b) => indexedDB.cmp(a, b),
  databases: () => indexedDB.databases(),
  deleteDatabase: (name) => indexedDB.deleteDatabase(name),
  open: (name, version) => openInForm(name, version, tables),
})

const covers = (known: Schema, asked: Schema) => Object.entries(asked).every(([table, indexes]) => known[table] === indexes)

/**
 * The database of that name, created when missing. The first use of a table opens it. Tables and indexes that the schema adds to
 * an older database are made then.
 */
export function openDatabase<Rows>(schema: Schema, name: string): Database<Rows> {
  const known = opened.get(name)
  if (known && covers(known.schema, schema)) return known.database as unknown as Database<Rows>

  const whole = { ...known?.schema, ...schema }
  const dexie: Dexie = new Dexie(name, { chromeTransactionDurability: 'relaxed', indexedDB: databasesInForm(() => dexie.tables) })
  dexie.version(1).stores(whole)
  known?.dexie.close({ disableAutoOpen: false })
  const database: Record<string, unknown> = {
    name,
    transaction: dexie.transaction.bind(dexie),
    // Stays usable: the next use makes an empty one.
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

/** Deletes every database of the account. Waits for it, but not for one that another tab holds. */
export async function deleteDatabases(): Promise<void> {
  const names = (await indexedDB.databases()).flatMap(({ name }) => (name && !isLasting(name, true) ? [name] : []))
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
