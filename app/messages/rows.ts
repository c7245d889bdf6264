import type { Table } from 'dexie'
import { pageStorage } from '../../api/page-storage'
import { tell } from '../notices'
import { equal } from '../state'
import { type Database, DatabasesRefused, isOutOfRoom, openDatabase, reopenDatabase } from '../storage/database'
import type { MessageRow } from './message'
import type { Piece, Pieces } from './pieces'

// Every index makes each write slower, so there are only those that something is looked up by.
const TABLES = { messages: '&rid, date, parentId, quotedMessage.messageId', pieces: '&id' }

interface Stored {
  messages: MessageRow
  /** One row for all, under 0. */
  pieces: { id: number; pieces: Pieces }
}

const RETRY_AFTER = 30_000

const isUnsent = ({ state }: MessageRow) => state === 'pending' || state === 'error'
const byDate = (a: MessageRow, b: MessageRow) => a.date - b.date || (a.rid < b.rid ? -1 : 1)

const MANY = 200

/** A request for each message takes ten times as long as one for all: where most are asked for, the others are read with them. */
async function getMany(table: Table<MessageRow, string>, rids: readonly string[]): Promise<(MessageRow | undefined)[]> {
  if (rids.length < MANY || (await table.count()) > 2 * rids.length) return table.bulkGet([...rids])
  const rows = new Map((await table.toArray()).map((row) => [row.rid, row]))
  return rids.map((rid) => rows.get(rid))
}

/**
 * The stored messages of one conversation. While the device has no room or its database is broken, new messages are kept here in
 * memory, and are written as soon as that works again; readers see no difference. Should the program end before, the engine tells them
 * again, since it waits for `whenSaved`.
 */
export class MessageRows {
  private readonly name: string
  // Null stands for a message that was deleted.
  private readonly unsaved = new Map<string, MessageRow | null>()
  private known: Pieces | null = null
  private isPiecesSaved = true
  private retryAt = 0
  private retry: ReturnType<typeof setTimeout> | undefined
  /** A change was lost because its message couldn't be read. */
  private hasMissed = false
  private readonly waiting: (() => void)[] = []

  constructor(name: string) {
    this.name = name
  }

  private get database(): Database<Stored> {
    return openDatabase<Stored>(TABLES, this.name)
  }

  private async read<Value>(what: (table: Table<MessageRow, string>) => PromiseLike<Value>, fallback: Value): Promise<Value> {
    try {
      return await what(this.database.messages as Table<MessageRow, string>)
    } catch (error) {
      this.fail(error)
      return fallback
    }
  }

  /** Stores messages, and the stretches of history that are whole with them. */
  async put(rows: readonly MessageRow[], pieces: Pieces): Promise<void> {
    for (const row of rows) this.unsaved.set(row.rid, row)
    this.notePieces(pieces)
    await this.save()
  }

  async remove(rids: readonly string[]): Promise<void> {
    for (const rid of rids) this.unsaved.set(rid, null)
    await this.save()
  }

  /** Whether everything is on the device. */
  get isSaved(): boolean {
    return this.unsaved.size === 0
  }

  /** Resolves once everything is on the device; not in this run, where that can't be known. */
  whenSaved(): Promise<void> {
    return this.isSaved && !this.hasMissed ? Promise.resolve() : new Promise((resolve) => this.waiting.push(resolve))
  }

  private tellSaved(): void {
    if (this.isSaved && !this.hasMissed) for (const resolve of this.waiting.splice(0)) resolve()
  }

  private async save(): Promise<void> {
    if (performance.now() < this.retryAt) return
    const changes = [...this.unsaved]
    const rows = changes.flatMap(([, row]) => (row ? [row] : []))
    const removed = changes.flatMap(([rid, row]) => (row ? [] : [rid]))
    try {
      if (rows.length > 0) await this.database.messages.bulkPut(rows)
      if (removed.length > 0) await this.database.messages.bulkDelete(removed)
    } catch (error) {
      this.fail(error)
      return
    }
    for (const [rid, row] of changes) if (this.unsaved.get(rid) === row) this.unsaved.delete(rid)
    await this.savePieces()
    this.retryAt = 0
    this.tellSaved()
  }

