import { ContentHeader } from '../../api/headers'
import { stringToPeer, type UiPeer } from '../peers/peer'
import { equal } from '../state'
import type { EngineContent } from './content'
import { lookup } from './lookup'
import { type MessageRow, REMOVED_QUOTE, toUiMessage, type UiMessage } from './message'
import { withOwnRequests } from './own-changes'
import { loadMessages } from './pages'
import { join, newestPiece, type Piece, type Pieces, pieceAt, receive } from './pieces'
import { MessageRows } from './rows'

/** Which part of a conversation a list holds. */
export interface Extent {
  /** The stretch of history around it. Beyond that, the service has to be asked. */
  readonly piece: Piece
  /** The device holds more of the piece before the first message, or after the last. */
  readonly hasOlder: boolean
  readonly hasNewer: boolean
}

export interface MessageBindings {
  /** The changed parts of a message that was delivered before. */
  setSingleMessage(rid: string, parts: Partial<UiMessage>): void
  /** The list, oldest first. */
  setMessages(messages: UiMessage[], extent: Extent): void
  /**
   * More of the list, oldest first. `news` are those that have just been written, also where the list doesn't reach them. Without
   * it the whole list is delivered again.
   */
  addMessages?(messages: UiMessage[], extent: Extent, news: readonly UiMessage[]): void
  /** Messages were deleted. Without it the whole list is delivered again. */
  removeMessages?(rids: readonly string[]): void
  /** Only the discussion of this item. */
  parentId?: string | null
  /** Only so many messages at a time, from the place that `show` names. All, and at once, without it. */
  page?: number
}

export interface MessageBinding {
  unbind(): void
  /** Delivers so many more messages at one end, as far as the device holds them. */
  loadMore(way: 'older' | 'newer', count: number): Promise<void>
  /**
   * Delivers the list anew, around a date or from the newest message back. False where the device holds nothing of that time;
   * 'rest' takes what there is at the end, as a last resort.
   */
  show(place: number | 'newest' | 'rest'): Promise<boolean>
  /** Resolves once the first list was delivered, if that is all of it. */
  ready: Promise<void>
}

interface Bound extends MessageBindings {
  /** All messages between these dates are in the list. */
  range: Piece
  isDelivered: boolean
}

/** Messages as they were written, by id, with null for those that were deleted; 'all' when the conversation was emptied. */
export type Written = ReadonlyMap<string, MessageRow | null> | 'all'

const isWhole = ({ parentId, page }: Bound): boolean => !!parentId || page === undefined
const isIn = ({ parentId, range }: Bound, row: MessageRow): boolean =>
  parentId ? row.parentId === parentId : range.from <= row.date && row.date <= range.to

const ALL: Piece = { from: Number.NEGATIVE_INFINITY, to: Number.POSITIVE_INFINITY }
const WHOLE: Extent = { piece: ALL, hasOlder: false, hasNewer: false }
/** Where nothing of the history is here, it is asked for from its end. */
const NO_PIECE: Piece = { from: Number.POSITIVE_INFINITY, to: Number.POSITIVE_INFINITY }

/** Messages at the end of a list whose pictures and names are worth asking for before they are scrolled to. */
const ASK_AHEAD = 200
const GATHER = 50
/** Damaged messages that are asked for in one request. */
const MEND = 100

/** The parts of a shown message that come from each field of a stored one. */
const PARTS: { [Field in keyof MessageRow]?: readonly (keyof UiMessage)[] } = {
  message: ['content'],
  quotedMessage: ['quote'],
  date: ['fullDate', 'sortDate', 'sortKey', 'date'],
  updateDate: ['updateDate'],
  updatedBy: ['updatedBy'],
  state: ['state', 'sortDate'],
  isSeen: ['isSeen'],
  isSeenByMe: ['isSeenByMe'],
  reactions: ['reactions'],
  ext: ['ext'],
  views: ['views'],
  isArchived: ['isArchived'],
}

/**
 * The stored messages of one conversation, and the lists on the screen that follow them. All reading and writing is done one after the
 * other, so a change is never shown before the list that it belongs to.
 */
export class ConversationMessages {
  readonly peer: UiPeer
  private readonly rows: MessageRows
  private readonly bound = new Set<Bound>()
  private last: Promise<unknown> = Promise.resolve()
  private readonly incomplete = new Set<string>()
  private readonly damaged = new Set<string>()
  private readonly mending: string[] = []
  private readonly items: string[] = []
  private underItems: Promise<ReadonlyMap<string, readonly MessageRow[]>> | null = null
  private readonly watchers = new Set<(written: Written) => void>()
  constructor(peerKey: string) {
    this.peer = stringToPeer(peerKey)
    this.rows = new MessageRows(peerKey)
  }

