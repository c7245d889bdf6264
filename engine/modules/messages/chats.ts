import {
  type ConversationState,
  decodeConversationState,
  encodeConversationState,
  newConversationState,
} from '../../model/conversation-state'
import { decodeMessage, encodeMessage, type Message } from '../../model/message'
import { type Peer, peerFromUniqueId, uniqueId } from '../../model/peer'
import type { KeyValueEngine } from '../../runtime/storage/key-value-engine'
import type { JsListEngine } from '../../runtime/storage/list-engine'
import type { JsStorageProvider } from '../../runtime/storage/provider'

const messageEntity = {
  id: (message: Message) => message.rid,
  sort: (message: Message) => message.sortDate,
  encode: encodeMessage,
  decode: decodeMessage,
}

/** What is known of each conversation: its messages since the start of the program, and how far it was read. */
export class Chats {
  readonly states: KeyValueEngine<ConversationState>
  private readonly lists = new Map<bigint, JsListEngine<Message>>()
  /** Deleted since the start, so that a deletion told twice counts once. */
  private readonly gone = new Set<bigint>()

  constructor(private readonly provider: JsStorageProvider) {
    const entity = { id: ({ peer }: ConversationState) => uniqueId(peer), encode: encodeConversationState, decode: decodeConversationState }
    this.states = provider.keyValueEngine('chat_states', entity, (id) => newConversationState(peerFromUniqueId(id)))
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
    for (const { rid } of messages) this.gone.delete(rid)
    this.list(peer).addOrUpdateItems(messages)
    this.noteEmpty(peer)
  }

  isGone(rid: bigint): boolean {
    return this.gone.has(rid)
  }

  remove(peer: Peer, rids: readonly bigint[]): void {
    for (const rid of rids) this.gone.add(rid)
    this.list(peer).removeItems(rids)
    this.noteEmpty(peer)
  }

  clear(peer: Peer): void {
    this.list(peer).clear()
    this.noteEmpty(peer)
  }

  /** Null: the service has none of those that are here. */
  newestSent(peer: Peer): Message | null {
    return this.list(peer).ordered.find(({ messageState }) => messageState !== 'PENDING' && messageState !== 'ERROR') ?? null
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
    this.states.addOrUpdateItem({ ...state, ...changes })
    return true
  }

  private noteEmpty(peer: Peer): void {
    this.change(peer, { isEmpty: this.list(peer).isEmpty() })
  }
}
