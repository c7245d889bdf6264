import { logError } from '../log'
import type { Timers } from '../surroundings'
import type { JsKeyValueStorage } from './key-value'
import type { Entity } from './list-engine'
import type { Long } from './ordered'

const TAG = 'KeyValueEngine'

/** `before` has for each item the one whose place it took, where that was in memory. */
type Listener<T> = (items: readonly T[], before: readonly (T | undefined)[]) => void

/** Records by id, answered from memory once read, written through to their storage. */
export class KeyValueEngine<T> {
  private readonly cache = new Map<bigint, T>()
  private readonly listeners = new Set<Listener<T>>()

  /** `missing` makes the record of an id that was never stored. */
  constructor(
    readonly entity: Entity<T>,
    private readonly storage: JsKeyValueStorage,
    private readonly soon: Timers['soon'],
    private readonly missing?: (id: bigint) => T,
  ) {}

  getValue(id: Long): T | null {
    const key = BigInt(id)
    return this.stored(key) ?? this.missing?.(key) ?? null
  }

  /** Null, too, for one that nobody has read since the start. */
  inMemory(id: Long): T | null {
    return this.cache.get(BigInt(id)) ?? null
  }

  addOrUpdateItem(item: T): void {
    this.addOrUpdateItems([item])
  }

  /** Listeners hear of it on a later turn, all items at once. */
  addOrUpdateItems(items: readonly T[]): void {
    if (items.length === 0) return
    const before = items.map((item) => {
      const id = BigInt(this.entity.id(item))
      const known = this.cache.get(id)
      this.cache.set(id, item)
      return known
    })
    this.soon(() => this.tell(items, before))
    this.storage.putAll(items.map((item) => [this.entity.id(item), this.entity.encode(item)]))
  }

  removeItem(id: Long): void {
    this.cache.delete(BigInt(id))
    this.storage.remove(id)
  }

  /** The ids of all that is stored. */
  ids(): bigint[] {
    return this.storage.keys()
  }

  /** Makes room in the storage. What is in memory lasts until the program ends. */
  unstore(ids: readonly Long[]): void {
    this.storage.removeAll(ids)
  }

  /** Every stored record; for searches by something else than the id. */
  *values(): Generator<T> {
    for (const id of this.storage.keys()) {
      const item = this.stored(id)
      if (item !== null) yield item
    }
  }

  clear(): void {
    this.cache.clear()
    this.storage.clear()
  }

  addListener(listener: Listener<T>): void {
    this.listeners.add(listener)
  }

  /** Runs now, or as soon as the record is there. */
  whenKnown(id: Long, run: (isLate: boolean) => void): void {
    if (this.getValue(id) !== null) {
      run(false)
      return
    }
    const listener: Listener<T> = (items) => {
      if (!items.some((item) => BigInt(this.entity.id(item)) === BigInt(id))) return
      this.listeners.delete(listener)
      run(true)
    }
    this.listeners.add(listener)
  }

  private stored(id: bigint): T | null {
    const known = this.cache.get(id)
    if (known !== undefined) return known
    const bytes = this.storage.get(id)
    if (!bytes) return null
    try {
      const item = this.entity.decode(bytes)
      this.cache.set(id, item)
      return item
    } catch (failure) {
      logError(TAG, failure)
      return null
    }
  }

  private tell(items: readonly T[], before: readonly (T | undefined)[]): void {
    for (const listener of this.listeners) {
      try {
        listener(items, before)
      } catch (failure) {
        logError(TAG, failure)
      }
    }
  }
}

/** The live side of stored records: one view model an id, made when first asked for and kept up to date. */
export class ViewModelCollection<T, ViewModel extends { update(item: T): void }> {
  private readonly models = new Map<bigint, ViewModel>()

  /** Make it before adding listeners to the engine, so that these find the view models up to date. */
  constructor(
    private readonly engine: KeyValueEngine<T>,
    private readonly make: (item: T) => ViewModel,
  ) {
    engine.addListener((items) => {
      for (const item of items) this.models.get(BigInt(engine.entity.id(item)))?.update(item)
    })
  }

  get(id: Long): ViewModel {
    const model = this.tryGet(id)
    if (!model) throw new Error(`Unable to find object #${id}`)
    return model
  }

  tryGet(id: Long | null | undefined): ViewModel | null {
    if (id == null) return null
    const key = BigInt(id)
    const known = this.models.get(key)
    if (known) return known
    const item = this.engine.getValue(key)
    if (item === null) return null
    const model = this.make(item)
    this.models.set(key, model)
    return model
  }
}
