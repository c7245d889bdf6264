import { Api, type EntityEvent, type LongText } from '../../api'
import { ContentHeader } from '../../api/headers'
import { noteRefused } from '../../api/refused'
import { whenOnline } from '../account/online'
import { loadPreferences } from '../account/preferences'
import { writtenText } from '../chat/composer'
import { conversation } from '../chat/conversation'
import type { ItemEvent } from '../features/feature'
import { areItemsAwaited, handleItems, itemEvent, itemsCameWhole, whenItemsKept } from '../features/group-items'
import {
  archivingDone,
  forgetItems,
  outdateItems,
  recallVersion,
  refused,
  reloadItems,
  tellUnsent,
  whenVersionsSaved,
} from '../features/items'
import { tellLateWords } from '../features/late-words'
import { featureOf } from '../features/registry'
import { DialogsProgressStore } from '../history/dialogs-progress'
import { loadIdOf } from '../history/load-id'
import {
  ARCHIVE,
  completeDialogLoad,
  failDialogLoad,
  forgetDialogLoads,
  IN_USE,
  loadWhole,
  setDialogLoadProgress,
  startHistoryLoad,
} from '../history/load-status'
import type { EngineContent } from '../messages/content'
import { MessagesDB } from '../messages/database'
import { itemOf } from '../messages/item'
import { type MessageRow, toUiMessage } from '../messages/message'
import { endPage, isPage } from '../messages/pages'
import type { Piece } from '../messages/pieces'
import { rowFromRecord } from '../messages/record'
import { tell } from '../notices'
import { postText } from '../own-requests'
import { isGroupPeer, toEnginePeer, type UiPeer } from '../peers/peer'
import { tellRefusal } from '../refusals'
import { equal } from '../state'
import { noteWork, whenHandled } from './busy'
import { settle } from './outcomes'
import { unmarkPending } from './pending'

type RecordEvent = Extract<EntityEvent, { rawMessage: string }>
type PeerEvent = Extract<EntityEvent, { peer: UiPeer }>

/** What an update of the service says about messages, in the interface's words. */
export type MessageUpdate =
  | { content: 'update'; peer: UiPeer; rids: readonly LongText[]; fields: Partial<MessageRow> }
  | { content: 'edit'; peer: UiPeer; rid: LongText; message: EngineContent; date: number; by: number }
  | { content: 'archive'; peer: UiPeer; rids: readonly LongText[]; isArchived: boolean }

type Incoming = PeerEvent | MessageUpdate

/** The engine sends one event a message. So many are stored and shown in one step. */
const PAGE = 200
/** New messages that follow each other so quickly are written and shown together. */
const GATHER = 100

const isNew = ({ content }: Incoming): boolean => content === 'messagereceive' || content === 'messagesend'
const isRecord = (event: Incoming): event is RecordEvent => event.content === 'messageload' || isNew(event)

const pieceOf = ({ stretch }: Extract<Incoming, { content: 'loadprogress' }>): Piece | null =>
  stretch && { from: stretch.from ?? Number.NEGATIVE_INFINITY, to: stretch.to ?? Number.POSITIVE_INFINITY }

type Edit = Pick<MessageRow, 'message' | 'updateDate' | 'updatedBy'>
const editIn = ({ message, date, by }: MessageUpdate & { content: 'edit' }): Edit => ({ message, updateDate: date, updatedBy: by })

/** What the service adds to a new item, such as its number, bears the item's own date: nobody has edited it. */
function changesOf(old: MessageRow, edit: Edit): Partial<MessageRow> {
  const isAddition = edit.message.header === ContentHeader.JSON && (old.state === 'pending' || Number(edit.updateDate) <= old.date)
  return isAddition ? { message: edit.message } : edit
}

/** The queue of events of one conversation, open or not. They are handled in order, one after the other. */
class Inbox {
  private readonly peer: UiPeer
  private readonly events: Incoming[] = []
  /** The last edit of each message that waits. */
  private readonly lastEdits = new Map<string, Incoming>()
  /** Edits that were stored with their new message. */
  private readonly stored = new WeakSet<Incoming>()
  private isRunning = false
  private ranAt = Number.NEGATIVE_INFINITY
  private hurry: (() => void) | undefined

