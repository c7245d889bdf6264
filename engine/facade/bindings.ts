/*
 * Turns the engine's state into values that the interface can read and follow. A JsBoundValue is
 * given a function that builds the plain object from the models, and its changed is subscribed to
 * the models which that function reads. Values for a user, group, call or chat are kept in maps by
 * id, so those who ask for the same one share it. What a single model can't tell, such as a file
 * address that was found or a member whose record changed, comes through the listeners of the
 * constructor and is passed on to the values it touches.
 */
import type {
  ConnectState,
  JsCall,
  JsCounter,
  JsGroup,
  JsGroupOnline,
  JsSticker,
  JsStickerPack,
  JsTyping,
  JsUser,
  JsUserOnline,
} from '../../api'
import { avatarUses } from '../model/avatar'
import { isGroup, type Peer, uniqueId } from '../model/peer'
import { stickersUse } from '../model/sticker'
import { displayName } from '../model/user'
import type { Modules } from '../modules/container/modules'
import { entry } from '../modules/values/entry'
import { toCall } from '../plain/call'
import type { PlainContext } from '../plain/context'
import { toGroup, toGroupPresence } from '../plain/group'
import { toUser } from '../plain/user'
import { JsBoundValue } from './bound-value'
import { Lists, toSticker, toStickerPack } from './lists'
import type { Texts } from './text'

const MINUTE_MS = 60_000
/**
 * How long settings_changed events are gathered before the lists are refreshed once for all of
 * them.
 */
const SETTINGS_MS = 200

/** What the engine says of its connection and its unread messages. There from the start. */
export function bindState({ globalState }: Modules) {
  const { isLoginForgotten, isConnecting, isSyncing, globalCounter, tempGlobalCounter } = globalState
  const connection = new JsBoundValue<ConnectState>(() => {
    // The order decides which state wins when several hold: a forgotten login hides the rest, and
    // while both connecting and syncing are true the answer is "connecting".
    if (isLoginForgotten.get()) return 'forgotten'
    return isConnecting.get() ? 'connecting' : isSyncing.get() ? 'updating' : 'online'
  })
  // There may be no count yet, and it is shown as 0 until there is.
  const counter = new JsBoundValue<JsCounter>(() => ({ counter: globalCounter.get() ?? 0 }))
  const tempCounter = new JsBoundValue<JsCounter>(() => ({ counter: tempGlobalCounter.get() }))
  // The connection is worked out from three models, so it has to follow all three; without one of
  // them the interface would keep an old state.
  isLoginForgotten.subscribe(connection.changed)
  isConnecting.subscribe(connection.changed)
  isSyncing.subscribe(connection.changed)
  globalCounter.subscribe(counter.changed)
  tempGlobalCounter.subscribe(tempCounter.changed)
  return { connection, counter, tempCounter }
}

/** The values of the account that the interface follows: each is made when it is first asked for, and kept up to date from then on. */
export class JsBindingsModule {
  readonly lists: Lists
  readonly stickerPacks: JsBoundValue<readonly JsStickerPack[]>
  readonly stickers: JsBoundValue<readonly JsSticker[]>
  private readonly users = new Map<number, JsBoundValue<JsUser>>()
  private readonly groups = new Map<number, JsBoundValue<JsGroup>>()
  private readonly usersOnline = new Map<number, JsBoundValue<JsUserOnline | null>>()
  private readonly groupsOnline = new Map<number, JsBoundValue<JsGroupOnline | null>>()
  private readonly calls = new Map<bigint, JsBoundValue<JsCall>>()
  /**
   * Users and groups share this map, so its key is the uniqueId of the peer and not the bare
   * peerId. Bigints are compared by value in a Map, so an equal id finds the same entry.
   */
  private readonly typings = new Map<bigint, JsBoundValue<JsTyping>>()

