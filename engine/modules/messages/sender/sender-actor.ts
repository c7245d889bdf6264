import type { Content } from '../../../model/content/content'
import { uploadedContent } from '../../../model/content/document'
import type { FileReference } from '../../../model/file-reference'
import { isForward } from '../../../model/message'
import { isGroup, type Peer, peerToApi, samePeer } from '../../../model/peer'
import type { Cancellable } from '../../../runtime/actors/system'
import { asError, logError, logWarning } from '../../../runtime/log'
import { RpcException } from '../../../runtime/net/broker'
import { GroupOutPeer, MessageOutReference, type OutPeer, SendMessage, UserOutPeer } from '../../../schema'
import type { Of } from '../../../schema/codec'
import { MessageSent } from '../../../schema/updates'
import { ModuleActor } from '../../container/module-actor'
import type { Modules } from '../../container/modules'
import type { UploadResult } from '../../files/upload-manager'
import { onContentChanged, onMessagesDeleted } from '../applied/changes'
import { onMessageError, onOutgoingMessage } from '../applied/outgoing'
import { databaseFileCopies, type FileCopies } from './file-copies'
import { type PendingMessage, type PendingStore, pendingAsMessage } from './pending-store'

const TAG = 'SenderActor'
const RESEND_MS = 10_000
/** Messages written after a file wait this long for its upload. Then they are sent before it. */
const FILE_FIRST_MS = 10_000
/** Contents that a client may send. */
const SENT_KINDS = new Set(['TextMessage', 'DocumentMessage', 'JsonMessage', 'StickerMessage'])

export type SenderMessage =
  /** It is stored already. */
  | { readonly type: 'Send'; readonly message: PendingMessage }
  /** This file will be sent. Answered once there is a copy: from then on its message outlives a restart from the first moment. */
  | { readonly type: 'Copy'; readonly address: string; readonly file: File }
  /** Answered with the file of a message that waits, or null. */
  | { readonly type: 'Find'; readonly rid: bigint }
  /** A picture will follow under this id: messages written after it wait, so that the order stays. */
  | { readonly type: 'Expect'; readonly peer: Peer; readonly rid: bigint }
  /** The service has it; its place in the conversation follows from the update. */
  | { readonly type: 'Sent'; readonly peer: Peer; readonly rid: bigint }
  /** Takes messages back. Once this is answered, they are no longer sent. */
  | { readonly type: 'Stop'; readonly peer: Peer; readonly rids: readonly bigint[] }
  /** `done` is called once the message no longer waits, for whatever reason. */
  | { readonly type: 'WaitFor'; readonly rid: bigint; readonly done: () => void }
  | UploadResult

/**
 * Sends the own messages. Each is stored before it is sent, until the service has confirmed it, so none is lost by a broken connection or
 * a restart. One that is sent twice counts once: the service knows it by its id.
 */
export class SenderActor extends ModuleActor<SenderMessage> {
  private readonly copies: FileCopies | null
  /** Addresses of the files that have a copy, by message. */
  private readonly files = new Map<bigint, string>()
  private lastDate = 0
  private readonly expected = new Map<bigint, { readonly peer: Peer; readonly date: number }>()
  /** Whether what was written after the file still waits for it. */
  private readonly uploading = new Map<bigint, boolean>()
  /** Requests without an answer yet. They outlive lost connections, so nothing is gained by a second one. */
  private readonly requests = new Map<bigint, AbortController>()
  /** Requests that the service has put off: it asked to wait. */
  private readonly delayed = new Set<bigint>()
  /** Messages whose receiver isn't known here and is being loaded. */
  private readonly meeting = new Set<bigint>()
  private readonly waiters = new Map<bigint, (() => void)[]>()
  /** Also those taken back. What belongs to one of these may come a moment later, and isn't sent either: nothing would say who may read it. */
  private readonly refused = new Set<bigint>()
  private resend: Cancellable | null = null
  private isAnnouncing = false

