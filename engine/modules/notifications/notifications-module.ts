import { type Notification, notificationText } from '../../model/notification'
import { type Peer, samePeer, uniqueId } from '../../model/peer'
import { logError, logVerbose } from '../../runtime/log'
import type { CachedKeyValueStore } from '../../runtime/storage/key-value'
import { decode, encode, ms, struct } from '../../schema/codec'
import { CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import { decodeNotifications, encodeNotifications, groupNotifications, type PendingNotification } from './pending-notification'
import { callsPeople, isNotificationWanted } from './wanted'

const MOST = 10
const LIST = 0
const ReadDate = struct('LastHiddenDate', { date: ms(1) })

/** Where notifications are shown. Programs without one leave it out. */
export interface NotificationHost {
  /** `isUpdate`: they stand for ones that were shown before. */
  show(notifications: readonly Notification<PendingNotification>[], isUpdate: boolean): void
  /** Nothing new is left in this conversation. */
  hide(peer: Peer): void
  /** For a message in the chat that somebody is looking at; on phones only. */
  playTone?(): void
}

/** Decides which messages are worth a notification, and keeps the last ones until their conversation is read. */
export class NotificationsModule extends CoreModule {
  private readonly store: CachedKeyValueStore
  private pending: readonly PendingNotification[] = []
  private readonly readDates = new Map<bigint, number>()
  private openPeer: Peer | null = null
  private isVisible = false
  /** Without the list of conversations on the screen, its numbers tell nobody what came elsewhere. */
  isListShown = true
  /** How many loads are under way that bring much at once. */
  private holds = 0
  /** Conversations in which something came meanwhile: whether the own user was called by name, and whether there were only edits. */
  private readonly held = new Map<bigint, { peer: Peer; mentionsMe: boolean; isUpdate: boolean }>()

  constructor(modules: Modules) {
    super(modules)
    this.store = modules.provider.cachedKeyValue('limited_notifications')
  }

  override run(): void {
    const { events } = this.modules
    const bytes = this.store.get(LIST)
    this.pending = (bytes && readable(() => decodeNotifications(bytes))) ?? []
    events.subscribe('app_visible_changed', ({ visible }) => {
      this.isVisible = visible
    })
    events.subscribe('peer_chat_opened', ({ peer }) => {
      this.openPeer = peer
    })
    events.subscribe('peer_chat_closed', ({ peer }) => {
      if (this.openPeer && samePeer(this.openPeer, peer)) this.openPeer = null
    })
  }

  /** `isEdit`: the message was told before. It rings no more, and shows only where it stands still and says something else now. */
  notify(notification: PendingNotification, isEdit = false): void {
    const { peer, date, rid, mentions } = notification
    if (!callsPeople(notification)) return
    if (isEdit && !this.pending.some((other) => other.rid === rid && !saysTheSame(other, notification))) return
    if (date <= this.readDate(peer)) return void this.playTone(peer)
    const mentionsMe = mentions.includes(this.modules.auth.myUid)
    const isWorthIt = isNotificationWanted(this.modules, peer, mentionsMe)
    const isKnown = this.pending.some((other) => other.rid === rid)
    if (isWorthIt && isKnown) this.pending = this.pending.map((other) => (other.rid === rid ? notification : other))
    else if (isWorthIt) this.pending = [...this.pending, notification].slice(-MOST)
    let isShown = false
    if (this.holds > 0) {
      const id = uniqueId(peer)
      const before = this.held.get(id) ?? { mentionsMe: false, isUpdate: true }
      this.held.set(id, { peer, mentionsMe: mentionsMe || before.mentionsMe, isUpdate: isEdit && before.isUpdate })
    } else isShown = !this.playTone(peer) && isWorthIt
    // Showing it stores it, too. Of many that arrive together only the last ones are stored, at the end.
    if (isShown) this.show(peer, isEdit)
    else if (isWorthIt && this.holds === 0) this.keep(this.pending)
  }

  /** Withdraws what the own user has read, here or elsewhere. */
  onMessagesRead(peer: Peer, date: number): void {
    if (date < this.readDate(peer)) return
    const left = this.pending.filter((other) => !samePeer(other.peer, peer) || other.date > date)
    if (left.length < this.pending.length) this.keep(left)
    // What came while a slow device was still telling that it had read the last one is news.
    if (!left.some((other) => samePeer(other.peer, peer))) {
      this.hide(peer)
      logVerbose('hideNotification', `peerId: ${peer.peerId}`)
    }
    if (date === this.readDate(peer)) return
    this.readDates.set(uniqueId(peer), date)
    this.store.put(uniqueId(peer), encode(ReadDate, ReadDate({ date })))
  }

  onMessagesDeleted(peer: Peer, rids: readonly bigint[], mentionsMe: boolean): void {
    const left = this.pending.filter(({ rid }) => !rids.includes(rid))
    if (left.length === this.pending.length) return
    this.keep(left)
    if (!left.some((other) => samePeer(other.peer, peer))) this.hide(peer)
    else if (isNotificationWanted(this.modules, peer, mentionsMe) && !this.isLookedAt(peer)) this.show(peer, true)
  }

  /** Many messages are about to arrive: their notifications are shown together at the end. */
  hold(): void {
    this.holds++
  }

  release(): void {
    this.holds--
    if (this.holds > 0) return
    const held = [...this.held.values()]
    this.held.clear()
    if (held.length > 0) this.keep(this.pending)
    if (held.some(({ peer }) => this.isLookedAt(peer)) && this.openPeer) return void this.playTone(this.openPeer)
    // Showing one takes all that are new.
    const wanted = held.filter(({ peer, mentionsMe }) => isNotificationWanted(this.modules, peer, mentionsMe))
    const first = wanted.find(({ isUpdate }) => !isUpdate) ?? wanted[0]
    if (first) this.show(first.peer, first.isUpdate)
  }

  private show(peer: Peer, isUpdate: boolean) {
    if (this.pending.length === 0) return this.hide(peer)
    const taken = this.pending.filter((one) => one.isNew || samePeer(one.peer, peer))
    this.keep(this.pending.map((one) => (taken.includes(one) ? { ...one, isNew: false } : one)))
    const isShown = ({ peer, groupType }: PendingNotification) =>
      peer.peerType !== 'GROUP' || (groupType !== 'SHOWCASE' && groupType !== 'OTHER')
    const notifications = groupNotifications(taken.filter(isShown))
    if (isUpdate) logVerbose('onUpdateNotification2', `size of updated: ${notifications.length}`)
    else logVerbose('onPushNotification', `size of received: ${notifications.length}`)
    for (const one of notifications) logVerbose('Notifications', notificationText(one))
    if (notifications.length > 0) this.toHost((host) => host.show(notifications, isUpdate))
  }

  private hide(peer: Peer): void {
    this.toHost((host) => host.hide(peer))
  }

  /** Failures of the host are only logged, so that the update itself is applied. */
  private toHost(what: (host: NotificationHost) => void): void {
    const { notifications: host } = this.modules.platform
    try {
      if (host) what(host)
    } catch (failure) {
      logError('Notifications', failure)
    }
  }

  /** Somebody holds a phone with this very chat open: a sound will do. */
  private isLookedAt(peer: Peer): boolean {
    const { appCategory } = this.modules.configuration
    const isPhone = appCategory === 'ANDROID' || appCategory === 'IOS'
    return isPhone && this.isVisible && this.openPeer !== null && samePeer(this.openPeer, peer)
  }

  private playTone(peer: Peer): boolean {
    if (!this.isLookedAt(peer)) return false
    if (this.modules.settings.isSoundEffectsEnabled()) this.toHost((host) => host.playTone?.())
    return true
  }

  private keep(pending: readonly PendingNotification[]): void {
    this.pending = pending
    this.store.put(LIST, encodeNotifications(pending))
  }

  private readDate(peer: Peer): number {
    const id = uniqueId(peer)
    const known = this.readDates.get(id)
    if (known !== undefined) return known
    const bytes = this.store.get(id)
    const date = (bytes && readable(() => decode(ReadDate, bytes).date)) ?? 0
    this.readDates.set(id, date)
    return date
  }
}

const saysTheSame = ({ summary: one }: PendingNotification, { summary: other }: PendingNotification): boolean =>
  one.contentType === other.contentType && one.text === other.text

/** Null for what another version has written. */
function readable<T>(read: () => T): T | null {
  try {
    return read()
  } catch (failure) {
    logError('Notifications', failure)
    return null
  }
}