  /** Stored after the messages: a piece says that all its messages are here. */
  private async savePieces(): Promise<void> {
    if (this.isPiecesSaved || !this.known || !this.isSaved) return
    this.isPiecesSaved = true
    try {
      await this.database.pieces.put({ id: 0, pieces: this.known })
    } catch (error) {
      this.isPiecesSaved = false
      this.fail(error)
    }
  }

  private fail(error: unknown): void {
    console.error(`The messages of ${this.name} can't be stored`, error)
    // Where the browser keeps nothing at all, the start has said so.
    if (pageStorage.isKept) tell(isOutOfRoom(error) ? 'storage.full' : DatabasesRefused.getState() ? 'storage.refused' : 'storage.broken')
    reopenDatabase(this.name)
    this.retryAt = performance.now() + RETRY_AFTER
    clearTimeout(this.retry)
    this.retry = setTimeout(() => {
      this.retryAt = 0
      void this.save()
    }, RETRY_AFTER)
  }

  /** Lays what isn't stored yet over stored rows, oldest first. */
  private merge(stored: readonly MessageRow[], belongs: (row: MessageRow) => boolean = () => true): MessageRow[] {
    if (this.unsaved.size === 0) return [...stored]
    const rows = stored.filter(({ rid }) => !this.unsaved.has(rid))
    for (const row of this.unsaved.values()) if (row && belongs(row)) rows.push(row)
    return rows.sort(byDate)
  }

  /** One entry a rid, in their order. */
  async get(rids: readonly string[]): Promise<(MessageRow | undefined)[]> {
    const stored = rids.some((rid) => !this.unsaved.has(rid)) ? await this.read((table) => getMany(table, rids), null) : []
    if (!stored) this.hasMissed = true
    return rids.map((rid, index) => (this.unsaved.has(rid) ? (this.unsaved.get(rid) ?? undefined) : stored?.[index]))
  }

  /**
   * Messages from one date to another, oldest first: of more than `count`, the first or the last. Those of one date stay together.
   * `isAll` when there are no more of them.
   */
  async between(
    { from, to }: Piece,
    count = Number.POSITIVE_INFINITY,
    which: 'first' | 'last' = 'last',
  ): Promise<{ rows: MessageRow[]; isAll: boolean }> {
    const inOrder = (table: Table<MessageRow, string>, low: number, high: number) => {
      const found = table.where('date').between(low, high, true, true)
      return which === 'last' ? found.reverse() : found
    }
    let isAll = true
    let stored = await this.read(async (table) => {
      if (!Number.isFinite(count)) return inOrder(table, from, to).toArray()
      const rows = await inOrder(table, from, to)
        .limit(count + 1)
        .toArray()
      const next = rows[count]
      if (!next) return rows
      isAll = false
      const kept = rows.filter(({ date }) => date !== next.date)
      // All of these have one date. The next page begins at another date, so they must come together.
      return kept.length > 0 ? kept : table.where('date').equals(next.date).toArray()
    }, [])
    if (which === 'last') stored = stored.reverse()
    if (stored.length === 0) isAll = true
    const low = isAll || which === 'first' ? from : stored[0]!.date
    const high = isAll || which === 'last' ? to : stored.at(-1)!.date
    return { rows: this.merge(stored, ({ date }) => low <= date && date <= high), isAll }
  }

  /** The newest message of a stretch that the service has. */
  async newestSent({ from, to }: Piece): Promise<MessageRow | undefined> {
    const isSent = (row: MessageRow) => !isUnsent(row) && !this.unsaved.has(row.rid)
    const stored = await this.read((table) => table.where('date').between(from, to, true, true).reverse().filter(isSent).first(), undefined)
    return this.merge(stored ? [stored] : [], (row) => !isUnsent(row) && from <= row.date && row.date <= to).at(-1)
  }