  constructor(
    modules: Modules,
    private readonly pending: PendingStore,
  ) {
    super(modules)
    this.copies = typeof indexedDB === 'undefined' ? null : databaseFileCopies()
  }

  override onStart(): void {
    // Goes on with what the last run left.
    this.announce()
    for (const message of this.pending.all) {
      this.lastDate = Math.max(this.lastDate, message.date)
      onOutgoingMessage(this.modules, message.peer, pendingAsMessage(message, this.modules.auth.myUid))
      const file = fileOf(message.content)
      // Not again: its writer may have sent it anew since.
      if (this.pending.failedBefore.has(message.rid)) this.fail(message.rid)
      else if (file) void this.findAgain(message.rid, file.fileDescriptor)
    }
    this.copies?.dropOthers([...this.files.values()])
    this.sendAll()
  }

  /** The browser lent the file for as long as the program ran. Without a copy the message stays, and says that it wasn't sent. */
  private async findAgain(rid: bigint, address: string): Promise<void> {
    this.files.set(rid, address)
    // What was written after it goes on waiting.
    this.uploading.set(rid, true)
    const file = await this.turn(this.copies?.find(address) ?? Promise.resolve(null))
    this.uploading.delete(rid)
    if (file) this.modules.files.local.restore(address, file)
    else this.fail(rid)
    this.sendAll()
  }

  onReceive(message: SenderMessage): unknown {
    switch (message.type) {
      case 'Send':
        return this.add(message.message)
      case 'Copy':
        return this.copies?.keep(message.address, message.file)
      case 'Find': {
        const address = this.files.get(message.rid)
        return address ? (this.modules.files.local.lookup(address)?.file ?? this.copies?.find(address)) : null
      }
      case 'Expect':
        this.expected.set(message.rid, { peer: message.peer, date: this.nextDate(message.peer) })
        return
      case 'Sent': {
        const known = this.pending.get(message.rid)
        return known && samePeer(known.peer, message.peer) ? void this.remove(message.rid) : undefined
      }
      case 'Stop':
        for (const rid of message.rids) this.stop(message.peer, rid)
        return
      case 'WaitFor':
        if (!this.pending.get(message.rid)) return message.done()
        return void this.waiters.set(message.rid, [...(this.waiters.get(message.rid) ?? []), message.done])
      case 'UploadCompleted':
        return this.onUploaded(message.rid, message.file)
      case 'UploadFailed':
        this.uploading.delete(message.rid)
        this.fail(message.rid)
        return this.sendAll()
    }
  }

  private add(given: PendingMessage): void {
    const place = this.expected.get(given.rid)
    this.expected.delete(given.rid)
    const date = place?.date ?? this.nextDate(given.peer, given.date)
    const message = date === given.date ? given : { ...given, date }
    this.pending.put(message)
    const picked = fileOf(message.content)
    const local = picked && this.modules.files.local.lookup(picked.fileDescriptor)
    if (local) {
      this.files.set(message.rid, local.address)
      void this.copies?.keep(local.address, local.file)
    }
    onOutgoingMessage(this.modules, message.peer, pendingAsMessage(message, this.modules.auth.myUid))
    this.refused.delete(given.rid)
    if (given.parentId !== undefined && this.refused.has(given.parentId)) this.fail(given.rid)
    this.announce()
    // All of them: an earlier one may wait for another try, and has to go first.
    this.sendAll()
  }

  /** Later than the last one, and than all that stands in the conversation, whatever the clock says. */
  private nextDate(peer: Peer, now = this.modules.surroundings.clock.now()): number {
    this.lastDate = Math.max(now, this.lastDate + 1)
    // The list of conversations dates unsent messages a little earlier.
    const newest = this.modules.messages.dialogs.get(peer)?.originalEngineSort ?? 0
    return Math.max(this.lastDate, newest + 2)
  }

