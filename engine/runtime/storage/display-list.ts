import { logError } from '../log'
import type { JsListEngine, ListView } from './list-engine'
import { type Long, Ordered } from './ordered'

/** How an item looks outside; `extra` adds what depends on its neighbours. */
export type Converter<T, Plain, Extra = never> = {
  readonly convert: (item: T) => Plain
  readonly extra?: (previous: T | null, item: T, next: T | null) => Extra | null
}

/** Whether a list shows the item. */
export type DisplayListFilter<T> = (item: T, all: ReadonlyMap<bigint, T>) => boolean

/** Gets new arrays at every change, so it may keep them. `extras` has an entry for each item, or is null when the list has none. */
export type JsDisplayListCallback<Plain, Extra = never> = (items: Plain[], extras: (Extra | null)[] | null) => void

export type DisplayListOptions<T> = {
  readonly filter?: DisplayListFilter<T>
  /** Whether an item that the filter no longer accepts stays until the list is filled again. It does unless this says no. */
  readonly stays?: (before: T, now: T) => boolean
  /** For lists that hang from the bottom: the smallest sort key comes first. */
  readonly reversed?: boolean
}

/** Part of a list, as plain objects in the list's order, handed to a callback after every change. */
export class JsDisplayList<T, Plain, Extra = never> implements ListView<T> {
  readonly dependsOnOthers = true
  private items = new Map<bigint, T>()
  private order: Ordered<T>
  // Beside `order.items`, entry for entry.
  private plains: Plain[] = []
  private extras: (Extra | null)[] = []
  private readonly stale = new Set<T>()

  constructor(
    private readonly engine: JsListEngine<T>,
    private readonly converter: Converter<T, Plain, Extra>,
    private readonly callback: JsDisplayListCallback<Plain, Extra>,
    private readonly options: DisplayListOptions<T> = {},
  ) {
    this.order = new Ordered(engine.entity.sort)
  }

  /** Takes everything the filter accepts. An item that is already shown keeps its plain object. */
  fill(): void {
    const known = new Map(this.order.items.map((item, index) => [item, this.plains[index]!]))
    this.items = new Map()
    this.order = new Ordered(this.engine.entity.sort)
    this.plains = []
    this.extras = []
    for (const item of this.engine.ordered) if (this.accepts(item)) this.insert(item, known.get(item))
    this.publish()
  }

  /** What the filter no longer accepts stays until the list is filled again: nothing vanishes under the hand of whoever is reading it. */
  changed(items: readonly T[]): void {
    const { stays = () => true } = this.options
    let dirty = false
    for (const item of items) {
      const before = this.items.get(this.id(item))
      const isShown = this.accepts(item) || (before !== undefined && stays(before, item))
      dirty ||= isShown || before !== undefined
      this.remove(this.id(item))
      if (isShown) this.insert(item)
    }
    if (dirty) this.publish()
  }

  removed(ids: readonly bigint[]): void {
    const removed = ids.filter((id) => this.remove(id))
    if (removed.length > 0) this.publish()
  }

  /** Something that the item shows has changed outside the list, such as a person's name. */
  refresh(ids: readonly Long[]): void {
    let dirty = false
    for (const id of ids) {
      const item = this.items.get(BigInt(id))
      if (item === undefined) continue
      this.plains[this.order.indexOf(item)] = this.converter.convert(item)
      dirty = true
    }
    if (dirty) this.publish()
  }

  private accepts(item: T): boolean {
    return this.options.filter?.(item, this.engine.all) ?? true
  }

  private id(item: T): bigint {
    return BigInt(this.engine.entity.id(item))
  }

  private insert(item: T, plain: Plain = this.converter.convert(item)): void {
    const index = this.order.insert(item)
    this.items.set(this.id(item), item)
    this.plains.splice(index, 0, plain)
    if (!this.converter.extra) return
    this.extras.splice(index, 0, null)
    this.markStale(index - 1, index, index + 1)
  }

  private remove(id: bigint): boolean {
    const item = this.items.get(id)
    if (item === undefined) return false
    const index = this.order.remove(item)
    this.items.delete(id)
    this.plains.splice(index, 1)
    if (this.converter.extra) {
      this.extras.splice(index, 1)
      this.stale.delete(item)
      this.markStale(index - 1, index)
    }
    return true
  }

  private markStale(...indexes: number[]): void {
    for (const index of indexes) {
      const item = this.order.items[index]
      if (item !== undefined) this.stale.add(item)
    }
  }

  private publish(): void {
    const { extra } = this.converter
    for (const item of this.stale) {
      const index = this.order.indexOf(item)
      if (extra && index >= 0) this.extras[index] = extra(this.order.items[index - 1] ?? null, item, this.order.items[index + 1] ?? null)
    }
    this.stale.clear()
    const plains = this.plains.slice()
    const extras = extra ? this.extras.slice() : null
    if (this.options.reversed) {
      plains.reverse()
      extras?.reverse()
    }
    try {
      this.callback(plains, extras)
    } catch (failure) {
      logError('JsDisplayList', failure)
    }
  }
}

/** Hands out display lists over one engine, one a callback. */
export class DisplayListSource<T, Plain, Extra = never> {
  private readonly bindings = new Map<JsDisplayListCallback<Plain, Extra>, JsDisplayList<T, Plain, Extra>>()

  constructor(
    readonly engine: JsListEngine<T>,
    private readonly converter: Converter<T, Plain, Extra>,
  ) {}

  subscribe(callback: JsDisplayListCallback<Plain, Extra>, options?: DisplayListOptions<T>): JsDisplayList<T, Plain, Extra> {
    this.unsubscribe(callback)
    const list = new JsDisplayList(this.engine, this.converter, callback, options)
    this.bindings.set(callback, list)
    this.engine.bind(list)
    this.engine.regroup()
    list.fill()
    return list
  }

  unsubscribe(callback: JsDisplayListCallback<Plain, Extra>): void {
    const list = this.bindings.get(callback)
    if (!list) return
    this.engine.unbind(list)
    this.bindings.delete(callback)
  }

  refresh(ids: readonly Long[]): void {
    for (const list of this.bindings.values()) list.refresh(ids)
  }
}