  constructor(peer: UiPeer) {
    this.peer = peer
  }

  add(event: Incoming): void {
    this.events.push(event)
    if (event.content === 'edit') this.lastEdits.set(event.rid, event)
    if (event.content !== 'messagereceive') this.hurry?.()
    if (this.isRunning) return
    this.isRunning = true
    noteWork(this.peer.key, this.run())
  }

  private async run(): Promise<void> {
    // The engine delivers all events of a page in one step of the program: wait for its end.
    await Promise.resolve()
    while (this.events.length > 0) {
      await this.gather()
      const page = this.takePage()
      try {
        if (page.length > 0) await this.addMessages(page)
        else await this.handle(this.events.shift()!)
      } catch (error) {
        console.error(`An event of ${this.peer.key} failed`, error)
      }
    }
    this.isRunning = false
  }

  private async gather(): Promise<void> {
    const wait = this.ranAt + GATHER - performance.now()
    // Only new messages wait, and only when others came just before.
    if (wait > 0 && this.events.every(({ content }) => content === 'messagereceive'))
      await new Promise<void>((done) => {
        this.hurry = done
        setTimeout(done, wait)
      })
    this.ranAt = performance.now()
  }

  private takePage(): RecordEvent[] {
    const [first] = this.events
    // A page holds either messages of the history or new ones.
    const end = this.events.findIndex((event) => !isRecord(event) || isNew(event) !== isNew(first!))
    return this.events.splice(0, Math.min(PAGE, end < 0 ? this.events.length : end)) as RecordEvent[]
  }

  private get messages() {
    return MessagesDB(this.peer.key)
  }

  private async addMessages(page: readonly RecordEvent[]): Promise<void> {
    const rows = page.flatMap((event) => {
      const row = this.rowOf(event)
      return row ? [{ kind: event.content, row: event.content === 'messagereceive' ? this.asItIsNow(row) : row }] : []
    })
    const [next] = this.events
    await this.messages.addMessages(
      rows.map(({ row }) => row),
      isNew(page[0]!),
      next?.content === 'loadprogress' ? pieceOf(next) : null,
    )
    if (isGroupPeer(this.peer) && !isNew(page[0]!))
      await reloadItems(
        this.peer,
        rows.map(({ row }) => row),
      )
    await handleItems(
      this.peer,
      rows.map(({ kind, row }) => itemEvent(kind, this.peer, row)),
    )
  }

  /** A new item that was changed while it waited is stored once. */
  private asItIsNow(row: MessageRow): MessageRow {
    const edit = this.lastEdits.get(row.rid)
    if (edit?.content !== 'edit' || edit.message.header !== ContentHeader.JSON) return row
    this.stored.add(edit)
    recallVersion(this.peer, row.rid, row.message)
    return { ...row, ...changesOf(row, editIn(edit)) }
  }

  private rowOf(event: RecordEvent): MessageRow | null {
    try {
      return rowFromRecord(event.rawMessage, toEnginePeer(this.peer))
    } catch (error) {
      console.error(`The record of message ${event.rid} is damaged`, error)
      if (!event.rid) return null
      // Shown as a message of an unknown kind: better than a hole in the conversation.
      return {
        rid: event.rid,
        peer: toEnginePeer(this.peer),
        senderUid: event.senderId,
        date: Number(event.date),
        message: { header: ContentHeader.UNSUPPORTED },
        isSeen: false,
        isSeenByMe: false,
        reactions: [],
        state: 'unknown',
        isArchived: false,
        views: 0,
      }
    }
  }

