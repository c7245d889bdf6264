import type { Table } from 'dexie'
import { tell } from '../notices'
import { type Database, isOutOfRoom, openDatabase, reopenDatabase } from '../storage/database'
import type { MessageRow } from './message'

// Every index makes each write slower, so there are only those that something is looked up by.
const TABLES = { messages: '&rid, date, parentId, quotedMessage.messageId' }

const RETRY_AFTER = 30_000

const byDate = (a: MessageRow, b: MessageRow) => a.date - b.date || (a.rid < b.rid ? -1 : 1)

/**
 * The stored messages of one conversation. While the device has no room or its database is broken, new messages are kept here in
 * memory, and are written as soon as that works again; readers see no difference. Should the program end before, the engine tells them
 * again, since it waits for `whenSaved`.
 */
export class MessageRows {
  private readonly name: string
  // Null stands for a message that was deleted.
  private readonly unsaved = new Map<string, MessageRow | null>()
  private retryAt = 0
  private retry: ReturnType<typeof setTimeout> | undefined
  /** A message that couldn't be read may have missed a change. */
  private hasMissed = false
  private readonly waiting: (() => void)[] = []

  constructor(name: string) {
    this.name = name
  }

  private get database(): Database<{ messages: MessageRow }> {
    return openDatabase<{ messages: MessageRow }>(TABLES, this.name)
  }

  private async read<Value>(what: (table: Table<MessageRow, string>) => PromiseLike<Value>, fallback: Value): Promise<Value> {
    try {
      return await what(this.database.messages as Table<MessageRow, string>)
    } catch (error) {
      this.fail(error)
      return fallback
    }
  }

  async put(rows: readonly MessageRow[]): Promise<void> {
    for (const row of rows) this.unsaved.set(row.rid, row)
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
    if (Date.now() < this.retryAt) return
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
    this.retryAt = 0
    this.tellSaved()
  }

  private fail(error: unknown): void {
    console.error(`The messages of ${this.name} can't be stored`, error)
    tell(isOutOfRoom(error) ? 'storage.full' : 'storage.broken')
    reopenDatabase(this.name)
    this.retryAt = Date.now() + RETRY_AFTER
    clearTimeout(this.retry)
    this.retry = setTimeout(() => {
      this.retryAt = 1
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
    const stored = rids.some((rid) => !this.unsaved.has(rid)) ? await this.read((table) => table.bulkGet([...rids]), null) : []
    if (!stored) this.hasMissed = true
    return rids.map((rid, index) => (this.unsaved.has(rid) ? (this.unsaved.get(rid) ?? undefined) : stored?.[index]))
  }

  /** The newest messages, oldest first; all without a count. */
  async newest(count = Number.POSITIVE_INFINITY): Promise<MessageRow[]> {
    const stored = await this.read(
      async (table) =>
        Number.isFinite(count) ? (await table.orderBy('date').reverse().limit(count).toArray()).reverse() : table.orderBy('date').toArray(),
      [],
    )
    const rows = this.merge(stored)
    return rows.length > count ? rows.slice(-count) : rows
  }

  /** Messages that are no newer than the date, so many and those of the date itself; `isWhole` when there are no older ones. */
  async until(date: number, count: number): Promise<{ rows: MessageRow[]; isWhole: boolean }> {
    const same = await this.read((table) => table.where('date').equals(date).count(), 0)
    const stored = await this.read(
      async (table) =>
        (
          await table
            .where('date')
            .belowOrEqual(date)
            .reverse()
            .limit(count + same)
            .toArray()
        ).reverse(),
      [],
    )
    const isWhole = stored.length < count + same
    const from = isWhole ? Number.NEGATIVE_INFINITY : stored[0]!.date
    return { rows: this.merge(stored, (row) => row.date <= date && row.date >= from), isWhole }
  }

  /** The discussion of one item, oldest first. */
  async under(parentId: string): Promise<MessageRow[]> {
    const stored = await this.read((table) => table.where('parentId').equals(parentId).sortBy('date'), [])
    return this.merge(stored, (row) => row.parentId === parentId)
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

  /** How many messages are at least as new as the date. */
  async countSince(date: number): Promise<number> {
    const unsaved = [...this.unsaved.values()].filter((row) => row && row.date >= date).length
    return unsaved + (await this.read((table) => table.where('date').aboveOrEqual(date).count(), 0))
  }

  async count(): Promise<number> {
    const unsaved = [...this.unsaved.values()].filter(Boolean).length
    return unsaved + (await this.read((table) => table.count(), 0))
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

  async delete(): Promise<void> {
    this.unsaved.clear()
    clearTimeout(this.retry)
    this.retryAt = 0
    await this.database.delete()
    this.hasMissed = false
    this.tellSaved()
  }
}
