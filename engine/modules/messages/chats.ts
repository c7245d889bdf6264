import { isWithheld } from '../../model/content/withheld'
import {
  type ConversationState,
  decodeConversationState,
  encodeConversationState,
  newConversationState,
} from '../../model/conversation-state'
import { decodeMessage, encodeMessage, isOnServer, type Message } from '../../model/message'
import { type Peer, peerFromUniqueId, uniqueId } from '../../model/peer'
import { type KeyValueEngine, ViewModelCollection } from '../../runtime/storage/key-value-engine'
import { JsListEngine } from '../../runtime/storage/list-engine'
import type { JsStorageProvider } from '../../runtime/storage/provider'
import { type ConversationVM, makeConversationVM } from './conversation-vm'

const messageEntity = {
  id: (message: Message) => message.rid,
  sort: (message: Message) => message.sortDate,
  encode: encodeMessage,
  decode: decodeMessage,
}

/** Whoever writes a message chooses its id, also one that stands in another conversation already. */
const keyOf = (peer: Peer, rid: bigint): string => `${uniqueId(peer)}:${rid}`

/** No message has this id. */
const ALL = 0n

interface Thread {
  readonly peer: bigint
  readonly parentId: bigint
  readonly list: JsListEngine<Message>
}

/** What is known of each conversation: its messages since the start of the program, and how far it was read. */
export class Chats {
  readonly states: KeyValueEngine<ConversationState>
  private readonly lists = new Map<bigint, JsListEngine<Message>>()
  private readonly models: ViewModelCollection<ConversationState, ConversationVM>
  /** Lists of the discussions on the screen. They follow the list of their conversation. */
  private readonly threads = new Set<Thread>()
  /** Deleted since the start. */
  private readonly gone = new Set<string>()
  /** Told as new since the start, so that a message told twice counts once. */
  private readonly told = new Set<string>()
  /** The service's numbers: of own messages by their ids, and of this device's emptyings under way, by conversation. */
  private readonly confirmed = new Map<string, number>()
  private readonly emptying = new Map<bigint, Set<number>>()
  /** The last change of each message, and the last emptying of each conversation, numbered since the start. */
  private readonly changes = new Map<string, number>()
  lastChange = 0
  /** Others' messages up to these dates were counted before this start, or by the service. */
  private readonly counted = new Map<bigint, number>()

  /** `onUnread` hears of each conversation's unread count: it stands here, and the list of conversations shows it. */
  constructor(
    private readonly provider: JsStorageProvider,
    private readonly onUnread: (peer: Peer, count: number) => void,
  ) {
    const entity = { id: ({ peer }: ConversationState) => uniqueId(peer), encode: encodeConversationState, decode: decodeConversationState }
    this.states = provider.keyValueEngine('chat_states', entity, (id) => newConversationState(peerFromUniqueId(id)))
    this.models = new ViewModelCollection(this.states, makeConversationVM)
  }

  /** The state of a conversation, to be followed. */
  model(peer: Peer): ConversationVM {
    return this.models.get(uniqueId(peer))
  }

  /** The messages under one parent, for as long as somebody looks at them. */
  openThread(peer: Peer, parentId: bigint): { readonly list: JsListEngine<Message>; close(): void } {
    const thread: Thread = { peer: uniqueId(peer), parentId, list: new JsListEngine(messageEntity, null) }
    thread.list.addOrUpdateItems(this.list(peer).ordered.filter((message) => message.parentId === parentId))
    this.threads.add(thread)
    return { list: thread.list, close: () => void this.threads.delete(thread) }
  }

  private inThreads(peer: Peer, what: (thread: Thread) => void): void {
    for (const thread of this.threads) if (thread.peer === uniqueId(peer)) what(thread)
  }

  list(peer: Peer): JsListEngine<Message> {
    const id = uniqueId(peer)
    const known = this.lists.get(id)
    if (known) return known
    const list = this.provider.listEngine(`chat_${id}`, messageEntity)
    this.lists.set(id, list)
    return list
  }

  get(peer: Peer, rid: bigint): Message | null {
    return this.list(peer).getValue(rid)
  }

  put(peer: Peer, messages: readonly Message[]): void {
    for (const { rid } of messages) this.gone.delete(keyOf(peer, rid))
    this.list(peer).addOrUpdateItems(messages)
    this.inThreads(peer, ({ list, parentId }) => {
      list.addOrUpdateItems(messages.filter((message) => message.parentId === parentId))
      // Some may have moved to another discussion.
      list.removeItems(messages.flatMap((message) => (message.parentId === parentId ? [] : message.rid)))
    })
    this.noteEmpty(peer)
  }