  private turn<Value>(work: () => Promise<Value>): Promise<Value> {
    const turn = this.last.then(work)
    this.last = turn.catch(() => {})
    return turn
  }

  /** Hears in the order of writing what has changed; gives a function that ends it. */
  watch(watcher: (written: Written) => void): () => void {
    this.watchers.add(watcher)
    return () => void this.watchers.delete(watcher)
  }

  private tellWritten(written: Written): void {
    for (const watcher of [...this.watchers]) {
      try {
        watcher(written)
      } catch (error) {
        // What was written is stored all the same, and the others still hear of it.
        console.error(`Whoever follows the messages of ${this.peer.key} has failed`, error)
      }
    }
  }

  private async put(rows: readonly MessageRow[], pieces: Pieces): Promise<void> {
    await this.rows.put(rows, pieces)
    this.tellWritten(new Map(rows.map((row) => [row.rid, row])))
  }

  bindMessages(bindings: MessageBindings): MessageBinding {
    const bound: Bound = { ...bindings, range: ALL, isDelivered: false }
    this.bound.add(bound)
    return {
      unbind: () => void this.bound.delete(bound),
      loadMore: (way, count) => this.turn(() => this.deliverMore(bound, way, count)),
      show: (place) => this.turn(() => this.deliverAt(bound, place)),
      ready: this.turn(async () => {
        if (isWhole(bound)) await this.deliver(bound)
      }),
    }
  }

  /** The list as it is now, from its first message to its last. */
  private async deliver(bound: Bound): Promise<void> {
    if (!this.bound.has(bound)) return
    const rows = bound.parentId ? await this.rows.under(bound.parentId) : (await this.rows.between(bound.range)).rows
    await this.deliverRows(bound, rows)
  }

  private async deliverRows(bound: Bound, rows: readonly MessageRow[]): Promise<void> {
    const extent = await this.extentOf(bound)
    if (!this.bound.has(bound)) return
    bound.isDelivered = true
    const messages = rows.map((row, index) => this.convert(row, rows.length - index <= ASK_AHEAD))
    bound.setMessages(
      messages.sort((a, b) => a.sortDate - b.sortDate),
      extent,
    )
  }

  private async deliverAt(bound: Bound, place: number | 'newest' | 'rest'): Promise<boolean> {
    const { page = Number.POSITIVE_INFINITY } = bound
    const pieces = await this.rows.pieces()
    if (typeof place === 'number') {
      const piece = pieceAt(pieces, place)
      if (!piece) return false
      const older = await this.rows.between({ from: piece.from, to: place - 1 }, Math.ceil(page / 2))
      const newer = await this.rows.between({ from: place, to: piece.to }, Math.ceil(page / 2), 'first')
      bound.range = {
        from: older.isAll ? piece.from : older.rows[0]!.date,
        to: newer.isAll ? piece.to : newer.rows.at(-1)!.date,
      }
      await this.deliverRows(bound, [...older.rows, ...newer.rows])
      return true
    }
    const newest = newestPiece(pieces)
    if (!newest && place === 'newest') return false
    const last = pieces.at(-1)
    // Own messages that wait to be sent may stand there all the same.
    let end = newest ?? { from: (last?.to ?? Number.NEGATIVE_INFINITY) + 1, to: Number.POSITIVE_INFINITY }
    let { rows, isAll } = await this.rows.between(end, page)
    if (!newest && last && rows.length === 0) {
      end = last
      ;({ rows, isAll } = await this.rows.between(end, page))
    }
    // Where nothing is here, the list holds no stretch of time yet: what comes is asked for again at its place.
    const isEmpty = !newest && rows.length === 0
    bound.range = isEmpty ? NO_PIECE : isAll ? end : { from: rows[0]!.date, to: end.to }
    await this.deliverRows(bound, rows)
    return newest !== null
  }

  private async deliverMore(bound: Bound, way: 'older' | 'newer', count: number): Promise<void> {
    if (!this.bound.has(bound) || !bound.addMessages || isWhole(bound)) return
    const { piece, hasOlder, hasNewer } = await this.extentOf(bound)
    const { from, to } = bound.range
    let rows: readonly MessageRow[] = []
    if (way === 'older' && hasOlder) {
      const older = await this.rows.between({ from: piece.from, to: from - 1 }, count)
      rows = older.rows
      bound.range = { from: older.isAll ? piece.from : rows[0]!.date, to }
    } else if (way === 'newer' && hasNewer) {
      const newer = await this.rows.between({ from: to + 1, to: piece.to }, count, 'first')
      rows = newer.rows
      bound.range = { from, to: newer.isAll ? piece.to : rows.at(-1)!.date }
    }
    const extent = await this.extentOf(bound)
    if (!this.bound.has(bound)) return
    bound.addMessages(
      rows.map((row) => this.convert(row)),
      extent,
      [],
    )
  }

