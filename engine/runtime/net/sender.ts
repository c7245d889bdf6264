import { CommonTimer } from '../actors/timer'
import { logDebug, logWarning } from '../log'
import type { Surroundings } from '../surroundings'
import { type ProtoMessage, type ProtoStruct, writeProtoStruct } from './proto-records'

const TAG = 'ProtoSender'
const ACKS_AT_ONCE = 10
const ACK_MS = 10_000
const CONTAINER_BYTES = 1024

export interface SenderNeeds {
  /** Puts one message on the wire, or drops it when there is none. */
  readonly post: (message: ProtoMessage) => void
  readonly nextId: () => bigint
  readonly surroundings: Pick<Surroundings, 'clock' | 'timers'>
  readonly verbose: boolean
}

/** Holds every message until the server has confirmed it, and confirms what the server sent. */
export class ProtoSender {
  private readonly unconfirmed = new Map<bigint, ProtoMessage>()
  private pendingAcks = new Set<bigint>()
  /** Sent on this connection; nobody knows yet whether they arrived. */
  private readonly acksInFlight = new Set<bigint>()
  /** When the oldest of them became pending. */
  private pendingSince = 0
  private readonly timer: CommonTimer

  constructor(private readonly needs: SenderNeeds) {
    this.timer = new CommonTimer(needs.surroundings.timers, () => this.flush())
  }

  /** Sends it now and on every new connection until it is forgotten. */
  send(message: ProtoMessage): void {
    this.log(`Received SendMessage #${message.id}`)
    this.unconfirmed.set(message.id, message)
    this.sendAll([message])
  }

  forget(id: bigint): void {
    this.log(`Received ForgetMessage #${id}`)
    this.unconfirmed.delete(id)
  }

  /** On a new connection everything unconfirmed goes out again. */
  connected() {
    this.log('Received ConnectionCreated')
    for (const id of this.acksInFlight) this.pendingAcks.add(id)
    this.acksInFlight.clear()
    if (this.unconfirmed.size === 0) return this.hello()
    for (const id of this.unconfirmed.keys()) this.log(`ReSending #${id}`)
    this.sendAll([...this.unconfirmed.values()])
  }

  /** Says nothing but makes the session known on this connection. */
  hello(): void {
    this.log('Sending SessionHello')
    this.sendAll([this.message({ $: 'SessionHello' })])
  }

  /** The server began a new session with this message; what was sent before it is lost. */
  newSession(firstMessageId: bigint): void {
    logWarning(TAG, 'Received NewSessionCreated')
    this.pendingAcks.clear()
    this.acksInFlight.clear()
    this.sendAll([...this.unconfirmed.values()].filter(({ id }) => id < firstMessageId))
  }

  /** The server goes on talking, so it has got what was sent before. */
  packageReceived(): void {
    this.acksInFlight.clear()
  }

  confirm(id: bigint): void {
    this.log(`Confirming message #${id}`)
    this.pendingAcks.add(id)
    if (this.pendingAcks.size === 1) this.pendingSince = this.needs.surroundings.clock.steady()
    if (this.pendingAcks.size === ACKS_AT_ONCE) this.timer.schedule(0)
    else if (!this.timer.isArmed) this.timer.schedule(ACK_MS)
  }

  stop(): void {
    this.timer.cancel()
    this.unconfirmed.clear()
  }

  private flush(): void {
    if (this.pendingAcks.size === 0) return
    // Most confirmations go along with requests, so a running timer is left alone and looks here whether it came too early.
    const left = this.pendingSince + ACK_MS - this.needs.surroundings.clock.steady()
    if (left > 0 && this.pendingAcks.size < ACKS_AT_ONCE) this.timer.schedule(Math.min(left, ACK_MS))
    else this.needs.post(this.takeAcks())
  }

  private takeAcks(): ProtoMessage {
    const messageIds = [...this.pendingAcks]
    this.log(`Sending acks ${messageIds.map((id) => `#${id}`).join(',')}`)
    for (const id of messageIds) this.acksInFlight.add(id)
    this.pendingAcks = new Set()
    return this.message({ $: 'MessageAck', messageIds })
  }

  private message(record: ProtoStruct): ProtoMessage {
    return { id: this.needs.nextId(), payload: writeProtoStruct(record) }
  }

  /** Several messages go in containers of about a kilobyte, confirmations in front. */
  private sendAll(messages: readonly ProtoMessage[]) {
    if (messages.length === 0) return
    const all = this.pendingAcks.size > 0 ? [this.takeAcks(), ...messages] : messages
    if (all.length === 1) return this.needs.post(all[0]!)
    let group: ProtoMessage[] = []
    let size = 0
    const close = () => {
      if (group.length > 0) this.needs.post(this.message({ $: 'Container', messages: group }))
      group = []
      size = 0
    }
    for (const message of all) {
      group.push(message)
      size += message.payload.length
      if (size > CONTAINER_BYTES) close()
    }
    close()
  }

  private log(text: string): void {
    if (this.needs.verbose) logDebug(TAG, text)
  }
}
