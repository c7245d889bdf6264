/*
 * Keeps byte arrays as base64 text in a `Store`, one store key to a value, with a `StoredIndex`
 * beside them that knows which ids exist. Additions note the id first and removals drop it last,
 * so while the storage takes writes, a stop in between leaves an id without bytes rather than
 * bytes that `clear` can't find. The caching class puts a map in front of such a storage and
 * changes both together.
 */
import { base64Encode } from '../../schema/binary'
import { base64Decode } from './base64'
import type { Long } from './ordered'
import type { Store } from './store'
import { StoredIndex } from './stored-index'

/** Bytes by 64-bit key, in no order. */
export class JsKeyValueStorage {
  private readonly index: StoredIndex

  constructor(
    readonly name: string,
    private readonly store: Store,
  ) {
    this.index = new StoredIndex(store, `kv_${name}_index`, false, 'JsKeyValueStorage')
  }

  put(key: Long, bytes: Uint8Array): void {
    this.putAll([[key, bytes]])
  }

  putAll(items: readonly (readonly [key: Long, bytes: Uint8Array])[]): void {
    // Ids already in the index are left out, so overwriting a value writes no index note; the set
    // folds an id given twice.
    const added = new Set(items.map(([key]) => BigInt(key)).filter((key) => !this.index.entries.has(key)))
    this.index.apply([...added].map((key) => [key, 0n]))
    for (const [key, bytes] of items) this.store.set(this.keyOf(key), base64Encode(bytes))
  }

  get(key: Long): Uint8Array | null {
    const text = this.store.get(this.keyOf(key))
    return text === null ? null : base64Decode(text)
  }

  keys(): bigint[] {
    return [...this.index.entries.keys()]
  }

  remove(key: Long): void {
    this.removeAll([key])
  }

  removeAll(keys: readonly Long[]): void {
    // Converted first, because the index map is keyed by bigint and wouldn't find the number 5
    // under 5n.
    const ids = keys.map(BigInt).filter((id) => this.index.entries.has(id))
    for (const id of ids) this.store.remove(this.keyOf(id))
    this.index.apply(ids.map((id) => [id, null]))
  }

  clear(): void {
    for (const key of this.keys()) this.store.remove(this.keyOf(key))
    this.index.clear()
  }

  private keyOf(key: Long): string {
    return `kv_${this.name}_${key}`
  }
}

/** Small values that are read often: what was written since the start is answered from memory. */
export class CachedKeyValueStore {
  private readonly written = new Map<bigint, Uint8Array>()

  constructor(private readonly storage: JsKeyValueStorage) {}

  get(key: Long): Uint8Array | null {
    // A value found only in the storage isn't added to the map, so the next read decodes it again.
    return this.written.get(BigInt(key)) ?? this.storage.get(key)
  }
  put(key: Long, bytes: Uint8Array): void {
    this.written.set(BigInt(key), bytes)
    this.storage.put(key, bytes)
  }
  remove(key: Long): void {
    this.written.delete(BigInt(key))
    this.storage.remove(key)
  }
  clear(): void {
    this.written.clear()
    this.storage.clear()
  }
}
