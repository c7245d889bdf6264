/*
 * Gives screens one lasting object for each group, whose values are renewed whenever the group is
 * replaced by a newer one. `update` works out all values afresh from the whole group and lets
 * `refresh` compare them with the old, so callers needn't say what has changed. A field newly
 * added to `Group` fails the type check until it is either shown in `valuesOf` or listed in
 * `Untold`.
 */
import { sameAvatar } from '../../model/avatar'
import type { Group, GroupMember } from '../../model/group'
import { type Live, live, refresh } from '../container/live-record'
import { sameList, ValueModel } from '../values/value-model'

/** What never changes, what no screen needs, and what stands below under another name. */
type Untold = 'record' | 'full' | 'gid' | 'accessHash' | 'groupType' | 'isHidden' | 'ownerUid' | 'isAsyncMembers' | 'isSharedHistory'

/** What screens show of a group. */
const valuesOf = (group: Group, myUid: number) =>
  ({
    title: group.title,
    avatar: group.avatar,
    isMember: group.isMember,
    membersCount: group.membersCount,
    ownerId: group.ownerUid,
    parentId: group.parentId,
    accessInParent: group.accessInParent ?? false,
    members: group.members,
    theme: group.theme,
    about: group.about,
    shortName: group.shortName,
    ext: group.ext,
    isGuest: group.members.find(({ uid }) => uid === myUid)?.isGuest ?? false,
    isVerified: group.isVerified,
    accountNumber: group.record.accountNumber,
    meetData: group.meetData,
    isNotificationTextHidden: group.isNotificationTextHidden ?? false,
    isDeleted: group.isDeleted,
    asyncMembers: group.isAsyncMembers,
    sharedHistory: group.isSharedHistory,
    canSendMessage: group.canSendMessage,
    canSendFile: group.canSendFile,
    canDelete: group.canDelete,
    canEditInfo: group.canEditInfo,
    canViewAdmins: group.canViewAdmins,
    canEditAdmins: group.canEditAdmins,
  }) satisfies Record<Exclude<keyof Group, Untold>, unknown> & Record<string, unknown>

type Values = ReturnType<typeof valuesOf>

/**
 * Compares field by field, since a newly made list may hold other objects for the same people. A
 * field of a member that screens begin to show has to be added here.
 */
const sameMember = (a: GroupMember, b: GroupMember) =>
  a.uid === b.uid && a.inviterUid === b.inviterUid && a.isAdmin === b.isAdmin && a.isGuest === b.isGuest && a.isModerator === b.isModerator

export interface GroupVM extends Live<Values> {
  readonly gid: number
  readonly groupType: Group['groupType']
  /**
   * Begins at 0 and is left alone by `update`, as the count is no part of `Group`.
   */
  readonly onlineCount: ValueModel<number>
  /** Told once for each change, whatever it changed. */
  readonly changes: ValueModel<null>
  update(group: Group): void
}

export function makeGroupVM(group: Group, myUid: number): GroupVM {
  const values = live(valuesOf(group, myUid), { avatar: sameAvatar, members: sameList(sameMember) })
  // It carries no value of its own, so it can only be republished, not set to something new.
  const changes = new ValueModel(null)
  return {
    ...values,
    gid: group.gid,
    groupType: group.groupType,
    onlineCount: new ValueModel(0),
    changes,
    update(next) {
      if (refresh(values, valuesOf(next, myUid))) changes.republish()
    },
  }
}
