import { Dexie, type Table } from 'dexie'
import { logError } from '../../../runtime/log'

/**
 * A second copy of the messages that wait to be sent. The browser writes its `localStorage` to disk some seconds late, so a message written
 * just before a crash is only here.
 */
export interface PendingCopy {
  read(): Promise<Uint8Array | null>
  write(data: Uint8Array): void
}

/** Each account has its own copy: after another login nothing of the last account is sent. */
export function databasePendingCopy(uid: number): PendingCopy {
  const database = new Dexie('outbox')
  database.version(1).stores({ outbox: '&uid' })
  const table: Table<{ uid: number; data: Uint8Array }, number> = database.table('outbox')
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
  }
}
