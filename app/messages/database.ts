import { stringToPeer, type UiPeer } from '../peers/peer'
import type { EngineContent } from './content'
import { lookup } from './lookup'
import { type MessageRow, REMOVED_QUOTE, toUiMessage, type UiMessage } from './message'
import { MessageRows } from './rows'

export interface MessageBindings {
  /** A new message whole, or the changed parts of one that was delivered before. */
  setSingleMessage(rid: string, parts: Partial<UiMessage>, isUpdate: boolean): void
  /** The list, oldest first. `isWhole` when the device holds no older ones. */
  setMessages(messages: UiMessage[], peer: UiPeer, isWhole: boolean): void
  /** More of the list: older messages, or those that a load brought. Without it the whole list is delivered again. */
  addMessages?(messages: UiMessage[], isWhole: boolean): void
  /** Only the discussion of this item. */
  parentId?: string | null
  /** Only the newest messages at first. All without it. */
  newest?: number
}

export interface MessageBinding {
  unbind(): void
  /** Delivers so many older messages. */
  loadOlder(count: number): void
  /** Delivers the list from this message on. False when the device doesn't hold it. */
  reach(rid: string): Promise<boolean>
  /** Resolves once the first list was delivered. */
  ready: Promise<void>
}

interface Bound extends MessageBindings {
  limit: number
  /** Date of the oldest delivered message, where older ones were left out. */
  from: number
  isDelivered: boolean
}

/** Messages at the end of a list whose pictures and names are worth asking for before they are scrolled to. */
const ASK_AHEAD = 200
const GATHER = 50
const DELIVER_EVERY = 200

/** The parts of a shown message that come from each field of a stored one. */
const PARTS: { [Field in keyof MessageRow]?: readonly (keyof UiMessage)[] } = {
  message: ['content'],
  quotedMessage: ['quote'],
  date: ['fullDate', 'sortDate', 'sortKey', 'date'],
  updateDate: ['updateDate'],
  state: ['state'],
  isSeen: ['isSeen'],
  isSeenByMe: ['isSeenByMe'],
  reactions: ['reactions'],
  ext: ['ext'],
  views: ['views'],
  isArchived: ['isArchived'],
}

/**
 * The messages of one conversation, and the views that follow them. Everything takes its turn, so a change never overtakes the
 * list it belongs to.
 */
export class ConversationMessages {
  readonly peer: UiPeer
  private readonly rows: MessageRows
  private readonly bound = new Set<Bound>()
  private last: Promise<unknown> = Promise.resolve()
  private readonly incomplete = new Set<string>()
  private readonly watchers = new Set<() => void>()
  /** Loaded messages that the views don't show yet. */
  private readonly arrived = new Set<string>()
  private showingDue: ReturnType<typeof setTimeout> | undefined
  private shownAt = 0

  constructor(peerKey: string) {
    this.peer = stringToPeer(peerKey)
    this.rows = new MessageRows(peerKey)
  }

  private turn<Value>(work: () => Promise<Value>): Promise<Value> {
    const turn = this.last.then(work)
    this.last = turn.catch(() => {})
    return turn
  }

  private write<Value>(work: () => Promise<Value>): Promise<Value> {
    const written = this.turn(work)
    if (this.watchers.size > 0) {
      void this.last.then(() => {
        for (const watcher of [...this.watchers]) watcher()
      })
    }
    return written
  }

  /** Hears that something has changed; gives a function that ends it. */
  watch(watcher: () => void): () => void {
    this.watchers.add(watcher)
    return () => void this.watchers.delete(watcher)
  }

  bindMessages(bindings: MessageBindings): MessageBinding {
    const bound: Bound = { ...bindings, limit: bindings.newest ?? Number.POSITIVE_INFINITY, from: 0, isDelivered: false }
    this.bound.add(bound)
    return {
      unbind: () => void this.bound.delete(bound),
      loadOlder: (count) => void this.turn(() => this.deliverOlder(bound, count)),
      reach: (rid) =>
        this.turn(async () => {
          const [row] = await this.rows.get([rid])
          if (!row) return false
          bound.limit = Math.max(bound.limit, await this.rows.countSince(row.date))
          await this.deliver(bound)
          return true
        }),
      ready: this.turn(() => this.deliver(bound)),
    }
  }

