// The browser's key-value storage. Its settings may refuse it, or it may be full: values then live as long as the page.

const memory = new Map<string, string>()
let isEnding = false

const kept = (): Storage | null => {
  try {
    return globalThis.localStorage ?? null
  } catch {
    return null
  }
}

/** `value` is null for what was removed. */
type Follower = (key: string, value: string | null, isStored: boolean) => void

let follow: Follower = () => {}

/** Tells of each change from now on. */
export const followStorage = (follower: Follower): void => {
  follow = follower
}

/** Throws as the browser does when it is full. */
export const pageStorage = {
  /** False where nothing outlives the page. */
  get isKept(): boolean {
    return kept() !== null
  },
  get length(): number {
    return (kept()?.length ?? 0) + memory.size
  },
  /** One that there was no room for may come twice. */
  key(index: number): string | null {
    const stored = kept()?.length ?? 0
    return index < stored ? kept()!.key(index) : ([...memory.keys()][index - stored] ?? null)
  },
  getItem(key: string): string | null {
    return memory.get(key) ?? kept()?.getItem(key) ?? null
  },
  setItem(key: string, value: string): void {
    if (isEnding) return
    const storage = kept()
    const isRefusedAgain = memory.get(key) === value
    memory.set(key, value)
    if (!storage) return
    try {
      storage.setItem(key, value)
    } catch (error) {
      if (!isRefusedAgain) follow(key, value, false)
      throw error
    }
    memory.delete(key)
    follow(key, value, true)
  },
  removeItem(key: string): void {
    memory.delete(key)
    kept()?.removeItem(key)
    follow(key, null, true)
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