  private async handle(event: Incoming): Promise<void> {
    const { peer, messages } = this
    switch (event.content) {
      case 'messagesent': {
        settle(event.rid, true)
        const rows = await messages.updateMessages([event.rid], { date: Number(event.date), state: 'sent' })
        if (isGroupPeer(peer))
          for (const row of rows) tellLateWords(peer, row).catch((error) => console.warn('Nobody knows whether it can be read', error))
        return this.changed('messagesent', rows)
      }
      case 'messageerror': {
        noteRefused(peer.key)
        const rows = await messages.updateMessages([event.rid], { state: 'error' })
        const isKnown = settle(event.rid, false)
        const item = rows[0] && itemOf(rows[0].message)
        await this.changed('messageerror', rows)
        if (isKnown || !rows[0]) return
        // Items would only vanish. Messages show that they weren't sent, but only to who looks there.
        const group = isGroupPeer(peer) ? Api.getGroup(peer.id) : undefined
        if (item && (group === null || featureOf(group?.type))) await tellUnsent(peer, item)
        else if (rows[0].parentId || conversation.target()?.peer.key !== peer.key) this.tellRefused(rows[0])
        return
      }
      case 'messagechange': {
        const row = this.rowOf(event)
        // Edits of items are taken from the updates alone, which name the author.
        return row && row.message.header !== ContentHeader.JSON
          ? this.edit(row.rid, { message: row.message, updateDate: row.updateDate })
          : undefined
      }
      case 'edit':
        // A sheet with ten answers was written ten times: whoever was away needs the last version alone.
        if (this.lastEdits.get(event.rid) !== event) return
        this.lastEdits.delete(event.rid)
        if (this.stored.has(event)) return messages.updateMessagesQuote(event.rid, event.message)
        return this.edit(event.rid, editIn(event))
      case 'update':
        return void (await messages.updateMessages(event.rids, event.fields))
      case 'archive':
        return this.archive(event.rids, event.isArchived)
      case 'messagedelete':
        return this.deleted(event.rids, event.dates)
      case 'requestrefused':
        tell('message.notAllowed')
        return refused(peer, event.rids)
      case 'dialogdelete':
        forgetDialogLoads(peer)
        await handleItems(peer, [{ ...this.about('dialogdelete'), comesBack: event.comesBack }])
        return messages.delete(event.keepsUnsent)
      case 'collectiondataload':
        return handleItems(peer, [{ ...this.about('collectiondataload'), collectionData: event.collectionData }])
      case 'loadprogress':
        if (event.stretch) await messages.addPiece(pieceOf(event)!)
        if (isPage(event.conductorId)) return undefined
        if (event.conductorId) setDialogLoadProgress(peer, event.value, event.maximum, event.conductorId)
        return undefined
      case 'loadcomplete':
      case 'loadcancel':
      case 'loadfailed':
        return this.loadEnded(event.content, event.conductorId)
      default:
        return undefined
    }
  }

  private tellRefused(row: MessageRow): void {
    const telling = tellNotSent(this.peer, row).catch((error) => console.error('Nobody was told of a refused message', error))
    told = Promise.all([told, telling])
  }

  private about(kind: ItemEvent['kind']): ItemEvent {
    return { kind, peer: this.peer, rid: '', date: Date.now(), senderId: 0, isArchived: false, parentId: null }
  }

  private changed(kind: ItemEvent['kind'], rows: readonly MessageRow[]): Promise<void> {
    return handleItems(
      this.peer,
      rows.map((row) => itemEvent(kind, this.peer, row)),
    )
  }

  /**
   * An edit of a message may arrive twice: as an update of the service, and as an event of the engine. One of an item does so only after a
   * sudden end, and then its feature may not have it yet.
   */
  private async edit(rid: string, edit: Edit): Promise<void> {
    const [old] = await this.messages.getMessages([rid])
    if (old && (edit.message.header === ContentHeader.JSON || !equal(old.message, edit.message))) {
      recallVersion(this.peer, rid, old.message)
      await this.changed('messagechange', await this.messages.updateMessages([rid], changesOf(old, edit)))
    }
    // Answers may be here without it. After a sudden end they come once more, and quote it as it was then.
    await this.messages.updateMessagesQuote(rid, edit.message)
  }

  private async archive(rids: readonly string[], isArchived: boolean): Promise<void> {
    const rows = await this.messages.updateMessages(rids, { isArchived })
    archivingDone(rids, isArchived)
    if (!isGroupPeer(this.peer)) return
    await this.changed('messagechange', rows)
    const missing = rids.filter((rid) => !rows.some((row) => row.rid === rid))
    if (missing.length > 0) startHistoryLoad(this.peer, { justArchive: isArchived, randomIds: missing, loadMode: 'forward' }, true)
  }

