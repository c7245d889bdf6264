import { Dexie, type Table } from 'dexie'
import { lasting } from '../../../../api/lasting'
import { LARGEST_KEPT_FILE } from '../../../../api/limits'
import { readFile, type StoredFile, storeFile } from '../../../../api/stored-file'
import { logError } from '../../../runtime/log'

const NAME = lasting('unsent', 'outbox')

/** Within this a page that somebody loads anew has gone. */
const GOING_MS = 1000

/** Files that have yet to be uploaded: the browser itself lends them only for as long as the page is open. */
export interface FileCopies {
  /** Resolves once it is there, or can't be. */
  keep(address: string, file: File): Promise<unknown>
  find(address: string): Promise<File | null>
  drop(address: string): void
  /** Drops what an earlier run had no time for. */
  dropOthers(addresses: readonly string[]): void
}

export function databaseFileCopies(): FileCopies {
  const database = new Dexie(NAME)
  database.version(2).stores({ outbox: '&uid', files: '&address' })
  database.version(3).stores({ outbox: null })
  const files: Table<{ address: string } & StoredFile, string> = database.table('files')
  let last: Promise<unknown> = Promise.resolve()
  const next = async <T>(work: () => PromiseLike<T>): Promise<T | null> => {
    const done = last.then(work).catch((failure) => {
      logError('SenderActor', failure)
      return null
    })
    last = done
    return done
  }
  const put = async (address: string, file: File) => {
    try {
      await storeFile(file, (stored) => files.put({ address, ...stored }))
    } catch (failure) {
      // Safari reads no file for a page that is about to go. Then it must not be sent from here: it is still in its dialog.
      if ((failure as Error).name === 'NotReadableError') await new Promise((later) => setTimeout(later, GOING_MS))
      throw failure
    }
  }
  const kept = new Map<string, Promise<unknown>>()
  return {
    keep(address, file) {
      const known = kept.get(address)
      if (known || file.size > LARGEST_KEPT_FILE) return known ?? Promise.resolve()
      const copied = next(() => put(address, file))
      kept.set(address, copied)
      return copied
    },
    find: async (address) => {
      const copy = await next(() => files.get(address))
      return copy ? readFile(copy) : null
    },
    drop(address) {
      kept.delete(address)
      void next(() => files.delete(address))
    },
    dropOthers: (addresses) => void next(() => files.where('address').noneOf(addresses).delete()),
  }
}
