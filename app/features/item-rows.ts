import type { Json } from '../../api/exact-json'
import type { Database } from '../storage/database'

export interface ItemBase {
  rid: string
  /** Epoch milliseconds. */
  date: number
  senderId: number
  isArchived: boolean
  /** The item under which it stands. */
  parentId: string | null
  /** Still on its way to the service. */
  isNew: boolean
}

export interface ItemRow extends ItemBase {
  kind: string
  data: Record<string, Json>
}

/** Stands for an item that was taken away. */
interface Gone {
  rid: string
  kind: null
}

/**
 * A group's items are read all at once, and thousands of records take the browser longer than what is in them. So most rows lie together
 * in packs, and `items` holds only what was written since.
 */
export interface ItemRows {
  items: ItemRow | Gone
  packs: { id: number; rows: readonly ItemRow[] }
}
export const ITEM_TABLES = { items: '&rid', packs: '&id' }

const PACK = 200
/** Beyond so many, and this share of all, single rows are packed with the others. */
const MOST_SINGLE = 200
const SHARE = 0.05

export async function writeRows({ items }: Database<ItemRows>, written: readonly ItemRow[], gone: readonly string[]): Promise<void> {
  if (written.length + gone.length > 0) await items.bulkPut([...written, ...gone.map((rid): Gone => ({ rid, kind: null }))])
}

export async function readRows(database: Database<ItemRows>): Promise<readonly ItemRow[]> {
  const { items, packs } = database
  const read = async () => {
    const [packed, single] = await Promise.all([packs.toArray(), items.toArray()])
    const rows = packed.flatMap((pack) => pack.rows)
    const isLoose = single.length > Math.max(MOST_SINGLE, rows.length * SHARE)
    if (single.length === 0) return { rows, isLoose }
    const latest = new Map<string, ItemRow | Gone>(rows.map((row) => [row.rid, row]))
    for (const row of single) latest.set(row.rid, row)
    return { rows: [...latest.values()].filter((row): row is ItemRow => row.kind !== null), isLoose }
  }
  const { rows, isLoose } = await database.transaction('r', items, packs, read)
  if (!isLoose) return rows
  // All in one: another tab may write in between.
  const pack = async () => {
    const { rows } = await read()
    await packs.clear()
    await packs.bulkPut(
      Array.from({ length: Math.ceil(rows.length / PACK) }, (_, id) => ({ id, rows: rows.slice(id * PACK, (id + 1) * PACK) })),
    )
    await items.clear()
  }
  // A full device can still be read.
  await database.transaction('rw', items, packs, pack).catch((error) => console.warn(`The items of ${database.name} stay single`, error))
  return rows
}