  constructor(
    private readonly modules: Modules,
    private readonly context: PlainContext & { readonly texts: Texts },
  ) {
    const { files, users, events, system, stickers } = modules
    this.lists = new Lists(modules, context)
    this.stickerPacks = new JsBoundValue<readonly JsStickerPack[]>(() => stickers.packs.get().map((pack) => toStickerPack(context, pack)))
    // One flat list in the order of the packs: packs of three and two stickers give five.
    this.stickers = new JsBoundValue<readonly JsSticker[]>(() =>
      stickers.packs.get().flatMap((pack) => pack.stickers.map((one) => toSticker(context, one))),
    )
    stickers.packs.subscribe(this.stickerPacks.changed)
    stickers.packs.subscribe(this.stickers.changed)

    files.urls.addListener((ids) => this.filesFound(ids))
    // Lists and groups show nothing of the whole profile, which loads for everybody who comes into sight.
    users.store.addListener((changed, before) => {
      // Both arrays are matched by position. A uid is kept when its record is another object than
      // before, or when there was none before; a change in the rest of the entry is passed over.
      // If 5 and 7 changed but just 7 has a new record, the result is [7].
      const uids = changed.flatMap(({ uid, record }, at) => (record === before[at]?.record ? [] : [uid]))
      if (uids.length > 0) this.usersChanged(new Set(uids))
    })
    // This event comes with every setting, drafts too.
    let isWaiting = false
    events.subscribe('settings_changed', () => {
      // The first event starts the wait and the others within it are dropped. Nothing is lost by
      // that, as the refresh comes after them.
      if (isWaiting) return
      isWaiting = true
      system.after(SETTINGS_MS, () => {
        // Cleared before the refresh, so an event that arrives during it starts a new wait and
        // isn't dropped.
        isWaiting = false
        this.lists.refreshSaid()
      })
    })
    // Sets its own next run once its work is done, so two runs don't overlap. The first comes a
    // minute after the start, not at once.
    const tick = () => {
      this.lists.refreshSaid()
      files.urls.renew()
      system.after(MINUTE_MS, tick)
    }
    system.after(MINUTE_MS, tick)
  }

  /** Throws for somebody unknown, as `group` does. */
  user(uid: number): JsBoundValue<JsUser> {
    return entry(this.users, uid, () => {
      const { changes, isContact, presence } = this.modules.users.model(uid)
      const record = () => this.modules.users.get(uid)
      // The ! holds because model(uid) above has already thrown for somebody unknown. Keep that
      // call first.
      const value = new JsBoundValue(() => toUser(this.context, this.context.user(uid)!), record)
      for (const model of [changes, isContact, presence]) model.subscribe(value.changed)
      return value
    })
  }

  group(gid: number): JsBoundValue<JsGroup> {
    return entry(this.groups, gid, () => {
      const { changes, onlineCount } = this.modules.groups.model(gid)
      const record = () => this.modules.groups.get(gid)
      const value = new JsBoundValue(() => toGroup(this.context, this.context.group(gid)!), record)
      // These models don't tell of a member's new name or picture; usersChanged and filesFound
      // bring those to the group.
      for (const model of [changes, onlineCount]) model.subscribe(value.changed)
      return value
    })
  }

  /** Somebody who isn't known yet is followed as soon as he is, and so is a group. */
  userOnline(uid: number): JsBoundValue<JsUserOnline | null> {
    return entry(this.usersOnline, uid, () => {
      const { users, events } = this.modules
      const { texts } = this.context
      const value = new JsBoundValue<JsUserOnline | null>(() => {
        // Uses findModel and not model, since somebody unknown must give null here and not an
        // error.
        const user = users.findModel(uid)
        if (!user) return null
        const { isBot, isDeleted, sex, presence } = user
        if (isDeleted.get()) return { message: '', isOnline: false }
        const message = isBot ? texts.getText('presence.bot', []) : texts.formatPresence(presence.get(), sex)
        // A bot counts as online whatever its presence says. Without a text there is no value at
        // all, so null covers both an unknown user and one with nothing to show.
        return message === null ? null : { message, isOnline: isBot || presence.get().state === 1 }
      })
      users.store.whenKnown(uid, (isLate) => {
        const { presence, isDeleted } = users.model(uid)
        presence.subscribe(value.changed)
        isDeleted.subscribe(value.changed)
        // When the user became known late, the value may have been read as null already, so it has
        // to be told to build itself again.
        if (!isLate) return
        value.changed()
        // About a stranger the service wasn't asked.
        events.post({ type: 'user_visible', uid })
      })
      return value
    })
  }

