import { BinaryInput, BinaryOutput, CodecException } from '../../schema/binary'
import { CommonTimer } from '../actors/timer'
import { equalBytes, sha256 } from '../crypto/mac'
import { asError, logDebug, logError, logWarning } from '../log'
import type { ConnectionEndpoint } from './endpoints'
import { decodeFrame, encodeFrame, type Frame, FrameKind, VERSIONS } from './frame'
import type { Network } from './network'
import type { ByteSocket } from './socket'

const OPENING_MS = 30_000
const HANDSHAKE_MS = 15_000
const ANSWER_MS = 30_000
const IDLE_MS = 300_000

export interface ConnectionOwner {
  /** The handshake has succeeded. */
  established(connection: Connection): void
  received(connection: Connection, bytes: Uint8Array): void
  /** Told once, whatever the reason, and never inside the call that made the connection. */
  closed(connection: Connection): void
}

type State = 'opening' | 'handshake' | 'established' | 'closed'

let lastId = 0

/** One socket with its handshake, counted frames, acknowledgements and pings. Any fault closes it for good; its owner opens another. */
export class Connection {
  readonly id = ++lastId
  private readonly tag = `Connection#${this.id}`
  private state: State = 'opening'
  private socket: ByteSocket | null = null
  private readonly challenge: Uint8Array
  private outgoing = 0
  private incoming = 0
  /** Data frames by index and pings by id that the server hasn't answered, oldest first, with the time they were sent. */
  private readonly awaited = new Map<number | bigint, number>()
  /** When the server said something last. */
  heard = 0
  /** How long the last answer took after which none was missing. */
  delay = Number.POSITIVE_INFINITY
  /** The other side has ended it, and not this one for a silence or a fault. */
  isRefused = false
  private readonly timer: CommonTimer
  /** When the timer fires. */
  private due = Number.POSITIVE_INFINITY

  constructor(
    private readonly network: Network,
    endpoint: ConnectionEndpoint,
    private readonly owner: ConnectionOwner,
  ) {
    const { random, timers } = network.surroundings
    this.challenge = random(32)
    this.timer = new CommonTimer(timers, () => this.fire())
    logDebug(this.tag, 'Starting connection')
    this.arm(OPENING_MS)
    try {
      if (endpoint.address === null) throw new Error(`Cannot connect to ${endpoint.host}: not a web socket`)
      this.socket = network.openSocket(endpoint.address, {
        opened: () => this.opened(),
        received: (bytes) => this.received(bytes),
        closed: () => {
          this.isRefused = !this.isClosed
          this.close('Received closed event')
        },
      })
    } catch (failure) {
      logError(this.tag, failure)
      timers.soon(() => this.close('it could not be opened'))
    }
  }

  get isClosed(): boolean {
    return this.state === 'closed'
  }

  /** Sends one package. */
  post(bytes: Uint8Array): void {
    if (this.state === 'established') this.send(FrameKind.data, bytes)
  }

  /** Finds out now whether the line still works. */
  ping(): void {
    if (this.state !== 'established') return
    const id = new DataView(this.network.surroundings.random(8).buffer).getBigInt64(0)
    const body = new BinaryOutput(12)
    body.writeInt32(8)
    body.writeInt64(id)
    logDebug(this.tag, `Performing ping #${id}...`)
    this.expect(id)
    this.send(FrameKind.ping, body.toByteArray())
  }

  close(reason = 'its owner needs it no longer'): void {
    if (this.state === 'closed') return
    logWarning(this.tag, `close: ${reason}`)
    if (this.state !== 'established') this.network.endpoints.tried(false)
    this.state = 'closed'
    this.timer.cancel()
    this.awaited.clear()
    this.socket?.close()
    this.owner.closed(this)
  }

  private opened(): void {
    if (this.state !== 'opening') return
    logDebug(this.tag, 'onConnected')
    logDebug(this.tag, 'Starting handshake')
    this.state = 'handshake'
    this.arm(HANDSHAKE_MS)
    const body = new BinaryOutput(40)
    for (const version of VERSIONS) body.writeByte(version)
    body.writeInt32(32)
    body.writeBytes(this.challenge)
    this.send(FrameKind.handshake, body.toByteArray())
  }

