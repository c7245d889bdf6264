import type { IncomingMessage, ServerResponse } from 'node:http'
import type { OpenSocket } from '../engine/runtime/net/socket'
import type { KeyStore } from './keys'
import type { Session } from './sessions'

export { fileKeys, type KeyStore, memoryKeys } from './keys'
export { RpcFailure, type Session } from './sessions'

export interface TransportEvents {
  /** One request of one session, carried out exactly once; what it returns goes back. Throw RpcFailure for an error answer. */
  request(session: Session, header: number, body: Uint8Array): Promise<{ header: number; body: Uint8Array }>
}

export interface TransportOptions {
  /** 0 or absent: any free port. */
  port?: number
  keys: KeyStore
  clock?: { now(): number }
  events: TransportEvents
  /** Other pages on the same port (files, payment). True when it takes the request. */
  http?: (request: IncomingMessage, response: ServerResponse) => boolean
}

export interface Transport {
  /** Where clients fetch the list of endpoints: http://127.0.0.1:PORT/ */
  readonly url: string
  /** Lower-case hexadecimal, as clients list it among their trusted keys. */
  readonly publicKey: string
  /** The sessions of one client, also those that have no connection at the moment. */
  sessionsOf(authId: bigint): Session[]
  close(): Promise<void>

  // For tests.
  /** A socket to this transport inside the process: the same frames, no network, nothing that waits for real time. */
  readonly openSocket: OpenSocket
  /** Breaks the connections of one client, or all. */
  cut(authId?: bigint): void
  /** Milliseconds by which every answer is held back. */
  delay: number
  /** Carries out the next request, then breaks the connection in place of answering. */
  loseAnswer(): void
}

export async function startTransport(_options: TransportOptions): Promise<Transport> {
  throw new Error('The transport is being built')
}
