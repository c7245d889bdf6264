import { isLasting, keysOf, lasting, lifetimeOf } from './lasting'
import { LOGIN, storedUid } from './login'
import { followStorage, pageStorage } from './page-storage'

// The browser writes its key-value storage to the disk up to a minute late, a database at once. So all that exists nowhere else has a
// second copy in a database: after a crash or a dead battery the next start takes from there what the storage has lost.

/** Emptied when somebody signs out, but never deleted: it knows then that nobody is logged in. */
const NAME = lasting('device', 'second-copy')
const TABLE = 'entries'
/** The latest change, written with each one: what the copy has from later, the storage has lost. */
const LATEST = lasting('device', 'latest-change')
const READ_WITHIN = 3000
/**
 * Nobody waits longer for a browser that doesn't answer. Where the login itself may be lost all of it is given: without the copy everything
 * that the person has would be deleted as somebody else's.
 */
const ANSWER_WITHIN = 15_000
/** What is large and changes all the time isn't copied each time: a copy rests a millisecond for so many characters. */
const PER_MS = 1000
const LONGEST_REST = 1000
/** By then the browser has long written its storage. */
const DAY = 86_400_000

interface Entry {
  key: string
  /** Null for what was removed. */
  value: string | null
  at: number
  /** Nobody else gets it back. */
  uid?: string
}

let opened: Promise<IDBDatabase> | null = null

const open = (): Promise<IDBDatabase> =>
  new Promise((resolve, reject) => {
    const request = indexedDB.open(NAME, 1)
    request.onupgradeneeded = () => request.result.createObjectStore(TABLE, { keyPath: 'key' })
    request.onerror = () => reject(request.error)
    request.onsuccess = () => {
      // Whoever deletes it waits for nobody.
      request.result.onversionchange = () => {
        request.result.close()
        opened = null
      }
      resolve(request.result)
    }
  })

const inTime = <Value>(answer: Promise<Value>): Promise<Value> =>
  new Promise((resolve, reject) => {
    const late = setTimeout(reject, ANSWER_WITHIN, new Error('The databases do not answer'))
    answer.then(resolve, reject).finally(() => clearTimeout(late))
  })

/** Resolves with what the last request gives. */
async function inTable<Value>(
  mode: IDBTransactionMode,
  ask: (table: IDBObjectStore) => readonly IDBRequest<Value>[],
  durability: IDBTransactionDurability = 'relaxed',
) {
  opened ??= open()
  const work = (database: IDBDatabase) =>
    new Promise<Value | undefined>((resolve, reject) => {
      const transaction = database.transaction(TABLE, mode, { durability })
      const requests = ask(transaction.objectStore(TABLE))
      transaction.oncomplete = () => resolve(requests.at(-1)?.result)
      transaction.onabort = () => reject(transaction.error)
      // Not left to a page that may be gone by then.
      if (mode === 'readwrite') transaction.commit()
    })
  try {
    return await inTime(opened.then(work))
  } catch (error) {
    opened = null
    throw error
  }
}

const waiting = new Map<string, Entry>()
let last: Promise<void> = Promise.resolve()
let rested = last
let tellUnsafe = () => {}

const isCopied = (key: string): boolean => ['account', 'unsent'].includes(lifetimeOf(key) ?? '')

/** Later than all before it, also where somebody has put the clock back since. */
function nextMoment(): number {
  const at = Math.max(Date.now(), Number(pageStorage.getItem(LATEST)) + 1)
  store(LATEST, String(at))
  return at
}

function store(key: string, value: string): void {
  try {
    pageStorage.setItem(key, value)
  } catch (error) {
    console.warn(`There is no room for "${key}"`, error)
  }
}

function note(key: string, value: string | null, isStored = true): void {
  if (!isCopied(key)) return
  // What the storage has no room for is in the copy alone, however much else is stored later.
  waiting.set(key, { key, value, at: isStored ? nextMoment() : Number.POSITIVE_INFINITY })
  void whenCopied()
}

async function copy(): Promise<void> {
  await rested
  const entries = [...waiting.values()]
  if (entries.length === 0 || pageStorage.isEnding) return
  waiting.clear()
  const uid = storedUid()
  const characters = entries.reduce((sum, { value }) => sum + (value?.length ?? 0), 0)
  rested = new Promise((resolve) => setTimeout(resolve, Math.min(characters / PER_MS, LONGEST_REST)))
  // What counts as saved outlives an empty battery, too. Drafts change with each key, and aren't worth that.
  const isSaved = entries.some(({ key, value }) => value && lifetimeOf(key) === 'unsent')
  try {
    await inTable('readwrite', (table) => entries.map((entry) => table.put({ ...entry, uid })), isSaved ? 'strict' : 'relaxed')
  } catch (error) {
    console.warn('What waits to be sent has no second copy', error)
    if (isSaved) tellUnsafe()
    // The next change takes them along.
    for (const entry of entries) if (!waiting.has(entry.key)) waiting.set(entry.key, entry)
  }
}

