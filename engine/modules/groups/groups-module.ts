/*
 * Carries out what the own user asks for in groups: each operation makes peers out of ids, sends
 * one request and deals with the answer. Where the answer has a sequence number, `shown` waits
 * until the updates have reached it, so the change itself is made by `KnownGroups` and not here.
 * Changes of `ext` are applied from the answer instead, and links, tokens and settings are handed
 * on without being kept. New groups must be stored before the wait, because `KnownGroups` drops
 * updates for groups it doesn't know.
 */
import type { GroupType } from '../../model/enums'
import { type GroupMembersSlice, groupTypeToApi, memberFromApi } from '../../model/group'
import { groupPeer } from '../../model/peer'
import type { User } from '../../model/user'
import { nextRandomId } from '../../runtime/random'
import * as api from '../../schema'
import * as updates from '../../schema/updates'
import { AT_ONCE_MS } from '../container/core-module'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../container/optimizations'
import { known } from '../container/peers'
import { entry } from '../values/entry'
import { KnownGroups } from './known-groups'

/**
 * The names are also the request's field names; `addRole` uses them as keys.
 */
type Role = 'isAdmin' | 'isGuest' | 'isModerator'
/**
 * What `shown` needs of an answer; without `seq` there is nothing to wait for.
 */
type Answered = { readonly seq?: number | undefined }

/** What the own user does with groups. Each operation ends when the service's own update has changed the group here, so that it shows. */
export class GroupsModule extends KnownGroups {
  /** Members of large groups, by group, who were loaded since the start. */
  private readonly met = new Map<number, Set<number>>()

  /** Members who aren't known here are left out. Comes to the new group's id. The same random id makes no second group. */
  async createGroup(
    title: string,
    memberUids: readonly number[],
    type: GroupType,
    parentId?: number,
    ext?: api.MapValue,
    rid = this.rid(),
  ): Promise<number> {
    // Peers are made only for users found here, so one unknown uid doesn't keep the group from
    // being created.
    const users = memberUids.filter((uid) => this.modules.users.get(uid)).map((uid) => this.userOutPeer(uid))
    const answer = await this.request(api.CreateGroup({ rid, title, users, groupType: groupTypeToApi(type), optimizations, parentId, ext }))
    const group = named(answer.group)
    // Comes before the wait: an update for the new group would find nothing to change otherwise,
    // and `requestFullGroups` below leaves out groups that aren't stored.
    await this.modules.updates.storeUsersAndGroups(answer.users, [group])
    await this.shown(answer)
    // Not awaited, so the id is returned while members and rights may still be loading. A failed
    // load is logged there and doesn't fail the creation.
    void this.requestFullGroups([group.id])
    return group.id
  }

