import { pageStorage } from '../../api/page-storage'

// The browser's key-value storage may be full, switched off or hold what an older version wrote. Reading then gives nothing and
// writing is skipped with a line in the log: neither may stop the program.

export function readStored(key: string): string | null {
  try {
    return pageStorage.getItem(key)
  } catch (error) {
    console.warn(`"${key}" can't be read`, error)
    return null
  }
}

/** Whether the value was stored, and will be there after a reload. */
export function writeStored(key: string, value: string): boolean {
  try {
    pageStorage.setItem(key, value)
    return pageStorage.isKept
  } catch (error) {
    console.warn(`"${key}" can't be stored`, error)
    return false
  }
}

export function removeStored(key: string): void {
  try {
    pageStorage.removeItem(key)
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