/** Resolves once all that was stored until now is on the disk, or can't be written there. */
export function whenCopied(): Promise<void> {
  last = last.then(copy)
  return last
}

/**
 * Somebody signs out, and the page is about to end: what it still stores is not kept. Resolves once a crash can't bring the login back,
 * though the browser may not have written yet that it is gone from the storage.
 */
export function endAccount(): Promise<void> {
  pageStorage.endWriting()
  // The storage doesn't learn of this moment, so the next start goes by the copy.
  const signedOut: Entry = { key: `prefs_${LOGIN.uid}`, value: null, at: nextMoment(), uid: '' }
  const replaceAll = (table: IDBObjectStore) => {
    table.clear()
    return [table.put(signedOut)]
  }
  return inTable('readwrite', replaceAll, 'strict').then(
    () => {},
    (error) => console.warn('After a crash the login may be back', error),
  )
}

async function readCopy(): Promise<readonly Entry[]> {
  // A first visitor has lost nothing, and making a database can take seconds.
  if (!storedUid() && !(await inTime(indexedDB.databases())).some(({ name }) => name === NAME)) return []
  return (await inTable<Entry[]>('readonly', (table) => [table.getAll()])) ?? []
}

/**
 * Gives the storage back what it has lost. Nobody may have read it before, and no other tab write there. `onUnsafe` hears when something
 * was saved from now on that a crash would take. Where the databases answer too late and something was lost, `startAnew` is called: the next
 * start finds it.
 */
export async function takeBackLost(onUnsafe = tellUnsafe, startAnew = () => {}): Promise<void> {
  tellUnsafe = onUnsafe
  const late = new Promise<'late'>((resolve) => storedUid() && setTimeout(resolve, READ_WITHIN, 'late'))
  const reading = readCopy()
  const onFailure = (error: unknown) => console.warn('What the storage may have lost can not be read', error)
  const stored = await Promise.race([late, reading]).catch(onFailure)
  if (!stored) return followStorage(note)
  if (stored !== 'late') return compare(stored)
  // By then the page has read its storage. What that has lost the next start gives back, over all that is stored until then.
  const isWhole = ({ at }: Entry) => at <= Number(pageStorage.getItem(LATEST))
  void reading.then((entries) => (entries.every(isWhole) ? compare(entries) : startAnew())).catch(onFailure)
}

/**
 * Makes storage and copy the same, and keeps them so from now on.
 *
 * | An entry of the copy is           | What counts                                  |
 * | --------------------------------- | -------------------------------------------- |
 * | the login, later than the storage | the copy; the rest of the storage goes first |
 * | another, later than the storage   | the copy                                     |
 * | not later                         | the storage, which gets a new copy           |
 * | one that a full storage refused   | the copy, always                             |
 * | another person's                  | neither                                      |
 */
function compare(stored: readonly Entry[]): void {
  followStorage(note)
  const latest = Number(pageStorage.getItem(LATEST))
  const login = stored.find(({ key }) => key === `prefs_${LOGIN.uid}`)
  const isBefore = login !== undefined && login.at > latest
  // The storage has lost the last login or sign-out. All else that it holds is from before that.
  if (isBefore) for (const key of keysOf(pageStorage)) if (!isLasting(key, true)) pageStorage.removeItem(key)
  const uid = isBefore ? login.uid : storedUid()
  const isWanted = (entry: Entry) => entry.uid === uid && (entry.value !== null || entry.at > latest - DAY)
  const copied = new Map(stored.filter(isWanted).map((entry) => [entry.key, entry]))
  const rest = stored.filter((entry) => !isWanted(entry))
  if (rest.length > 0) void inTable('readwrite', (table) => rest.map(({ key }) => table.delete(key))).catch(() => {})
  // What is there without a copy needs one.
  for (const key of new Set([...copied.keys(), ...keysOf(pageStorage).filter(isCopied)])) {
    const there = pageStorage.getItem(key)
    const { value = null, at = 0 } = copied.get(key) ?? {}
    if (value === there) continue
    // An emptied storage says nothing of what is newer.
    if (!isBefore && at <= latest)
      note(key, there) // a page that ended had no time for the copy
    else if (value === null) pageStorage.removeItem(key)
    else store(key, value)
  }
}
