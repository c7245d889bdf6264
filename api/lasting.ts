import { pageStorage } from './page-storage'

// Almost all that is stored here can be had from the service again, and goes when the storage has to be emptied. What must stay says so
// where its name is defined: `const KEY = lasting('unsent', 'wallet-payments')`. Then it outlives a crash, too (`second-copy.ts`).

/**
 * How long it stays.
 * - `device`: for whoever uses this device, also after the account has gone.
 * - `account`: until its person signs out, since nobody else has it.
 * - `unsent`: likewise, and it still has to reach the service. Whoever signs out before that is asked.
 */
export type Lifetime = 'device' | 'account' | 'unsent'

const NAMES = 'lasting-names'

/** The storage may be emptied before the file that defines a name is loaded, so the names are stored, too. */
const lifetimes = new Map<string, Lifetime>([[NAMES, 'device'], ...storedNames()])

function storedNames(): [string, Lifetime][] {
  try {
    return Object.entries(JSON.parse(pageStorage.getItem(NAMES) ?? '{}') as Record<string, Lifetime>)
  } catch (error) {
    console.warn('The names of what must stay are unreadable', error)
    return []
  }
}

/** Preferences of the engine stand under this prefix. */
const bare = (key: string): string => key.replace(/^prefs_/, '')

/**
 * Says how long an entry of the page's storage, a preference or a database stays, and gives its name back. A name that ends in a space or
 * in "_" stands for all that begin with it.
 */
export function lasting<Name extends string>(lifetime: Lifetime, name: Name): Name {
  if (lifetimes.get(bare(name)) === lifetime) return name
  lifetimes.set(bare(name), lifetime)
  try {
    pageStorage.setItem(NAMES, JSON.stringify(Object.fromEntries(lifetimes)))
  } catch (error) {
    console.warn('The names of what must stay are not stored', error)
  }
  return name
}

const isStart = (name: string): boolean => name.endsWith(' ') || name.endsWith('_')

/** Null for what the service can give again. */
export function lifetimeOf(key: string): Lifetime | null {
  const name = bare(key)
  const known = lifetimes.get(name)
  if (known) return known
  for (const [start, lifetime] of lifetimes) if (isStart(start) && name.startsWith(start)) return lifetime
  return null
}

/** Whether it outlives an emptied storage; where the account goes, too, only what belongs to the device does. */
export const isLasting = (key: string, isSignedOut: boolean): boolean =>
  isSignedOut ? lifetimeOf(key) === 'device' : lifetimeOf(key) !== null

type Entries = Pick<Storage, 'length' | 'key' | 'getItem' | 'removeItem'>

export const keysOf = (storage: Entries): string[] => Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')

/** Whether something here still has to reach the service. */
export const hasUnsent = (storage: Entries = pageStorage): boolean =>
  keysOf(storage).some((key) => lifetimeOf(key) === 'unsent' && Boolean(storage.getItem(key)))
