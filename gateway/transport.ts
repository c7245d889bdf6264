import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import type { OpenSocket } from '../engine/runtime/net/socket'
import { MAX_VALUE_BYTES } from '../engine/schema/binary'
import { acceptConnection, type GatewayConnection } from './connection'
import { answerExchange } from './exchange'
import { type KeyStore, serverKey } from './keys'
import { GatewaySession, type Session, type SessionOwner } from './sessions'
import { isFromPage, namesThisMachine } from './visitors'

export { type KeyStore, memoryKeys } from './keys'
export { RpcFailure, type Session } from './sessions'

export interface TransportEvents {
  /** One request of one session, carried out exactly once; what it returns goes back. Throw RpcFailure for an error answer. */
  request(session: Session, header: number, body: Uint8Array): Promise<{ header: number; body: Uint8Array }>
}

export interface TransportOptions {
  /** 0 or absent: any free port. */
  port?: number
  keys: KeyStore
  /** `after` lets `delay` run on a test's clock too. */
  clock?: { now(): number; after?(ms: number, run: () => void): () => void }
  events: TransportEvents
  /** Other pages on the same port (files, payment). True when it takes the request. */
  http?: (request: IncomingMessage, response: ServerResponse) => boolean
  /** Address of the only page that may connect; absent: any page on this machine. */
  page?: string | undefined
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

/** Closed sessions to keep for one client. Every reload of its page leaves one behind. */
const CLOSED_SESSIONS = 10
/** A living client says something every five minutes. */
const SILENCE_MS = 11 * 60_000

export async function startTransport(options: TransportOptions): Promise<Transport> {
  const { keys, events } = options
  const clock = options.clock ?? { now: () => Date.now() }
  const key = serverKey(keys.seed)
  const sessions = new Map<bigint, Map<bigint, GatewaySession>>()
  const connections = new Set<GatewayConnection>()
  let answersToLose = 0

  const owner: SessionOwner = {
    request: (session, header, body) => events.request(session, header, body),
    release(session, send) {
      if (answersToLose > 0) {
        answersToLose--
        session.cut()
      } else if (transport.delay === 0) send()
      else if (clock.after) clock.after(transport.delay, send)
      else setTimeout(send, transport.delay)
    },
  }

  function sessionOf(authId: bigint, id: bigint): GatewaySession {
    const known = sessions.get(authId) ?? new Map<bigint, GatewaySession>()
    sessions.set(authId, known)
    let session = known.get(id)
    if (!session) {
      // A recording that is played again must not push out the sessions that people had.
      const closed = [...known.values()]
        .filter(({ isOpen }) => !isOpen)
        .sort((a, b) => Number(b.isKnown) - Number(a.isKnown) || b.lastSeen - a.lastSeen)
      for (const old of closed.slice(CLOSED_SESSIONS - 1)) known.delete(old.id)
      session = new GatewaySession(authId, id, owner, clock)
      known.set(id, session)
    }
    return session
  }

  const exchange = answerExchange(key, keys)
  const accept = (socket: { send(bytes: Uint8Array): void; close(): void }) => {
    const connection = acceptConnection(socket, {
      masterKey: (authId) => keys.masterKey(authId),
      sessionOf,
      exchange,
      closed: () => connections.delete(connection),
    })
    connections.add(connection)
    return connection
  }

  const server = createServer((request, response) => {
    if (!namesThisMachine(request)) return response.writeHead(421).end()
    if (options.http?.(request, response)) return
    response.setHeader('Access-Control-Allow-Origin', '*')
    if (request.url !== '/') return response.writeHead(404).end()
    // Named as the client named this place, so that it works through forwarded ports.
    const host = /^[\w.-]+(:\d+)?$/.exec(request.headers.host ?? '')?.[0] ?? `127.0.0.1:${port}`
    response.setHeader('Content-Type', 'application/json')
    response.end(JSON.stringify({ tcp: [], webSocket: [`ws://${host}`] }))
  })
  const sockets = new WebSocketServer({
    server,
    path: '/',
    maxPayload: MAX_VALUE_BYTES + 64,
    perMessageDeflate: false,
    verifyClient: ({ req }: { req: IncomingMessage }) => namesThisMachine(req) && isFromPage(req, options.page),
  })
  sockets.on('connection', (socket, request) => {
    const connection = accept({ send: (bytes) => socket.send(bytes), close: () => socket.terminate() })
    request.socket.setTimeout(SILENCE_MS, () => socket.terminate())
    socket.on('message', (data, isBinary) => {
      // `ws` hands binary messages over as a Buffer unless told otherwise; what reads them expects slices to be copies.
      if (isBinary) connection.received(new Uint8Array(data as Buffer))
      else socket.terminate()
    })
    socket.on('close', () => connection.close())
    socket.on('error', () => connection.close())
  })

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(options.port ?? 0, '127.0.0.1', resolve)
  })
  const { port } = server.address() as AddressInfo

  const transport: Transport = {
    url: `http://127.0.0.1:${port}/`,
    publicKey: Buffer.from(key.publicKey).toString('hex'),
    sessionsOf: (authId) => [...(sessions.get(authId)?.values() ?? [])],
    async close() {
      for (const connection of [...connections]) connection.close()
      sockets.close()
      server.closeAllConnections()
      await new Promise<void>((resolve) => server.close(() => resolve()))
    },
    openSocket(_address, client) {
      let isOpen = true
      const end = () => {
        if (!isOpen) return
        isOpen = false
        queueMicrotask(() => client.closed())
      }
      const connection = accept({
        send: (bytes) => queueMicrotask(() => isOpen && client.received(bytes)),
        close: end,
      })
      queueMicrotask(() => isOpen && client.opened())
      return {
        send: (bytes) => queueMicrotask(() => isOpen && connection.received(bytes)),
        close() {
          end()
          connection.close()
        },
      }
    },
    cut(authId) {
      for (const connection of [...connections]) if (authId === undefined || connection.authId === authId) connection.close()
    },
    delay: 0,
    loseAnswer() {
      answersToLose++
    },
  }
  return transport
}