  private async extentOf(bound: Bound): Promise<Extent> {
    if (isWhole(bound)) return WHOLE
    const { from, to } = bound.range
    const piece = pieceAt(await this.rows.pieces(), to) ?? NO_PIECE
    return { piece, hasOlder: from > piece.from, hasNewer: to < piece.to }
  }

  private convert(row: MessageRow, isAsking = true): UiMessage {
    const look = lookup((answer) => {
      if (isAsking) void answer.then(() => this.drawAgain(row.rid))
    })
    const message = toUiMessage(row, look)
    const isDamaged = message.content.content === 'unsupported' && row.message?.header !== ContentHeader.UNSUPPORTED
    if (isAsking && isDamaged) this.mend(row.rid)
    return withOwnRequests(message)
  }

  /** What this device can't read the service may have whole. It is asked once for each message. */
  private mend(rid: string): void {
    if (this.damaged.has(rid)) return
    this.damaged.add(rid)
    if (this.mending.push(rid) > 1) return
    setTimeout(() => {
      const rids = this.mending.splice(0)
      for (let at = 0; at < rids.length; at += MEND) void loadMessages(this.peer, rids.slice(at, at + MEND))
    }, GATHER)
  }

  /** For names, pictures and addresses that came after their message was shown, and for own changes that were refused. */
  drawAgain(rid: string): void {
    this.incomplete.add(rid)
    if (this.incomplete.size > 1) return
    setTimeout(() => {
      const rids = [...this.incomplete]
      this.incomplete.clear()
      void this.turn(async () => {
        for (const row of await this.rows.get(rids)) {
          if (!row) continue
          const { sender, content, quote, reactions } = this.convert(row, false)
          this.notify(row, { sender, content, quote, reactions })
        }
      })
    }, GATHER)
  }

  private notify(row: MessageRow, parts: Partial<UiMessage>, old = row): void {
    for (const bound of [...this.bound]) {
      if (!bound.isDelivered || !isIn(bound, old)) continue
      if (row.date < bound.range.from) bound.range = { ...bound.range, from: row.date }
      bound.setSingleMessage(row.rid, parts)
    }
  }

  /**
   * Stores messages and shows them. `areNew`: they have just been written; others come from the history, of which `stretch` is here whole
   * with them. A list that is shown between the two would take them for the newest.
   */
  addMessages(rows: readonly MessageRow[], areNew = false, stretch: Piece | null = null): Promise<void> {
    return this.turn(async () => {
      const known = await this.rows.pieces()
      const pieces = stretch ? join(known, stretch) : known
      // Messages that aren't sent yet have no date of the service, so they belong to no piece.
      const dates = areNew ? rows.flatMap(({ date, state }) => (state === 'pending' ? [] : [date])) : []
      const saved = this.put(rows, dates.length > 0 ? receive(pieces, Math.min(...dates)) : pieces)
      const sorted = rows.toSorted((a, b) => a.date - b.date)
      for (const bound of [...this.bound]) if (bound.isDelivered) await this.show(bound, sorted, areNew)
      await saved
    })
  }

  private async show(bound: Bound, rows: readonly MessageRow[], areNew: boolean): Promise<void> {
    const isFollowing = areNew && !bound.parentId && bound.range.to === Number.POSITIVE_INFINITY
    const own = isFollowing ? rows : rows.filter((row) => isIn(bound, row))
    const missed = areNew && !bound.parentId ? rows.filter((row) => !own.includes(row)) : []
    if (own.length === 0 && missed.length === 0) return
    if (!bound.addMessages) return this.deliver(bound)
    if (own[0]) bound.range = { ...bound.range, from: Math.min(bound.range.from, own[0].date) }
    const extent = await this.extentOf(bound)
    const shown = own.map((row, index) => this.convert(row, own.length - index <= ASK_AHEAD))
    bound.addMessages(shown, extent, areNew ? [...shown, ...missed.map((row) => this.convert(row, false))] : [])
  }

  /** All messages of a stretch of history are here. */
  addPiece(stretch: Piece): Promise<void> {
    return this.turn(async () => this.rows.keepPieces(join(await this.rows.pieces(), stretch)))
  }

  /** Changes the same fields of some messages. Gives the changed rows; what isn't stored is left out. */
  updateMessages(rids: readonly string[], fields: Partial<MessageRow>): Promise<MessageRow[]> {
    return this.turn(() => this.change(rids, () => fields))
  }

