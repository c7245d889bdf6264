import { LOGIN } from '../../../api/login'
import { serviceContent } from '../../model/content/service'
import { makeMessage } from '../../model/message'
import { userPeer } from '../../model/peer'
import { decodeUser, encodeUser, makeUser, type User } from '../../model/user'
import { asError, logError, logWarning } from '../../runtime/log'
import { type KeyValueEngine, ViewModelCollection } from '../../runtime/storage/key-value-engine'
import * as api from '../../schema'
import * as updates from '../../schema/updates'
import { CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import { known } from '../container/peers'
import type { Update } from '../container/update'
import { usersInPhoneBook } from './phone-book-check'
import { changedUid, changedUser } from './user-changes'
import { makeUserVM, type UserVM } from './user-vm'

const PAGE = 100
const PRESENCE_EVERY_MS = 60_000
/** The storage holds some five million characters, and each person takes 200 to 400 of them. */
const MOST_STORED = 4000
const TIDY_AFTER_MS = 30_000
const TIDY_EVERY_MS = 600_000

/** Everybody this client has met. */
export class UsersModule extends CoreModule {
  readonly store: KeyValueEngine<User>
  private readonly models: ViewModelCollection<User, UserVM>
  /** Those whose presence is known; what screens say about it ("five minutes ago") ages. */
  private readonly seen = new Set<UserVM>()
  /** Whole profiles asked for since the start; each is loaded once. */
  private readonly requested = new Set<number>()
  private readonly visible = new Set<number>()
  /** For each answer on its way the updates that came meanwhile: it may be older than these. */
  private readonly loads = new Set<Map<number, Update[]>>()

  constructor(modules: Modules) {
    super(modules)
    const { preferences, provider } = modules
    this.store = provider.keyValueEngine('users', { id: (user) => user.uid, encode: encodeUser, decode: decodeUser })
    this.models = new ViewModelCollection(this.store, (user) => {
      const model = makeUserVM(user, {
        isContact: preferences.getBool(`contact_${user.uid}`, false),
        isInPhoneBook: preferences.getBool(`contact_in_pb_${user.uid}`, false),
      })
      model.presence.subscribe(() => this.seen.add(model))
      return model
    })
    const kept = preferences.getBytes(LOGIN.user)
    // Earlier versions kept it among the others alone.
    const own = this.get(this.me) ?? (kept && decodeUser(kept))
    if (own) this.keep([own])
  }

  override run(): void {
    const { events, system } = this.modules
    events.subscribe('peer_chat_opened', ({ peer }) => peer.peerType === 'PRIVATE' && this.requestFullUser(peer.peerId))
    events.subscribe('peer_info_opened', ({ peer }) => peer.peerType === 'PRIVATE' && this.requestFullUser(peer.peerId))
    events.subscribe('user_visible', ({ uid }) => this.onVisible(uid))
    const tick = () => {
      for (const { presence } of this.seen) presence.republish()
      system.after(PRESENCE_EVERY_MS, tick)
    }
    system.after(PRESENCE_EVERY_MS, tick)
    const tidy = () => {
      this.forgetStrangers()
      system.after(TIDY_EVERY_MS, tidy)
    }
    system.after(TIDY_AFTER_MS, tidy)
  }

  /** Of very many, those whom the own user has nothing to do with leave the storage. The service names them again where they show. */
  private forgetStrangers(): void {
    const stored = this.store.ids()
    if (stored.length <= MOST_STORED) return
    const { contacts, groups, messages } = this.modules
    const near = new Set([this.me, ...contacts.list.ordered.map(({ uid }) => uid)])
    for (const { peer, senderId } of messages.dialogs.list.all.values()) {
      near.add(senderId)
      if (peer.peerType !== 'GROUP') near.add(peer.peerId)
    }
    for (const { members } of groups.store.values()) for (const { uid } of members) near.add(uid)
    this.store.unstore(stored.filter((uid) => !near.has(Number(uid))).slice(0, stored.length - MOST_STORED / 2))
  }

  get(uid: number): User | null {
    return this.store.getValue(uid)
  }
  /** Throws for somebody unknown. */
  model(uid: number): UserVM {
    return this.models.get(uid)
  }
  findModel(uid: number): UserVM | null {
    return this.models.tryGet(uid)
  }

  /** The own record has a second place, since the storage may be emptied, or lose it in a crash. */
  keep(users: readonly User[]): void {
    this.store.addOrUpdateItems(users)
    const own = users.find(({ uid }) => uid === this.me)
    if (own) this.modules.preferences.putBytes(LOGIN.user, encodeUser(own))
  }

  // ---- What the own user changes. Each ends when the change is applied here.

  async editMyName(name: string, surname?: string): Promise<void> {
    const { seq, state } = await this.request(api.EditName({ name, surname }))
    await this.applied(seq, state, updates.UserNameChanged({ uid: this.me, name, surname }))
  }
  async editMyNick(nickname?: string): Promise<void> {
    const { seq, state } = await this.request(api.EditNickName({ nickname }))
    await this.applied(seq, state, updates.UserNickChanged({ uid: this.me, nickname }))
  }
  async editMyAbout(about?: string): Promise<void> {
    const { seq, state } = await this.request(api.EditAbout({ about }))
    await this.applied(seq, state, updates.UserAboutChanged({ uid: this.me, about }))
  }
  async editMyPreferredLanguages(preferredLanguages: readonly string[]): Promise<void> {
    const { seq, state } = await this.request(api.EditMyPreferredLanguages({ preferredLanguages }))
    await this.applied(seq, state, updates.UserPreferredLanguagesChanged({ uid: this.me, preferredLanguages }))
  }
  /** What the own user calls somebody. */
  async editName(uid: number, name: string, surname?: string): Promise<void> {
    const { accessHash } = known(this.get(uid))
    const { seq, state } = await this.request(api.EditUserLocalName({ uid, accessHash, name, surname }))
    await this.applied(seq, state, updates.UserLocalNameChanged({ uid, localName: name, localSurname: surname }))
  }
  async blockUser(uid: number): Promise<void> {
    const { seq, state } = await this.request(api.BlockUser({ peer: this.userOutPeer(uid) }))
    await this.applied(seq, state, updates.UserBlocked({ uid }))
    // Only the whole profile says so, and somebody may be blocked whose profile nobody has opened.
    void this.requestFullUser(uid)
  }
  async unblockUser(uid: number): Promise<void> {
    const { seq, state } = await this.request(api.UnblockUser({ peer: this.userOutPeer(uid) }))
    await this.applied(seq, state, updates.UserUnblocked({ uid }))
  }
  async addUserExt(uid: number, key: string, value: api.MapValueItem['value']): Promise<void> {
    known(this.get(uid))
    const { seq, state, ext } = await this.request(api.AddMyExt({ ext: api.MapValueItem({ key, value }) }))
    await this.applied(seq, state, updates.UserExtChanged({ uid, ext }))
  }
  async removeUserExt(uid: number, key: string): Promise<void> {
    known(this.get(uid))
    const { seq, state, ext } = await this.request(api.RemoveMyExt({ key }))
    await this.applied(seq, state, updates.UserExtChanged({ uid, ext }))
  }

  async loadBlockedUsers(): Promise<User[]> {
    const { userPeers } = await this.request(api.LoadBlockedUsers({}))
    await this.modules.updates.loadMissingPeers(userPeers, [])
    return userPeers.map(({ uid }) => known(this.get(uid)))
  }

  /** A JSON text that the service keeps for a group. */
  async getData(groupId: number): Promise<string> {
    return (await this.request(api.GetData({ groupPeer: this.groupOutPeer(groupId) }))).data
  }

  // ---- What the service tells

  /** Known users stay as they are: the updates tell what changes about them. */
  storeUsers(users: readonly api.User[]): void {
    this.keep(users.filter(({ id }) => !this.get(id)).map((user) => makeUser(user)))
  }

  override applyUpdate(update: Update): Promise<unknown> | null {
    if (update.$ === 'ContactRegistered') return this.onContactRegistered(update)
    const uid = changedUid(update)
    return uid === null ? null : this.change(uid, update)
  }

  private async change(uid: number, update: Update): Promise<void> {
    for (const load of this.loads) load.get(uid)?.push(update)
    const user = this.get(uid)
    if (!user) return
    const next = changedUser(user, update)
    if (next === user) return
    this.keep([next])
    // The chosen name isn't shown where the own user has another one for this person.
    const hasLocalName = next.localName !== undefined || next.localSurname !== undefined
    const isShown =
      update.$ === 'UserDeleted' ||
      update.$ === 'UserLocalNameChanged' ||
      update.$ === 'UserAvatarChanged' ||
      (update.$ === 'UserNameChanged' && !hasLocalName)
    if (!isShown) return
    this.modules.contacts.onUserChanged(uid)
    await this.modules.messages.onUserChanged(next)
  }

  private async onContactRegistered({ uid, isSilent, date, rid }: Update & { $: 'ContactRegistered' }): Promise<void> {
    if (isSilent) return
    const content = serviceContent(api.ServiceMessage({ text: 'Contact registered', ext: api.ServiceExContactRegistered({ uid }) }))
    await this.modules.messages.addMessage(userPeer(uid), makeMessage({ rid, date, senderId: uid, messageState: 'UNKNOWN', content }))
  }

  // ---- Whole profiles

  /** Loads somebody's whole profile unless that was done; `force` loads it in any case. */
  async requestFullUser(uid: number, force = false): Promise<void> {
    if (!force && this.requested.has(uid)) return
    const user = this.get(uid)
    if (!user) return
    this.requested.add(uid)
    try {
      if (force || !user.full) await this.loadFull([user])
      await this.checkPhoneBook([uid])
    } catch (failure) {
      // The next time it is wanted it is asked for again.
      this.requested.delete(uid)
      logWarning('Users', `The profile of #${uid} did not load: ${asError(failure).message}`)
    }
  }

  /** A list brings people into sight by the dozen: they are asked for together. */
  private onVisible(uid: number): void {
    if (this.requested.has(uid)) return
    if (this.visible.size === 0) {
      this.modules.surroundings.timers.soon(() => {
        const uids = [...this.visible]
        this.visible.clear()
        void this.loadMissingUsers(uids)
      })
    }
    this.visible.add(uid)
  }

  /** Loads the profiles of many, page by page. A page that fails is left for another time. */
  async loadMissingUsers(uids: readonly number[]): Promise<void> {
    const lacking = uids.flatMap((uid) => this.get(uid) ?? []).filter((user) => !user.full && !this.requested.has(user.uid))
    for (const { uid } of lacking) this.requested.add(uid)
    for (let at = 0; at < lacking.length; at += PAGE) {
      try {
        await this.loadFull(lacking.slice(at, at + PAGE))
      } catch (failure) {
        logError('Users', failure)
        for (const { uid } of lacking.slice(at)) this.requested.delete(uid)
        break
      }
    }
    await this.checkPhoneBook(uids)
  }

  private async loadFull(users: readonly User[]): Promise<void> {
    const missed = new Map(users.map(({ uid }) => [uid, [] as Update[]]))
    this.loads.add(missed)
    try {
      const { fullUsers } = await this.request(api.LoadFullUsers({ userPeers: users.map(({ uid }) => this.userOutPeer(uid)) }))
      const loaded = fullUsers.flatMap((full) => {
        const user = this.get(full.id)
        return user ? (missed.get(full.id) ?? []).reduce(changedUser, makeUser(user.record, full)) : []
      })
      this.keep(loaded)
    } finally {
      this.loads.delete(missed)
    }
  }

  private async checkPhoneBook(uids: readonly number[]): Promise<void> {
    const { phoneBook } = this.modules.platform
    if (!phoneBook) return
    const unchecked = uids.flatMap((uid) => this.get(uid) ?? []).filter(({ uid }) => !this.findModel(uid)?.isInPhoneBook.get())
    if (unchecked.length === 0) return
    for (const { uid } of usersInPhoneBook(unchecked, await phoneBook())) {
      this.modules.preferences.putBool(`contact_in_pb_${uid}`, true)
      this.model(uid).isInPhoneBook.change(true)
    }
  }

  private get me(): number {
    return this.modules.auth.myUid
  }
  private applied(seq: number, state: Uint8Array, update: Update): Promise<void> {
    return this.modules.updates.applyLocalUpdate(seq, state, update)
  }
}
