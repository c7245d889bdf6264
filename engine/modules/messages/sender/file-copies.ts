import { Dexie, type Table } from 'dexie'
import { lasting } from '../../../../api/lasting'
import { LARGEST_KEPT_FILE } from '../../../../api/limits'
import { readFile, type StoredFile, storeFile } from '../../../../api/stored-file'
import { logError } from '../../../runtime/log'

const NAME = lasting('unsent', 'outbox')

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
  const put = (address: string, file: File) => storeFile(file, (stored) => files.put({ address, ...stored }))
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
