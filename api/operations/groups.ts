import type {
  AcceptanceCode,
  ExtListArg,
  FileArg,
  GroupTypeArg,
  JsGroupAdminSettings,
  JsGroupMember,
  JsMembersPage,
  JsPeer,
  JsUser,
  MembersCursor,
  OptionalLong,
} from '../types'

/**
 * Promises resolve when the local group shows the change, and reject with a `JsError`: "INTERNAL_ERROR" for a group
 * or user that isn't stored.
 */
export interface GroupOperations {
  /**
   * A type or parent id that isn't one rejects with the error itself. Members who aren't known are left out. Asked again under the same
   * random id, as after a reload in the middle, it comes to the group that was made the first time.
   */
  createGroup: (
    title: string,
    avatar: FileArg | null,
    memberUids: readonly number[],
    type: GroupTypeArg,
    parentId?: OptionalLong,
    ext?: ExtListArg,
    rid?: OptionalLong,
  ) => Promise<JsPeer>
  deleteGroup: (gid: number) => Promise<null>
  joinGroup: (gid: number) => Promise<void>
  /** Takes an invitation's token or a group's short name. */
  joinGroupViaToken: (token: string) => Promise<JsPeer>
  leaveGroup: (gid: number) => Promise<null>
  editGroupTitle: (gid: number, title: string) => Promise<void>
  editGroupAbout: (gid: number, about: string) => Promise<null>
  /** Null takes the short name away. */
  editGroupShortName: (gid: number, shortName: string | null) => Promise<null>
  editGroupAccessInParent: (gid: number, hasAccess: boolean) => Promise<null>
  editGroupIsNotificationTextHidden: (gid: number, isHidden: boolean) => Promise<null>
  /** Null detaches the group from its parent. */
  editParentId: (gid: number, parentId: OptionalLong) => Promise<void>
  transferOwnerShip: (gid: number, uid: number) => Promise<void>
  inviteMember: (gid: number, uid: number) => Promise<void>
  kickMember: (gid: number, uid: number) => Promise<void>
  makeAdmin: (gid: number, uid: number) => Promise<void>
  makeGuest: (gid: number, uid: number) => Promise<void>
  makeModerator: (gid: number, uid: number) => Promise<void>
  revokeMemberRole: (gid: number, uid: number) => Promise<void>
  blockMember: (gid: number, uid: number) => Promise<void>
  unblockMember: (gid: number, uid: number) => Promise<void>
  loadGroupBlockMembers: (gid: number, query?: string | null) => Promise<readonly JsUser[]>
  /** One page, with the place kept by the caller. Without a cursor, or with an empty one, the first. */
  loadMembers: (
    gid: number,
    limit: number,
    next: MembersCursor | null,
    query: string | null,
    userIds: readonly number[],
  ) => Promise<JsMembersPage>
  loadGroupPermission: (gid: number) => Promise<JsGroupAdminSettings>
  /** Throws at once when one of the ten flags is missing. */
  saveGroupPermissions: (gid: number, permissions: JsGroupAdminSettings) => Promise<null>
  getInviteUrl: (gid: number) => Promise<string>
  /** The old link no longer works; resolves with the new one. */
  revokeInviteUrl: (gid: number) => Promise<string>
  /** Accepted means queued: the new picture shows in the group when it is on the server. */
  changeGroupAvatar: (gid: number, file: FileArg) => AcceptanceCode
  removeGroupAvatar: (gid: number) => void

  // ---- For other programs: no screen calls these.

  /** Twenty at a time; an empty list after the last page. The first call must pass `reset`. */
  loadGroupMembers: (gid: number, reset: boolean, query?: string | null) => Promise<readonly JsGroupMember[]>
  getIntegrationToken: (gid: number) => Promise<string>
}
