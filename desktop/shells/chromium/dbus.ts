/*
 * Opens a socket to the session's bus, logs in with a line of text and from then on exchanges
 * binary messages. Arriving bytes gather in one buffer; each complete message is cut off its front
 * and goes to the promise that waits for it, to the signal handler or to the call handler, whose
 * result is sent back. All that is sent shares one counter of serials, by which an answer finds
 * its call. The login must be accepted before the first message, and `Hello` answered before the
 * caller gets the connection.
 */
import net from 'node:net'
import { type Message, readMessage, writeMessage } from './dbus-format'

// The desktop's message bus, as much of it as a tray icon needs: calls both ways and signals.

export type Member = readonly [where: string, name: string]

/** What a call is answered with: a signature and its values. Undefined says that there is no such member. */
export type Answer = readonly [signature: string, body: readonly unknown[]]

export interface Bus {
  /** Our own name on the bus. */
  readonly name: string
  call(to: string, path: string, member: Member, signature?: string, body?: readonly unknown[]): Promise<unknown[]>
  emit(path: string, member: Member, signature?: string, body?: readonly unknown[]): void
  close(): void
}

export interface BusEvents {
  onCall?(call: Message): Answer | undefined
  onSignal?(signal: Message): void
  onEnd?(): void
}

const DAEMON = 'org.freedesktop.DBus'
/**
 * Needs no more than `call`, because `Hello` is asked before the whole `Bus` exists.
 */
export const askDaemon = (bus: Pick<Bus, 'call'>, member: string, signature?: string, body?: readonly unknown[]): Promise<unknown[]> =>
  bus.call(DAEMON, '/org/freedesktop/DBus', [DAEMON, member], signature, body)

/** Where the session's bus listens. */
function addressOf(text: string | undefined): string {
  for (const entry of (text ?? '').split(';')) {
    const [, kind, value] = /^unix:(?:.*,)?(path|abstract)=([^,]*)/.exec(entry) ?? []
    // "unix:path=/tmp/bus,guid=1" gives "/tmp/bus". A leading zero byte is how Linux tells an
    // abstract name from a path.
    if (value) return (kind === 'abstract' ? '\0' : '') + decodeURIComponent(value)
  }
  return `/run/user/${process.getuid?.()}/bus`
}

/** Rejects where there is no bus. */
export async function connectBus(events: BusEvents = {}, address = process.env.DBUS_SESSION_BUS_ADDRESS): Promise<Bus> {
  const socket = net.connect(addressOf(address))
  const waiting = new Map<number, { done(body: unknown[]): void; fail(error: Error): void }>()
  let serial = 0
  let received: Buffer = Buffer.alloc(0)
  let greeted: (() => void) | undefined

  const send = (message: Omit<Message, 'serial' | 'body'> & { body?: readonly unknown[] }): number => {
    const id = ++serial
    const { signature, body = [], ...rest } = message
    if (!socket.destroyed) socket.write(writeMessage({ ...rest, serial: id, body: [...body], ...(signature && { signature }) }))
    return id
  }

  const take = (message: Message) => {
    const asked = message.answers === undefined ? undefined : waiting.get(message.answers)
    // Removed at once, so a second answer to the same call finds nobody and is dropped.
    if (message.answers !== undefined) waiting.delete(message.answers)
    if (message.type === 'answer') asked?.done(message.body)
    else if (message.type === 'error') asked?.fail(new Error(`${message.error}: ${message.body[0] ?? ''}`))
    else if (message.type === 'signal') events.onSignal?.(message)
    else {
      const reply = { answers: message.serial, ...(message.from && { to: message.from }) }
      const answer = events.onCall?.(message)
      if (answer) send({ type: 'answer', ...reply, signature: answer[0], body: answer[1] })
      else send({ type: 'error', ...reply, error: `${DAEMON}.Error.UnknownMethod` })
    }
  }

  const opened = new Promise<void>((done, fail) => {
    greeted = done
    socket.on('error', fail)
    socket.on('close', () => {
      const error = new Error('The connection to the bus has ended')
      // Rejects `opened` if the login was still going on; later, or after an error, that promise
      // has settled and this changes nothing.
      fail(error)
      for (const { fail } of waiting.values()) fail(error)
      waiting.clear()
      events.onEnd?.()
    })
  })
  socket.on('data', (chunk) => {
    received = Buffer.concat([received, chunk])
    if (greeted) {
      const end = received.indexOf('\r\n')
      if (end < 0) return
      if (!received.toString('latin1', 0, end).startsWith('OK ')) return socket.destroy()
      // What follows the line already belongs to messages and stays for the loop below.
      received = received.subarray(end + 2)
      socket.write('BEGIN\r\n')
      greeted()
      greeted = undefined
    }
    try {
      // A chunk may hold several messages or a part of one, which waits for the next chunk. A
      // handler that throws inside `take` ends the connection too.
      for (let next = readMessage(received); next; next = readMessage(received)) {
        received = received.subarray(next.length)
        take(next.message)
      }
    } catch (error) {
      console.error('The bus sent something that cannot be read', error)
      socket.destroy()
    }
  })
  // The user's id goes as the hex of its decimal digits: 1000 becomes 31303030.
  socket.write(`\0AUTH EXTERNAL ${Buffer.from(String(process.getuid?.() ?? '')).toString('hex')}\r\n`)
  await opened

  const call: Bus['call'] = (to, path, [iface, member], signature, body) =>
    new Promise((done, fail) => {
      if (socket.destroyed) return fail(new Error('The connection to the bus has ended'))
      const id = send({ type: 'call', to, path, interface: iface, member, ...(signature && { signature }), ...(body && { body }) })
      // The answer comes in a later event, so this is in time. If `send` throws over a value, the
      // promise rejects and no entry stays behind.
      waiting.set(id, { done, fail })
    })
  const [name] = await askDaemon({ call }, 'Hello')
  return {
    name: name as string,
    call,
    emit: (path, [iface, member], signature, body) =>
      void send({ type: 'signal', path, interface: iface, member, ...(signature && { signature }), ...(body && { body }) }),
    close: () => socket.end(),
  }
}
