import { randomBytes } from 'node:crypto'
import type { Calls } from './calls'
import type { Outbox } from './changes'
import type { FileBox } from './files'
import type { Presence } from './presence'
import { RpcFailure, type Session } from './sessions'
import type { Store } from './store'

/** What every part of the gateway works with. */
export interface Service {
  readonly store: Store
  readonly outbox: Outbox
  readonly files: FileBox
  readonly presence: Presence
  readonly calls: Calls
  readonly settings: Settings
  now(): number
  /** Where pages and files of the gateway are served, without a slash at the end. */
  address(): string
  /** The sessions of one client. */
  sessionsOf(auth: bigint): Session[]
}

export interface Settings {
  /** The code that logs everybody in. */
  loginCode: string
  /** The JSON text of the brand's limits, which clients ask for before anything else. */
  brand: string
  /** What invite links begin with. */
  joinEndpoint(address: string): string
  /** The page that people use: a browser that follows such a link goes on to it. */
  page?: string | undefined
}

/** One request: who asks, and on which session. */
export interface Context {
  readonly service: Service
  readonly store: Store
  readonly me: number
  readonly login: number
  readonly session: Session
}

/** A request of a client that is not logged in yet. */
export interface Visitor {
  readonly service: Service
  readonly session: Session
}

/** Ends a request with an error; nothing that it did remains. */
export const refuse = (tag: string, text = '', code = 400): never => {
  throw new RpcFailure(code, tag, text)
}

/** Ids of 64 bits that nobody guesses. */
export function randomLong(): bigint {
  const value = randomBytes(8).readBigUInt64BE() >> 1n
  return value > 1000n ? value : randomLong()
}
export const randomToken = (bytes = 24): string => randomBytes(bytes).toString('base64url')

/** Bytes of long texts in one answer. */
const ROOM = 1_000_000

/** As many of these, from the first on, as fit into one answer together; one at least. */
export function fitting<T>(rows: readonly T[], size: (row: T) => number): T[] {
  let room = ROOM
  return rows.filter((row, at) => (room -= size(row)) > 0 || at === 0)
}
