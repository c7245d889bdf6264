import { existsSync, mkdirSync, readFileSync, rmSync, statfsSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import sqlite from 'node-sqlite3-wasm'
import { searchStored } from '../api/search'
import { columns, tables } from './tables'

export type Value = number | bigint | string | boolean | Uint8Array | null | undefined
// A column comes back as what was stored; 64-bit numbers as `number` where that is exact.
type Row = Record<string, number | bigint | string | Uint8Array | null>

/** SQLite with prepared statements; values are always bound, never part of a statement's text. */
export class Store {
  private readonly statements = new Map<string, sqlite.Statement>()
  private readonly database: sqlite.Database
  private readonly release: () => void

  /** Statements may ask `holds(text, typed)` of texts that `searchText` has made, as all searches compare. Without a folder everything lives in memory. */
  constructor(private readonly folder?: string) {
    this.release = folder === undefined ? () => {} : claim(folder)
    try {
      this.database = openWhole(folder === undefined ? ':memory:' : path.join(folder, 'gateway.db'))
    } catch (error) {
      this.release()
      throw error
    }
    this.database.exec(tables)
    for (const [table, column, fill] of columns) {
      const known = this.all<{ name: string }>(`SELECT name FROM pragma_table_info('${table}')`).map(({ name }) => name)
      if (!known.includes(column.split(' ')[0]!)) this.database.exec(`ALTER TABLE ${table} ADD COLUMN ${column}; ${fill ?? ''}`)
    }
    let search = { typed: '', isFound: searchStored('') }
    this.database.function('holds', (text, typed) => {
      if (search.typed !== typed) search = { typed: String(typed), isFound: searchStored(String(typed)) }
      return search.isFound(String(text)) ? 1 : 0
    })
  }

  /** Runs a statement, which is prepared once. After a failure it would fail the next caller too, so it is prepared anew. */
  private use<R>(sql: string, work: (statement: sqlite.Statement) => R): R {
    let statement = this.statements.get(sql)
    if (!statement) this.statements.set(sql, (statement = this.database.prepare(sql)))
    try {
      return work(statement)
    } catch (error) {
      this.statements.delete(sql)
      statement.finalize()
      throw error
    }
  }

  run(sql: string, ...values: Value[]): { changes: number; id: number } {
    const { changes, lastInsertRowid } = this.use(sql, (statement) => statement.run(bound(values)))
    return { changes, id: Number(lastInsertRowid) }
  }

  // The caller names the row's shape next to the statement that makes it.
  get<R = Row>(sql: string, ...values: Value[]): R | undefined {
    // `all` and not `get`: a statement that isn't run to its end would keep its read lock.
    return this.all<R>(sql, ...values)[0]
  }

  all<R = Row>(sql: string, ...values: Value[]): R[] {
    return this.use(sql, (statement) => statement.all(bound(values))) as R[]
  }

  /** All or nothing. */
  transaction<T>(work: () => T): T {
    this.database.exec('BEGIN IMMEDIATE')
    try {
      const result = work()
      this.database.exec('COMMIT')
      return result
    } catch (error) {
      // Where the disk is full the database has ended it by itself.
      if (this.database.inTransaction) this.database.exec('ROLLBACK')
      throw error
    }
  }

  /** What to say of a failure on the console: where somebody can do something about it, that. */
  explain(error: unknown): unknown {
    if (this.folder === undefined) return error
    const { bavail, bsize } = statfsSync(this.folder)
    return bavail * bsize > ENOUGH ? error : `The disk is full. Make room for ${this.folder}; the service goes on by itself then.`
  }

  close(): void {
    for (const statement of this.statements.values()) statement.finalize()
    this.database.close()
    this.release()
  }
}

/** With less room on the disk than this, it is why something could not be stored. */
const ENOUGH = 1_000_000

/** Damaged data would take in some messages, and refuse others. */
function openWhole(file: string): sqlite.Database {
  let problem: unknown
  try {
    // As a copy leaves it for which there was no room. It would be taken for a new one.
    if (existsSync(path.join(path.dirname(file), 'files')) && statSync(file, { throwIfNoEntry: false })?.size === 0)
      throw new Error('gateway.db is empty')
    const database = new sqlite.Database(file)
    // One process owns the file, so the write-ahead log needs no shared memory. What was answered is on the disk, also after a power cut.
    database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = OFF')
    problem = database.get('PRAGMA quick_check(1)')?.quick_check
    if (problem === 'ok') return database
  } catch (error) {
    problem = error
  }
  // Not closed: that would write the log into the file, and it may be another one's, left there by a service that was killed.
  const folder = path.dirname(file)
  throw new Error(
    `The data in ${folder} can't be used (${problem instanceof Error ? problem.message : problem}). ` +
      'Delete the folder and put a copy of the whole folder in its place, or name another one with --data.',
  )
}

const bound = (values: Value[]) => values.map((value) => value ?? null)

/** A list of ids as one bound value, for `IN (SELECT value FROM json_each(?))`. */
export const listed = (values: Iterable<number | bigint | string>): string =>
  `[${Array.from(values, (value) => (typeof value === 'string' ? JSON.stringify(value) : `${value}`)).join(',')}]`

const claimed = new Set<string>()

/** One gateway a folder. A process that was killed leaves its marks behind; they count only while it runs. */
function claim(folder: string): () => void {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const mark = path.resolve(folder, 'gateway.pid')
  if (claimed.has(mark)) throw new Error(`This process already has a gateway on ${folder}`)
  const refuse = (owner: string) => {
    throw new Error(
      `Another gateway (process ${owner}) uses ${folder}. Stop it, or name another folder with --data; if there is none, delete ${mark}.`,
    )
  }
  const [owner = '', began = ''] = existsSync(mark) ? readFileSync(mark, 'utf8').split(' ') : []
  if (owner !== '' && owner !== `${process.pid}` && isRunning(Number(owner)) && began === beginningOf(owner)) refuse(owner)
  const own = `${process.pid} ${beginningOf(process.pid)}`
  writeFileSync(mark, own)
  // Another one may begin in the same moment: whoever has written last goes on.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100)
  const now = readFileSync(mark, 'utf8')
  if (now !== own) refuse(now.split(' ')[0]!)
  claimed.add(mark)
  rmSync(path.join(folder, 'gateway.db.lock'), { recursive: true, force: true })
  return () => {
    claimed.delete(mark)
    rmSync(mark, { force: true })
  }
}

function isRunning(id: number): boolean {
  try {
    process.kill(id, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

/** When a process began, where the system tells: after a restart of the machine another one may bear the same number. */
function beginningOf(id: number | string): string {
  try {
    // The 22nd value; the second one, a name in brackets, may hold blanks.
    return readFileSync(`/proc/${id}/stat`, 'utf8').split(') ').pop()!.split(' ')[19]!
  } catch {
    return ''
  }
}
