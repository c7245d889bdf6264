import type { Table } from 'dexie'
import { tell } from '../notices'
import { type Database, isOutOfRoom, openDatabase } from '../storage/database'
import { readStoredJson, removeStored, writeStored } from '../storage/local'
import type { MessageRow } from './message'

// Every index makes each write slower, so there are only those that something is looked up by.
const TABLES = { messages: '&rid, date, parentId, quotedMessage.messageId' }

const RETRY_AFTER = 30_000

/** Conversations whose database lacks messages that the engine has delivered: the engine won't deliver them again by itself. */
const UNSAVED_KEY = 'unsaved-messages'

export const unsavedMessages = (): Record<string, string[]> => readStoredJson(UNSAVED_KEY, {})

/** Notes which messages of a conversation are missing on the device; none takes the conversation off the list. */
export function noteUnsaved(name: string, rids: readonly string[]): void {
  const { [name]: _, ...others } = unsavedMessages()
  const all = rids.length > 0 ? { ...others, [name]: rids } : others
  if (Object.keys(all).length > 0) writeStored(UNSAVED_KEY, JSON.stringify(all))
  else removeStored(UNSAVED_KEY)
}

const byDate = (a: MessageRow, b: MessageRow) => a.date - b.date || (a.rid < b.rid ? -1 : 1)

/**
 * The stored messages of one conversation. While the device has no room or its database is broken, new messages are kept here in
 * memory, and are written as soon as that works again; readers see no difference.
 */
export class MessageRows {
  private readonly name: string
  // Null stands for a message that was deleted.
  private readonly unsaved = new Map<string, MessageRow | null>()
  private retryAt = 0
  private retry: ReturnType<typeof setTimeout> | undefined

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
    if (this.retryAt > 0) {
      this.retryAt = 0
      this.note()
    }
  }

  private fail(error: unknown): void {
    console.error(`The messages of ${this.name} can't be stored`, error)
    tell(isOutOfRoom(error) ? 'storage.full' : 'storage.broken')
    this.retryAt = Date.now() + RETRY_AFTER
    this.note()
    clearTimeout(this.retry)
    this.retry = setTimeout(() => {
      this.retryAt = 1
      void this.save()
    }, RETRY_AFTER)
  }

  /** Writes down what is missing, so that the next start can ask for it. */
  private note(): void {
    noteUnsaved(
      this.name,
      [...this.unsaved].flatMap(([rid, row]) => (row ? [rid] : [])),
    )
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
    const stored = rids.some((rid) => !this.unsaved.has(rid)) ? await this.read((table) => table.bulkGet([...rids]), []) : []
    return rids.map((rid, index) => (this.unsaved.has(rid) ? (this.unsaved.get(rid) ?? undefined) : stored[index]))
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

  /** All messages from the oldest on, a page at a time. */
  async *pages(size: number): AsyncGenerator<MessageRow[]> {
    for (let offset = 0; ; offset += size) {
      const page = await this.read((table) => table.orderBy('date').offset(offset).limit(size).toArray(), [])
      if (page.length > 0) yield page.filter(({ rid }) => !this.unsaved.has(rid))
      if (page.length < size) break
    }
    const unsaved = this.merge([])
    if (unsaved.length > 0) yield unsaved
  }

  async delete(): Promise<void> {
    this.unsaved.clear()
    clearTimeout(this.retry)
    this.retryAt = 0
    this.note()
    await this.database.delete()
  }
}
