/*
 * Creates, edits and lists groups and manages their members and roles. Most calls go through run
 * to the groups module, and models that come back are turned into plain values. Member lists can
 * be paged in two ways: loadGroupMembers keeps its cursors in a map here, while loadMembers hands
 * the cursor to the caller and takes it back. Avatars go to the profile module instead, without
 * run.
 */
import type { GroupOperations } from '../../../api'
import type { GroupMembersSlice } from '../../model/group'
import { groupPeer } from '../../model/peer'
import { extFromJs } from '../../plain/ext'
import { optionalLong } from '../../plain/from-plain'
import { adminSettingsFromPlain, toAdminSettings, toMember } from '../../plain/group'
import { toJsPeer } from '../../plain/peer-info'
import { toUser } from '../../plain/user'
import { optionalId } from '../args'
import type { Core } from '../core'
import { groupType } from '../events'
import { account, nothing } from '../request'

/**
 * The page size of loadGroupMembers alone; loadMembers takes its limit from the caller.
 */
const PAGE = 20

export function groupOperations({ modules, run, context, files }: Core): GroupOperations {
  /** Where the next page of a member list begins, by group and query. None: no page is left, or none was asked for. */
  const pages = new Map<string, Uint8Array | undefined>()
  const members = ({ members }: GroupMembersSlice) => members.map((member) => toMember(context, member))

  const changeGroupAvatar: GroupOperations['changeGroupAvatar'] = (gid, file) => {
    // Taken before the file is picked, so the change goes to the account that was in use when the
    // call began.
    const { profile } = account(modules)
    return files.pick(file, 'avatar.jpg', ({ fileDescriptor }) => void profile.changeGroupAvatar(gid, fileDescriptor))
  }

  return {
    async createGroup(title, avatar, memberUids, type, parentId, ext, rid) {
      // All conversions come before the request, so an argument that fails to convert rejects the
      // call before a group is created.
      const [kind, parent, settings, id] = [groupType(type), optionalId(parentId), extFromJs(ext), optionalLong(rid)]
      const gid = await run('createGroup', ({ groups }) => groups.createGroup(title, memberUids, kind, parent, settings, id))
      // The avatar needs the new gid, so it can only follow the creation. It is not awaited: the
      // peer is returned without waiting for the picture.
      if (avatar) changeGroupAvatar(gid, avatar)
      return toJsPeer(groupPeer(gid))
    },
    deleteGroup: (gid) => run('deleteGroup', ({ groups }) => groups.deleteGroup(gid)).then(nothing),
    joinGroup: (gid) => run('joinGroup', ({ groups }) => groups.joinGroup(gid)),
    joinGroupViaToken: (token) => run('joinGroupViaLink', async ({ groups }) => toJsPeer(groupPeer(await groups.joinGroupViaLink(token)))),
    leaveGroup: (gid) => run('leaveAndDeleteGroup', ({ groups }) => groups.leaveAndDeleteGroup(gid)).then(nothing),
    editGroupTitle: (gid, title) => run('editGroupTitle', ({ groups }) => groups.editGroupTitle(gid, title)),
    editGroupAbout: (gid, about) => run('editGroupAbout', ({ groups }) => groups.editGroupAbout(gid, about)).then(nothing),
    editGroupShortName: (gid, shortName) =>
      run('editGroupShortName', ({ groups }) => groups.editGroupShortName(gid, shortName ?? undefined)).then(nothing),
    editGroupAccessInParent: (gid, hasAccess) =>
      run('editGroupAccessInParent', ({ groups }) => groups.editGroupAccessInParent(gid, hasAccess)).then(nothing),
    editGroupIsNotificationTextHidden: (gid, isHidden) =>
      run('editGroupIsNotificationTextHidden', ({ groups }) => groups.editGroupIsNotificationTextHidden(gid, isHidden)).then(nothing),
    editParentId: (gid, parentId) => run('editParentId', ({ groups }, parent) => groups.editParentId(gid, parent), optionalId(parentId)),
    transferOwnerShip: (gid, uid) => run('transferOwnerShip', ({ groups }) => groups.transferOwnerShip(gid, uid)),

    inviteMember: (gid, uid) => run('inviteMember', ({ groups }) => groups.inviteMember(gid, uid)),
    kickMember: (gid, uid) => run('kickMember', ({ groups }) => groups.kickMember(gid, uid)),
    makeAdmin: (gid, uid) => run('makeAdmin', ({ groups }) => groups.makeAdmin(gid, uid)),
    makeGuest: (gid, uid) => run('makeGuest', ({ groups }) => groups.makeGuest(gid, uid)),
    makeModerator: (gid, uid) => run('makeModerator', ({ groups }) => groups.makeModerator(gid, uid)),
    revokeMemberRole: (gid, uid) => run('revokeAdmin', ({ groups }) => groups.revokeMemberRole(gid, uid)),
    blockMember: (gid, uid) => run('blockMember', ({ groups }) => groups.blockMember(gid, uid)),
    unblockMember: (gid, uid) => run('unblockMember', ({ groups }) => groups.unblockMember(gid, uid)),

    // Each blocked uid must be known to the context once the load resolves, because the assertion
    // on context.user does no check at run time.
    loadGroupBlockMembers: (gid, query) =>
      run('loadGroupBlockMembers', async ({ groups }) =>
        (await groups.loadGroupBlockMembers(gid, query ?? undefined)).map(({ uid }) => toUser(context, context.user(uid)!)),
      ),
    loadGroupMembers: (gid, reset, query) =>
      run('loadGroupMembers', async ({ groups }) => {
        // A missing query and an empty one share a key: group 7 gives "7 " for both, and "7 ann"
        // for the query "ann". Each query therefore pages on its own.
        const list = `${gid} ${query ?? ''}`
        const next = pages.get(list)
        // No cursor means that the last page was reached or that the list was never begun. Both
        // give an empty page without a request, so the first call for a list has to set reset.
        if (!reset && !next) return []
        const page = await groups.loadMembers(gid, PAGE, reset ? undefined : next, query ?? undefined)
        // An undefined next is stored too, and that is what ends the list. If 45 members come as
        // 20, 20 and 5 and the third page has no next, a fourth call without reset returns an
        // empty list.
        pages.set(list, page.next)
        return members(page)
      }),
    loadMembers: (gid, limit, next, query, userIds) =>
      run('loadMembers', async ({ groups }) => {
        // A missing or empty cursor asks for the first page; otherwise the plain numbers are
        // copied into a byte array.
        const cursor = next?.length ? Uint8Array.from(next) : undefined
        const page = await groups.loadMembers(gid, limit, cursor, query ?? undefined, userIds)
        // A null next tells the caller that there is no further page. Any other value is to be
        // passed back unchanged, with the same gid and query.
        return { members: members(page), next: page.next ?? null }
      }),

    loadGroupPermission: (gid) => run('loadGroupPermission', async ({ groups }) => toAdminSettings(await groups.loadGroupPermission(gid))),
    saveGroupPermissions: (gid, permissions) =>
      run(
        'saveGroupPermissions',
        ({ groups }, settings) => groups.saveGroupPermissions(gid, settings),
        adminSettingsFromPlain(permissions),
      ).then(nothing),
    getIntegrationToken: (gid) => run('getIntegrationToken', ({ groups }) => groups.getIntegrationToken(gid)),
    getInviteUrl: (gid) => run('getInviteLink', ({ groups }) => groups.getInviteLink(gid)),
    revokeInviteUrl: (gid) => run('revokeInviteLink', ({ groups }) => groups.revokeInviteLink(gid)),
    changeGroupAvatar,
    // The module's result is dropped, so the caller learns nothing of the outcome from this call.
    removeGroupAvatar: (gid) => void account(modules).profile.removeGroupAvatar(gid),
  }
}
