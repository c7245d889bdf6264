import { randomBytes } from 'node:crypto'
import { type ProtoMessage, type ProtoStruct, readProtoStruct, writeProtoStruct } from '../engine/runtime/net/proto-records'
import { type Body, type RpcResult, readRpcRequest, writeProtoUpdate, writeRpcResult } from '../engine/runtime/net/rpc-records'
import { MAX_VALUE_BYTES } from '../engine/schema/binary'

/** One client session: it lives on through lost connections. */
export interface Session {
  readonly id: bigint
  /** Names the key that the client agreed with the gateway; a login belongs to it. */
  readonly authId: bigint
  /**
   * Sends an update box. Without a connection it waits for the next one, so push to closed sessions too,
   * all but what is worthless a moment later (typing, presence). What waits too long is dropped in one piece
   * and the client is told to load the difference.
   */
  push(header: number, body: Uint8Array): void
  readonly isOpen: boolean
}

/** Thrown by a request's handler to answer with an error. */
export class RpcFailure extends Error {
  override readonly name = 'RpcFailure'
  constructor(
    readonly code: number,
    readonly tag: string,
    readonly text = '',
    readonly canTryAgain = false,
  ) {
    super(`${code} ${tag}${text && `: ${text}`}`)
  }
}

/** What a session needs of the connection it is on at the moment. */
export interface SessionLine {
  send(message: ProtoMessage): void
  close(): void
}

export interface SessionOwner {
  request(session: Session, header: number, body: Uint8Array): Promise<Body>
  /** Lets the answer go, late or never, as tests want it. */
  release(session: GatewaySession, send: () => void): void
}

/** A closed session keeps at most this many updates; loading the difference is cheaper than more of them. */
const WAITING_UPDATES = 500
/** Answered requests to remember. One that comes again came with a lost connection, so it is among the latest. */
const REMEMBERED_REQUESTS = 20_000
const LONGEST_ANSWER = MAX_VALUE_BYTES - 4096

/** Bytes of a session's first messages that wait until it has shown itself. */
const HELD_BYTES = 1_000_000

interface Unconfirmed {
  readonly message: ProtoMessage
  readonly isUpdate: boolean
  /** The connection it went over last. */
  line: SessionLine | null
}

export class GatewaySession implements Session {
  private line: SessionLine | null = null
  private lastId = 0n
  /** Sent and not yet confirmed, oldest first. */
  private readonly unconfirmed = new Map<bigint, Unconfirmed>()
  /** Requests by message id, with the id of the answer once there is one. */
  private readonly requests = new Map<bigint, bigint | null>()
  /** The client doesn't know yet that this session is new, or that updates were dropped. */
  private isNew = true
  /**
   * Whoever recorded a connection can play it again, and after a restart, or long after, nobody here remembers what was done. So a
   * session is served once it has asked for a message whose id was drawn just now.
   */
  private readonly proof = randomBytes(8).readBigInt64BE()
  private held: ProtoMessage[] | null = []
  private heldBytes = 0
  lastSeen: number

  constructor(
    readonly authId: bigint,
    readonly id: bigint,
    private readonly owner: SessionOwner,
    private readonly clock: { now(): number },
  ) {
    this.lastSeen = clock.now()
  }

  get isOpen(): boolean {
    return this.line !== null
  }

  push(header: number, body: Uint8Array): void {
    if (this.isNew) return // It will load everything anyway.
    this.send({ $: 'UpdateBox', update: writeProtoUpdate({ header, body }) }, true)
    if (this.line || this.unconfirmed.size <= WAITING_UPDATES) return
    for (const [id, { isUpdate }] of this.unconfirmed) if (isUpdate) this.unconfirmed.delete(id)
    this.isNew = true
  }

  /** Takes a message that came over the connection. Throws when it is damaged. */
  receive(line: SessionLine, message: ProtoMessage): void {
    const record = readProtoStruct(message.payload)
    if (this.line !== line) this.moveTo(line)
    if (this.held) {
      if (!this.proves(record)) {
        this.hold(message)
        return
      }
      this.unconfirmed.clear()
      const before = this.held
      this.held = null
      for (const one of before) this.take(one.id, readProtoStruct(one.payload))
    }
    this.take(message.id, record)
  }

  get isKnown(): boolean {
    return this.held === null
  }

  private proves(record: ProtoStruct): boolean {
    if (record.$ === 'Container')
      return record.messages.some(({ payload }) => readProtoStruct(payload).$ === 'RequestResend' && this.proves(readProtoStruct(payload)))
    return record.$ === 'RequestResend' && record.messageId === this.proof
  }

