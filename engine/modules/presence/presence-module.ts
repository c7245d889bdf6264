/*
 * Repeats the own online state while the app is visible, and keeps the presence of users and the
 * online counts of groups current. A chat or info page being opened, or a user coming into view,
 * puts the peer into `followed` and `waiting`, and `subscribeQueued` turns `waiting` into
 * requests. News arrives separately through `applyWeakUpdate` and must pass the date check in
 * `isNews` before it changes a model. A new session queues all that is followed once more.
 */
import { type Peer, userPeer } from '../../model/peer'
import type { Cancellable } from '../../runtime/actors/system'
import { SetOnline, SubscribeToGroupOnline, SubscribeToOnline } from '../../schema'
import { CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import { groupOutPeer, userOutPeer } from '../container/peers'
import type { Update } from '../container/update'
import type { UserPresence } from '../users/user-vm'

/**
 * Must stay below `VALID_MS`: a repeat after 60 s leaves 30 s of the announced 90 s for a late
 * one.
 */
const REPEAT_MS = 60_000
const VALID_MS = 90_000n
const OFFLINE_AFTER_MS = 300_000

/** Tells the service whether somebody looks at this client, and follows who else is there. */
export class PresenceModule extends CoreModule {
  /**
   * Also tells whether the client last told that it is online: null means offline, and a new
   * session then repeats nothing.
   */
  private repeat: Cancellable | null = null
  private telling = new AbortController()

  /** When what is known of a user or group was said; older news is dropped. */
  private readonly dates = { user: new Map<number, number>(), group: new Map<number, number>() }
  /**
   * The timer that turns a user offline, by uid. It exists while the last accepted news of him was
   * "online".
   */
  private readonly expiries = new Map<number, Cancellable>()
  private readonly followed = { user: new Set<number>(), group: new Set<number>() }
  /**
   * The part of `followed` that the next round of `subscribeQueued` has yet to ask for.
   */
  private readonly waiting = { user: new Set<number>(), group: new Set<number>() }
  private subscribing = false

  constructor(modules: Modules) {
    super(modules)
    const { events } = modules
    events.subscribe('app_visible_changed', ({ visible }) => this.tellOwn(visible))
    events.subscribe('peer_chat_opened', ({ peer }) => this.follow(peer))
    events.subscribe('peer_info_opened', ({ peer }) => this.follow(peer))
    events.subscribe('user_visible', ({ uid }) => this.follow(userPeer(uid)))
    events.subscribe('new_session', () => {
      // The service may have forgotten who is there.
      if (this.repeat) this.tellOwn(true)
      for (const kind of ['user', 'group'] as const) for (const id of this.followed[kind]) this.waiting[kind].add(id)
      void this.subscribeQueued()
    })
  }

  /**
   * True means that the update was of a kind handled here, even if it was too old to change
   * anything.
   */
  override applyWeakUpdate(update: Update, date: number): boolean {
    switch (update.$) {
      case 'UserOnline':
        this.setPresence(update.uid, { state: 1, lastSeen: 0 }, date)
        return true
      case 'UserOffline':
        this.setPresence(update.uid, { state: 2, lastSeen: 0 }, date)
        return true
      case 'UserLastSeen':
        this.setPresence(update.uid, { state: 2, lastSeen: update.date }, date)
        return true
      case 'GroupOnline':
        if (this.isNews('group', update.groupId, date)) this.modules.groups.findModel(update.groupId)?.onlineCount.change(update.count)
        return true
      default:
        return false
    }
  }

  /**
   * The repeat is cancelled and the earlier signal aborted first, so that one timer runs at most
   * and an old "online" doesn't compete with a new "offline".
   */
  private tellOwn(isOnline: boolean): void {
    this.repeat?.cancel()
    this.telling.abort()
    this.telling = new AbortController()
    this.tell(SetOnline({ isOnline, timeout: VALID_MS }), this.telling.signal)
    this.repeat = isOnline ? this.modules.system.after(REPEAT_MS, () => this.tellOwn(true)) : null
  }

  private setPresence(uid: number, presence: UserPresence, date: number): void {
    if (!this.isNews('user', uid, date)) return
    this.modules.users.findModel(uid)?.presence.change(presence)
    this.expiries.get(uid)?.cancel()
    this.expiries.delete(uid)
    if (presence.state !== 1) return
    // Silence counts as offline after five minutes. Online news dated 1,000,000 ms gives an end of
    // 1,300,000 and a `lastSeen` of 1300, in seconds. The expiry goes through `setPresence` with
    // `end` as its date, so it passes `isNews` after the news that started it, and later news must
    // be dated after `end`.
    const end = date + OFFLINE_AFTER_MS
    const expire = () => this.setPresence(uid, { state: 2, lastSeen: Math.floor(end / 1000) }, end)
    this.expiries.set(uid, this.modules.system.after(OFFLINE_AFTER_MS, expire))
  }

  private isNews(kind: 'user' | 'group', id: number, date: number): boolean {
    // Equal dates are dropped as well, so of two items with the same date the first one stands.
    // The -1 lets through a first item dated 0.
    if ((this.dates[kind].get(id) ?? -1) >= date) return false
    this.dates[kind].set(id, date)
    return true
  }

  private follow({ peerType, peerId }: Peer): void {
    const { users, groups } = this.modules
    // An encrypted peer falls under 'group' here too, and is turned away by the check below.
    const kind = peerType === 'PRIVATE' ? 'user' : 'group'
    const group = kind === 'group' ? groups.get(peerId) : null
    // Unknown users, unknown groups and channels are not followed. They are not remembered either,
    // so a later opening can succeed.
    const isCounted = kind === 'user' ? users.get(peerId) !== null : group !== null && group.groupType !== 'CHANNEL'
    if (peerType === 'PRIVATE_ENCRYPTED' || !isCounted || this.followed[kind].has(peerId)) return
    this.followed[kind].add(peerId)
    this.waiting[kind].add(peerId)
    void this.subscribeQueued()
  }

  /** Whoever is put out of a group is told no more of it, and has to ask anew once he is back. */
  followAgain(gid: number): void {
    if (!this.followed.group.has(gid)) return
    this.waiting.group.add(gid)
    void this.subscribeQueued()
  }

  /** One round at a time; who comes meanwhile goes with the next. */
  private async subscribeQueued(): Promise<void> {
    if (this.subscribing) return
    this.subscribing = true
    while (this.waiting.user.size + this.waiting.group.size > 0) {
      const users = [...this.waiting.user].flatMap((uid) => userOutPeer(this.modules, uid) ?? [])
      const groups = [...this.waiting.group].flatMap((gid) => groupOutPeer(this.modules, gid) ?? [])
      // Cleared before the wait, not after it: an id added while the requests run stays in the set
      // and makes the loop go round again. Ids without an out peer are dropped from this round.
      this.waiting.user.clear()
      this.waiting.group.clear()
      await Promise.allSettled([
        users.length > 0 ? this.request(SubscribeToOnline({ users })) : null,
        groups.length > 0 ? this.request(SubscribeToGroupOnline({ groups })) : null,
      ])
    }
    this.subscribing = false
  }
}