  isGone(peer: Peer, rid: bigint): boolean {
    return this.gone.has(keyOf(peer, rid))
  }

  noteTold(peer: Peer, messages: readonly Pick<Message, 'rid'>[]): void {
    for (const { rid } of messages) this.told.add(keyOf(peer, rid))
  }
  /** An own message counts as sent before its number's turn has come, so an earlier emptying may find it here. */
  noteConfirmed(peer: Peer, rid: bigint, seq: number): void {
    this.confirmed.set(keyOf(peer, rid), seq)
  }
  /** The number under which this device empties the conversation, until that is done. */
  noteEmptying(peer: Peer, seq: number): () => void {
    const numbers = this.emptying.get(uniqueId(peer)) ?? new Set()
    this.emptying.set(uniqueId(peer), numbers.add(seq))
    return () => void numbers.delete(seq)
  }
  /** Own messages that came after it was emptied: at a date, where the service tells of it, or here under the first of the numbers. */
  sentAfterEmptying(peer: Peer, emptiedAt: number): Message[] {
    const [seq = Number.POSITIVE_INFINITY] = emptiedAt > 0 ? [] : (this.emptying.get(uniqueId(peer)) ?? [])
    this.emptying.get(uniqueId(peer))?.delete(seq)
    return this.list(peer).ordered.filter((message) => {
      const confirmed = this.confirmed.get(keyOf(peer, message.rid))
      return confirmed !== undefined && isOnServer(message) && (emptiedAt > 0 ? message.date > emptiedAt : confirmed > seq)
    })
  }

  /** The service empties the conversation: what it tells of it from here on is new. */
  forgetTold(peer: Peer): void {
    for (const rid of this.list(peer).all.keys()) this.told.delete(keyOf(peer, rid))
  }
  wasTold(peer: Peer, rid: bigint): boolean {
    return this.told.has(keyOf(peer, rid))
  }

  /** These messages, or all of the conversation, are no longer what a load under way may bring. */
  noteChange(peer: Peer, rids: readonly bigint[] = [ALL]): void {
    this.lastChange++
    for (const rid of rids) this.changes.set(keyOf(peer, rid), this.lastChange)
  }
  hasChanged(peer: Peer, rids: readonly bigint[], since: number): boolean {
    return [ALL, ...rids].some((rid) => (this.changes.get(keyOf(peer, rid)) ?? 0) > since)
  }

  /** The unread count holds everything up to this date, whoever tells of it again. */
  countedUpTo(peer: Peer): number {
    return this.counted.get(uniqueId(peer)) ?? this.state(peer).inMaxMessageDate
  }
  noteCounted(peer: Peer, date: number): void {
    this.counted.set(uniqueId(peer), date)
  }

  remove(peer: Peer, rids: readonly bigint[]): void {
    for (const rid of rids) this.gone.add(keyOf(peer, rid))
    this.list(peer).removeItems(rids)
    this.inThreads(peer, ({ list }) => list.removeItems(rids))
    this.noteEmpty(peer)
  }

  clear(peer: Peer): void {
    this.list(peer).clear()
    this.inThreads(peer, ({ list }) => list.clear())
    this.noteEmpty(peer)
  }

  /** Null: the service has none of those that are here. */
  newestSent(peer: Peer): Message | null {
    return this.list(peer).ordered.find((message) => isOnServer(message) && !isWithheld(message.content)) ?? null
  }

  state(peer: Peer): ConversationState {
    // One that was never stored is made anew.
    return this.states.getValue(uniqueId(peer))!
  }

  /** Says whether anything changed; only then it is stored. */
  change(peer: Peer, changes: Partial<ConversationState>): boolean {
    const state = this.state(peer)
    const names = Object.keys(changes) as (keyof ConversationState)[]
    if (names.every((name) => state[name] === changes[name])) return false
    // What was stored before the first change of this run.
    this.noteCounted(peer, this.countedUpTo(peer))
    this.states.addOrUpdateItem({ ...state, ...changes })
    if (changes.unreadCount !== undefined && changes.unreadCount !== state.unreadCount) this.onUnread(peer, changes.unreadCount)
    return true
  }

  private noteEmpty(peer: Peer): void {
    this.change(peer, { isEmpty: this.list(peer).isEmpty() })
  }
}
