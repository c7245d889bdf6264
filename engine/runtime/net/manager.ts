import { BinaryInput, BinaryOutput, CodecException } from '../../schema/binary'
import { ReconnectBackoff } from '../actors/backoff'
import { CommonTimer } from '../actors/timer'
import { openLayers, type SessionCiphers, sealLayers, sessionCiphers } from '../crypto/transport-keys'
import { asError, logDebug, logWarning } from '../log'
import { Connection } from './connection'
import { KeyDoubt } from './forgotten-key'
import { loadEndpoints, type Network } from './network'
import { messageBytes, type ProtoMessage, readMessage } from './proto-records'

const TAG = 'Manager'
const ATTEMPTS_AT_ONCE = 2
/** After such a silence nobody knows whether the line still works. */
const SILENCE_MS = 10_000
/** So long somebody who is there may wait for a sign of it. On a line that is full of uploads answers take seconds. */
const SIGN_MS = 8000

/** The key agreed with the server, and the number by which the server finds it. */
export interface AuthKey {
  readonly id: bigint
  readonly masterKey: Uint8Array
}

export interface ManagerEvents {
  connected(): void
  disconnected(): void
  received(message: ProtoMessage): void
  /** The service no longer knows the key, or knows it again. */
  keyForgotten(isForgotten: boolean): void
}

/** Keeps one connection for a session, opens the next when it breaks, and encrypts what goes over it. */
export class Manager {
  private current: Connection | null = null
  private readonly attempts = new Set<Connection>()
  private loading = false
  private attemptCount = 0
  private readonly next: CommonTimer
  private stopped = false
  private readonly backoff: ReconnectBackoff
  private readonly ciphers: SessionCiphers
  // Packages are counted anew on each connection, each way.
  private outgoing = 0
  private incoming = 0
  /** The connection that has to give a sign soon. */
  private doubted: Connection | null = null
  /** Since when. */
  private doubtedAt = 0
  /** For how long. Twice as long after each one that gave none: perhaps a large package was on its way, which has to get through once. */
  private patience = SIGN_MS
  /** Whether a package came over this connection: one that dies before that counts as a failed attempt. */
  private proven = false
  private readonly doubtOfKey: KeyDoubt

  constructor(
    private readonly network: Network,
    private readonly key: AuthKey,
    private readonly sessionId: bigint,
    private readonly events: ManagerEvents,
  ) {
    const { minMs, maxMs, maxFailures } = network.reconnect
    const { random, timers } = network.surroundings
    this.backoff = new ReconnectBackoff(minMs, maxMs, maxFailures, random)
    this.next = new CommonTimer(timers, () => this.connect())
    this.ciphers = sessionCiphers(key.masterKey, 'client')
    this.doubtOfKey = new KeyDoubt(network, events.keyForgotten)
  }

  start(): void {
    this.connect()
  }

  stop(): void {
    this.stopped = true
    this.next.cancel()
    this.doubtOfKey.stop()
    for (const attempt of [...this.attempts]) attempt.close()
    this.current?.close()
  }

  /** The network or the window came back, or the network is gone: don't wait for time-outs to find out what works. */
  check(isGone: boolean): void {
    if (isGone) this.current?.close('Closing connection: the network is gone')
    else if (this.current) this.doubt(this.current)
    else this.connect()
  }

  /** A line can go dead without a word, as when a computer has slept or changed its network. */
  private doubt(connection: Connection): void {
    // One question at a time; once it has an answer, the line may have gone dead again.
    if (this.doubted === connection && connection.heard < this.doubtedAt) return
    this.doubted = connection
    const { clock, timers } = this.network.surroundings
    const since = clock.steady()
    this.doubtedAt = since
    // All got through quickly on this one. A phone that finds its line dead each time it wakes would wait longer and longer.
    if (connection.delay < SIGN_MS) this.patience = SIGN_MS
    connection.ping()
    timers.after(this.patience, () => {
      if (this.doubted === connection) this.doubted = null
      if (this.current !== connection) return
      const isSilent = connection.heard < since
      this.patience = isSilent ? 2 * this.patience : SIGN_MS
      if (isSilent) connection.close('Nothing is heard any more')
    })
  }

