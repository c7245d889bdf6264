import type { Content, DocumentContent, TextContent } from '../../model/content/content'
import { localContent, uploadedContent } from '../../model/content/document'
import type { LocalDocument } from '../../model/content/local-document'
import { createTextContent } from '../../model/content/text'
import { isWithheld } from '../../model/content/withheld'
import type { Group } from '../../model/group'
import { isOnServer, type Message } from '../../model/message'
import { type Peer, peerFromUniqueId, peerToApi, uniqueId } from '../../model/peer'
import type { User } from '../../model/user'
import type { ActorHandle } from '../../runtime/actors/system'
import { asError, logWarning } from '../../runtime/log'
import { nextRandomId } from '../../runtime/random'
import type { JsListEngine } from '../../runtime/storage/list-engine'
import * as api from '../../schema'
import type { Call, Of } from '../../schema/codec'
import * as updates from '../../schema/updates'
import { AT_ONCE_MS, CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import type { Update } from '../container/update'
import { applyMessageUpdate } from './applied/apply'
import { Counters } from './applied/counters'
import { messageFromUpdate, onNewMessage } from './applied/incoming'
import { countHeldBack, markAsRead } from './applied/receipts'
import { Chats } from './chats'
import { CursorActor, type CursorMessage } from './cursors/cursor-actor'
import { CURSORS, ridQueue, waitingDeletions } from './cursors/rid-queue'
import { ArchivedDialogs } from './dialogs/archived-dialogs'
import { DialogList } from './dialogs/dialog-list'
import { DialogHistoryActor } from './dialogs/dialog-loader'
import { HotLoads, loadUntil } from './history/fetch'
import { HistoryActor, type HistoryMessage } from './history/history-actor'
import { loadNewest, loadOne } from './history/load-page'
import { databaseLoadStore, type HistoryFilter, type LoadStore, memoryLoadStore } from './history/load-store'
import { mentionsIn } from './mentions'
import { type PendingMessage, PendingStore } from './sender/pending-store'
import { SenderActor, type SenderMessage } from './sender/sender-actor'

const OPEN_CHAT = 'open_chat'

/** What a message may carry beside its content. */
export type Extras = Partial<Pick<PendingMessage, 'quote' | 'parentId' | 'ext' | 'forcePublic' | 'receiverUserId'>> & {
  readonly rid?: bigint
}

interface Answered {
  readonly seq: number
  readonly state: Uint8Array
}

/** Every conversation of the account: what is in it, what goes out, and the list of them all. */
export class MessagesModule extends CoreModule {
  readonly chats: Chats
  readonly dialogs: DialogList
  readonly counters: Counters
  readonly archivedDialogs: ArchivedDialogs
  sender!: ActorHandle<SenderMessage>
  private pending!: PendingStore
  /** How far the own user has read, and received. */
  read!: ActorHandle<CursorMessage>
  received!: ActorHandle<CursorMessage>
  /** Messages that the service has yet to delete. */
  waitingDeletions!: () => readonly bigint[]
  private queues!: Readonly<Record<'delete' | 'archive' | 'unarchive', ReturnType<typeof ridQueue>>>
  readonly loads: LoadStore
  private readonly hotLoads: HotLoads
  private readonly open = new Set<bigint>()
  private isVisible = false

  constructor(modules: Modules) {
    super(modules)
    this.chats = new Chats(modules.provider, (peer, count) => this.dialogs.onUnread(peer, count))
    this.dialogs = new DialogList(modules)
    this.counters = new Counters(modules)
    this.archivedDialogs = new ArchivedDialogs(modules)
    this.hotLoads = new HotLoads(modules)
    this.loads = typeof indexedDB === 'undefined' ? memoryLoadStore() : databaseLoadStore()
  }

  override run(): void {
    const { modules } = this
    const { events, preferences, provider, system } = modules
    // The last run may have ended before its reader left.
    const lastOpen = preferences.getLong(OPEN_CHAT, 0n)
    if (lastOpen !== 0n) countHeldBack(modules, peerFromUniqueId(lastOpen))
    events.subscribe('peer_chat_opened', ({ peer }) => {
      this.open.add(uniqueId(peer))
      preferences.putLong(OPEN_CHAT, uniqueId(peer))
    })
    events.subscribe('peer_chat_closed', ({ peer }) => {
      this.open.delete(uniqueId(peer))
      countHeldBack(modules, peer)
    })
    events.subscribe('app_visible_changed', ({ visible }) => {
      this.isVisible = visible
    })
    this.dialogs.list.bind(this.counters)
    this.counters.fill()
    this.followMuting()

    const cursors = provider.cachedKeyValue(CURSORS)
    this.waitingDeletions = () => waitingDeletions(cursors)
    system.actorOf('actor/dialogs/history', () => new DialogHistoryActor(modules))
    this.read = system.actorOf('actor/plain/read', () => new CursorActor(modules, 'read', cursors), 'heavy')
    this.received = system.actorOf('actor/plain/receive', () => new CursorActor(modules, 'received', cursors), 'heavy')
    this.pending = new PendingStore(preferences)
    this.sender = system.actorOf('actor/sender/small', () => new SenderActor(modules, this.pending))
    this.queues = {
      delete: ridQueue(modules, 'actor/deletions', 'delete', cursors),
      archive: ridQueue(modules, 'actor/archives', 'archive', cursors),
      unarchive: ridQueue(modules, 'actor/unarchives', 'unarchive', cursors),
    }
  }

  // ---- What is here

  list(peer: Peer): JsListEngine<Message> {
    return this.chats.list(peer)
  }

  history(peer: Peer): ActorHandle<HistoryMessage> {
    return this.modules.system.actorOf(`history/${uniqueId(peer)}`, () => new HistoryActor(this.modules, peer, this.loads))
  }

  /** Somebody has the conversation before his eyes. */
  isLookedAt(peer: Peer): boolean {
    return this.isVisible && this.open.has(uniqueId(peer))
  }

  // ---- Sending. Comes to the message's id; it stands in its conversation a moment later, and events tell what becomes of it.

  /** With `mentions` null, members of a group are found in the text by their nicks. */
  sendMessage(peer: Peer, text: string, mentions: readonly number[] | null, extras: Extras = {}): bigint {
    this.modules.typing.onMessageSent()
    const trimmed = trim(text)
    return this.send(peer, createTextContent(trimmed, null, mentions ?? this.mentionsIn(peer, trimmed)), extras)
  }

  /** Any other content: an item, a card, a sticker, or one that is forwarded. */
  send(peer: Peer, content: Content, { rid = nextRandomId(this.modules.surroundings.random), ...extras }: Extras = {}): bigint {
    const message = { peer, rid, content, ...extras, date: this.modules.surroundings.clock.now() }
    this.pending.accept(message)
    this.sender.send({ type: 'Send', message })
    return rid
  }

  /** A file that was picked; it is uploaded first. */
  sendFile(peer: Peer, file: LocalDocument, extras: Extras = {}): bigint {
    return this.send(peer, localContent(file), extras)
  }

  /** Resolves once a file that will be sent has a copy on the disk. */
  copyFile(address: string, file: File): Promise<void> {
    return this.sender.ask({ type: 'Copy', address, file })
  }

  findFile(rid: bigint): Promise<File | null> {
    return this.sender.ask({ type: 'Find', rid })
  }

  /** A file that has yet to be read before it can be sent; what is written meanwhile stands behind it. */
  expectFile(peer: Peer, rid: bigint): void {
    this.sender.send({ type: 'Expect', peer, rid })
  }

  stopUpload(peer: Peer, rid: bigint): void {
    this.sender.send({ type: 'Stop', peer, rids: [rid] })
  }

  // ---- Changing what was sent. Each ends when the change is applied here.

  async editMessage(peer: Peer, rid: bigint, text: string): Promise<void> {
    await this.edit(peer, rid, api.TextMessage({ text, mentions: this.mentionsIn(peer, text) }))
  }

  async editDocumentMessage(peer: Peer, rid: bigint, content: DocumentContent, caption: TextContent | undefined): Promise<void> {
    if (content.source.kind !== 'remote') throw new Error('The file is still being sent')
    const { contentContainer } = uploadedContent({ ...content, caption }, content.source.fileReference)
    if (contentContainer.kind === 'remote') await this.edit(peer, rid, contentContainer.message)
  }

  /** `item` is the content of an item; with `setParentId` it moves to another thread, or out of all. */
  async editJsonMessage(
    peer: Peer,
    rid: bigint,
    { contentContainer }: Content,
    more: { withoutAct?: boolean; setParentId?: boolean; parentId?: bigint | undefined } = {},
  ): Promise<void> {
    if (contentContainer.kind === 'remote') await this.edit(peer, rid, contentContainer.message, more)
  }

  /**
   * Replaces an item by one that was made from its newest version. Comes to false when the connection broke before the answer, once there
   * is another: others may have changed the item meanwhile, so this version isn't sent again.
   */
  async writeItem(peer: Peer, rid: bigint, { contentContainer }: Content, withoutAct: boolean): Promise<boolean> {
    if (contentContainer.kind !== 'remote') throw new Error('Only items can be written')
    const { isConnecting } = this.modules.globalState
    const lost = new AbortController()
    const written = this.edit(peer, rid, contentContainer.message, { withoutAct }, lost.signal).then(() => true)
    let follow = (_: boolean) => {}
    const back = new Promise<false>((resolve) => {
      follow = (isLost) => {
        if (isLost) lost.abort()
        else if (lost.signal.aborted) resolve(false)
      }
      isConnecting.subscribe(follow, true)
    })
    return Promise.race([written, back]).finally(() => isConnecting.unsubscribe(follow))
  }

  private async edit(
    peer: Peer,
    rid: bigint,
    updatedMessage: api.MessageContentUnion,
    more: object = {},
    signal?: AbortSignal,
  ): Promise<void> {
    this.modules.typing.onMessageSent()
    const request = api.UpdateMessage({ peer: this.outPeer(peer), rid, updatedMessage, setParentId: false, ...more })
    const answer = await this.requestFor(rid, request, signal)
    const changed = updates.MessageContentChanged({ peer: peerToApi(peer), rid, message: updatedMessage })
    await this.applied(answer, { ...changed, updateDate: answer.date })
  }

  async addReaction(peer: Peer, rid: bigint, code: string): Promise<void> {
    const answer = await this.requestFor(rid, api.MessageSetReaction({ peer: this.outPeer(peer), rid, code }))
    await this.applied(answer, updates.ReactionsUpdate({ peer: peerToApi(peer), rid, reactions: answer.reactions }))
  }
  async removeReaction(peer: Peer, rid: bigint, code: string): Promise<void> {
    const answer = await this.requestFor(rid, api.MessageRemoveReaction({ peer: this.outPeer(peer), rid, code }))
    await this.applied(answer, updates.ReactionsUpdate({ peer: peerToApi(peer), rid, reactions: answer.reactions }))
  }
  async addMessageExt(peer: Peer, rid: bigint, ext: api.MapValueItem): Promise<void> {
    const answer = await this.requestFor(rid, api.AddMessageExt({ peer: this.outPeer(peer), rid, ext }))
    await this.applied(answer, updates.MessageExtChanged({ peer: peerToApi(peer), rid, ext: answer.ext }))
  }
  async removeMessageExt(peer: Peer, rid: bigint, key: string): Promise<void> {
    const answer = await this.requestFor(rid, api.RemoveMessageExt({ peer: this.outPeer(peer), rid, key }))
    await this.applied(answer, updates.MessageExtChanged({ peer: peerToApi(peer), rid, ext: answer.ext }))
  }

  /** These three last until the service has done it, also over a restart. */
  deleteMessage(peer: Peer, rids: readonly bigint[], revoke?: boolean): void {
    this.queues.delete.add({ peer, rids, revoke })
  }
  archiveMessage(peer: Peer, rids: readonly bigint[]): void {
    this.queues.archive.add({ peer, rids, revoke: undefined })
    this.queues.unarchive.forget({ peer, rids, revoke: undefined })
  }
  unarchiveMessage(peer: Peer, rids: readonly bigint[]): void {
    this.queues.unarchive.add({ peer, rids, revoke: undefined })
    this.queues.archive.forget({ peer, rids, revoke: undefined })
  }

  // ---- Whole conversations

  async deleteChat(peer: Peer): Promise<void> {
    await this.emptied(
      peer,
      await this.request(api.DeleteChat({ peer: this.outPeer(peer) }), AT_ONCE_MS),
      updates.ChatDelete({ peer: peerToApi(peer) }),
    )
  }
  async clearChat(peer: Peer): Promise<void> {
    await this.emptied(
      peer,
      await this.request(api.ClearChat({ peer: this.outPeer(peer) }), AT_ONCE_MS),
      updates.ChatClear({ peer: peerToApi(peer) }),
    )
  }
  private async emptied(peer: Peer, answer: Of<typeof api.ClearChat.answer>, update: Update): Promise<void> {
    const done = this.chats.noteEmptying(peer, answer.seq)
    await this.applied(answer, update).finally(done)
  }
  async archiveChat(peer: Peer): Promise<void> {
    await this.request(api.ArchiveChat({ peer: this.outPeer(peer) }))
  }
  async favoriteChat(peer: Peer): Promise<void> {
    const answer = await this.request(api.FavouriteDialog({ peer: this.outPeer(peer) }))
    await this.applied(answer, updates.ChatGroupsChanged({ dialogs: answer.groups }))
  }
  async unfavoriteChat(peer: Peer): Promise<void> {
    const answer = await this.request(api.UnfavouriteDialog({ peer: this.outPeer(peer) }))
    await this.applied(answer, updates.ChatGroupsChanged({ dialogs: answer.groups }))
  }

  /** Up to this date, or with 0 everything. `unreadCount` is what is left. */
  markAsRead(peer: Peer, date: number, unreadCount: number): void {
    this.later(() => markAsRead(this.modules, peer, date, unreadCount))
  }
  async seenMessages(peer: Peer, rids: readonly bigint[]): Promise<void> {
    await this.request(api.MessageSeen({ peer: this.outPeer(peer), rids }))
  }
  async loadViews(peer: Peer, viewsQuery: readonly api.MessageViewsModel[]): Promise<readonly api.MessageViewsModel[]> {
    return (await this.request(api.LoadViews({ peer: this.outPeer(peer), viewsQuery }))).views
  }
  async searchInDialog(
    peer: Peer,
    phrase: string,
    offset: number,
    limit: number,
    parentId?: bigint,
  ): Promise<Of<typeof api.SearchInDialog.answer>> {
    return this.request(api.SearchInDialog({ peer: this.outPeer(peer), phrase, offset, limit, parentId }))
  }

  /** What the list shows of a conversation, when the interface knows better. */
  dialogLastMessage(peer: Peer, message: Message, unreadCount: number): void {
    this.later(() => {
      if (unreadCount >= 0) this.chats.change(peer, { unreadCount })
      if (isOnServer(message)) this.dialogs.onMessage(peer, message, true)
    })
  }
  onMentionChanged(peer: Peer, mentioned: boolean): void {
    this.later(() => this.dialogs.setMentioned(peer, mentioned))
  }

  // ---- History. What is loaded arrives as events, under the name that the caller gives the load.

  loadMoreHistory(peer: Peer, filter: HistoryFilter | null, isWhole: boolean, conductorId: bigint | null): void {
    this.history(peer).send({ type: 'Load', filter: filter ?? { mode: 'BACKWARD' }, conductorId, isWhole })
  }
  /** Comes to the messages of a page, or of all that is left, and changes nothing here. */
  hotLoadHistory(peer: Peer, filter: HistoryFilter | null, isWhole: boolean, conductorId: bigint | null): Promise<Message[]> {
    return this.hotLoads.load(peer, filter ?? { mode: 'BACKWARD' }, isWhole, conductorId)
  }
  /** A message and all that came after it. At once when it is here. */
  async loadUntilSpecificMessage(peer: Peer | null, rid: bigint, date: number): Promise<Message> {
    if (!peer) throw new Error('PEER_IS_NULL')
    return this.chats.get(peer, rid) ?? loadUntil(this.modules, peer, rid, date)
  }
  cancelLoadHistory(peer: Peer, conductorId: bigint | null): void {
    this.hotLoads.cancel(peer, conductorId)
    this.history(peer).send({ type: 'Cancel', conductorId })
  }
  /** From memory, or from the service by its id. */
  async loadPinnedMessage(peer: Peer | null, rid: bigint): Promise<Message> {
    if (!peer) throw new Error('PEER_IS_NULL')
    const message = this.chats.get(peer, rid) ?? (await loadOne(this.modules, peer, rid))
    if (!message) throw new Error('NOT_FOUND')
    return message
  }

  // ---- Meetings of a conversation

  startMeet(peer: Peer, isAudioMuted: boolean, isVideoOff: boolean): Promise<Of<typeof api.StartMeet.answer>> {
    return this.request(api.StartMeet({ peer: this.outPeer(peer), isAudioMuted, isVideoOff }))
  }
  joinMeet(peer: Peer): Promise<Of<typeof api.JoinedMeet.answer>> {
    return this.request(api.JoinedMeet({ peer: this.outPeer(peer) }))
  }
  async endMeet(peer: Peer): Promise<void> {
    await this.request(api.EndMeet({ peer: this.outPeer(peer) }))
  }
  async rejectMeet(peer: Peer): Promise<void> {
    await this.request(api.RejectMeet({ peer: this.outPeer(peer) }))
  }

  // ---- What other modules and the service tell

  override applyUpdate(update: Update): Promise<unknown> | null {
    return applyMessageUpdate(this.modules, update)
  }

  /** A name or picture changed that the dialog list shows. */
  async onUserChanged(user: User): Promise<void> {
    this.dialogs.onUserChanged(user)
  }
  async onGroupChanged(group: Group): Promise<void> {
    this.dialogs.onGroupChanged(group)
  }
  /** A message that only this client knows, such as a new contact's. */
  async addMessage(peer: Peer, message: Message): Promise<void> {
    onNewMessage(this.modules, peer, [message])
  }

  // Around what was missed while this client was away: its notifications are shown together.
  differenceStarts(): void {
    this.modules.notifications.hold()
  }
  differenceEnds(): void {
    this.modules.notifications.release()
  }
  /** All new messages of one conversation in a difference, in one step. */
  async applyNewMessages(peer: Peer, messages: readonly Of<typeof updates.Message>[]): Promise<void> {
    const readable = messages.flatMap((update) => {
      try {
        return messageFromUpdate(this.modules, update)
      } catch (failure) {
        logWarning('RouterActor', `Message not applied peer: ${peer.peerId} rid: ${update.rid}: ${asError(failure).message}`)
        return []
      }
    })
    onNewMessage(this.modules, peer, readable)
  }

  /** When the message that the list shows is among these, which are gone, the one before it takes its place. */
  replaceTop(peer: Peer, gone: readonly bigint[]): void {
    const top = this.dialogs.get(peer)
    if (!top || !gone.includes(top.rid)) return
    const next = this.chats.newestSent(peer)
    if (next && !gone.includes(next.rid)) this.dialogs.onMessage(peer, next, true)
    // Memory may have gaps; the service knows.
    void this.askForTop(peer)
  }

  private async askForTop(peer: Peer): Promise<void> {
    const shown = this.dialogs.get(peer)?.rid
    try {
      let messages = await loadNewest(this.modules, peer)
      // Of a confidential project the last ones may all be hidden.
      if (messages.length > 0 && messages.every(({ content }) => isWithheld(content))) messages = await loadNewest(this.modules, peer, 100)
      // Something newer came meanwhile.
      if (this.dialogs.get(peer)?.rid !== shown) return
      // Some may have been deleted since it answered.
      const newest = messages.find(({ rid, content }) => !this.chats.isGone(peer, rid) && !isWithheld(content))
      if (newest) this.dialogs.onMessage(peer, newest, true)
      else if (messages.length === 0) this.clearTop(peer)
    } catch (failure) {
      logWarning('Messages', `The last message of a chat did not load: ${asError(failure).message}`)
      // Of a group that one was removed from the service tells nothing more, and what was refused isn't on its way.
      const top = this.dialogs.get(peer)
      if (top?.rid === shown && top?.pending) this.clearTop(peer)
    }
  }

  private clearTop(peer: Peer): void {
    this.chats.change(peer, { unreadCount: 0 })
    this.dialogs.clear(peer)
  }

  // ---- Small steps

  /** What the interface asks for may come in the middle of an event that it is being told. */
  private later(work: () => void): void {
    this.sender.run(work)
  }

  /** The service knows a message only once it was sent. When the engine stops before, this ends as little as a request does. */
  private async requestFor<A>(rid: bigint, call: Call<A>, signal?: AbortSignal): Promise<A> {
    await new Promise<void>((done) => this.sender.send({ type: 'WaitFor', rid, done }))
    return this.request(call, undefined, signal)
  }

  private applied({ seq, state }: Answered, update: Update): Promise<void> {
    return this.modules.updates.applyLocalUpdate(seq, state, update)
  }

  private mentionsIn(peer: Peer, text: string): readonly number[] {
    return peer.peerType === 'GROUP' ? mentionsIn(this.modules, peer.peerId, text) : []
  }

  /** Muted chats don't count. The event comes with every setting, drafts too, so one count serves a second of them. */
  private followMuting(): void {
    let isWaiting = false
    this.modules.events.subscribe('settings_changed', () => {
      if (isWaiting) return
      isWaiting = true
      this.modules.system.after(1000, () => {
        isWaiting = false
        this.dialogs.countAnew()
        this.counters.fill()
      })
    })
  }
}

/** Control characters too. A tab in front stays: in a table it stands for the empty first cell. */
function trim(text: string): string {
  let start = 0
  let end = text.length
  while (start < end && text.charCodeAt(start) <= 32 && text[start] !== '\t') start++
  while (end > start && text.charCodeAt(end - 1) <= 32) end--
  return text.slice(start, end)
}