  private async deliver(bound: Bound): Promise<void> {
    if (!this.bound.has(bound)) return
    const rows = bound.parentId ? await this.rows.under(bound.parentId) : await this.rows.newest(bound.limit)
    if (!this.bound.has(bound)) return
    const isWhole = !!bound.parentId || rows.length < bound.limit
    bound.from = isWhole ? Number.NEGATIVE_INFINITY : rows[0]!.date
    bound.isDelivered = true
    const messages = rows.map((row, index) => this.convert(row, rows.length - index <= ASK_AHEAD))
    bound.setMessages(messages, this.peer, isWhole)
  }

  private async deliverOlder(bound: Bound, count: number): Promise<void> {
    if (!this.bound.has(bound)) return
    bound.limit += count
    if (!bound.addMessages || !bound.isDelivered) return this.deliver(bound)
    if (bound.from === Number.NEGATIVE_INFINITY) return
    const { rows, isWhole } = await this.rows.until(bound.from, count)
    if (!this.bound.has(bound)) return
    bound.from = isWhole ? Number.NEGATIVE_INFINITY : rows[0]!.date
    bound.addMessages(
      rows.map((row) => this.convert(row)),
      isWhole,
    )
  }

  private convert(row: MessageRow, isAsking = true): UiMessage {
    return toUiMessage(
      row,
      lookup((answer) => {
        if (isAsking) void answer.then(() => this.completeSoon(row.rid))
      }),
    )
  }

  /** Names, pictures and addresses that came after their message was shown. */
  private completeSoon(rid: string): void {
    this.incomplete.add(rid)
    if (this.incomplete.size > 1) return
    setTimeout(() => {
      const rids = [...this.incomplete]
      this.incomplete.clear()
      void this.turn(async () => {
        for (const row of await this.rows.get(rids)) {
          if (!row) continue
          const { sender, content, quote } = toUiMessage(row)
          this.notify(row, { sender, content, quote }, true)
        }
      })
    }, GATHER)
  }

  private notify(row: MessageRow, parts: Partial<UiMessage>, isUpdate: boolean): void {
    for (const bound of [...this.bound]) {
      if (!bound.isDelivered || row.date < bound.from) continue
      if (bound.parentId && bound.parentId !== row.parentId) continue
      if (!isUpdate) bound.limit++
      bound.setSingleMessage(row.rid, parts, isUpdate)
    }
  }

  /** Stores a new message and shows it; one that is stored already is shown as it is now. */
  addMessage(row: MessageRow): Promise<void> {
    return this.write(async () => {
      const [old] = await this.rows.get([row.rid])
      const saved = this.rows.put([row])
      this.notify(row, this.convert(row), !!old)
      await saved
    })
  }

  /** Stores a page of loaded messages. The views get them soon, several pages at a time. */
  addMessages(rows: readonly MessageRow[]): Promise<void> {
    if (this.bound.size > 0) {
      for (const { rid } of rows) this.arrived.add(rid)
      this.showingDue ??= setTimeout(() => void this.showArrived(), Math.max(0, this.shownAt + DELIVER_EVERY - Date.now()))
    }
    return this.write(() => this.rows.put(rows))
  }

  /** Shows what loads have brought so far. */
  showArrived(): Promise<void> {
    clearTimeout(this.showingDue)
    this.showingDue = undefined
    return this.turn(async () => {
      this.shownAt = Date.now()
      const rids = [...this.arrived]
      this.arrived.clear()
      if (rids.length === 0) return
      // As they are now: an edit or a deletion may have overtaken them.
      const rows = (await this.rows.get(rids)).filter((row) => row !== undefined).sort((a, b) => a.date - b.date)
      for (const bound of [...this.bound]) {
        if (!bound.isDelivered) continue
        if (!bound.addMessages) {
          await this.deliver(bound)
          continue
        }
        const own = rows.filter((row) => row.date >= bound.from && (!bound.parentId || bound.parentId === row.parentId))
        if (own.length === 0) continue
        bound.limit += own.length
        bound.addMessages(
          own.map((row, index) => this.convert(row, own.length - index <= ASK_AHEAD)),
          bound.from === Number.NEGATIVE_INFINITY,
        )
      }
    })
  }