  private hold(message: ProtoMessage): void {
    if (this.unconfirmed.size === 0) this.send({ $: 'UnsentMessage', messageId: this.proof, length: 0 })
    this.heldBytes += message.payload.length
    // What doesn't fit is sent again by the client: it is told that the session began later.
    if (this.heldBytes <= HELD_BYTES) this.held!.push(message)
    else this.held = []
  }

  private take(id: bigint, record: ProtoStruct): void {
    if (this.isNew) {
      this.isNew = false
      let first = id
      if (record.$ === 'Container') for (const inner of record.messages) if (inner.id < first) first = inner.id
      this.send({ $: 'NewSession', sessionId: this.id, firstMessageId: first })
    }
    this.handle(id, record)
  }

  /** The connection has ended. */
  leave(line: SessionLine): void {
    if (this.line === line) this.line = null
    this.lastSeen = this.clock.now()
  }

  cut(): void {
    this.line?.close()
  }

  private moveTo(line: SessionLine): void {
    const old = this.line
    this.line = line
    // Nothing late may come over the old one once the client goes on here.
    old?.close()
    for (const waiting of this.unconfirmed.values()) this.transmit(waiting)
  }

  private handle(id: bigint, record: ProtoStruct): void {
    switch (record.$) {
      case 'RequestBox':
        void this.serve(id, record.request)
        break
      case 'Container':
        for (const item of record.messages) {
          const inner = readProtoStruct(item.payload)
          // The client never nests them; a hostile one would, as deep as the stack is.
          if (inner.$ !== 'Container') this.handle(item.id, inner)
        }
        break
      case 'MessageAck':
        for (const confirmed of record.messageIds) this.unconfirmed.delete(confirmed)
        break
      case 'RequestResend': {
        const wanted = this.unconfirmed.get(this.requests.get(record.messageId) ?? record.messageId)
        if (wanted) this.transmit(wanted)
        // Not held until it is confirmed itself: confirmations of confirmations would never end.
        this.line?.send({ id: ++this.lastId, payload: writeProtoStruct({ $: 'MessageAck', messageIds: [id] }) })
        break
      }
      default: // A hello has done its work by coming; the rest means nothing inside a session.
    }
  }

  private async serve(id: bigint, request: Uint8Array): Promise<void> {
    if (this.requests.has(id)) {
      const answer = this.unconfirmed.get(this.requests.get(id) ?? -1n)
      if (answer && answer.line !== this.line) this.transmit(answer)
      return
    }
    this.requests.set(id, null)
    const result = await this.answer(request)
    const answerId = ++this.lastId
    this.requests.set(id, answerId)
    if (this.requests.size > REMEMBERED_REQUESTS) {
      const oldest = this.requests.entries().next().value
      if (oldest && oldest[1] !== null) this.requests.delete(oldest[0])
    }
    const payload = writeProtoStruct({ $: 'ResponseBox', requestId: id, response: writeRpcResult(result) })
    const waiting: Unconfirmed = { message: { id: answerId, payload }, isUpdate: false, line: null }
    this.unconfirmed.set(answerId, waiting)
    this.owner.release(this, () => this.transmit(waiting))
  }

  private async answer(request: Uint8Array): Promise<RpcResult> {
    try {
      const { header, body } = readRpcRequest(request)
      const answer = await this.owner.request(this, header, body)
      if (answer.body.length > LONGEST_ANSWER) throw new RpcFailure(500, 'ANSWER_TOO_LONG', `${answer.body.length} bytes`)
      return { $: 'RpcOk', ...answer }
    } catch (failure) {
      if (!(failure instanceof RpcFailure)) {
        console.error('gateway: a request failed', failure)
        return { $: 'RpcInternalError', canTryAgain: 0, seconds: 0 }
      }
      const { code, tag, text, canTryAgain } = failure
      if (tag === 'FLOOD_WAIT') return { $: 'RpcFloodWait', seconds: code }
      return { $: 'RpcError', code, tag, text, canTryAgain: canTryAgain ? 1 : 0, extra: new Uint8Array() }
    }
  }

  private send(record: ProtoStruct, isUpdate = false): void {
    const waiting: Unconfirmed = { message: { id: ++this.lastId, payload: writeProtoStruct(record) }, isUpdate, line: null }
    this.unconfirmed.set(waiting.message.id, waiting)
    this.transmit(waiting)
  }

  private transmit(waiting: Unconfirmed): void {
    if (!this.line || !this.unconfirmed.has(waiting.message.id)) return
    waiting.line = this.line
    this.line.send(waiting.message)
  }
}
