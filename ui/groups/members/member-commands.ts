/*
 * Builds the menu of actions that the own user has on one member of a group: admin and guest
 * rights, role, removal and blocking. Rights decide whether an entry exists at all, while a fixed
 * member leaves the admin and guest entries in place but disabled. Calls to the service run
 * through change, which checks the connection, reports failures and refreshes paged members;
 * removal and blocking pass through a question first.
 */
import { Api, type JsError, type JsGroup, type JsGroupMember } from '../../../api'
import { checkOnline, tellFailure } from '../../../app/failures'
import { ask, openModal, type QuestionOptions } from '../../../app/modals'
import { holdsGroups } from '../../../app/peers/group'
import { exactName } from '../../../app/peers/people'
import type { MenuCommand } from '../../kit/components/CommandMenu'
import { reloadMembers } from './members'

/** Another administrator has removed him a moment before. */
const unlessGone = (error: Partial<JsError>) => {
  // Somebody who is gone already counts as removed, so change carries on and refreshes the list.
  // Other errors are thrown on and reported there.
  if (error.tag !== 'NOT_A_MEMBER') throw error
}

/** What the own user may do with a member; nothing for those who may do nothing. */
export function memberCommands(group: JsGroup, { peerInfo, isAdmin, isGuest, canKick }: JsGroupMember): MenuCommand[] {
  const { id: gid, canEditAdmins, ownerId } = group
  const uid = peerInfo.peer.id
  // The owner's rights can't be changed, nor one's own.
  const isFixed = uid === ownerId || uid === Api.getUid()
  // Takes the call as a function so that nothing is sent before the connection is checked.
  // Failures of the call end in tellFailure and not with the caller, which is why the entries
  // below can drop the promise with void.
  const change = async (run: () => Promise<unknown>) => {
    if (!checkOnline()) return
    try {
      await run()
      // Groups without asyncMembers carry their members in the group itself, so useMembers keeps
      // no pages for them that could be out of date.
      if (group.asyncMembers) await reloadMembers(gid)
    } catch (error) {
      tellFailure(error)
    }
  }
  const changeIf = async (id: string, run: () => Promise<unknown>, effects: QuestionOptions['effects'] = []) => {
    if (await ask({ id, values: { name: exactName(uid) } }, { effects })) await change(run)
  }
  const commands: (MenuCommand | false)[] = [
    canEditAdmins && {
      textId: `contextmenu.groupmember.${isAdmin ? 'revoke' : 'make'}Admin`,
      icon: 'Admin',
      isDisabled: isFixed,
      testId: 'member-admin',
      // The same revokeMemberRole serves here for an admin and in the next entry for a guest; the
      // flag read when the menu was built picks the direction.
      run: () => void change(() => (isAdmin ? Api.revokeMemberRole(gid, uid) : Api.makeAdmin(gid, uid))),
    },
    canEditAdmins &&
      !isAdmin && {
        textId: `contextmenu.groupmember.${isGuest ? 'revoke' : 'make'}Guest`,
        icon: 'Eye',
        isDisabled: isFixed,
        testId: 'member-guest',
        run: () => void change(() => (isGuest ? Api.revokeMemberRole(gid, uid) : Api.makeGuest(gid, uid))),
      },
    canEditAdmins &&
      group.type === 'network' && {
        textId: 'contextmenu.groupmember.setRole',
        icon: 'Tag',
        testId: 'member-role',
        // Doesn't look at isFixed, so the owner and the own user can be given a role too. The
        // dialog saves and reports by itself, without change.
        run: () => openModal('setNetworkMemberRole', { gid, uid }),
      },
    (canEditAdmins || canKick) &&
      !isFixed && {
        textId: 'contextmenu.groupmember.removeUser',
        icon: 'LogOut',
        isDanger: true,
        startsGroup: canEditAdmins,
        testId: 'member-remove',
        // The catch hangs on kickMember itself, so that a member who is already gone never reaches
        // tellFailure. Where holdsGroups accepts the type, the question's id ends in
        // kickFromNetwork, otherwise in kick.
        run: () =>
          void changeIf(
            `modal.confirm.group.kick${holdsGroups(group.type) ? 'FromNetwork' : ''}`,
            () => Api.kickMember(gid, uid).catch(unlessGone),
            [
              ['backByLink', 1],
              ['blockInstead', canEditAdmins ? 1 : 0],
            ],
          ),
      },
    canEditAdmins &&
      !isFixed && {
        textId: 'contextmenu.groupmember.blockUser',
        icon: 'Block',
        isDanger: true,
        testId: 'member-block',
        run: () => void changeIf('modal.confirm.user.block', () => Api.blockMember(gid, uid)),
      },
  ]
  // Each condition that failed left false in its place. Without canEditAdmins and canKick nothing
  // remains, and the caller gets an empty array.
  return commands.filter((command) => command !== false)
}