  /** Sends all stored messages that have no request under way, and looks again every ten seconds until none is left. */
  private sendAll(): void {
    const all = this.pending.all.toSorted((a, b) => a.date - b.date)
    for (const message of all) this.send(message)
    if (all.length > 0) this.resendLater()
  }

  private under(rid: bigint): readonly PendingMessage[] {
    return this.pending.all.filter(({ parentId }) => parentId === rid)
  }

  /**
   * What a person sends arrives in the order in which it was sent, also behind a picture, or one that the service puts off. What belongs to
   * an item waits until the service has that: who may read it follows from the item.
   */
  private hasToWait({ peer, date, parentId }: PendingMessage): boolean {
    if (parentId !== undefined && this.pending.get(parentId)) return true
    const isBefore = (other: { readonly peer: Peer; readonly date: number }) => other.date < date && samePeer(other.peer, peer)
    const files = [...this.uploading].flatMap(([rid, isFirst]) => (isFirst ? rid : []))
    const awaited = [...files, ...this.delayed].map((rid) => this.pending.get(rid))
    return [...this.expected.values(), ...awaited].some((other) => other && isBefore(other))
  }

  /** For as long as it may take, the file keeps back what was written after it. */
  private putFirst(rid: bigint): void {
    const { isConnecting } = this.modules.globalState
    const wasConnecting = isConnecting.get()
    this.uploading.set(rid, true)
    this.schedule(() => {
      if (!this.uploading.has(rid)) return
      // Without a connection nothing is kept back, and the order holds for when there is one.
      if (wasConnecting || isConnecting.get()) return this.putFirst(rid)
      this.uploading.set(rid, false)
      this.sendAll()
    }, FILE_FIRST_MS)
  }

  private resendLater(): void {
    this.resend?.cancel()
    this.resend = this.schedule(() => this.sendAll(), RESEND_MS)
  }

  private send(message: PendingMessage) {
    const { rid, peer, content } = message
    if (this.uploading.has(rid) || this.requests.has(rid)) return
    this.resendLater()
    const file = fileOf(content)
    if (file) {
      this.putFirst(rid)
      return this.modules.files.requestUpload(rid, file.fileDescriptor, file.fileName, this.self)
    }
    if (this.hasToWait(message)) return
    const outPeer = this.outPeer(peer)
    if (outPeer) void this.deliver(message, outPeer)
    else void this.meet(message)
  }

  /** The service may know whom this engine doesn't. If not, the message can't be sent. */
  private async meet({ rid, peer }: PendingMessage): Promise<void> {
    if (this.meeting.has(rid)) return
    this.meeting.add(rid)
    const { updates } = this.modules
    const asked = isGroup(peer)
      ? updates.loadMissingPeers([], [GroupOutPeer({ groupId: peer.peerId, accessHash: 0n })])
      : updates.loadMissingPeers([UserOutPeer({ uid: peer.peerId, accessHash: 0n })], [])
    try {
      await this.turn(asked)
    } catch (failure) {
      logWarning(TAG, `The peer of message #${rid} did not load: ${asError(failure).message}`)
      // The timer tries again.
      if (failure instanceof RpcException && (failure.canTryAgain || failure.code >= 500)) return
    } finally {
      this.meeting.delete(rid)
    }
    if (!this.outPeer(peer)) this.fail(rid)
    this.sendAll()
  }

