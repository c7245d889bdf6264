// The browser's key-value storage. Its settings may refuse it: values then live as long as the page.

const memory = new Map<string, string>()
let isEnding = false

const kept = (): Storage | null => {
  try {
    return globalThis.localStorage ?? null
  } catch {
    return null
  }
}

/** Throws as the browser does when it is full. */
export const pageStorage = {
  /** False where nothing outlives the page. */
  get isKept(): boolean {
    return kept() !== null
  },
  get length(): number {
    return kept()?.length ?? memory.size
  },
  key(index: number): string | null {
    const storage = kept()
    return storage ? storage.key(index) : ([...memory.keys()][index] ?? null)
  },
  getItem(key: string): string | null {
    const storage = kept()
    return storage ? storage.getItem(key) : (memory.get(key) ?? null)
  },
  setItem(key: string, value: string): void {
    if (isEnding) return
    const storage = kept()
    if (storage) storage.setItem(key, value)
    else memory.set(key, value)
  },
  removeItem(key: string): void {
    const storage = kept()
    if (storage) storage.removeItem(key)
    else memory.delete(key)
  },
  /**
   * The account's data is being removed and the page ends. What its parts save in their last moment, such as an unsent text, must
   * not stay behind.
   */
  endWriting(): void {
    isEnding = true
  },
  get isEnding(): boolean {
    return isEnding
  },
}
