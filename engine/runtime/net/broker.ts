import { MAX_VALUE_BYTES } from '../../schema/binary'
import { type Call, decode, encode, type Of, parseRpcByHeader, type RecordType, requestOf } from '../../schema/codec'
import { logLine } from '../../schema/forms'
import { CombinedUpdate, FatSeqUpdate, SeqUpdate, SeqUpdateTooLong, WeakFatUpdate, WeakUpdate } from '../../schema/sync'
import { growingPause } from '../actors/backoff'
import { asError, logDebug, logError, logWarning } from '../log'
import { agreeKey } from './auth-key'
import { parseEndpointUrl, sameEndpoints } from './endpoints'
import type { AuthKey } from './manager'
import type { Network } from './network'
import { type Body, type RpcResult, readProtoUpdate, readRpcResult, writeRpcRequest } from './rpc-records'
import { ProtoSession } from './session'

const TAG = 'ApiBroker'

/** A whole package has to fit into one frame; this much goes to the layers around a request. */
const LONGEST_REQUEST = MAX_VALUE_BYTES - 4096

/** The service says how long to wait. Where that is nothing, or too long for a timer, these hold. */
const SHORTEST_WAIT_MS = 1000
const LONGEST_OWN_WAIT_MS = 60_000
const DAY_MS = 86_400_000

/** Why a request failed. `tag` is what the interface has texts for. */
export class RpcException extends Error {
  override readonly name = 'RpcException'
  constructor(
    readonly tag: string,
    readonly code: number,
    message: string,
    readonly canTryAgain: boolean,
  ) {
    // Many refusals come without a text; the tag says at least which it was.
    super(message || tag)
  }
}

const internalError = () => new RpcException('INTERNAL_ERROR', 500, 'Internal server error', true)
const timeout = () => new RpcException('TIMEOUT', 500, 'Request timeout', true)

const boxes = { SeqUpdate, FatSeqUpdate, SeqUpdateTooLong, WeakUpdate, CombinedUpdate, WeakFatUpdate }
export type ApiUpdateBox = { [N in keyof typeof boxes]: Of<(typeof boxes)[N]> }[keyof typeof boxes]

export interface KeyStorage {
  load(): AuthKey | null
  save(key: AuthKey | null): void
}

export interface BrokerEvents {
  /** Whether there is a connection; told at the start and at every change. */
  connected(isConnected: boolean): void
  update(box: ApiUpdateBox): void
  /** The service began a new session: what it pushed meanwhile has to be loaded. */
  newSession(): void
  /** The service knows neither key nor login any longer. Told on a later turn. */
  authorisationLost(): void
  /** The service seems to have forgotten the key, or knows it again. Nothing is dropped here for that. */
  keyForgotten(isForgotten: boolean): void
}

interface Pending {
  readonly id: number
  readonly request: Uint8Array
  readonly start: number
  readonly resolve: (answer: Body) => void
  readonly reject: (failure: unknown) => void
  /** Calls the time-out off. */
  disarm: () => void
  /** Listens no longer for being called off. */
  detach: () => void
  readonly onDelay: (() => void) | undefined
  /** Names the request inside its session; none while it isn't sent. */
  messageId: bigint | null
  /** How often the service has put it off. */
  delays: number
}

/**
 * Carries every request to the service and its answer back. A request stays here until it is answered, runs out of time or is called
 * off; lost connections, new sessions and even a new key only make it go out again.
 */
export class ApiBroker {
  private readonly pending = new Map<number, Pending>()
  private readonly sent = new Map<bigint, Pending>()
  private session: ProtoSession | null = null
  private exchange: { stop(): void } | null = null
  private key: AuthKey | null = null
  private lastRequest = 1
  private lastMessage = 0n
  private readonly configured: Network['endpoints']['list']

  constructor(
    private readonly network: Network,
    private readonly keys: KeyStorage,
    private readonly events: BrokerEvents,
  ) {
    this.configured = network.endpoints.list
  }

  start(): void {
    const key = this.keys.load()
    if (key) this.openSession(key)
    else this.createKey()
  }

  stop(): void {
    this.exchange?.stop()
    this.session?.stop()
    this.session = null
    for (const { disarm } of this.pending.values()) disarm()
    this.pending.clear()
  }

