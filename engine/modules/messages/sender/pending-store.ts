import { lasting } from '../../../../api/lasting'
import type { Content } from '../../../model/content/content'
import { contentJson } from '../../../model/content/content-json'
import { contentFromBytes, contentToBytes } from '../../../model/content/factory'
import { apiJson, entityJson } from '../../../model/entity-json'
import { decodeQuote, encodeQuote, type Message, type MessageQuote, makeMessage, quoteJson } from '../../../model/message'
import { type Peer, peerFromUniqueId, uniqueId } from '../../../model/peer'
import { logError } from '../../../runtime/log'
import type { JsPreferencesStorage } from '../../../runtime/storage/preferences'
import { MapValue } from '../../../schema'
import { bool, bytes, decode, encode, i32, i64, list, ms, of, struct } from '../../../schema/codec'

/** A message of the own user that the service hasn't confirmed. */
export interface PendingMessage {
  readonly peer: Peer
  readonly rid: bigint
  readonly date: number
  readonly content: Content
  readonly quote?: MessageQuote | undefined
  readonly parentId?: bigint | undefined
  readonly ext?: MapValue | undefined
  readonly forcePublic?: boolean | undefined
  readonly isOneWay?: boolean | undefined
  readonly receiverUserId?: number | undefined
}

const YEAR_MS = 365 * 24 * 3600 * 1000

/** As the conversation shows it: below everything that was sent, in the order of writing. */
export const pendingAsMessage = (pending: PendingMessage, senderId: number): Message => {
  const { peer: _, ...values } = pending
  return makeMessage({ ...values, senderId, messageState: 'PENDING', seenByMeAt: pending.date, sortDate: pending.date + YEAR_MS })
}

const Stored = struct('PendingMessage', {
  peer: i64(1),
  rid: i64(2),
  content: bytes(3),
  error: bool(4),
  quote: bytes(5).opt,
  parentId: i64(6).opt,
  ext: of(7, MapValue).opt,
  forcePublic: bool(8).opt,
  isOneWay: bool(9).opt,
  receiverUserId: i32(10).opt,
  date: ms(11),
})
const StoredList = struct('PendingMessageList', { messages: list(bytes(1)) })

const KEY = lasting('unsent', 'sender_pending')

/**
 * The messages that wait to be sent, oldest first. Every change is stored at once. The stored form and the JSON of each message are made
 * only once, since the whole list is written at every change.
 */
export class PendingStore {
  private readonly messages = new Map<bigint, PendingMessage>()
  /** Handed over, but not taken up yet. */
  private readonly accepted = new Map<bigint, PendingMessage>()
  /** Failed messages: no longer sent, but stored until `forget`. */
  private readonly settled = new Map<bigint, PendingMessage>()
  /** Messages that had failed already when the program ended; the interface may not have stored that. */
  readonly failedBefore = new Set<bigint>()
  private readonly forms = new WeakMap<PendingMessage, { bytes: Uint8Array; json: string }>()

  constructor(private readonly preferences: JsPreferencesStorage) {
    for (const { error, ...pending } of readList(() => preferences.getBytes(KEY))) {
      this.messages.set(pending.rid, pending)
      if (error) this.failedBefore.add(pending.rid)
    }
  }

  get all(): readonly PendingMessage[] {
    return [...this.messages.values()]
  }

  get(rid: bigint): PendingMessage | undefined {
    return this.messages.get(rid)
  }

  /** From here on it outlives the page, which may be gone in the next moment. `put` takes it up. */
  accept(message: PendingMessage): void {
    this.settled.delete(message.rid)
    this.accepted.set(message.rid, message)
    this.save()
  }

  /** One with the same id keeps its place. */
  put(message: PendingMessage): void {
    const isStored = this.accepted.get(message.rid) === message
    this.accepted.delete(message.rid)
    this.messages.set(message.rid, message)
    if (!isStored) this.save()
  }

  settle(rid: bigint): PendingMessage | undefined {
    const known = this.messages.get(rid)
    if (known) this.settled.set(rid, known)
    this.messages.delete(rid)
    return known
  }

  forget(rid: bigint): void {
    if (this.settled.delete(rid)) this.save()
  }

  json(): string {
    return `[${this.all.map((message) => this.formsOf(message).json).join(',')}]`
  }

  save(): void {
    const failed = [...this.settled.values()].map((message) => write(message, true))
    const waiting = [...this.all, ...this.accepted.values()].map((message) => this.formsOf(message).bytes)
    this.preferences.putBytes(KEY, encode(StoredList, StoredList({ messages: [...failed, ...waiting] })))
  }

  private formsOf(message: PendingMessage): { bytes: Uint8Array; json: string } {
    const known = this.forms.get(message)
    if (known) return known
    const forms = { bytes: write(message, false), json: json(message) }
    this.forms.set(message, forms)
    return forms
  }
}

type StoredMessage = PendingMessage & { readonly error: boolean }

function readList(find: () => Uint8Array | null): readonly StoredMessage[] {
  // A damaged one is left out.
  const safe = <T>(work: () => readonly T[]): readonly T[] => {
    try {
      return work()
    } catch (failure) {
      logError('SenderActor', failure)
      return []
    }
  }
  const stored = safe(() => {
    const data = find()
    return data ? decode(StoredList, data).messages : []
  })
  return stored.flatMap((data) => safe(() => [read(data)]))
}

const write = (message: PendingMessage, error: boolean): Uint8Array =>
  encode(
    Stored,
    Stored({
      ...message,
      peer: uniqueId(message.peer),
      content: contentToBytes(message.content),
      quote: message.quote && encodeQuote(message.quote),
      error,
    }),
  )

function read(data: Uint8Array): StoredMessage {
  const { $: _, peer, content, quote, ...values } = decode(Stored, data)
  return { ...values, peer: peerFromUniqueId(peer), content: contentFromBytes(content), quote: quote && decodeQuote(quote) }
}

const json = ({ peer, rid, content, quote, parentId, ext, forcePublic, receiverUserId, date }: PendingMessage): string =>
  entityJson({
    peer: uniqueId(peer),
    rid,
    content: contentJson(content),
    quote: quote && quoteJson(quote),
    parentId,
    ext: apiJson(MapValue, ext),
    forcePublic,
    receiverUserId,
    date,
    error: false,
    unmappedObjects: null,
  })