  private send(kind: number, body: Uint8Array): void {
    const index = this.outgoing++
    if (kind === FrameKind.data) this.expect(index)
    this.socket?.send(encodeFrame(index, kind, body))
  }

  private received(bytes: Uint8Array): void {
    if (this.state === 'closed') return
    try {
      this.handle(decodeFrame(bytes))
    } catch (failure) {
      this.close(asError(failure).message)
    }
  }

  private handle({ index, kind, body }: Frame) {
    if (index !== this.incoming) throw new CodecException(`Invalid package index. Expected: ${this.incoming}, got: ${index}`)
    this.incoming++
    if (kind === FrameKind.handshakeAnswer) return this.finishHandshake(new BinaryInput(body))
    if (this.state !== 'established') throw new CodecException('Package before Handshake')
    switch (kind) {
      case FrameKind.data: {
        this.hear()
        this.owner.received(this, body)
        if (this.isClosed) return
        const ack = new BinaryOutput(4)
        ack.writeInt32(index)
        return this.send(FrameKind.ack, ack.toByteArray())
      }
      case FrameKind.ping:
        this.hear()
        return this.send(FrameKind.pong, body)
      case FrameKind.pong: {
        const input = new BinaryInput(body)
        if (input.readInt32() !== 8) throw new CodecException('Incorrect pong payload size')
        const id = input.readInt64()
        logDebug(this.tag, `Received pong #${id}...`)
        return this.answered(id)
      }
      case FrameKind.ack:
        return this.answered(new BinaryInput(body).readInt32())
      case FrameKind.drop: {
        const input = new BinaryInput(body)
        input.readInt64()
        input.readByte()
        throw new CodecException(`Drop received: ${new TextDecoder().decode(input.readBytes(input.readInt32()))}`)
      }
      default:
        logWarning(this.tag, `Received unknown package #${kind}`)
    }
  }

  private finishHandshake(answer: BinaryInput): void {
    if (this.state !== 'handshake') throw new CodecException('Double Handshake')
    logDebug(this.tag, 'Handshake response received')
    const versions = [answer.readByte(), answer.readByte(), answer.readByte()]
    if (!equalBytes(answer.readBytes(32), sha256(this.challenge))) throw new CodecException('SHA 256 is incorrect')
    for (const [i, name] of ['Proto', 'Api Major', 'Api Minor'].entries()) {
      if (versions[i] !== VERSIONS[i]) throw new CodecException(`Incorrect ${name} Version, expected: ${VERSIONS[i]}, got ${versions[i]};`)
    }
    logDebug(this.tag, 'Handshake successful')
    this.state = 'established'
    this.network.endpoints.tried(true)
    this.hear()
    this.watch()
    this.owner.established(this)
  }

  // One timer watches everything. Each frame having its own would mean arming hundreds anew whenever the server says something.

  private now(): number {
    return this.network.surroundings.clock.steady()
  }

  private hear(): void {
    this.heard = this.now()
  }

  private expect(what: number | bigint): void {
    this.awaited.set(what, this.now())
    if (this.awaited.size === 1) this.watch()
  }

  private answered(what: number | bigint): void {
    const sent = this.awaited.get(what)
    if (sent === undefined) return
    this.awaited.delete(what)
    if (this.awaited.size === 0) this.delay = this.now() - sent
    this.hear()
  }

  /** When the silence will have lasted too long. */
  private deadline(): number {
    const [oldest] = this.awaited.values()
    return oldest === undefined ? this.heard + IDLE_MS : Math.max(oldest, this.heard) + ANSWER_MS
  }

  private watch(): void {
    const due = this.deadline()
    const now = this.now()
    // A timer that fires earlier finds out by itself that it has to wait on. One that is overdue stood still while the computer slept.
    if (due < this.due || this.due < now) this.arm(due - now)
  }

  private arm(ms: number): void {
    this.due = this.now() + ms
    this.timer.schedule(ms)
  }

  private fire() {
    this.due = Number.POSITIVE_INFINITY
    if (this.state !== 'established') return this.close(this.state === 'opening' ? 'Timeout connectionTimeout' : 'Timeout handshakeTimeout')
    if (this.now() < this.deadline()) return this.watch()
    const [first] = this.awaited.keys()
    if (first === undefined) return this.ping()
    this.close(typeof first === 'bigint' ? 'Timeout pingTimeoutTask' : 'Timeout timeoutTask')
  }
}