  /**
   * Comes to the answer, or fails with an RpcException. Without a time-out it waits as long as it takes.
   * Calling it off by `signal` makes it forgotten: neither answer nor failure follows.
   * `onDelay` hears that the service takes it later only, so that what is sent now would overtake it.
   */
  async request<A>(call: Call<A>, timeoutMs = 0, signal?: AbortSignal, onDelay?: () => void): Promise<A> {
    const type = requestOf(call)
    // The call was made from this very record.
    const record = type as unknown as RecordType<Call<A>, never>
    const { clock } = this.network.surroundings
    const start = clock.steady()
    const sent = { header: type.header, body: encode(record, call) }
    const { id, answer } = this.post(sent, logLine(record, call), timeoutMs, signal, onDelay)
    const { header, body } = await answer
    const expected = type.answer as (RecordType<A, never> & { header: number }) | undefined
    try {
      if (expected && expected.header !== header) throw new Error(`${call.$} was answered by header ${header}`)
      const value = expected ? decode(expected, body) : undefined
      logDebug(TAG, `<- response#${id}: ${expected ? logLine(expected, value as A) : header} in ${clock.steady() - start} ms`)
      // Without a declared answer any success will do, and nobody reads it.
      return value as A
    } catch (failure) {
      logError(TAG, failure)
      throw internalError()
    }
  }

  /** Sends a request that was stored as bytes. */
  async requestStored(stored: Body): Promise<void> {
    await this.post(stored, `stored request ${stored.header}`, 0).answer
  }

  /** The network or the window came back. */
  checkConnection(isGone = false): void {
    this.session?.checkConnection(isGone)
  }

  /** Other endpoints from now on; none: those of the configuration. */
  changeEndpoints(urls: readonly string[]): void {
    const list = urls.length > 0 ? urls.map(parseEndpointUrl) : this.configured
    if (sameEndpoints(list, this.network.endpoints.list)) return
    this.network.endpoints.set(list)
    if (this.key) this.openSession(this.key)
  }

  private post(
    request: Body,
    described: string,
    timeoutMs: number,
    signal?: AbortSignal,
    onDelay?: () => void,
  ): { id: number; answer: Promise<Body> } {
    if (request.body.length > LONGEST_REQUEST) throw new RpcException('REQUEST_TOO_LONG', 400, 'The request is too long', false)
    const id = ++this.lastRequest
    logDebug(TAG, `-> request#${id}: ${described}`)
    const answer = new Promise<Body>((resolve, reject) => {
      const { clock, timers } = this.network.surroundings
      const pending: Pending = {
        id,
        request: writeRpcRequest({ $: 'RpcRequest', ...request }),
        start: clock.steady(),
        resolve,
        reject,
        disarm: () => {},
        detach: () => signal?.removeEventListener('abort', callOff),
        onDelay,
        messageId: null,
        delays: 0,
      }
      if (signal?.aborted) return
      const callOff = () => this.forget(pending)
      signal?.addEventListener('abort', callOff)
      if (timeoutMs > 0) {
        pending.disarm = timers.after(timeoutMs, () => {
          this.forget(pending)
          reject(timeout())
        })
      }
      this.pending.set(id, pending)
      this.send(pending)
    })
    return { id, answer }
  }

  private send(pending: Pending): void {
    if (!this.session) return
    pending.messageId = this.session.sendRequest(pending.request)
    this.sent.set(pending.messageId, pending)
  }

  /** Takes the request off the wire; it may be sent again under another number. */
  private recall(pending: Pending): void {
    if (pending.messageId === null) return
    this.sent.delete(pending.messageId)
    this.session?.cancel(pending.messageId)
    pending.messageId = null
  }

  private forget(pending: Pending): void {
    pending.disarm()
    pending.detach()
    this.recall(pending)
    this.pending.delete(pending.id)
  }

  private resend(pending: Pending, seconds: number): void {
    // Off the wire at once: when the same answer comes again, nobody must take it for another one.
    this.recall(pending)
    pending.onDelay?.()
    const wait = Math.max(seconds * 1000, growingPause(SHORTEST_WAIT_MS, LONGEST_OWN_WAIT_MS, pending.delays++))
    this.network.surroundings.timers.after(Math.min(wait, DAY_MS), () => {
      // A new session may have sent it meanwhile.
      if (this.pending.has(pending.id) && pending.messageId === null) this.send(pending)
    })
  }