  /** Without a connection the message is dropped; its sender sends it again on the next one. */
  send(message: ProtoMessage): void {
    if (!this.current) return
    if (this.network.surroundings.clock.steady() - this.current.heard > SILENCE_MS) this.doubt(this.current)
    const seq = this.outgoing++
    const sealed = sealLayers(this.ciphers.outgoing, seq, messageBytes(message), this.network.surroundings.random)
    const output = new BinaryOutput(sealed.length + 32)
    output.writeInt64(this.key.id)
    output.writeInt64(this.sessionId)
    output.writeInt64(BigInt(seq))
    output.writeLengthPrefixedBytes(sealed)
    this.current.post(output.toByteArray())
    if (this.network.verbose) logDebug(TAG, `Posted message to connection #${this.current.id}`)
  }

  private connectLater(ms: number): void {
    if (this.stopped) return
    logWarning(TAG, `Requesting connection creating in ${ms} ms`)
    this.next.schedule(ms)
  }

  private connect() {
    if (this.stopped || this.current || this.loading || this.attempts.size >= ATTEMPTS_AT_ONCE) return
    if (!this.network.mayConnect()) return logDebug(TAG, 'Force Stop trying to create connection manually')
    const { endpoints } = this.network
    if (endpoints.mustLoad) {
      this.loading = true
      loadEndpoints(this.network, this.attemptCount++).then(
        () => {
          this.loading = false
          this.connect()
        },
        (failure) => {
          this.loading = false
          logWarning(TAG, `No endpoints: ${asError(failure).message}`)
          this.failed()
        },
      )
      return
    }
    const endpoint = endpoints.nextEndpoint()
    if (!endpoint) {
      logWarning(TAG, 'None of the endpoints can be opened here')
      return this.failed()
    }
    // Another attempt may still hang on a network that is gone; the first one through wins.
    this.attempts.add(
      new Connection(this.network, endpoint, {
        established: (connection) => this.connected(connection),
        received: (connection, bytes) => this.received(connection, bytes),
        closed: (connection) => this.closed(connection),
      }),
    )
  }

  private failed(): void {
    logWarning(TAG, 'Connection create failure')
    this.backoff.onFailure()
    if (this.attempts.size === 0) this.connectLater(this.backoff.nextDelay())
  }

  private connected(connection: Connection): void {
    const slower = [...this.attempts].filter((attempt) => attempt !== connection)
    this.attempts.clear()
    for (const attempt of slower) attempt.close()
    this.current = connection
    this.outgoing = 0
    this.incoming = 0
    this.proven = false
    logDebug(TAG, `Connection #${connection.id} created`)
    this.events.connected()
  }

  private closed(connection: Connection) {
    if (this.attempts.delete(connection)) return this.failed()
    if (connection !== this.current) return
    logWarning(TAG, `Connection #${connection.id} dies`)
    this.current = null
    if (this.stopped) return
    this.events.disconnected()
    if (this.proven) return this.connectLater(this.backoff.nextDelay())
    this.failed()
    // One that hangs says nothing of the key.
    if (connection.isRefused) this.doubtOfKey.refused()
  }

  private received(connection: Connection, bytes: Uint8Array) {
    // Late packages of a connection that was replaced would upset the counters of the new one.
    if (connection !== this.current) return
    let message: ProtoMessage
    try {
      message = this.open(new BinaryInput(bytes))
    } catch (failure) {
      return connection.close(`Closing connection: incorrect package: ${asError(failure).message}`)
    }
    this.proven = true
    this.doubtOfKey.accepted()
    this.backoff.reset()
    this.events.received(message)
  }

  private open(input: BinaryInput): ProtoMessage {
    if (input.readInt64() !== this.key.id || input.readInt64() !== this.sessionId) throw new CodecException('Incorrect header')
    const seq = input.readInt64()
    if (seq !== BigInt(this.incoming)) throw new CodecException(`Expected ${this.incoming}, got: ${seq}`)
    const opened = openLayers(this.ciphers.incoming, this.incoming, input.readLengthPrefixedBytes())
    this.incoming++
    return readMessage(new BinaryInput(opened))
  }
}
