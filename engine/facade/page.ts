import { isLasting, keysOf, lasting } from '../../api/lasting'
import { LOGIN, storedUid } from '../../api/login'
import { forgetRefused, hasRefused } from '../../api/refused'
import { endAccount } from '../../api/second-copy'
import { isUsable } from '../modules/storage/storage-module'
import { logWarning } from '../runtime/log'
import { fetchText } from '../runtime/net/network'
import { canOpenFromPage, openPageSocket } from '../runtime/net/page-socket'
import { JsPreferencesStorage } from '../runtime/storage/preferences'
import { emptyInterface } from '../runtime/storage/provider'
import { Store } from '../runtime/storage/store'
import { pageSurroundings as pageBasics } from '../runtime/surroundings'
import { playToneInPage } from './call-events'
import { findHost } from './host'
import type { Surroundings } from './messenger'
import { pageNotifications } from './notifications'
import { resizeImageThumb } from './pictures'

const DELETE_WITHIN_MS = 5000
/** Set while databases are being deleted: a page that is closed meanwhile finishes it at its next start. */
const WIPING = lasting('device', 'tech_wiping')
/** Somebody else is logged in by now: of the last account nothing stays. */
const ALL = 'all'

/** The page around the engine. `prepare` comes before the start: nothing is left then that is to be gone. */
export function pageSurroundings(): Surroundings & { prepare(): Promise<void> } {
  const basics = pageBasics()
  const { storage } = basics
  const systemNotifications = pageNotifications()
  const deleteDatabases = async (isSignedOut = false) => {
    if (isSignedOut) systemNotifications?.withdraw()
    try {
      storage.setItem(WIPING, 'true')
    } catch (failure) {
      logWarning('Storage', String(failure))
    }
    const isDone = await deleteAll(isSignedOut)
    // Last, since the page may write meanwhile: conversations that count as loaded would stay empty for good.
    emptyInterface(storage, isSignedOut)
    if (isDone) storage.removeItem(WIPING)
    return isDone
  }
  return {
    surroundings: basics,
    openSocket: openPageSocket,
    canOpen: canOpenFromPage,
    fetchText,
    fetch: (...request) => fetch(...request),
    restart: (goesOnWith) => {
      const done = [deleteDatabases(goesOnWith !== 'same login'), goesOnWith === 'no login' && endAccount()]
      if (goesOnWith === 'other login') storage.setItem(WIPING, ALL)
      void Promise.all(done).finally(() => location.reload())
    },
    host: findHost(),
    readPicture: resizeImageThumb,
    playTone: playToneInPage,
    systemNotifications,
    page: window,
    deleteDatabases: async () => void (await deleteDatabases()),
    prepare: async () => {
      // Also where the login was lost alone, as by a damaged profile: the next person would read what the databases hold.
      const preferences = new JsPreferencesStorage(new Store(storage))
      const isLoggedOut = ![LOGIN.isLoggedIn, LOGIN.isForgotten].some((name) => preferences.getBool(name, false))
      // The page went while somebody signed out.
      if (isLoggedOut && storedUid()) for (const key of keysOf(storage)) if (!isLasting(key, true)) storage.removeItem(key)
      if (!isLoggedOut && storage.getItem(WIPING) === null && isUsable(preferences)) return
      // Of whoever is logged in stays what only this device has, whatever was begun before.
      const isOthers = storage.getItem(WIPING) === ALL
      const isDone = await deleteDatabases(isLoggedOut || isOthers)
      if (isDone !== false || !(isLoggedOut || isOthers)) return
      if (isOthers) storage.setItem(WIPING, ALL)
      throw new Error("What the last account has left can't be deleted")
    },
  }
}

/** Whether all are gone that don't stay; null where the browser has no databases. One that another tab holds open isn't waited for. */
async function deleteAll(isSignedOut: boolean): Promise<boolean | null> {
  const late = new Promise<false>((resolve) => setTimeout(resolve, DELETE_WITHIN_MS, false))
  try {
    const databases = await Promise.race([late, indexedDB.databases()])
    if (!databases) return false
    const remove = (name: string) => (!isSignedOut && hasRefused(name) ? deleteAllButRefused(name) : deleteOne(name))
    const gone = databases.map(({ name }) => !name || isLasting(name, isSignedOut) || remove(name))
    return await Promise.race([late, Promise.all(gone).then((done) => done.every(Boolean))])
  } catch (failure) {
    logWarning('Storage', String(failure))
    return null
  }
}

async function deleteAllButRefused(name: string): Promise<boolean> {
  const refused = await refusedIn(name).catch((failure) => {
    logWarning('Storage', String(failure))
    return false
  })
  if (refused) return true
  forgetRefused(name)
  return deleteOne(name)
}

/** Whether there are any; then all else is gone. */
const refusedIn = (name: string): Promise<boolean> =>
  new Promise((resolve, reject) => {
    const opening = indexedDB.open(name)
    opening.onerror = () => reject(opening.error)
    opening.onsuccess = () => {
      const database = opening.result
      const end = (isKept: boolean) => {
        database.close()
        resolve(isKept)
      }
      if (!database.objectStoreNames.contains('messages')) return end(false)
      const tables = [...database.objectStoreNames]
      const transaction = database.transaction(tables, 'readwrite')
      const reading = transaction.objectStore('messages').getAll()
      let isKept = false
      reading.onsuccess = () => {
        const refused = reading.result.filter(({ state }) => state === 'error')
        isKept = refused.length > 0
        if (!isKept) return
        for (const table of tables) transaction.objectStore(table).clear()
        for (const row of refused) transaction.objectStore('messages').put(row)
      }
      transaction.oncomplete = () => end(isKept)
      transaction.onabort = () => end(false)
    }
  })

const deleteOne = (name: string): Promise<boolean> =>
  new Promise((resolve) => {
    const request = indexedDB.deleteDatabase(name)
    request.onsuccess = () => resolve(true)
    request.onerror = () => resolve(false)
  })
