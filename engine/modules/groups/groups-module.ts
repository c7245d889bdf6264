import type { GroupType } from '../../model/enums'
import { decodeGroup, encodeGroup, type Group, type GroupMembersSlice, groupTypeToApi, makeGroup, memberFromApi } from '../../model/group'
import { groupPeer } from '../../model/peer'
import type { User } from '../../model/user'
import { asError, logWarning } from '../../runtime/log'
import { nextRandomId } from '../../runtime/random'
import { type KeyValueEngine, ViewModelCollection } from '../../runtime/storage/key-value-engine'
import * as api from '../../schema'
import * as updates from '../../schema/updates'
import { CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../container/optimizations'
import { known } from '../container/peers'
import type { Update } from '../container/update'
import { groupChange } from './group-changes'
import { type GroupVM, makeGroupVM } from './group-vm'

const TAG = 'Groups'
type Role = 'isAdmin' | 'isGuest' | 'isModerator'
type Answered = { readonly seq?: number | undefined }

/** Every group, channel and network this client has met. */
export class GroupsModule extends CoreModule {
  readonly store: KeyValueEngine<Group>
  private readonly models: ViewModelCollection<Group, GroupVM>
  /** Details asked for since the start; each group's are loaded once. */
  private readonly requested = new Set<number>()
  /** For each answer on its way the updates that came meanwhile: it may be older than these. */
  private readonly loads = new Set<Map<number, Update[]>>()

  constructor(modules: Modules) {
    super(modules)
    this.store = modules.provider.keyValueEngine('groups', { id: (group) => group.gid, encode: encodeGroup, decode: decodeGroup })
    this.models = new ViewModelCollection(this.store, (group) => makeGroupVM(group, modules.auth.myUid))
  }

  override run(): void {
    const { events } = this.modules
    events.subscribe('peer_chat_opened', ({ peer }) => peer.peerType === 'GROUP' && this.requestFullGroups([peer.peerId]))
    events.subscribe('peer_info_opened', ({ peer }) => peer.peerType === 'GROUP' && this.requestFullGroups([peer.peerId]))
  }

  get(gid: number): Group | null {
    return this.store.getValue(gid)
  }
  /** Throws for a group unknown here. */
  model(gid: number): GroupVM {
    return this.models.get(gid)
  }
  findModel(gid: number): GroupVM | null {
    return this.models.tryGet(gid)
  }

  // ---- Operations. Each ends when the service's own update has changed the group here, so that whoever asked sees it.

  /** Members who aren't known here are left out. Comes to the new group's id. */
  async createGroup(title: string, memberUids: readonly number[], type: GroupType, parentId?: number, ext?: api.MapValue): Promise<number> {
    const users = memberUids.filter((uid) => this.modules.users.get(uid)).map((uid) => this.userOutPeer(uid))
    const answer = await this.request(
      api.CreateGroup({ rid: this.rid(), title, users, groupType: groupTypeToApi(type), optimizations, parentId, ext }),
    )
    const group = named(answer.group)
    await this.modules.updates.storeUsersAndGroups(answer.users, [group])
    await this.shown(answer)
    void this.requestFullGroups([group.id])
    return group.id
  }

  async deleteGroup(gid: number): Promise<void> {
    await this.shown(await this.request(api.DeleteGroup({ groupPeer: this.groupOutPeer(gid) })))
  }
  async leaveAndDeleteGroup(gid: number): Promise<void> {
    await this.shown(await this.request(api.LeaveAndDelete({ groupPeer: this.groupOutPeer(gid) })))
  }
  async joinGroup(gid: number): Promise<void> {
    await this.shown(await this.request(api.JoinGroupByPeer({ groupPeer: this.groupOutPeer(gid) })))
  }
  /** Takes an invitation's token or a group's short name; comes to the group's id. */
  async joinGroupViaLink(token: string): Promise<number> {
    const answer = await this.request(api.JoinGroup({ token, optimizations }))
    const group = named(answer.group)
    await this.modules.updates.storeUsersAndGroups([], [group])
    await this.modules.updates.loadMissingPeers(answer.users, [])
    await this.shown(answer)
    return group.id
  }

  async editGroupTitle(gid: number, title: string): Promise<void> {
    await this.shown(await this.request(api.EditGroupTitle({ ...this.edit(gid), title })))
  }
  async editGroupAbout(gid: number, about?: string): Promise<void> {
    await this.shown(await this.request(api.EditGroupAbout({ ...this.edit(gid), about })))
  }
  async editGroupShortName(gid: number, shortName?: string): Promise<void> {
    await this.shown(await this.request(api.EditGroupShortName({ groupPeer: this.groupOutPeer(gid), shortName })))
  }
  async editGroupAccessInParent(gid: number, accessInParent: boolean): Promise<void> {
    await this.shown(await this.request(api.EditGroupAccessInParent({ ...this.edit(gid), accessInParent })))
  }
  async editGroupIsNotificationTextHidden(gid: number, isNotificationTextHidden: boolean): Promise<void> {
    const groupPeer = this.groupOutPeer(gid)
    await this.shown(await this.request(api.EditGroupIsNotificationTextHidden({ groupPeer, isNotificationTextHidden })))
  }
  /** Without a parent the group stands alone. */
  async editParentId(gid: number, parentId?: number): Promise<void> {
    await this.shown(await this.request(api.EditGroupParentId({ ...this.edit(gid), parentId })))
  }
  async addGroupExt(gid: number, key: string, value: api.MapValueItem['value']): Promise<void> {
    const item = api.MapValueItem({ key, value })
    await this.applyExt(gid, await this.request(api.AddGroupExt({ groupPeer: this.groupOutPeer(gid), ext: item, rid: this.rid() })))
  }
  async removeGroupExt(gid: number, key: string): Promise<void> {
    await this.applyExt(gid, await this.request(api.RemoveGroupExt({ groupPeer: this.groupOutPeer(gid), key, rid: this.rid() })))
  }

  async inviteMember(gid: number, uid: number): Promise<void> {
    await this.shown(await this.request(api.InviteUser({ ...this.edit(gid), user: this.userOutPeer(uid) })))
  }
  async kickMember(gid: number, uid: number): Promise<void> {
    await this.shown(await this.request(api.KickUser({ ...this.edit(gid), user: this.userOutPeer(uid) })))
  }
  async blockMember(gid: number, uid: number): Promise<void> {
    await this.shown(await this.request(api.BlockMember({ groupPeer: this.groupOutPeer(gid), user: this.userOutPeer(uid) })))
  }
  /** Nothing here shows who is blocked, so there is nothing to wait for. */
  async unblockMember(gid: number, uid: number): Promise<void> {
    await this.request(api.UnblockMember({ groupPeer: this.groupOutPeer(gid), user: this.userOutPeer(uid) }))
  }
  makeAdmin = (gid: number, uid: number) => this.addRole(gid, uid, 'isAdmin')
  makeGuest = (gid: number, uid: number) => this.addRole(gid, uid, 'isGuest')
  makeModerator = (gid: number, uid: number) => this.addRole(gid, uid, 'isModerator')
  async revokeMemberRole(gid: number, uid: number): Promise<void> {
    await this.shown(await this.request(api.DismissUserRole({ groupPeer: this.groupOutPeer(gid), userPeer: this.userOutPeer(uid) })))
  }
  async transferOwnerShip(gid: number, uid: number): Promise<void> {
    await this.shown(await this.request(api.TransferOwnership({ groupPeer: this.groupOutPeer(gid), newOwner: this.userOutPeer(uid) })))
  }

  async getInviteLink(gid: number): Promise<string> {
    return (await this.request(api.GetGroupInviteUrl({ groupPeer: this.groupOutPeer(gid) }))).url
  }
  async revokeInviteLink(gid: number): Promise<string> {
    return (await this.request(api.RevokeInviteUrl({ groupPeer: this.groupOutPeer(gid) }))).url
  }
  async getIntegrationToken(gid: number): Promise<string> {
    return (await this.request(api.GetIntegrationToken({ groupPeer: this.outPeer(groupPeer(gid)) }))).url
  }
  async revokeIntegrationToken(gid: number): Promise<string> {
    return (await this.request(api.RevokeIntegrationToken({ groupPeer: this.outPeer(groupPeer(gid)) }))).url
  }
  async loadGroupPermission(gid: number): Promise<api.AdminSettings> {
    return (await this.request(api.LoadAdminSettings({ groupPeer: this.groupOutPeer(gid) }))).settings
  }
  async saveGroupPermissions(gid: number, settings: api.AdminSettings): Promise<void> {
    await this.request(api.SaveAdminSettings({ groupPeer: this.groupOutPeer(gid), settings }))
  }

  async loadMembers(
    gid: number,
    limit: number,
    next?: Uint8Array,
    query?: string,
    userIds: readonly number[] = [],
  ): Promise<GroupMembersSlice> {
    const page = await this.request(api.LoadMembers({ group: this.groupOutPeer(gid), limit, next, query, userIds }))
    await this.modules.updates.loadMissingPeers(page.users, [])
    return { members: page.members.map(memberFromApi), next: page.next }
  }
  async loadGroupBlockMembers(gid: number, query?: string): Promise<User[]> {
    const { users } = await this.request(api.LoadBlockMembers({ group: this.groupOutPeer(gid), query }))
    await this.modules.updates.loadMissingPeers(users, [])
    return users.map(({ uid }) => known(this.modules.users.get(uid)))
  }

  // ---- What the service tells

  /** Known groups stay as they are: the updates tell what changes about them. */
  storeGroups(groups: readonly api.Group[]): void {
    const fresh = groups.filter(({ id }) => !this.get(id)).map((group) => makeGroup(group))
    this.store.addOrUpdateItems(fresh)
    for (const group of fresh) this.modules.conductor.notifyEvent(groupPeer(group.gid), { kind: 'groupadd', group })
  }

  /** Those that aren't stored. A deleted group that is named again has come back. */
  findMissing(groups: readonly api.GroupOutPeer[]): api.GroupOutPeer[] {
    return groups.filter(({ groupId }) => {
      const group = this.get(groupId)
      if (group?.isDeleted) this.store.addOrUpdateItem(makeGroup({ ...group.record, isDeleted: false }, group.full))
      return !group
    })
  }

  override applyUpdate(update: Update): Promise<unknown> | null {
    const change = groupChange(update)
    return change && this.change(change, update)
  }

  private async change({ gid, change, isShown }: NonNullable<ReturnType<typeof groupChange>>, update: Update): Promise<void> {
    if (update.$ === 'GroupParentIdChanged' && !this.get(gid)) await this.loadGroup(gid)
    for (const load of this.loads) load.get(gid)?.push(update)
    const group = this.get(gid)
    if (!group) return
    this.announce(group, update)
    const next = change(group)
    this.store.addOrUpdateItem(next)
    if (update.$ !== 'GroupVerifiedInfoChanged') {
      this.modules.conductor.notifyEvent(groupPeer(gid), { kind: 'groupchange', group: next })
    }
    if (update.$ === 'GroupMemberChanged' && update.isMember) void this.onJoined(group)
    if (isShown) await this.modules.messages.onGroupChanged(next)
  }

  private announce(group: Group, update: Update): void {
    const { events } = this.modules
    const peer = groupPeer(group.gid)
    if (update.$ === 'GroupOwnerChanged') events.post({ type: 'group_owner_changed', peer, newOwnerId: update.userId })
    if (update.$ !== 'GroupMemberRoleChanged') return
    const { userId: uid, isAdmin, isGuest } = update
    const wasAdmin = group.members.find((member) => member.uid === uid)?.isAdmin
    if (isAdmin && wasAdmin === false) events.post({ type: 'group_user_admin_role_hanged', peer, uid, isAdmin })
    events.post({ type: 'group_member_role_changed', peer, uid, isAdmin, isGuest })
  }

  private async loadGroup(groupId: number): Promise<void> {
    try {
      await this.modules.updates.loadMissingPeers([], [api.GroupOutPeer({ groupId, accessHash: 0n })])
    } catch (failure) {
      logWarning(TAG, `Group #${groupId} did not load: ${asError(failure).message}`)
    }
  }

  private async onJoined(group: Group): Promise<void> {
    const { gid, groupType, full, isMember } = group
    // Nobody told what changed while the own user was away from it.
    if (!isMember) await this.reload(group)
    // Of these the lists show details at once, which the service tells members only.
    const showsDetails = groupType === 'ORGAN' || groupType === 'NETWORK' || groupType === 'CHANNEL'
    if (full || showsDetails) await this.requestFullGroups([gid])
  }

  private async reload({ gid }: Group): Promise<void> {
    this.requested.delete(gid)
    try {
      const [group] = await this.load([gid], async () => {
        const answer = await this.request(api.GetReferencedEntitites({ groups: [this.groupOutPeer(gid)] }))
        return answer.groups.filter(({ id }) => id === gid).map((record) => makeGroup(record))
      })
      if (!group) return
      this.modules.conductor.notifyEvent(groupPeer(gid), { kind: 'groupchange', group })
      await this.modules.messages.onGroupChanged(group)
    } catch (failure) {
      logWarning(TAG, `Group #${gid} did not load: ${asError(failure).message}`)
    }
  }

  /** Loads members, rights and the rest, once for each group; unknown groups are left out. */
  async requestFullGroups(gids: readonly number[]): Promise<void> {
    const wanted = new Set(gids.filter((gid) => this.get(gid) && !this.get(gid)?.full && !this.requested.has(gid)))
    if (wanted.size === 0) return
    for (const gid of wanted) this.requested.add(gid)
    try {
      const loaded = await this.load([...wanted], async () => {
        const { groups } = await this.request(api.LoadFullGroups({ groups: [...wanted].map((gid) => this.groupOutPeer(gid)) }))
        // By id: the service may leave a group out, and nobody may get another group's members and rights.
        return groups.flatMap((full) => {
          const group = wanted.has(full.id) && this.get(full.id)
          return group ? makeGroup(group.record, full) : []
        })
      })
      for (const { gid } of loaded) wanted.delete(gid)
    } catch (failure) {
      logWarning(TAG, `Details of groups did not load: ${asError(failure).message}`)
    }
    // The next time these are wanted they are asked for again.
    for (const gid of wanted) this.requested.delete(gid)
  }

  private async load(gids: readonly number[], ask: () => Promise<Group[]>): Promise<Group[]> {
    const missed = new Map(gids.map((gid) => [gid, [] as Update[]]))
    this.loads.add(missed)
    try {
      const again = (group: Group, update: Update) => groupChange(update)?.change(group) ?? group
      const loaded = (await ask()).map((group) => (missed.get(group.gid) ?? []).reduce(again, group))
      this.store.addOrUpdateItems(loaded)
      return loaded
    } finally {
      this.loads.delete(missed)
    }
  }

  // ---- Small steps

  private async addRole(gid: number, uid: number, role: Role): Promise<void> {
    const roles = { isAdmin: false, isGuest: false, isModerator: false, [role]: true }
    await this.shown(await this.request(api.AddUserRole({ groupPeer: this.groupOutPeer(gid), userPeer: this.userOutPeer(uid), ...roles })))
  }

  private edit(gid: number) {
    return { groupPeer: this.groupOutPeer(gid), rid: this.rid(), optimizations }
  }

  private rid(): bigint {
    return nextRandomId(this.modules.surroundings.random)
  }

  private async shown({ seq }: Answered): Promise<void> {
    if (seq !== undefined) await this.modules.updates.waitForSeq(seq)
  }

  private applyExt(gid: number, { seq, state, ext }: { seq: number; state: Uint8Array; ext?: api.MapValue | undefined }): Promise<void> {
    return this.modules.updates.applyLocalUpdate(seq, state, updates.GroupExtChanged({ groupId: gid, ext }))
  }
}

function named(group: api.Group | undefined): api.Group {
  if (!group) throw new Error('The service names no group')
  return group
}
