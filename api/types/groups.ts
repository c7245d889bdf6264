import type { JsExtMap } from './ext'
import type { JsPeerInfo, PlaceholderColor } from './peers'
import type { LongText } from './values'

/** A group's kind: a plain conversation, or a place where work of one sort is kept. */
export type GroupTypeName =
  | 'group'
  | 'channel'
  | 'finance'
  | 'project'
  | 'workgroup'
  | 'form'
  | 'organ'
  | 'network'
  | 'mailbox'
  | 'signal'
  | 'showcase'
  | 'meeting'
  | 'exam'
  | 'survey'
  | 'education'
  | 'shop'
  | 'forum'
  | 'webchannel'
  | 'note'
  | 'other'

export type GroupTypeArg = GroupTypeName | Uppercase<GroupTypeName>

export interface JsGroup {
  id: number
  name: string
  about: string | null
  avatar: string | null
  bigAvatar: string | null
  placeholder: PlaceholderColor
  /** "12 members, 3 online", ready to show. */
  presence: string
  /** Sorted by title. When `asyncMembers` is set, only the own user is sure to be there: load the others page by page. */
  members: readonly JsGroupMember[]
  ownerId: number | null
  canDelete: boolean
  /** The own user administers this group. */
  canEditAdmins: boolean
  type: GroupTypeName
  ext: JsExtMap | null
  parentId: number | null
  isMember: boolean
  /** Its owner deleted it for everybody. */
  isDeleted: boolean
  shortName: string | null
  /** Members of the parent network may reach the group. */
  accessInParent: boolean
  asyncMembers: boolean
  canEditInfo: boolean
  canViewAdmins: boolean
  canSendMessage: boolean
  canSendFile: boolean
  isVerified: boolean
  accountNumber: string | null
  membersCount: LongText
  /** Names the meeting in progress; null when there is none. */
  meetData: string | null
  isNotificationTextHidden: boolean
}

export interface JsGroupMember {
  peerInfo: JsPeerInfo
  isAdmin: boolean
  isGuest: boolean
  isModerator: boolean
  /** The own user invited this member. */
  canKick: boolean
}

export interface JsMembersPage {
  members: readonly JsGroupMember[]
  /** Hand it back for the next page; null after the last one. */
  next: MembersCursor | null
}

/** The server's place in a member list: bytes that mean nothing to the caller. */
export type MembersCursor = Uint8Array | readonly number[]

/** Who may do what in a group. All ten flags are needed when saving. */
export interface JsGroupAdminSettings {
  showAdminsToMembers: boolean
  canMembersInvite: boolean
  canMembersEditGroupInfo: boolean
  canAdminsEditGroupInfo: boolean
  showJoinLeaveMessages: boolean
  showMessagesToMembers: boolean
  showMembersToMembers: boolean
  makeMembersGuestAtJoin: boolean
  stopMembersSendMessage: boolean
  stopMembersSendFile: boolean
}

export interface JsGroupOnline {
  total: number
  online: number
  message: string
}
