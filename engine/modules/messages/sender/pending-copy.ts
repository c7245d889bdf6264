import { Dexie, type Table } from 'dexie'
import { lasting } from '../../../../api/lasting'
import { logError } from '../../../runtime/log'

const NAME = lasting('unsent', 'outbox')
/** Larger ones would fill the disk. */
const LARGEST_KEPT = 100 * 2 ** 20

/**
 * A second copy of the messages that wait to be sent. The browser writes its `localStorage` to disk some seconds late, so a message written
 * just before a crash is only here.
 */
export interface PendingCopy {
  read(): Promise<Uint8Array | null>
  write(data: Uint8Array): void
  /** A file that has yet to be uploaded: the browser itself lends it only for as long as the page is open. */
  keepFile(address: string, file: File): void
  findFile(address: string): Promise<File | null>
  dropFile(address: string): void
  /** Drops what an earlier run had no time for. */
  dropOtherFiles(addresses: readonly string[]): void
}

/** Each account has its own copy: after another login nothing of the last account is sent. */
export function databasePendingCopy(uid: number): PendingCopy {
  const database = new Dexie(NAME)
  database.version(2).stores({ outbox: '&uid', files: '&address' })
  const table: Table<{ uid: number; data: Uint8Array }, number> = database.table('outbox')
  const files: Table<{ address: string; file: File }, string> = database.table('files')
  let last: Promise<unknown> = Promise.resolve()
  const next = async <T>(work: () => PromiseLike<T>): Promise<T | null> => {
    const done = last.then(work).catch((failure) => {
      logError('SenderActor', failure)
      return null
    })
    last = done
    return done
  }
  return {
    read: async () => (await next(() => table.get(uid)))?.data ?? null,
    write: (data) => void next(() => table.put({ uid, data })),
    keepFile: (address, file) => void (file.size <= LARGEST_KEPT && next(() => files.put({ address, file }))),
    findFile: async (address) => (await next(() => files.get(address)))?.file ?? null,
    dropFile: (address) => void next(() => files.delete(address)),
    dropOtherFiles: (addresses) => void next(() => files.where('address').noneOf(addresses).delete()),
  }
}
