import { asError, logDebug, logError } from '../log'
import type { JsListStorage, ListRecord } from './list'
import type { Long } from './ordered'

/** What an engine must know of the records it keeps. Records are immutable; a change is a new record with the same id. */
export type Entity<T> = {
  readonly id: (item: T) => Long
  readonly encode: (item: T) => Uint8Array
  readonly decode: (bytes: Uint8Array) => T
}
export type ListEntity<T> = Entity<T> & {
  readonly sort: (item: T) => Long
  /** The item's own sort key, where `sort` may be one that its children lend it. */
  readonly storedSort?: (item: T) => Long
}

/** Items that depend on others of their list, as a parent group does on its newest child. */
export type Grouping<T> = {
  /** All items as they are to be shown: those that depend on others as new records. The order doesn't matter. */
  readonly group: (items: readonly T[]) => readonly T[]
  /** The items to store again because these changed. */
  readonly related: (changed: readonly T[], all: ReadonlyMap<bigint, T>) => readonly T[]
  /** Whether others depend on this one being in the list. */
  readonly holds: (id: bigint) => boolean
}

/** A view on the list that follows its changes. */
export type ListView<T> = {
  /** Whether it shows an item may depend on others: when one of those comes or goes, or many change at once, it is filled anew. */
  readonly dependsOnOthers?: boolean
  changed(items: readonly T[]): void
  removed(ids: readonly bigint[]): void
  fill(): void
}

const TAG = 'JsListEngine'

/** A list in memory, ordered by sort key, written through to its storage; without one it lives as long as the program. */
export class JsListEngine<T> {
  private readonly items = new Map<bigint, T>()
  // Sorted when somebody asks, so that a change costs the same in a long list as in a short one.
  private sorted: T[] | null = null
  private loaded = false
  private readonly views = new Set<ListView<T>>()

  constructor(
    readonly entity: ListEntity<T>,
    private readonly storage: JsListStorage | null,
    private readonly grouping?: Grouping<T>,
  ) {}

  addOrUpdateItem(item: T): void {
    this.change([item], false)
  }

  addOrUpdateItems(items: readonly T[]): void {
    if (items.length > 0) this.change(items, true)
  }

  removeItem(id: Long): void {
    this.removeItems([id])
  }

  removeItems(ids: readonly Long[]): void {
    this.load()
    const known = ids.map(BigInt).filter((id) => this.items.has(id))
    for (const id of known) this.items.delete(id)
    this.sorted = null
    this.storage?.delete(known)
    const wasHolding = known.some((id) => this.grouping?.holds(id))
    if (known.length > 0) this.tell('removeItems', (view) => (wasHolding && view.dependsOnOthers ? view.fill() : view.removed(known)))
  }

  /** These items and no others. */
  replaceItems(items: readonly T[]): void {
    this.items.clear()
    this.sorted = null
    this.loaded = true
    this.storage?.clear()
    for (const item of items) this.place(item)
    this.storage?.updateOrAdd([...this.items.values()].map(this.record))
    this.regroup()
    this.tell('replaceItems', (view) => view.fill())
  }

  clear(): void {
    this.replaceItems([])
  }

  getValue(id: Long): T | null {
    this.load()
    return this.items.get(BigInt(id)) ?? null
  }

  /** By id. A view that stays true to the list, not a copy. */
  get all(): ReadonlyMap<bigint, T> {
    this.load()
    return this.items
  }

  /** From the largest sort key to the smallest; of equal keys the older item first. */
  get ordered(): readonly T[] {
    const { sort } = this.entity
    this.sorted ??= [...this.all.values()].sort((a, b) => (sort(a) < sort(b) ? 1 : sort(a) > sort(b) ? -1 : 0))
    return this.sorted
  }

  head(): T | null {
    return this.ordered[0] ?? null
  }
  count(): number {
    return this.all.size
  }
  isEmpty(): boolean {
    return this.count() === 0
  }

  bind(view: ListView<T>): void {
    this.views.add(view)
  }
  unbind(view: ListView<T>): void {
    this.views.delete(view)
  }

  /** Works out anew what items lend each other; needed when something beside the list decides about it. */
  regroup(): void {
    this.load()
    if (!this.grouping) return
    for (const item of this.grouping.group([...this.items.values()])) this.place(item)
  }

  private change(changed: readonly T[], batch: boolean): void {
    this.load()
    const all = new Map<bigint, T>()
    const come = changed.map((item) => BigInt(this.entity.id(item))).filter((id) => !this.items.has(id))
    // A changed child changes its parent, and that one its own; the limit ends a circle that others may have made.
    for (let next = changed, level = 0; next.length > 0 && level < 8; level++) {
      for (const item of next) {
        all.set(BigInt(this.entity.id(item)), item)
        this.place(item)
      }
      next = this.grouping?.related(next, this.items) ?? []
    }
    const items = [...all.values()]
    this.storage?.updateOrAdd(items.map(this.record))
    const isGrouped = this.grouping !== undefined && (batch || come.some(this.grouping.holds))
    this.tell(batch ? 'addOrUpdateItems' : 'addOrUpdateItem', (view) =>
      isGrouped && view.dependsOnOthers ? view.fill() : view.changed(items),
    )
  }

  private place(item: T): void {
    const id = BigInt(this.entity.id(item))
    if (this.items.get(id) === item) return
    // Behind its equals, where display lists put it too.
    this.items.delete(id)
    this.items.set(id, item)
    this.sorted = null
  }

  private load(): void {
    if (this.loaded) return
    this.loaded = true
    for (const record of this.storage?.records() ?? []) {
      try {
        this.place(this.entity.decode(record.bytes))
      } catch (failure) {
        logDebug(TAG, `Unable to decode: ${asError(failure).message}`)
        logError(TAG, failure)
      }
    }
    this.regroup()
  }

  private readonly record = (item: T): ListRecord => {
    const { id, sort, storedSort = sort, encode } = this.entity
    return { id: id(item), sort: storedSort(item), bytes: encode(item) }
  }

  private tell(operation: string, what: (view: ListView<T>) => void): void {
    for (const view of [...this.views]) {
      try {
        what(view)
      } catch (failure) {
        logDebug(TAG, `Exception during update (${operation})`)
        logError(TAG, failure)
      }
    }
  }
}