  async deleteGroup(gid: number): Promise<void> {
    await this.shown(await this.request(api.DeleteGroup({ groupPeer: this.groupOutPeer(gid) }), AT_ONCE_MS))
  }
  async leaveAndDeleteGroup(gid: number): Promise<void> {
    await this.shown(await this.request(api.LeaveAndDelete({ groupPeer: this.groupOutPeer(gid) }), AT_ONCE_MS))
  }
  async joinGroup(gid: number): Promise<void> {
    await this.shown(await this.request(api.JoinGroupByPeer({ groupPeer: this.groupOutPeer(gid) })))
  }
  /** Takes an invitation's token or a group's short name; comes to the group's id. */
  async joinGroupViaLink(token: string): Promise<number> {
    const answer = await this.request(api.JoinGroup({ token, optimizations }))
    const group = named(answer.group)
    await this.modules.updates.storeUsersAndGroups([], [group])
    // This answer only refers to its users, so those who are missing have to be loaded, while
    // `createGroup` gets them whole and stores them directly.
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
    // The answer brings the resulting `ext`, which is applied at once in place of waiting with
    // `shown`.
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
  /**
   * These three are fields holding arrow functions, so they keep their `this` when handed on
   * alone. Each sets its own role and turns the other two off.
   */
  makeAdmin = (gid: number, uid: number) => this.addRole(gid, uid, 'isAdmin')
  makeGuest = (gid: number, uid: number) => this.addRole(gid, uid, 'isGuest')
  makeModerator = (gid: number, uid: number) => this.addRole(gid, uid, 'isModerator')
  async revokeMemberRole(gid: number, uid: number): Promise<void> {
    await this.shown(await this.request(api.DismissUserRole({ groupPeer: this.groupOutPeer(gid), userPeer: this.userOutPeer(uid) })))
  }
  async transferOwnerShip(gid: number, uid: number): Promise<void> {
    await this.shown(
      await this.request(api.TransferOwnership({ groupPeer: this.groupOutPeer(gid), newOwner: this.userOutPeer(uid) }), AT_ONCE_MS),
    )
  }

  async getInviteLink(gid: number): Promise<string> {
    return (await this.request(api.GetGroupInviteUrl({ groupPeer: this.groupOutPeer(gid) }))).url
  }
  async revokeInviteLink(gid: number): Promise<string> {
    return (await this.request(api.RevokeInviteUrl({ groupPeer: this.groupOutPeer(gid) }))).url
  }
  async getIntegrationToken(gid: number): Promise<string> {
    // The answer carries the token in its field `url`. The peer is a general one here, not the
    // group peer that the requests above take.
    return (await this.request(api.GetIntegrationToken({ groupPeer: this.outPeer(groupPeer(gid)) }))).url
  }
  async revokeIntegrationToken(gid: number): Promise<string> {
    return (await this.request(api.RevokeIntegrationToken({ groupPeer: this.outPeer(groupPeer(gid)) }))).url
  }
  async loadGroupPermission(gid: number): Promise<api.AdminSettings> {
    return (await this.request(api.LoadAdminSettings({ groupPeer: this.groupOutPeer(gid) }))).settings
  }
  async saveGroupPermissions(gid: number, settings: api.AdminSettings): Promise<void> {
    // Ends with the service's answer: no sequence number is waited for, and the settings aren't
    // kept here. Whoever needs them later loads them again.
    await this.request(api.SaveAdminSettings({ groupPeer: this.groupOutPeer(gid), settings }))
  }

  /** Members as far as they are known. Of a large group these are the ones that somebody has looked for. */
  knownMembers(gid: number): number[] {
    // An unknown group gives an empty list, not an error.
    const group = this.get(gid)
    const uids = group?.members.map(({ uid }) => uid) ?? []
    // For a large group the listed members come first, then those met while loading pages, each
    // uid once: listed 7 and met 7, 9 gives 7, 9. For other groups the list is complete by itself,
    // and `met` isn't looked at.
    return group?.isAsyncMembers ? [...new Set([...uids, ...(this.met.get(gid) ?? [])])] : uids
  }

  /**
   * Loads one page. `next` is what the page before returned; without it loading starts at the
   * beginning.
   */
  async loadMembers(
    gid: number,
    limit: number,
    next?: Uint8Array,
    query?: string,
    userIds: readonly number[] = [],
  ): Promise<GroupMembersSlice> {
    const page = await this.request(api.LoadMembers({ group: this.groupOutPeer(gid), limit, next, query, userIds }))
    // Users are loaded before their uids go into `met`. If that fails, `knownMembers` doesn't name
    // people from this page who are unknown here.
    await this.modules.updates.loadMissingPeers(page.users, [])
    const met = entry(this.met, gid, () => new Set<number>())
    // Pages add to the set, whatever the query was, so searches widen what `knownMembers` gives
    // for a large group.
    for (const { uid } of page.members) met.add(uid)
    return { members: page.members.map(memberFromApi), next: page.next }
  }
  async loadGroupBlockMembers(gid: number, query?: string): Promise<User[]> {
    const { users } = await this.request(api.LoadBlockMembers({ group: this.groupOutPeer(gid), query }))
    await this.modules.updates.loadMissingPeers(users, [])
    // The lookup has to follow the loading above, since a blocked user may not have been known
    // here before.
    return users.map(({ uid }) => known(this.modules.users.get(uid)))
  }

  private async addRole(gid: number, uid: number, role: Role): Promise<void> {
    // All three flags are sent. The computed key stands last and so overrides its default:
    // 'isGuest' gives isAdmin false, isGuest true, isModerator false.
    const roles = { isAdmin: false, isGuest: false, isModerator: false, [role]: true }
    await this.shown(await this.request(api.AddUserRole({ groupPeer: this.groupOutPeer(gid), userPeer: this.userOutPeer(uid), ...roles })))
  }

  /**
   * What several edit requests have in common. Each call draws a new random id, so the result
   * belongs to one request and shouldn't be shared between two.
   */
  private edit(gid: number) {
    return { groupPeer: this.groupOutPeer(gid), rid: this.rid(), optimizations }
  }

  private rid(): bigint {
    return nextRandomId(this.modules.surroundings.random)
  }

  private async shown({ seq }: Answered): Promise<void> {
    // Compared with undefined and not tested for truth, so that a sequence number of 0 is waited
    // for, too.
    if (seq !== undefined) await this.modules.updates.waitForSeq(seq)
  }

  private applyExt(gid: number, { seq, state, ext }: { seq: number; state: Uint8Array; ext?: api.MapValue | undefined }): Promise<void> {
    // Goes the way of an update from the service, with the answer's `seq` and `state`, so
    // `groupChange` handles it like any other. The group's whole `ext` is replaced, not merged: an
    // answer without `ext` leaves the group with none.
    return this.modules.updates.applyLocalUpdate(seq, state, updates.GroupExtChanged({ groupId: gid, ext }))
  }
}

/**
 * The answer's group is optional by type. Throwing here stops creating or joining before anything
 * is stored.
 */
function named(group: api.Group | undefined): api.Group {
  if (!group) throw new Error('The service names no group')
  return group
}
