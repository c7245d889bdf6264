import { pageStorage } from '../../api/page-storage'
import { logWarning } from '../runtime/log'
import { fetchText } from '../runtime/net/network'
import { canOpenFromPage, openPageSocket } from '../runtime/net/page-socket'
import { pageSurroundings as pageBasics } from '../runtime/surroundings'
import { playToneInPage } from './call-events'
import { findHost } from './host'
import type { Surroundings } from './messenger'
import { pageNotifications } from './notifications'
import { resizeImageThumb } from './pictures'

const DELETE_WITHIN_MS = 5000
/** Set while databases are being deleted: a page that is closed meanwhile finishes it at its next start. Says whether all go. */
const WIPING = 'tech_wiping'
/** Own messages that wait, and their files: they are nowhere else, and go with the account alone. */
const UNSENT = 'outbox'
/** Where the interface notes which conversations its databases hold. */
const LOADED = 'dialogs-status-data'

/** The page around the engine. */
export function pageSurroundings(): Surroundings & { finishWipe(): Promise<void> } {
  const basics = pageBasics()
  const { storage } = basics
  const deleteDatabases = async (isAll = false) => {
    try {
      storage.setItem(WIPING, String(isAll))
    } catch (failure) {
      logWarning('Storage', String(failure))
    }
    const isDone = await deleteAll(isAll)
    // Last, since the page may write it meanwhile: conversations that count as loaded would stay empty for good.
    storage.removeItem(LOADED)
    if (isDone) storage.removeItem(WIPING)
  }
  return {
    surroundings: basics,
    openSocket: openPageSocket,
    canOpen: canOpenFromPage,
    fetchText,
    fetch: (...request) => fetch(...request),
    restart: (isSignedOut) => {
      void deleteDatabases(isSignedOut).finally(() => location.reload())
      if (isSignedOut) pageStorage.endWriting()
    },
    host: findHost(),
    readPicture: resizeImageThumb,
    playTone: playToneInPage,
    systemNotifications: pageNotifications(),
    page: window,
    deleteDatabases: () => deleteDatabases(),
    finishWipe: async () => {
      const begun = storage.getItem(WIPING)
      if (begun !== null) await deleteDatabases(begun === 'true')
    },
  }
}

/** Whether all are gone. One that another tab holds open isn't waited for. */
async function deleteAll(isAll: boolean): Promise<boolean> {
  const late = new Promise<false>((resolve) => setTimeout(resolve, DELETE_WITHIN_MS, false))
  const deletion = indexedDB
    .databases()
    .then((databases) => Promise.all(databases.map(({ name }) => !name || (!isAll && name === UNSENT) || deleteOne(name))))
  return Promise.race([
    late,
    deletion.then(
      (done) => done.every(Boolean),
      () => false,
    ),
  ])
}

const deleteOne = (name: string): Promise<boolean> =>
  new Promise((resolve) => {
    const request = indexedDB.deleteDatabase(name)
    request.onsuccess = () => resolve(true)
    request.onerror = () => resolve(false)
  })
