// The browser's key-value storage may be full, switched off or hold what an older version wrote. Reading then gives nothing and
// writing is skipped with a line in the log: neither may stop the program.

const storage = (): Storage | undefined => {
  try {
    return globalThis.localStorage
  } catch {
    return undefined // refused by the browser's settings
  }
}

export function readStored(key: string): string | null {
  try {
    return storage()?.getItem(key) ?? null
  } catch (error) {
    console.warn(`"${key}" can't be read`, error)
    return null
  }
}

/** Whether the value was stored. */
export function writeStored(key: string, value: string): boolean {
  try {
    storage()?.setItem(key, value)
    return true
  } catch (error) {
    console.warn(`"${key}" can't be stored`, error)
    return false
  }
}

export function removeStored(key: string): void {
  try {
    storage()?.removeItem(key)
  } catch (error) {
    console.warn(`"${key}" can't be removed`, error)
  }
}

/** The stored JSON value; the fallback when there is none or it can't be read. */
export function readStoredJson<Value>(key: string, fallback: Value): Value {
  const text = readStored(key)
  if (!text) return fallback
  try {
    return JSON.parse(text) as Value
  } catch (error) {
    console.warn(`"${key}" holds no JSON`, error)
    return fallback
  }
}

/** A value that outlives the page: what is stored now, and a way to store another. */
export const persistedValue = <Value>(key: string, fallback: Value) => ({
  defaultValue: readStoredJson(key, fallback),
  setValue(value: Value): Value {
    writeStored(key, JSON.stringify(value))
    return value
  },
})