  updateMessageViews = (rid: string, views: number): Promise<MessageRow[]> => this.updateMessages([rid], { views })

  private async change(rids: readonly string[], fieldsOf: (row: MessageRow) => Partial<MessageRow>): Promise<MessageRow[]> {
    const changed: MessageRow[] = []
    const told: (() => void)[] = []
    let pieces = await this.rows.pieces()
    const rows = await this.rows.get(rids)
    for (const [index, row] of rows.entries()) {
      if (!row) {
        console.warn('message not found, aborting the update', { rid: rids[index], peerKey: this.peer.key })
        continue
      }
      const fields = fieldsOf(row)
      const next = { ...row, ...fields }
      changed.push(next)
      // An own message gets its place in the history when it is sent. Its date may lie before all that this device has heard of: it may have
      // arrived long ago, and everything was loaded anew since.
      if (next.state === 'sent' && fields.date !== undefined) pieces = join(pieces, { from: next.date, to: next.date })
      told.push(() => {
        const message = this.convert(next)
        const parts = Object.keys(fields).flatMap((field) => PARTS[field as keyof MessageRow] ?? [])
        this.notify(next, Object.fromEntries(parts.map((part) => [part, message[part]])), row)
      })
    }
    if (changed.length === 0) return changed
    const saved = this.put(changed, pieces)
    for (const tell of told) tell()
    await saved
    return changed
  }

  /** The messages that answer an edited one quote it as it is now. */
  updateMessagesQuote(rid: string, content: EngineContent): Promise<void> {
    return this.turn(async () => {
      const answers = (await this.answersTo([rid])).filter((row) => !equal(row.quotedMessage!.quotedMessageContent, content))
      await this.change(
        answers.map((row) => row.rid),
        (row) => ({ quotedMessage: { ...row.quotedMessage!, quotedMessageContent: content } }),
      )
    })
  }

  /** Without what was forwarded: that stands by itself. */
  private async answersTo(rids: readonly string[]): Promise<MessageRow[]> {
    return (await this.rows.quoting(rids)).filter((row) => row.quotedMessage?.quotedMessageContent)
  }

  /** Gives the newest message that the service has left. */
  deleteMessages(rids: readonly string[]): Promise<UiMessage | null> {
    return this.turn(async () => {
      await this.rows.remove(rids)
      this.tellWritten(new Map(rids.map((rid) => [rid, null])))
      const answers = await this.answersTo(rids)
      await this.change(
        answers.map(({ rid }) => rid),
        () => ({ quotedMessage: REMOVED_QUOTE }),
      )
      for (const bound of [...this.bound]) {
        if (bound.isDelivered && bound.removeMessages) bound.removeMessages(rids)
        else if (isWhole(bound)) await this.deliver(bound)
      }
      const piece = newestPiece(await this.rows.pieces())
      const newest = piece && (await this.rows.newestSent(piece))
      return newest ? this.convert(newest) : null
    })
  }

  getMessages(rids: readonly string[]): Promise<(MessageRow | undefined)[]> {
    return this.turn(() => this.rows.get(rids))
  }

  /** Messages that stand under an item. */
  getThread(parentId: string): Promise<UiMessage[]> {
    return this.turn(async () => (await this.rows.under(parentId)).map((row) => this.convert(row)))
  }

  /** The messages of an item's discussion. All that is asked for in one moment is read at once. */
  async getUnder(item: string): Promise<readonly MessageRow[]> {
    this.items.push(item)
    this.underItems ??= this.turn(() => {
      this.underItems = null
      return this.rows.underEach(this.items.splice(0))
    })
    return (await this.underItems).get(item) ?? []
  }

  /** The messages of all discussions. */
  getDiscussed(): Promise<MessageRow[]> {
    return this.turn(() => this.rows.discussed())
  }

  /** Messages of all kinds since a date. */
  getSince(date: number): Promise<readonly MessageRow[]> {
    return this.turn(async () => (await this.rows.between({ from: date, to: Number.POSITIVE_INFINITY })).rows)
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

  /** Forgets the conversation, or with `keepsUnsent` what the service had of it. Its views show what is left. */
  delete(keepsUnsent = false): Promise<void> {
    return this.turn(async () => {
      try {
        await (keepsUnsent ? this.rows.deleteSent() : this.rows.delete())
      } catch (error) {
        console.error(`The messages of ${this.peer.key} can't be deleted`, error)
      }
      this.tellWritten('all')
      for (const bound of [...this.bound]) await (isWhole(bound) ? this.deliver(bound) : this.deliverAt(bound, 'rest'))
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