  groupOnline(gid: number): JsBoundValue<JsGroupOnline | null> {
    return entry(this.groupsOnline, gid, () => {
      const { groups } = this.modules
      const value = new JsBoundValue<JsGroupOnline | null>(() => {
        const group = groups.findModel(gid)
        if (!group) return null
        const { isMember, isDeleted, membersCount, onlineCount } = group
        // For a group that was left or deleted the counts are given as zero, whatever the models
        // still hold.
        if (!isMember.get() || isDeleted.get()) return { total: 0, online: 0, message: '' }
        const [total, online] = [membersCount.get(), onlineCount.get()]
        return { total, online, message: toGroupPresence(this.context, total, online) }
      })
      // The models can't be followed before the group is known, so the subscriptions wait for it,
      // and a late arrival also renews the value that was null.
      groups.store.whenKnown(gid, (isLate) => {
        const { isMember, isDeleted, membersCount, onlineCount } = groups.model(gid)
        for (const model of [isMember, isDeleted, membersCount, onlineCount]) model.subscribe(value.changed as () => void)
        if (isLate) value.changed()
      })
      return value
    })
  }

  typing(peer: Peer): JsBoundValue<JsTyping> {
    return entry(this.typings, uniqueId(peer), () => {
      const { typing, users } = this.modules
      const { texts } = this.context
      const value = new JsBoundValue<JsTyping>(() => {
        // In a private chat the other side is plain, so the text is made without a name. Null
        // means that nobody is typing.
        if (!isGroup(peer)) return { typing: typing.privateTyping(peer.peerId).get() ? texts.formatUserTyping('') : null }
        const names = typing
          .groupTyping(peer.peerId)
          .get()
          .flatMap((uid) => {
            // Those whose record isn't there are left out. If 3 and 9 are typing and 9 is unknown,
            // one name is shown; if neither is known, the result is null.
            const user = users.get(uid)
            return user ? [displayName(user)] : []
          })
        return { typing: names.length > 0 ? texts.formatTyping(names) : null }
      })
      // Must pick the same model that the value reads above, or the text would not follow the
      // typing.
      if (isGroup(peer)) typing.groupTyping(peer.peerId).subscribe(value.changed)
      else typing.privateTyping(peer.peerId).subscribe(value.changed)
      return value
    })
  }

  call(callId: bigint): JsBoundValue<JsCall> {
    return entry(this.calls, callId, () => {
      const call = this.modules.calls.getCall(callId)
      // Thrown before a value is made: unlike the online values, this one doesn't wait for an
      // unknown call to appear.
      if (!call) throw new Error(`Unable to find object #${callId}`)
      const { peer, isOutgoing, state, members, isAudioEnabled, ownVideoTracks, theirVideoTracks } = call
      // The peer and the direction are taken once, while the rest is read anew at each build.
      // Whatever is read with get here also needs its place in the subscriptions below.
      const value = new JsBoundValue(() =>
        toCall(this.context, {
          peer,
          isOutgoing,
          state: state.get(),
          memberUids: members.get().map(({ uid }) => uid),
          isAudioEnabled: isAudioEnabled.get(),
          ownVideoTracks: ownVideoTracks.get(),
          theirVideoTracks: theirVideoTracks.get(),
        }),
      )
      for (const model of [state, members, isAudioEnabled, ownVideoTracks, theirVideoTracks]) model.subscribe(value.changed as () => void)
      return value
    })
  }

  /** A group shows the names of its members. */
  private usersChanged(uids: ReadonlySet<number>): void {
    this.lists.usersChanged(uids)
    const { groups } = this.modules
    // Goes through the groups that somebody has asked for, not all that the engine knows. One
    // member among the changed uids is enough to renew a group.
    for (const [gid, value] of this.groups) if (groups.get(gid)?.members.some(({ uid }) => uids.has(uid))) value.changed()
  }

  private filesFound(ids: ReadonlySet<bigint>): void {
    const { users, groups, stickers } = this.modules
    // Reads the store and not the map of users, so a group member counts even if nobody asked for
    // him as a value.
    const isShown = (uid: number) => avatarUses(users.get(uid)?.avatar, ids)
    this.lists.filesFound(ids)
    for (const [uid, value] of this.users) if (isShown(uid)) value.changed()
    for (const [gid, value] of this.groups) {
      const group = groups.get(gid)
      // A group is renewed for its own picture or for that of any member, since it shows both.
      if (avatarUses(group?.avatar, ids) || group?.members.some(({ uid }) => isShown(uid))) value.changed()
    }
    // The stickers have to stay last, because this return ends the method when none of the found
    // files belongs to them.
    if (!stickersUse(stickers.packs.get(), ids)) return
    this.stickerPacks.changed()
    this.stickers.changed()
  }
}
