import { BinaryInput, BinaryOutput, base64Encode } from '../../schema/binary'
import { logError } from '../log'
import { base64Decode } from './base64'
import type { Store } from './store'

/** An id, and its sort key where the collection is ordered; no sort key at all takes the id out. */
export type Change = readonly [id: bigint, sort: bigint | null]

/**
 * Which ids a collection holds, ordered ones with their sort keys. The whole index stands under one key; writing it for every change
 * would make each cost as much as all that is stored, so changes go to small numbered keys beside it ("…_index_0", …), and the index
 * is written anew when these have grown to a part of it.
 */
export class StoredIndex {
  readonly entries = new Map<bigint, bigint>()
  private logged = 0
  private changes = 0

  constructor(
    private readonly store: Store,
    private readonly key: string,
    private readonly ordered: boolean,
    tag: string,
  ) {
    try {
      this.readWhole()
    } catch (failure) {
      logError(tag, failure) // What was read before the damage stays.
    }
    this.readLog()
  }

  apply(changes: readonly Change[]): void {
    if (changes.length === 0) return
    for (const change of changes) this.change(change)
    this.changes += changes.length
    if (this.changes > 64 + this.entries.size / 4) this.writeWhole()
    else this.store.set(`${this.key}_${this.logged++}`, changes.map(([id, sort]) => (sort === null ? `${id}` : `${id}=${sort}`)).join())
  }

  clear(): void {
    this.entries.clear()
    this.writeWhole()
  }

  private change([id, sort]: Change): void {
    // Moves it behind its equals, as the order wants it.
    this.entries.delete(id)
    if (sort !== null) this.entries.set(id, sort)
  }

  private readWhole(): void {
    const text = this.store.get(this.key)
    if (text === null) return
    const input = new BinaryInput(base64Decode(text))
    for (let left = input.readInt32(); left > 0; left--) this.entries.set(input.readInt64(), this.ordered ? input.readInt64() : 0n)
  }

  private writeWhole(): void {
    const entries = [...this.entries]
    if (this.ordered) entries.sort(([, a], [, b]) => (a < b ? 1 : a > b ? -1 : 0))
    const output = new BinaryOutput(4 + entries.length * 16)
    output.writeInt32(entries.length)
    for (const [id, sort] of entries) {
      output.writeInt64(id)
      if (this.ordered) output.writeInt64(sort)
    }
    // Refused by a full storage, the changes beside the old index are all that a restart would find.
    if (this.store.set(this.key, base64Encode(output.toByteArray()))) this.dropLog()
  }

  // The first note is emptied first and removed last: a log cut short by a crash must not be read over the newer index.
  private dropLog(): void {
    if (this.logged > 0) this.store.set(`${this.key}_0`, '')
    for (let number = this.logged - 1; number >= 0; number--) this.store.remove(`${this.key}_${number}`)
    this.logged = 0
    this.changes = 0
  }

  private readLog(): void {
    const cut = this.store.get(`${this.key}_0`) === ''
    for (let text = this.note(); text !== null; text = this.note()) {
      this.logged++
      for (const [, id, sort] of cut ? [] : text.matchAll(/(-?\d+)(?:=(-?\d+))?/g)) {
        this.change([BigInt(id!), sort === undefined ? null : BigInt(sort)])
        this.changes++
      }
    }
    if (cut) this.dropLog()
  }

  private note(): string | null {
    return this.store.get(`${this.key}_${this.logged}`)
  }
}