  /** The stretches of history that are here whole. */
  async pieces(): Promise<Pieces> {
    if (this.known) return this.known
    const kept = await this.readPieces()
    this.known ??= kept
    return this.known
  }

  private async readPieces(): Promise<Pieces> {
    try {
      const kept = await this.database.pieces.get(0)
      return kept?.pieces ?? []
    } catch (error) {
      this.fail(error)
      return []
    }
  }

  async keepPieces(pieces: Pieces): Promise<void> {
    this.notePieces(pieces)
    await this.savePieces()
  }

  private notePieces(pieces: Pieces): void {
    if (equal(pieces, this.known)) return
    this.known = pieces
    this.isPiecesSaved = false
  }

  /** The discussion of one item, oldest first. */
  async under(parentId: string): Promise<MessageRow[]> {
    const stored = await this.read((table) => table.where('parentId').equals(parentId).sortBy('date'), [])
    return this.merge(stored, (row) => row.parentId === parentId)
  }

  /** The same of several items. */
  async underEach(items: readonly string[]): Promise<ReadonlyMap<string, readonly MessageRow[]>> {
    const stored = await this.read(async (table) => {
      const all = table.orderBy('parentId')
      if ((await all.count()) < MANY) {
        const rows = await all.toArray()
        return items.map((item) => rows.filter(({ parentId }) => parentId === item))
      }
      return this.database.transaction('r', table, () => Promise.all(items.map((item) => table.where('parentId').equals(item).toArray())))
    }, [])
    return new Map(items.map((item, at) => [item, this.merge(stored[at] ?? [], ({ parentId }) => parentId === item)]))
  }

  /** Every message that stands under an item. */
  async discussed(): Promise<MessageRow[]> {
    const stored = await this.read((table) => table.orderBy('parentId').toArray(), [])
    return this.merge(stored, (row) => !!row.parentId)
  }

  async quoting(rids: readonly string[]): Promise<MessageRow[]> {
    const stored = await this.read(
      (table) =>
        table
          .where('quotedMessage.messageId')
          .anyOf([...rids])
          .toArray(),
      [],
    )
    return this.merge(stored, (row) => !!row.quotedMessage && rids.includes(row.quotedMessage.messageId))
  }

  /** All messages from the oldest on, a page at a time, whatever is written or deleted meanwhile. Throws when they can't be read. */
  async *pages(size: number): AsyncGenerator<MessageRow[]> {
    const { messages } = this.database
    const stored = (await messages.orderBy('date').primaryKeys()) as string[]
    const rids = [...new Set([...stored, ...this.unsaved.keys()])]
    for (let at = 0; at < rids.length; at += size) {
      const page = rids.slice(at, at + size)
      const rows = await messages.bulkGet(page)
      yield page.flatMap((rid, index) => (this.unsaved.has(rid) ? this.unsaved.get(rid) : rows[index]) ?? [])
    }
  }

  /** Deletes what the service has too. Own messages that were never sent are kept: they exist nowhere else. */
  async deleteSent(): Promise<void> {
    for (const [rid, row] of this.unsaved) if (!row || !isUnsent(row)) this.unsaved.delete(rid)
    this.known = []
    this.isPiecesSaved = true
    const { database } = this
    const { messages, pieces } = database
    await database.transaction('rw', messages, pieces, async () => {
      const unsent = await messages.filter(isUnsent).toArray()
      await messages.clear()
      await messages.bulkPut(unsent)
      await pieces.clear()
    })
    await this.save()
  }

  async delete(): Promise<void> {
    this.unsaved.clear()
    this.known = []
    this.isPiecesSaved = false
    clearTimeout(this.retry)
    this.retryAt = 0
    await this.database.delete()
    this.hasMissed = false
    this.tellSaved()
  }
}