  private async deliver(message: PendingMessage, peer: OutPeer): Promise<void> {
    const { rid, quote, parentId, ext, isOneWay, forcePublic, receiverUserId } = message
    const { contentContainer: container } = message.content
    if (container.kind === 'local' || !SENT_KINDS.has(container.message.$)) return this.fail(rid)
    const quoted = quote?.peer && this.outPeer(quote.peer)
    const request = SendMessage({
      peer,
      rid,
      message: container.message,
      isOnlyForUser: receiverUserId,
      quotedMessageReference:
        quote && quoted ? MessageOutReference({ peer: quoted, rid: quote.rid, isForward: isForward(quote) }) : undefined,
      parentId,
      ext,
      isOneWay,
      forcePublic,
    })
    const abort = new AbortController()
    this.requests.set(rid, abort)
    try {
      const answer = this.modules.api.request(request, 0, abort.signal, () => this.delayed.add(rid))
      await this.confirm(message, await this.turn(answer))
    } catch (failure) {
      logWarning(TAG, `Message #${rid} was not sent: ${asError(failure).message}`)
      this.fail(rid)
    } finally {
      this.requests.delete(rid)
      if (this.delayed.delete(rid)) this.sendAll()
    }
  }

  private async confirm({ peer, rid }: PendingMessage, answer: Of<typeof SendMessage.answer>): Promise<void> {
    const { date } = answer
    try {
      this.modules.messages.chats.noteConfirmed(peer, rid, answer.seq)
      const sent = MessageSent({ peer: peerToApi(peer), rid, date })
      await this.turn(this.modules.updates.applyAhead(answer, { ...sent, updateDate: date }))
    } catch (failure) {
      // It is sent all the same. As long as it is stored, the next round brings the same answer.
      logError(TAG, failure)
    }
  }

  private onUploaded(rid: bigint, file: FileReference): void {
    this.uploading.delete(rid)
    const known = this.pending.get(rid)
    if (!known || !('mimeType' in known.content)) return
    const message = { ...known, content: uploadedContent(known.content, file) }
    this.pending.put(message)
    this.announce()
    onContentChanged(this.modules, message.peer, rid, message.content, false)
    // And what waited for it.
    this.sendAll()
  }

  private fail(rid: bigint): void {
    const message = this.settle(rid)
    if (!message) return
    this.refused.add(rid)
    this.announce()
    onMessageError(this.modules, message.peer, rid)
    for (const child of this.under(rid)) this.fail(child.rid)
    // Kept until the interface has stored the failed message: it exists nowhere else.
    this.pending.save()
    void this.turn(this.modules.listeners.whenStored()).then(() => this.pending.forget(rid))
  }

  /** The user takes it back. What has reached the service already is deleted there. */
  private stop(peer: Peer, rid: bigint): void {
    for (const child of this.under(rid)) this.stop(peer, child.rid)
    this.modules.files.cancelUpload(rid)
    const wasUploading = this.uploading.delete(rid)
    this.requests.get(rid)?.abort()
    this.requests.delete(rid)
    // It disappears at once. If it reached the service all the same, it comes back and is deleted right after.
    if (this.remove(rid)) {
      this.refused.add(rid)
      onMessagesDeleted(this.modules, peer, [rid])
    }
    if (this.delayed.delete(rid) || wasUploading) this.sendAll()
  }

  private remove(rid: bigint): PendingMessage | undefined {
    const known = this.settle(rid)
    this.pending.forget(rid)
    if (known) this.announce()
    if (this.under(rid).length > 0) this.sendAll()
    return known
  }

  private settle(rid: bigint): PendingMessage | undefined {
    for (const done of this.waiters.get(rid) ?? []) done()
    this.waiters.delete(rid)
    const file = this.files.get(rid)
    // Not before: after a sudden end the file may have to be uploaded once more.
    if (file) this.copies?.drop(file)
    this.files.delete(rid)
    return this.pending.settle(rid)
  }

  /** Tells the interface of all messages that wait. Several changes in a row are told once. */
  private announce(): void {
    if (this.isAnnouncing) return
    this.isAnnouncing = true
    this.self.run(() => {
      this.isAnnouncing = false
      this.modules.listeners.notifyEvent(null, { kind: 'messagepending', rawPendings: this.pending.json() })
    })
  }
}

/** The file that has to be uploaded first. */
const fileOf = (content: Content) => ('mimeType' in content && content.source.kind === 'local' ? content.source : null)
