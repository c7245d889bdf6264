import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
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
  constructor(folder?: string) {
    this.release = folder === undefined ? () => {} : claim(folder)
    this.database = new sqlite.Database(folder === undefined ? ':memory:' : path.join(folder, 'gateway.db'))
    // One process owns the file, so the write-ahead log needs no shared memory; a crash loses nothing that was answered.
    this.database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = OFF')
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
      this.database.exec('ROLLBACK')
      throw error
    }
  }

  close(): void {
    for (const statement of this.statements.values()) statement.finalize()
    this.database.close()
    this.release()
  }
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
  const [owner = '', began = ''] = existsSync(mark) ? readFileSync(mark, 'utf8').split(' ') : []
  if (owner !== '' && owner !== `${process.pid}` && isRunning(Number(owner)) && began === beginningOf(owner)) {
    throw new Error(
      `Another gateway (process ${owner}) uses ${folder}. Stop it, or name another folder with --data; if there is none, delete ${mark}.`,
    )
  }
  writeFileSync(mark, `${process.pid} ${beginningOf(process.pid)}`)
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
