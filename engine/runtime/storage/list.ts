/*
 * Stores a list's records as base64 text, one store key to an id, while a `StoredIndex` holds the
 * ids with their sort keys. Additions reach the index before the bytes are written, and removals
 * take the bytes first. `records` starts from the index, so it can meet an id without bytes, which
 * it skips.
 */
import { base64Encode } from '../../schema/binary'
import { base64Decode } from './base64'
import type { Long } from './ordered'
import type { Store } from './store'
import { type Change, StoredIndex } from './stored-index'

export type ListRecord = { readonly id: Long; readonly sort: Long; readonly bytes: Uint8Array }

/** What a list keeps between runs: bytes by id, in the order of their sort keys, largest first. */
export class JsListStorage {
  private readonly index: StoredIndex

  constructor(
    readonly name: string,
    private readonly store: Store,
  ) {
    this.index = new StoredIndex(store, `list_${name}_index`, true, 'JsListStorage')
  }

  updateOrAdd(records: readonly ListRecord[]): void {
    const changes: Change[] = []
    for (const record of records) {
      // Both must be bigints for the comparison below: 5 !== 5n is true, so a plain number would
      // count as moved every time.
      const id = BigInt(record.id)
      const sort = BigInt(record.sort)
      // An item that stays where it is leaves the index alone.
      if (this.index.entries.get(id) !== sort) changes.push([id, sort])
    }
    this.index.apply(changes)
    for (const { id, bytes } of records) this.store.set(this.keyOf(id), base64Encode(bytes))
  }

  delete(ids: readonly Long[]): void {
    const known = ids.map(BigInt).filter((id) => this.index.entries.has(id))
    for (const id of known) this.store.remove(this.keyOf(id))
    this.index.apply(known.map((id) => [id, null]))
  }

  clear(): void {
    for (const id of this.index.entries.keys()) this.store.remove(this.keyOf(id))
    this.index.clear()
  }

  records(): ListRecord[] {
    const records: ListRecord[] = []
    for (const [id, sort] of this.index.entries) {
      const text = this.store.get(this.keyOf(id))
      if (text !== null) records.push({ id, sort, bytes: base64Decode(text) })
    }
    // The sort is stable, so equal keys keep the index's order, where an item whose key changed
    // stands behind its equals.
    return records.sort((a, b) => (a.sort < b.sort ? 1 : a.sort > b.sort ? -1 : 0))
  }

  private keyOf(id: Long): string {
    return `list_${this.name}_${id}`
  }
}
