/*
 * Turns a group's record and its separately loaded details into one flat, read-only Group, and
 * back into bytes for storage. makeGroup derives every flat field from the two source records,
 * which the Group keeps beside them. A change is therefore made to a source record, and the group
 * is built anew from it; a flat field changed by hand would be lost at the next change or when the
 * group is stored.
 */
import * as api from '../schema'
import { decode, encode, of, struct } from '../schema/codec'
import { type Avatar, avatarFromApi } from './avatar'
import type { GroupType } from './enums'
import { unwrap } from './wrapped'

export interface GroupMember {
  readonly uid: number
  readonly inviterUid: number
  readonly isAdmin: boolean
  readonly isGuest: boolean
  readonly isModerator: boolean
}

/** A page of a member list, and the service's place in it. */
export interface GroupMembersSlice {
  readonly members: readonly GroupMember[]
  readonly next: Uint8Array | undefined
}

/** A group, channel, network or feature group as the service tells it; `full` is there once its details were loaded. */
export interface Group {
  readonly record: api.Group
  readonly full: api.GroupFull | undefined
  readonly gid: number
  readonly accessHash: bigint
  readonly title: string
  readonly avatar: Avatar | undefined
  readonly groupType: GroupType
  readonly isHidden: boolean
  /**
   * Comes from the record, so it can be above zero while `members` is empty.
   */
  readonly membersCount: number
  readonly isMember: boolean
  readonly isDeleted: boolean
  readonly ext: api.MapValue | undefined
  readonly parentId: number | undefined
  readonly accessInParent: boolean | undefined
  readonly shortName: string | undefined
  readonly meetData: string | undefined
  readonly isNotificationTextHidden: boolean | undefined
  readonly isVerified: boolean
  readonly canSendMessage: boolean
  readonly canSendFile: boolean
  readonly canDelete: boolean
  // From the details, empty or false without them.
  readonly accountNumber: string | undefined
  /**
   * 0 while the details aren't loaded, undefined when loaded details name no owner.
   */
  readonly ownerUid: number | undefined
  readonly about: string | undefined
  readonly theme: string | undefined
  readonly isAsyncMembers: boolean
  readonly isSharedHistory: boolean
  readonly canEditInfo: boolean
  readonly canViewAdmins: boolean
  readonly canEditAdmins: boolean
  readonly members: readonly GroupMember[]
}

/**
 * Absent permissions count as 0, so every right is refused. For 65n and n = 6n the shift leaves 1n
 * and the answer is true; for n = 3n it leaves 8n, whose lowest bit is 0.
 */
const bit = (permissions: bigint | undefined, n: bigint): boolean => (((permissions ?? 0n) >> n) & 1n) === 1n

/**
 * The record and the details each have their own permissions with their own meaning of the bits:
 * bit 6 allows files in the record and viewing admins in the details. An absent isMember counts as
 * true, unlike the other flags. The account number stands in the record but is shown only once
 * details are there.
 */
export function makeGroup(record: api.Group, full?: api.GroupFull): Group {
  return {
    record,
    full,
    gid: record.id,
    accessHash: record.accessHash,
    title: record.title,
    avatar: avatarFromApi(record.avatar),
    groupType: groupTypeFromApi(record.groupType),
    isHidden: record.isHidden ?? false,
    membersCount: record.membersCount ?? 0,
    isMember: record.isMember ?? true,
    isDeleted: record.isDeleted ?? false,
    ext: record.ext,
    parentId: record.parentId,
    accessInParent: record.accessInParent,
    // The details know best, even when they know none.
    shortName: full ? full.shortName : record.shortName,
    meetData: record.meetData,
    isNotificationTextHidden: record.isNotificationTextHidden,
    isVerified: !!record.verifiedInfo,
    canSendMessage: bit(record.permissions, 0n),
    canDelete: bit(record.permissions, 3n),
    canSendFile: bit(record.permissions, 6n),
    accountNumber: full && record.accountNumber,
    ownerUid: full ? full.ownerUid : 0,
    about: full?.about,
    theme: full?.theme,
    isAsyncMembers: full?.isAsyncMembers ?? false,
    isSharedHistory: full?.isSharedHistory ?? false,
    canEditInfo: bit(full?.permissions, 0n),
    canViewAdmins: bit(full?.permissions, 6n),
    canEditAdmins: bit(full?.permissions, 7n),
    members: full?.members.map(memberFromApi) ?? [],
  }
}

/**
 * A type that was left out means a plain group; one that this version can't name becomes OTHER.
 */
const groupTypeFromApi = (type: api.WireGroupType | undefined): GroupType =>
  type === undefined ? 'GROUP' : type === 'UNSUPPORTED_VALUE' ? 'OTHER' : type
export const groupTypeToApi = (type: GroupType): api.WireGroupType => (type === 'OTHER' ? 'UNSUPPORTED_VALUE' : type)

/**
 * The date of joining is dropped here and remains only in the details' own member records.
 */
export const memberFromApi = ({ uid, inviterUid, isAdmin, isGuest, isModerator }: api.Member): GroupMember => ({
  uid,
  inviterUid,
  isAdmin: isAdmin ?? false,
  isGuest: isGuest ?? false,
  isModerator: isModerator ?? false,
})

/** A changed copy; what follows from the record follows. */
export const changeGroup = (group: Group, changes: Partial<api.Group>): Group => makeGroup({ ...group.record, ...changes }, group.full)
/** The same group while its details aren't loaded: they will come with the change. */
export const changeFullGroup = (group: Group, changes: Partial<api.GroupFull>): Group =>
  group.full ? makeGroup(group.record, { ...group.full, ...changes }) : group

/**
 * The list goes into the details if they are loaded, the count into the record in either case.
 */
export const withMembers = (group: Group, members: readonly api.Member[]): Group =>
  changeGroup(changeFullGroup(group, { members }), { membersCount: members.length })

/**
 * Written to both sources, because makeGroup reads the name from the details when they are there
 * and from the record otherwise.
 */
export const withShortName = (group: Group, shortName: string | undefined): Group =>
  changeGroup(changeFullGroup(group, { shortName }), { shortName })

/**
 * Works on the service's member records, so their other fields stay. An unknown uid changes no
 * member. Without details the empty list is thrown away, since changeFullGroup then returns the
 * group as it is.
 */
export const withMemberRole = (group: Group, uid: number, role: Pick<GroupMember, 'isAdmin' | 'isGuest' | 'isModerator'>): Group =>
  changeFullGroup(group, { members: group.full?.members.map((member) => (member.uid === uid ? { ...member, ...role } : member)) ?? [] })

/**
 * The field numbers are the stored format: changing one makes stored groups unreadable. Both
 * fields are optional, so an absent record shows up as undefined and unwrap can refuse it.
 */
const StoredGroup = struct('Group', { full: of(11, api.GroupFull).opt, record: of(10, api.Group).opt })
export const encodeGroup = ({ record, full }: Group): Uint8Array => encode(StoredGroup, StoredGroup({ full, record }))
/**
 * Only the two sources are stored, so the flat fields are derived afresh on each read.
 */
export function decodeGroup(bytes: Uint8Array): Group {
  const { full, record } = decode(StoredGroup, bytes)
  return makeGroup(unwrap(record), full)
}
