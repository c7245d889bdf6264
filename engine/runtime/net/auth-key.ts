/*
 * Agrees a master key with the server, in clear, before any session exists. A loop runs whole
 * exchanges until one succeeds or it is stopped: a start, the choice of the server's key, then a
 * key agreement whose result counts only once the server's signature over a derived value is
 * verified. All questions go through one line, which holds a single connection and the one
 * question or pause in progress. A lost connection repeats the question; a wrong answer, or too
 * many losses, starts the exchange over with new random numbers.
 */
import { BinaryInput, BinaryOutput, CodecException } from '../../schema/binary'
import { ReconnectBackoff } from '../actors/backoff'
import { prf } from '../crypto/mac'
import { curve25519KeyPair, keyId, verifySignature, x25519Agreement } from '../crypto/server-key'
import { asError, logDebug, logWarning } from '../log'
import { Connection } from './connection'
import type { TrustedKey } from './endpoints'
import type { AuthKey } from './manager'
import { loadEndpoints, type Network } from './network'
import { type ProtoStruct, readMessage, readProtoStruct, writeMessage, writeProtoStruct } from './proto-records'

const TAG = 'AuthKeyActor'
const ANSWER_MS = 30_000
const TRIES_A_STEP = 3

/** Agrees a new key with the server, however often that takes. Comes to nothing only when it is stopped. */
export function agreeKey(network: Network, onKey: (key: AuthKey) => void): { stop(): void } {
  const line = new ExchangeLine(network)
  logDebug(TAG, 'startKeyCreation')
  const run = async () => {
    while (!line.stopped) {
      try {
        const key = await exchange(line, network)
        // Comes before the key is handed on, so that the connection is closed and no further
        // exchange begins even if `onKey` throws.
        line.stop()
        logDebug(TAG, 'Key successfully created')
        return onKey(key)
      } catch (failure) {
        if (line.stopped) return
        // Begun anew with other random numbers: a half-finished exchange with a server that has forgotten it would never end.
        logWarning(TAG, `The key exchange starts over: ${asError(failure).message}`)
        await line.pause()
      }
    }
  }
  void run()
  return line
}

async function exchange(line: ExchangeLine, { surroundings: { random }, trustedKeys }: Network): Promise<AuthKey> {
  const randomId = new DataView(random(8).buffer).getBigInt64(0)
  const sameExchange = (answer: { randomId: bigint }) => {
    if (answer.randomId !== randomId) throw new CodecException('Incorrect RandomId')
  }

  const start = await line.ask({ $: 'RequestStartAuth', randomId }, 'ResponseStartAuth')
  sameExchange(start)
  const server = trustedKeys.length > 0 ? chooseKey(start.keyIds, trustedKeys) : await fetchKey(line, start.keyIds)

  const clientNonce = random(32)
  const keys = curve25519KeyPair(random(32))
  const request = { $: 'RequestDH', randomId, keyId: server.id, clientNonce, clientKey: keys.publicKey } as const
  const answer = await line.ask(request, 'ResponseDoDH')
  sameExchange(answer)

  const { masterKey, verify } = deriveKeys(x25519Agreement(keys.privateKey, server.publicKey), clientNonce, start.serverNonce)
  // `verify` comes from the master key, so a good signature shows both that the server holds the
  // private key to `publicKey` and that it arrived at the same master key. The key leaves this
  // function only after that.
  if (!verifySignature(server.publicKey, verify, answer.signature)) throw new CodecException('Incorrect Signature')
  return { id: keyId(masterKey), masterKey }
}

/** What both sides make of their shared secret: the key, and the value that the server signs to show that it has it too. */
export function deriveKeys(secret: Uint8Array, clientNonce: Uint8Array, serverNonce: Uint8Array) {
  // The client's nonce comes first for both values. If the two sides joined them in different
  // orders, their keys would differ and the signature would fail.
  const nonces = Uint8Array.of(...clientNonce, ...serverNonce)
  const masterKey = prf(secret, 'master secret', nonces)
  return { masterKey, verify: prf(masterKey, 'client finished', nonces) }
}

function chooseKey(offered: readonly bigint[], trusted: readonly TrustedKey[]): TrustedKey {
  if (offered.length === 0) throw new CodecException('No keys installed on server. Please, configure your server correctly.')
  // The server's order decides: offered 5, 7, 9 with 9 and 7 in the own list gives 7.
  for (const id of offered) {
    const key = trusted.find((one) => one.id === id)
    if (key) return key
  }
  throw new CodecException('No trusted keys found!')
}

async function fetchKey(line: ExchangeLine, [id]: readonly bigint[]): Promise<TrustedKey> {
  if (id === undefined) throw new CodecException('No keys installed on server. Please, configure your server correctly.')
  const answer = await line.ask({ $: 'RequestGetServerKey', keyId: id }, 'ResponseGetServerKey')
  if (answer.keyId !== id) throw new CodecException('Incorrect KeyId')
  return { id, publicKey: answer.publicKey }
}

type Named<N> = Extract<ProtoStruct, { $: N }>

