/*
 * Turns an update about a group into a function from the old group to the new one, and tells which
 * group it is for. Nothing is stored or announced here: `KnownGroups` finds the group by `gid`,
 * runs `change` on it and stores the result. It runs the same function over a group that was being
 * loaded when the update came. So a change may build only on the group it is handed, the update
 * and the own uid, not on anything read from the store beforehand.
 */
import { changeFullGroup, changeGroup, type Group, withMemberRole, withMembers, withShortName } from '../../model/group'
import type { Member } from '../../schema'
import type { Update } from '../container/update'

/**
 * `change` is a function and not a finished group because the group it will meet isn't settled
 * yet: several updates may run one after the other over one freshly loaded group.
 */
type Changed = { readonly gid: number; readonly change: (group: Group) => Group; readonly isShown: boolean }

/**
 * What an update does to which group; null for an update of anything else. `isShown`: the dialog list shows it, too. What belongs to
 * details that aren't loaded comes with them later.
 */
export function groupChange(update: Update, myUid: number): Changed | null {
  // With the default the group is still stored, but `KnownGroups.change` doesn't go on to
  // `onGroupChanged`.
  const changed = (gid: number, change: Changed['change'], isShown = false): Changed => ({ gid, change, isShown })
  switch (update.$) {
    case 'GroupTitleChanged':
      return changed(update.groupId, (group) => changeGroup(group, { title: update.title }), true)
    case 'GroupAvatarChanged':
      return changed(update.groupId, (group) => changeGroup(group, { avatar: update.avatar }), true)
    case 'GroupAccessInParentChanged':
      return changed(update.groupId, (group) => changeGroup(group, { accessInParent: update.accessInParent }), true)
    case 'GroupShortNameChanged':
      return changed(update.groupId, (group) => withShortName(group, update.shortName), true)
    case 'AccountNumberChanged':
      return changed(update.groupId, (group) => changeGroup(group, { accountNumber: update.accountNumber }), true)
    case 'GroupParentIdChanged':
      return changed(update.groupId, (group) => changeGroup(group, { parentId: update.parentId }), true)
    case 'GroupMemberChanged':
      return changed(update.groupId, (group) => changeGroup(group, { isMember: update.isMember }))
    case 'GroupPermissionsChanged':
      return changed(update.groupId, (group) => changeGroup(group, { permissions: update.permissions }))
    case 'GroupFullPermissionsChanged':
      // These rights belong to the details and stand apart from the group's own `permissions` in
      // the case above. The two kinds of `ext` below are kept apart in the same way.
      return changed(update.groupId, (group) => changeFullGroup(group, { permissions: update.permissions }))
    case 'GroupDeleted':
      // The group isn't removed, only marked; `findMissingGroups` takes the mark away when the
      // group is named again.
      return changed(update.groupId, (group) => changeGroup(group, { isDeleted: true }))
    case 'GroupExtChanged':
      return changed(update.groupId, (group) => changeGroup(group, { ext: update.ext }))
    case 'GroupFullExtChanged':
      return changed(update.groupId, (group) => changeFullGroup(group, { ext: update.ext }))
    case 'GroupMembersUpdated':
      return changed(update.groupId, (group) => withMembers(group, update.members))
    case 'GroupMemberDiff':
      return changed(update.groupId, (group) => {
        const members = applyMembersDiff(group.full?.members ?? [], update.removedUsers, update.addedMembers)
        // The count is the update's, not the length of the list, which begins empty here while no
        // details are loaded.
        return changeGroup(changeFullGroup(group, { members }), { membersCount: update.membersCount })
      })
    case 'GroupMemberRoleChanged':
      return changed(update.groupId, (group) => withMemberRole(group, update.userId, update))
    case 'GroupMembersBecameAsync':
      return changed(update.groupId, (group) => {
        // What the own user may do there is still to be known.
        const members = group.full?.members.filter(({ uid }) => uid === myUid) ?? []
        // The own entry has to survive: `KnownGroups.isComplete` takes a large group that the own
        // user belongs to as loaded only if he is in its list. Of members 4, 7 and 9 with own uid
        // 7, just 7 remains.
        return changeFullGroup(group, { isAsyncMembers: true, members })
      })
    case 'GroupMembersCountChanged':
      return changed(update.groupId, (group) => changeGroup(group, { membersCount: update.membersCount }))
    case 'GroupTopicChanged':
      return changed(update.groupId, (group) => changeFullGroup(group, { theme: update.topic }))
    case 'GroupAboutChanged':
      return changed(update.groupId, (group) => changeFullGroup(group, { about: update.about }))
    case 'GroupIsNotificationTextHiddenChanged':
      return changed(update.groupId, (group) => changeGroup(group, { isNotificationTextHidden: update.isNotificationTextHidden }))
    case 'GroupHistoryShared':
      return changed(update.groupId, (group) => changeFullGroup(group, { isSharedHistory: true }))
    case 'GroupOwnerChanged':
      return changed(update.groupId, (group) => changeFullGroup(group, { ownerUid: update.userId }))
    case 'GroupVerifiedInfoChanged':
      return changed(update.groupId, (group) => changeGroup(group, { verifiedInfo: update.verifiedInfo }))
    case 'MeetStarted':
      return changed(update.peer.id, (group) => changeGroup(group, { meetData: update.meetData }))
    case 'MeetEnded':
      return changed(update.peer.id, (group) => changeGroup(group, { meetData: undefined }))
    default:
      // Whatever the service newly says of a group has to stand above.
      update.$ satisfies Exclude<Update['$'], `Group${string}`> | 'GroupOnline'
      // `GroupOnline` is the one `Group…` update that may end here; a new one without a case fails
      // the type check above. Null makes `KnownGroups.applyUpdate` answer null as well.
      return null
  }
}

/** The removed leave first; who comes anew, or comes back, stands at the end. */
export function applyMembersDiff(members: readonly Member[], removed: readonly number[], added: readonly Member[]): Member[] {
  // Those added count as gone too, so a known member is replaced by his new entry and not listed
  // twice. Members 1, 2, 3 with 2 removed and 3, 4 added: gone is 2, 3, 4, only 1 is kept, and the
  // result is 1, 3, 4.
  const gone = new Set([...removed, ...added.map(({ uid }) => uid)])
  return [...members.filter(({ uid }) => !gone.has(uid)), ...added]
}
