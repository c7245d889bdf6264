import { logError } from '../../runtime/log'

export type ValueListener<T> = (value: T, model: ValueModel<T>) => void

/** One value that others watch. Its listeners are called soon after a change, never inside it. */
export class ValueModel<T> {
  private readonly listeners = new Set<ValueListener<T>>()

  /** `same` says when a new value is no news; an absent value always is. */
  constructor(
    private value: T,
    private readonly same: (a: NonNullable<T>, b: NonNullable<T>) => boolean = Object.is,
  ) {}

  get(): T {
    return this.value
  }

  change(value: T): boolean {
    if (this.value != null && value != null && this.same(this.value, value)) return false
    this.value = value
    this.republish()
    return true
  }

  /** Tells the listeners the present value once more, because something it stands for has changed. */
  republish(): void {
    const value = this.value
    queueMicrotask(() => {
      for (const listener of [...this.listeners]) this.call(listener, value)
    })
  }

  /** With `now` the listener gets the present value at once. */
  subscribe(listener: ValueListener<T>, now = false): () => void {
    if (!this.listeners.has(listener)) {
      this.listeners.add(listener)
      if (now) this.call(listener, this.value)
    }
    return () => this.unsubscribe(listener)
  }

  unsubscribe(listener: ValueListener<T>): void {
    this.listeners.delete(listener)
  }

  private call(listener: ValueListener<T>, value: T): void {
    try {
      listener(value, this)
    } catch (failure) {
      logError('ValueModel', failure)
    }
  }
}

/** For values that are lists: the same when their items are, one by one. */
export const sameList =
  <T>(same: (a: T, b: T) => boolean = Object.is) =>
  (a: readonly T[], b: readonly T[]): boolean =>
    a.length === b.length && a.every((item, index) => same(item, b[index]!))
