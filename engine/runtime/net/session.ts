import { asError, logError, logWarning } from '../log'
import { nextRandomId } from '../random'
import { type AuthKey, Manager } from './manager'
import type { Network } from './network'
import { messageText, type ProtoMessage, type ProtoStruct, protoText, readProtoStruct, writeProtoStruct } from './proto-records'
import { ProtoSender } from './sender'

const TAG = 'ProtoReceiver'
const REMEMBERED = 1000

export interface SessionEvents {
  connected(isConnected: boolean): void
  response(messageId: bigint, response: Uint8Array): void
  update(update: Uint8Array): void
  /** The server has forgotten the session; what it pushed meanwhile has to be loaded. */
  newSession(): void
  /** The server no longer knows the key. The session is over. */
  authIdInvalid(): void
  /** The server refuses the key without a word, or takes it again. */
  keyForgotten(isForgotten: boolean): void
}

/** The client's side of one session under one key. Outlives its connections. */
export class ProtoSession {
  private readonly manager: Manager
  private readonly sender: ProtoSender
  private readonly received = new Set<bigint>()

  constructor(
    network: Network,
    key: AuthKey,
    private readonly nextId: () => bigint,
    private readonly events: SessionEvents,
  ) {
    this.manager = new Manager(network, key, nextRandomId(network.surroundings.random), {
      connected: () => {
        events.connected(true)
        this.sender.connected()
      },
      disconnected: () => events.connected(false),
      received: (message) => this.receive(message),
      keyForgotten: events.keyForgotten,
    })
    const { surroundings, verbose } = network
    this.sender = new ProtoSender({ post: (message) => this.manager.send(message), nextId, surroundings, verbose })
  }

  start(): void {
    this.events.connected(false)
    this.manager.start()
  }

  stop(): void {
    this.sender.stop()
    this.manager.stop()
  }

  checkConnection(isGone = false): void {
    this.manager.check(isGone)
  }

  /** Returns the id that its answer will name. */
  sendRequest(request: Uint8Array): bigint {
    return this.deliver({ $: 'RequestBox', request })
  }

  cancel(messageId: bigint): void {
    this.sender.forget(messageId)
  }

  private deliver(record: ProtoStruct): bigint {
    const id = this.nextId()
    this.sender.send({ id, payload: writeProtoStruct(record) })
    return id
  }

  private receive(message: ProtoMessage) {
    const { id, payload } = message
    this.sender.packageReceived()
    this.received.add(id)
    if (this.received.size > REMEMBERED) this.received.delete(this.received.values().next().value!)
    let record: ProtoStruct
    try {
      record = readProtoStruct(payload)
    } catch (failure) {
      logWarning(TAG, `Unable to parse message: ignoring: ${messageText(message)}: ${asError(failure).message}`)
      return this.sender.confirm(id)
    }
    let confirmed = true
    try {
      confirmed = this.handle(record)
    } catch (failure) {
      // Sent again it would fail again, so it is confirmed all the same.
      logError(TAG, failure)
    }
    if (confirmed) this.sender.confirm(id)
  }

  /** Says whether the message is to be confirmed. */
  private handle(record: ProtoStruct): boolean {
    switch (record.$) {
      case 'ResponseBox':
        this.sender.forget(record.requestId)
        this.events.response(record.requestId, record.response)
        return true
      case 'UpdateBox':
        this.events.update(record.update)
        return true
      case 'Container':
        for (const message of record.messages) this.receive(message)
        return true
      case 'MessageAck':
        for (const id of record.messageIds) this.sender.forget(id)
        return true
      case 'NewSession':
        this.sender.newSession(record.firstMessageId)
        this.events.newSession()
        return true
      case 'SessionLost':
        this.sender.hello()
        return true
      case 'UnsentResponse':
        return this.askAgain(record.responseId, record.requestId)
      case 'UnsentMessage':
        return this.askAgain(record.messageId, record.messageId)
      case 'AuthIdInvalid':
        this.stop()
        this.events.authIdInvalid()
        return false
      default:
        logWarning(TAG, `Unsupported package ${protoText(record)}`)
        return true
    }
  }

  /** The server says that it sent a message; if it never came, ask for it. */
  private askAgain(announced: bigint, messageId: bigint): boolean {
    if (this.received.has(announced)) return true
    this.deliver({ $: 'RequestResend', messageId })
    return false
  }
}