  private async deleted(rids: readonly string[], dates: readonly Date[]): Promise<void> {
    const newest = await this.messages.deleteMessages(rids)
    // Whoever takes back what still waited to be sent needs no word of it.
    for (const rid of rids) settle(rid, true)
    unmarkPending(rids)
    await forgetItems(this.peer, rids)
    await handleItems(this.peer, [{ ...this.about('messagedelete'), rids }])
    // When the newest message was deleted, the list of conversations shows the one before.
    if (newest && dates.some((date) => Number(date) >= newest.fullDate.getTime())) {
      await Api.dialogLastMessage(this.peer, newest)
    }
  }

  private async loadEnded(kind: 'loadcomplete' | 'loadcancel' | 'loadfailed', loadId: string): Promise<void> {
    // What could not be stored must be loaded again, so the load doesn't count as complete.
    const isComplete = kind === 'loadcomplete' && this.messages.isSaved
    if (endPage(loadId, kind === 'loadcomplete')) return
    if (isComplete && (!loadId || loadId === loadIdOf(this.peer, IN_USE).id)) this.itemsCameBack()
    if (loadId) (isComplete ? completeDialogLoad : failDialogLoad)(this.peer, loadId)
  }

  /** Without the archive, what lies there would look deleted. */
  private itemsCameBack(): void {
    if (!areItemsAwaited(this.peer)) return
    loadWhole(this.peer, ARCHIVE)
      .catch((error) => console.warn('The archive could not be loaded', error))
      .finally(() => itemsCameWhole(this.peer))
  }
}

/** Until then the engine keeps refused messages, and the next start tells of them. */
let told: Promise<unknown> = Promise.resolve()

/** Says to whom a message was not sent: it waits there to be sent again. Where the whole conversation is gone its writer has it back. */
async function tellNotSent(peer: UiPeer, row: MessageRow): Promise<void> {
  // The refusal comes before the news that somebody has deleted the group.
  await whenOnline()
  const group = isGroupPeer(peer) ? Api.getGroup(peer.id) : null
  const { content } = toUiMessage(row)
  // Without one the service knows neither group nor person: older data may have been put back there.
  const name = isGroupPeer(peer) ? group?.name : Api.getUser(peer.id)?.completeName
  const written = () => {
    if (content.content === 'longpost') return postText(content.title, content.body)
    return writtenText({ content }) || ('fileName' in content ? content.fileName : '')
  }
  if (!name) tellRefusal({ textId: 'message.notSent', words: written() })
  else tellRefusal({ textId: 'message.notSentTo', values: { name }, words: group?.isDeleted ? written() : '' })
}

const inboxes = new Map<string, Inbox>()
function inboxOf(peer: UiPeer): Inbox {
  let inbox = inboxes.get(peer.key)
  if (!inbox) inboxes.set(peer.key, (inbox = new Inbox(peer)))
  return inbox
}

/** Takes one event of the engine. Returns at once: the engine waits for this call. */
export function onEntityEvent(event: EntityEvent): void {
  if (event.content === 'dialogsloadprogress' || event.content === 'dialogsloadcomplete') {
    const loadProgress = event.content === 'dialogsloadcomplete' ? 100 : Math.min(100, (event.value / (event.maximum || 1)) * 100)
    DialogsProgressStore.set(loadProgress)
    // On a new device the account's settings have come by now.
    if (event.content === 'dialogsloadcomplete') loadPreferences()
  } else if ('peer' in event) {
    // At once: edits are heard when they arrive, too.
    if (event.content === 'dialogdelete') void (event.comesBack ? outdateItems : forgetItems)(event.peer)
    inboxOf(event.peer).add(event)
  }
}

export const onMessageUpdate = (update: MessageUpdate): void => inboxOf(update.peer).add(update)

/**
 * Resolves once everything that arrived so far is stored on the device. The engine waits for this before it notes its position in the
 * updates, so after a crash it asks the service for the rest again.
 */
export async function whenStored(): Promise<void> {
  await whenHandled()
  await Promise.all([...inboxes.keys()].map((key) => MessagesDB(key).whenSaved()))
  await whenItemsKept()
  await whenVersionsSaved()
  await told
}

/** How far the sides of the open conversation have read. */
export function setReadDates(peer: UiPeer, dates: Parameters<typeof conversation.setRead>[0]): void {
  if (conversation.target()?.peer.key === peer.key) conversation.setRead(dates)
}