/** Asks one question at a time, in clear, and asks it again on another connection when one breaks. */
class ExchangeLine {
  stopped = false
  private connection: Connection | null = null
  private attempts = 0
  /**
   * Cancels the latest timer, set for a pause or for an answer.
   */
  private callOff: () => void = () => {}
  /**
   * Rejects the promise being waited for, of connecting or of a question. Once that has settled, a
   * call does nothing.
   */
  private fail: (reason: Error) => void = () => {}
  private onPackage: (bytes: Uint8Array) => void = () => {}
  private readonly backoff: ReconnectBackoff

  constructor(private readonly network: Network) {
    this.backoff = new ReconnectBackoff(1000, 30_000, 25, network.surroundings.random)
  }

  stop(): void {
    // Set first, so that whoever gets the rejection from `drop` sees a stop and doesn't try again.
    this.stopped = true
    this.callOff()
    this.drop(new Error('stopped'))
  }

  /** Leaves the connection and waits a while. */
  async pause(): Promise<void> {
    this.drop(new Error('starting over'))
    this.backoff.onFailure()
    const ms = this.backoff.nextDelay()
    logDebug(TAG, `Trying to recreate connection after ${ms} ms delay...`)
    // A stop cancels this timer and leaves the promise open, so the loop waiting here doesn't go
    // on.
    await new Promise<void>((resolve) => {
      this.callOff = this.network.surroundings.timers.after(ms, resolve)
    })
  }

  async ask<N extends ProtoStruct['$']>(request: ProtoStruct, expected: N): Promise<Named<N>> {
    // After a first and a second lost connection the same request goes out again; the third
    // failure goes up to `agreeKey`, which begins a new exchange.
    for (let tries = 1; ; tries++) {
      let answer: ProtoStruct
      try {
        await this.connect()
        answer = await this.exchange(request)
      } catch (failure) {
        // What the server said is no reason to ask the same again, a lost connection is.
        if (this.stopped || failure instanceof CodecException || tries === TRIES_A_STEP) throw failure
        logWarning(TAG, `Asking ${request.$} again: ${asError(failure).message}`)
        await this.pause()
        continue
      }
      // Outside the `try`, so an answer of the wrong kind ends the exchange instead of being asked
      // for again.
      if (answer.$ !== expected) throw new CodecException(`Expected: ${expected}, got: ${answer.$}`)
      logDebug(TAG, `Received ${expected}`)
      return answer as Named<N>
    }
  }

  private async connect(): Promise<void> {
    if (this.stopped) throw new Error('stopped')
    if (this.connection) return
    const { network } = this
    const attempt = this.attempts++
    logDebug(TAG, `Trying to connect... #${attempt + 1}`)
    if (network.endpoints.mustLoad) await loadEndpoints(network, attempt)
    const endpoint = network.endpoints.nextEndpoint()
    if (!endpoint) throw new Error('None of the endpoints can be opened here')
    // Loading may have taken a while. Without this second look, a stop in the meantime would still
    // be followed by a new connection.
    if (this.stopped) throw new Error('stopped')
    await new Promise<void>((resolve, reject) => {
      this.fail = reject
      this.connection = new Connection(network, endpoint, {
        established: () => resolve(),
        received: (connection, bytes) => {
          if (connection === this.connection) this.onPackage(bytes)
        },
        closed: (connection) => {
          if (connection === this.connection) this.drop(new Error('the connection was lost'))
        },
      })
    })
  }

  private exchange(request: ProtoStruct): Promise<ProtoStruct> {
    const output = new BinaryOutput()
    // Without a key there is neither a key's id nor a session.
    output.writeInt64(0n)
    output.writeInt64(0n)
    writeMessage(output, { id: 0n, payload: writeProtoStruct(request) })
    logDebug(TAG, `Sending ${request.$}`)
    return new Promise<ProtoStruct>((resolve, reject) => {
      this.fail = reject
      this.onPackage = (bytes) => {
        try {
          resolve(readAnswer(bytes))
        } catch (failure) {
          reject(failure)
        }
      }
      // Time counts from the sending, not from connecting. Running out closes the connection and
      // rejects with a plain error, so `ask` can try again on a new one.
      this.callOff = this.network.surroundings.timers.after(ANSWER_MS, () => this.drop(new Error('no answer')))
      this.connection?.post(output.toByteArray())
    }).finally(() => this.callOff())
  }

  private drop(reason: Error): void {
    const { connection } = this
    // Cleared before closing, so that the `closed` event of this connection no longer matches and
    // can't lead to a second drop.
    this.connection = null
    connection?.close()
    this.fail(reason)
  }
}

/**
 * Expects the frame that `exchange` sends: two 64-bit zeros, then a message with id 0. Another
 * value there throws a `CodecException`, which `ask` passes on without a repeat.
 */
function readAnswer(bytes: Uint8Array): ProtoStruct {
  const input = new BinaryInput(bytes)
  if (input.readInt64() !== 0n) throw new CodecException('AuthId != 0')
  if (input.readInt64() !== 0n) throw new CodecException('Session != 0')
  const message = readMessage(input)
  if (message.id !== 0n) throw new CodecException('MessageId != 0')
  return readProtoStruct(message.payload)
}