  /** Changes the same fields of some messages. Gives the changed rows; what isn't stored is left out. */
  updateMessages(rids: readonly string[], fields: Partial<MessageRow>): Promise<MessageRow[]> {
    return this.write(() => this.change(rids, () => fields))
  }

  updateMessageViews = (rid: string, views: number): Promise<MessageRow[]> => this.updateMessages([rid], { views })

  private async change(rids: readonly string[], fieldsOf: (row: MessageRow) => Partial<MessageRow>): Promise<MessageRow[]> {
    const changed: MessageRow[] = []
    const told: (() => void)[] = []
    for (const row of await this.rows.get(rids)) {
      if (!row) continue
      const fields = fieldsOf(row)
      const next = { ...row, ...fields }
      changed.push(next)
      told.push(() => {
        const message = this.convert(next)
        const parts = Object.keys(fields).flatMap((field) => PARTS[field as keyof MessageRow] ?? [])
        this.notify(next, Object.fromEntries(parts.map((part) => [part, message[part]])), true)
      })
    }
    if (changed.length === 0) return changed
    const saved = this.rows.put(changed)
    for (const tell of told) tell()
    await saved
    return changed
  }

  /** The messages that answer an edited one quote it as it is now. */
  updateMessagesQuote(rid: string, content: EngineContent): Promise<void> {
    return this.turn(async () => {
      const quoting = (await this.rows.quoting([rid])).filter((row) => row.quotedMessage?.quotedMessageContent)
      await this.change(
        quoting.map((row) => row.rid),
        (row) => ({ quotedMessage: { ...row.quotedMessage!, quotedMessageContent: content } }),
      )
    })
  }

  /** Gives the newest message that is left. */
  deleteMessages(rids: readonly string[]): Promise<UiMessage | null> {
    return this.write(async () => {
      await this.rows.remove(rids)
      const quoting = await this.rows.quoting(rids)
      await this.change(
        quoting.map(({ rid }) => rid),
        () => ({ quotedMessage: REMOVED_QUOTE }),
      )
      await this.deliverAll()
      const [newest] = await this.rows.newest(1)
      return newest ? this.convert(newest) : null
    })
  }

  dispatchAllMessages(): Promise<void> {
    return this.turn(() => this.deliverAll())
  }

  private async deliverAll(): Promise<void> {
    for (const bound of [...this.bound]) await this.deliver(bound)
  }

  getMessages(rids: readonly string[]): Promise<(MessageRow | undefined)[]> {
    return this.turn(() => this.rows.get(rids))
  }

  /** Messages that stand under an item. */
  getThread(parentId: string): Promise<UiMessage[]> {
    return this.turn(async () => (await this.rows.under(parentId)).map((row) => this.convert(row)))
  }

  /** The messages of all discussions. */
  getDiscussed(): Promise<MessageRow[]> {
    return this.turn(() => this.rows.discussed())
  }

  /** All stored messages from the oldest on, a page at a time. */
  pages(size: number): AsyncGenerator<MessageRow[]> {
    return this.rows.pages(size)
  }

  /** Whether every delivered message is on the device. */
  get isSaved(): boolean {
    return this.rows.isSaved
  }

  whenSaved(): Promise<void> {
    return this.rows.whenSaved()
  }

  chatIsEmpty(): Promise<boolean> {
    return this.turn(async () => (await this.rows.count()) === 0)
  }

  /** Forgets the conversation. Its views show an empty list. */
  delete(): Promise<void> {
    return this.write(async () => {
      try {
        await this.rows.delete()
      } catch (error) {
        console.error(`The messages of ${this.peer.key} can't be deleted`, error)
      }
      await this.deliverAll()
    })
  }
}

const conversations = new Map<string, ConversationMessages>()

/** The messages of a conversation, by the key of its peer. */
export function MessagesDB(peerKey: string): ConversationMessages {
  let conversation = conversations.get(peerKey)
  if (!conversation) conversations.set(peerKey, (conversation = new ConversationMessages(peerKey)))
  return conversation
}