  private createKey(): void {
    this.exchange?.stop()
    this.events.connected(false)
    this.exchange = agreeKey(this.network, (key) => {
      // Without its id: whoever knows that and the user's number can sign on elsewhere in his name.
      logWarning(TAG, 'Auth id created')
      this.keys.save(key)
      this.openSession(key)
    })
  }

  private openSession(key: AuthKey): void {
    logDebug(TAG, 'Creating proto')
    this.session?.stop()
    this.sent.clear()
    this.key = key
    // What an earlier session still has to say concerns nobody.
    const current =
      <T extends unknown[]>(handle: (...args: T) => void) =>
      (...args: T) => {
        if (this.session === session) handle(...args)
      }
    const session: ProtoSession = new ProtoSession(this.network, key, () => ++this.lastMessage, {
      connected: current((isConnected) => this.events.connected(isConnected)),
      response: current((messageId, bytes) => this.onResponse(messageId, bytes)),
      update: current((bytes) => this.onUpdate(bytes)),
      newSession: current(() => {
        logWarning(TAG, 'New Session Created')
        this.events.newSession()
      }),
      authIdInvalid: current(() => {
        logWarning(TAG, 'Auth id invalidated')
        this.loseAuthorisation()
      }),
      keyForgotten: current((isForgotten) => {
        logWarning(TAG, isForgotten ? 'The service does not know this key any more' : 'The service knows this key again')
        this.events.keyForgotten(isForgotten)
      }),
    })
    this.session = session
    this.events.keyForgotten(false)
    for (const pending of this.pending.values()) this.send(pending)
    session.start()
  }

  private loseAuthorisation(): void {
    this.renewKey()
    this.network.surroundings.timers.soon(() => this.events.authorisationLost())
  }

  /** Agrees on another key. What was asked goes out under that. */
  renewKey(): void {
    this.session?.stop()
    this.session = null
    this.key = null
    this.sent.clear()
    for (const pending of this.pending.values()) pending.messageId = null
    this.keys.save(null)
    this.createKey()
  }

  private onResponse(messageId: bigint, bytes: Uint8Array) {
    const pending = this.sent.get(messageId)
    if (!pending) return
    pending.disarm()
    let result: RpcResult
    try {
      result = readRpcResult(bytes)
    } catch (failure) {
      logWarning(TAG, `Broken response mid#${messageId}: ${asError(failure).message}`)
      this.forget(pending)
      return pending.reject(internalError())
    }
    const ms = this.network.surroundings.clock.steady() - pending.start
    switch (result.$) {
      case 'RpcOk':
        this.forget(pending)
        return pending.resolve(result)
      case 'RpcError':
        this.forget(pending)
        logWarning(TAG, `<- error#${pending.id}: ${result.tag} ${result.code} ${result.text} in ${ms} ms`)
        if (result.code === 403 && result.tag === 'USER_NOT_AUTHORIZED') this.loseAuthorisation()
        return pending.reject(new RpcException(result.tag, result.code, result.text, result.canTryAgain !== 0))
      case 'RpcFloodWait':
        logDebug(TAG, `<- flood_wait#${pending.id} ${result.seconds} sec in ${ms} ms`)
        return this.resend(pending, result.seconds)
      case 'RpcInternalError':
        logDebug(TAG, `<- internal_error#${pending.id} ${result.seconds} sec in ${ms} ms`)
        if (result.canTryAgain !== 0) return this.resend(pending, result.seconds)
        this.forget(pending)
        return pending.reject(internalError())
    }
  }

  private onUpdate(bytes: Uint8Array) {
    let box: { $: string }
    try {
      const { header, body } = readProtoUpdate(bytes)
      box = parseRpcByHeader(header, body).value
      if (!Object.hasOwn(boxes, box.$)) throw new Error(`Not an update box: ${box.$}`)
    } catch (failure) {
      return logWarning(TAG, `Broken update box: ${asError(failure).message}`)
    }
    this.events.update(box as ApiUpdateBox)
  }
}
