import { asError, logWarning } from '../log'
import type { TextStorage } from '../surroundings'

/**
 * The page's text storage, which may be full. A value it refuses stays in memory, where it can be read like any other, and goes to
 * the storage as soon as there is room again. Until then `isBehind` says that what is stored is not the whole truth.
 */
export class Store {
  private readonly refused = new Map<string, string>()

  /** `onFull` is told once each time the storage starts refusing. */
  constructor(
    private readonly storage: TextStorage,
    private readonly onFull: () => void = () => {},
  ) {}

  /** While this is so, nothing may be stored that says "everything up to here is known": the next start has to ask again. */
  get isBehind(): boolean {
    return this.refused.size > 0
  }

  get(key: string): string | null {
    return this.refused.get(key) ?? this.storage.getItem(key)
  }

  /** False when the value is in memory only. */
  set(key: string, value: string): boolean {
    try {
      this.storage.setItem(key, value)
    } catch (failure) {
      const first = !this.isBehind
      this.refused.set(key, value)
      if (first) {
        logWarning('Store', `The storage refuses to write; going on in memory: ${asError(failure).message}`)
        this.onFull()
      }
      return false
    }
    this.refused.delete(key)
    this.retry()
    return true
  }

  remove(key: string): void {
    this.refused.delete(key)
    this.storage.removeItem(key)
    this.retry()
  }

  keys(prefix: string): string[] {
    const keys = new Set(this.refused.keys())
    for (let index = 0; index < this.storage.length; index++) keys.add(this.storage.key(index) ?? '')
    return [...keys].filter((key) => key.startsWith(prefix))
  }

  private retry(): void {
    for (const [key, value] of this.refused) {
      try {
        this.storage.setItem(key, value)
      } catch {
        return // Still no room; the next write tries again.
      }
      this.refused.delete(key)
    }
  }
}
