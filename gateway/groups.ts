import { MAX_VALUE_BYTES } from '../engine/schema/binary'
import { decode, encode } from '../engine/schema/codec'
import { AdminSettings, Group, GroupFull, GroupOutPeer, type MapValue, Member, type WireGroupType } from '../engine/schema/structs'
import { type Data, rowsIn } from './contents'
import { readAvatar, readMap } from './people'
import { type Context, refuse, type Service } from './service'
import { listed } from './store'

export interface GroupRow {
  id: number
  hash: number | bigint
  type: WireGroupType
  title: string
  about: string | null
  avatar: Uint8Array | null
  ext: Uint8Array | null
  owner: number
  parent: number | null
  access_in_parent: number
  short_name: string | null
  settings: Uint8Array
  verified: string | null
  account: string | null
  meet: string | null
  text_hidden: number
  invite: string
  integration: string
  counter: number
  created: number
  is_deleted: number
}

export interface MemberRow {
  user: number
  inviter: number
  date: number
  is_admin: number
  is_guest: number
  is_moderator: number
}

/** Answers, submissions and questions are between a member and the administrators. */
const BETWEEN_TWO = new Set<WireGroupType>(['EXAM', 'EDUCATION', 'FORM', 'SURVEY'])
/** Only administrators speak there. */
const ANNOUNCING = new Set<WireGroupType>(['CHANNEL', 'WEBCHANNEL', 'NETWORK', 'ORGAN', 'SHOWCASE'])
/** Every member may change the items, not only who made them. */
const SHARED_WORK = new Set<WireGroupType>(['PROJECT', 'FINANCE', 'WORKGROUP', 'MEETING'])
const ROOM_FOR_GROUPS = 600_000
/** Above this the members are loaded in pages only. */
const MEMBERS_AT_ONCE = 200

export const isConfidential = (group: GroupRow): boolean => BETWEEN_TWO.has(group.type)
export const isSharedWork = (group: GroupRow): boolean => SHARED_WORK.has(group.type)
export const isConversation = (group: GroupRow): boolean => group.type === 'GROUP' || group.type === 'CHANNEL'

export const defaultSettings = AdminSettings({
  showAdminsToMembers: true,
  canMembersInvite: true,
  canMembersEditGroupInfo: false,
  canAdminsEditGroupInfo: true,
  showJoinLeaveMessages: true,
  showMessagesToMembers: true,
  showMembersToMembers: true,
  makeMembersGuestAtJoin: false,
  stopMembersSendMessage: false,
  stopMembersSendFile: false,
})

// ---- Reading --------------------------------------------------------------------------------------------------------

export const findGroup = (service: Service, id: number): GroupRow | undefined =>
  service.store.get<GroupRow>('SELECT * FROM groups WHERE id = ?', id)

export const memberOf = (service: Service, group: number, user: number): MemberRow | undefined =>
  service.store.get<MemberRow>('SELECT * FROM members WHERE grp = ? AND user = ?', group, user)

export const membersOf = (service: Service, group: number): number[] =>
  service.store.all<{ user: number }>('SELECT user FROM members WHERE grp = ?', group).map((row) => row.user)

/** The members of the group above who aren't in this one. */
export const onlookersOf = (service: Service, group: GroupRow): number[] =>
  service.store
    .all<{ user: number }>(
      'SELECT user FROM members WHERE grp = ? AND user NOT IN (SELECT user FROM members WHERE grp = ?)',
      group.parent,
      group.id,
    )
    .map((row) => row.user)

export const adminsOf = (service: Service, group: number): number[] =>
  service.store.all<{ user: number }>('SELECT user FROM members WHERE grp = ? AND is_admin = 1', group).map((row) => row.user)

export const membersCount = (service: Service, group: number): number =>
  service.store.get<{ count: number }>('SELECT count(*) AS count FROM members WHERE grp = ?', group)!.count

/** Open to everybody by its public name, or to the members of the group above it. */
export function isOpenTo(service: Service, group: GroupRow, user: number): boolean {
  if (group.is_deleted || service.store.get('SELECT 1 FROM banned WHERE grp = ? AND user = ?', group.id, user)) return false
  return (
    group.short_name !== null ||
    (group.access_in_parent === 1 && group.parent !== null && memberOf(service, group.parent, user) !== undefined)
  )
}

/** The group that a request names, if the asking user may know of it. Members need no access hash. */
export function groupNamed({ service, me }: Context, { groupId, accessHash }: GroupOutPeer): GroupRow | undefined {
  const group = findGroup(service, groupId)
  if (!group || (accessHash !== 0n && accessHash !== BigInt(group.hash))) return undefined
  return memberOf(service, group.id, me) || isOpenTo(service, group, me) ? group : undefined
}

export const namedGroup = (context: Context, peer: GroupOutPeer): GroupRow => groupNamed(context, peer) ?? refuse('GROUP_NOT_FOUND')

export interface Membership {
  group: GroupRow
  member: MemberRow
}

export function ownGroup(context: Context, peer: GroupOutPeer): Membership {
  const group = namedGroup(context, peer)
  const member = memberOf(context.service, group.id, context.me)
  return member && !group.is_deleted ? { group, member } : refuse('NOT_A_MEMBER')
}

export function ledGroup(context: Context, peer: GroupOutPeer): Membership {
  const own = ownGroup(context, peer)
  return own.member.is_admin ? own : refuse('NO_PERMISSION')
}

// ---- What one may do -----------------------------------------------------------------------------------------------

export function mayTakePart(group: GroupRow, member: MemberRow | undefined): boolean {
  if (!member || group.is_deleted) return false
  return member.is_admin === 1 || (!member.is_guest && !ANNOUNCING.has(group.type))
}

export const maySend = (group: GroupRow, member: MemberRow | undefined): boolean =>
  mayTakePart(group, member) && (member?.is_admin === 1 || !settingsOf(group).stopMembersSendMessage)

export const maySendFiles = (group: GroupRow, member: MemberRow | undefined): boolean =>
  maySend(group, member) && (member?.is_admin === 1 || !settingsOf(group).stopMembersSendFile)

/** A group may keep what its members say between them and the administrators. */
export const isHeardByAll = (group: GroupRow, member: MemberRow | undefined): boolean =>
  member?.is_admin === 1 || settingsOf(group).showMessagesToMembers

export function mayEditInfo(group: GroupRow, member: MemberRow): boolean {
  const settings = settingsOf(group)
  return (
    group.owner === member.user ||
    (member.is_admin ? settings.canAdminsEditGroupInfo : !member.is_guest && settings.canMembersEditGroupInfo)
  )
}

const bits = (flags: Record<number, boolean>): bigint =>
  Object.entries(flags).reduce((sum, [bit, isSet]) => (isSet ? sum | (1n << BigInt(bit)) : sum), 0n)

export const permissionsOf = (group: GroupRow, member: MemberRow | undefined): bigint =>
  bits({ 0: maySend(group, member), 3: member !== undefined && group.owner === member.user, 6: maySendFiles(group, member) })

export const fullPermissionsOf = (group: GroupRow, member: MemberRow | undefined): bigint =>
  member === undefined
    ? 0n
    : bits({ 0: mayEditInfo(group, member), 6: member.is_admin === 1 || settingsOf(group).showAdminsToMembers, 7: member.is_admin === 1 })

// ---- As records ------------------------------------------------------------------------------------------------------

export const settingsOf = (group: GroupRow): AdminSettings => decode(AdminSettings, group.settings)
export const writeSettings = (settings: AdminSettings): Uint8Array => encode(AdminSettings, settings)

/** Keys of outside services, and who holds which role, are the administrators' business. */
const isForAdmins = (key: string) => key === 'admin__user_roles' || /secret/i.test(key)
export function extFor(map: MapValue | undefined, isAdmin: boolean): MapValue | undefined {
  return map === undefined || isAdmin ? map : { ...map, items: map.items.filter((item) => !isForAdmins(item.key)) }
}

export function groupsSeenBy(service: Service, reader: number, ids: Iterable<number>): Group[] {
  const wanted = listed(ids)
  if (wanted === '[]') return []
  return service.store
    .all<GroupRow & { count: number }>(
      `SELECT groups.*, (SELECT count(*) FROM members WHERE grp = groups.id) AS count FROM groups WHERE id IN (SELECT value FROM json_each(?))`,
      wanted,
    )
    .map((row) => {
      const member = memberOf(service, row.id, reader)
      return member || isOpenTo(service, row, reader) ? groupRecord(row, member, row.count) : outlineOf(row, row.count)
    })
}

/** Groups with long settings may not fit into an answer together, or beside so many other bytes. Clients load by themselves what is only named. */
export function groupsThatFit(
  service: Service,
  reader: number,
  ids: Iterable<number>,
  beside = 0,
  most = ROOM_FOR_GROUPS,
): { groups: Group[]; named: GroupOutPeer[] } {
  let room = Math.min(most, MAX_VALUE_BYTES - 100_000 - beside)
  const all = groupsSeenBy(service, reader, ids).map((group) => ({ group, fits: (room -= encode(Group, group).length) >= 0 }))
  return {
    groups: all.filter(({ fits }) => fits).map(({ group }) => group),
    named: all.filter(({ fits }) => !fits).map(({ group }) => GroupOutPeer({ groupId: group.id, accessHash: group.accessHash })),
  }
}

/** What somebody outside is shown, who once was inside or heard of it: no settings, and no meeting that is held there. */
const outlineOf = (row: GroupRow, count: number): Group =>
  Group({
    id: row.id,
    accessHash: BigInt(row.hash),
    title: row.title,
    avatar: readAvatar(row.avatar),
    membersCount: count,
    isMember: false,
    groupType: row.type,
    permissions: 0n,
    isDeleted: row.is_deleted === 1 || undefined,
  })

export const groupRecord = (row: GroupRow, member: MemberRow | undefined, count: number): Group =>
  Group({
    ...outlineOf(row, count),
    isMember: member !== undefined,
    permissions: permissionsOf(row, member),
    ext: extFor(readMap(row.ext), member?.is_admin === 1),
    parentId: row.parent ?? undefined,
    accessInParent: row.access_in_parent === 1,
    shortName: row.short_name ?? undefined,
    verifiedInfo: row.verified ?? undefined,
    accountNumber: row.account ?? undefined,
    meetData: row.meet ?? undefined,
    isNotificationTextHidden: row.text_hidden === 1,
  })

/** One setting as text; flags as "true" and "false". */
export function settingIn(group: GroupRow, key: string): string | undefined {
  const value = readMap(group.ext)?.items.find((item) => item.key === key)?.value
  if (value === undefined) return undefined
  return 'text' in value ? value.text : 'value' in value ? `${value.value}` : undefined
}

let lastForm: { ext: Uint8Array; elements: readonly Data[] } | undefined

/** What a form is made of. It may be long, and is asked for with each of its submissions. */
export function elementsOf(group: GroupRow): readonly Data[] {
  const { ext } = group
  if (ext === null) return []
  if (!lastForm || Buffer.compare(lastForm.ext, ext) !== 0) lastForm = { ext, elements: rowsIn(settingIn(group, 'meta-schema')) }
  return lastForm.elements
}

export const memberRecord = (row: MemberRow): Member =>
  Member({
    uid: row.user,
    inviterUid: row.inviter,
    date: row.date,
    isAdmin: row.is_admin === 1,
    isGuest: row.is_guest === 1,
    isModerator: row.is_moderator === 1,
  })

/** Which members a reader may see, as a condition on `members`: bind the reader and whether they see all, then whether they see administrators. */
export const SEEN_MEMBERS = '(user = ?2 OR ?3 OR (?4 AND is_admin = 1))'
export function membersShownTo(group: GroupRow, member: MemberRow | undefined): [all: boolean, admins: boolean] {
  const settings = settingsOf(group)
  if (member?.is_admin) return [true, true]
  if (member === undefined || member.is_guest) return [false, false]
  return [settings.showMembersToMembers && group.type !== 'CHANNEL', settings.showAdminsToMembers]
}

export const sees = (group: GroupRow, reader: MemberRow, other: MemberRow): boolean => {
  const [all, admins] = membersShownTo(group, reader)
  return reader.user === other.user || all || (admins && other.is_admin === 1)
}

/** Whom somebody sees in the list of a group's members. */
export const membersSeenBy = (service: Service, group: GroupRow, reader: number): MemberRow[] =>
  service.store.all<MemberRow>(
    `SELECT * FROM members WHERE grp = ?1 AND ${SEEN_MEMBERS} ORDER BY date, user`,
    ...[group.id, reader, ...membersShownTo(group, memberOf(service, group.id, reader))],
  )

/** Those whom somebody meets in groups: the values for the condition `MET` on members. */
export function metBy(service: Service, user: number): [user: number, all: string, admins: string] {
  const rows = service.store.all<GroupRow & MemberRow>(
    'SELECT groups.id, type, settings, members.user, is_admin, is_guest FROM members JOIN groups ON id = grp WHERE members.user = ?',
    user,
  )
  const seen = rows.map((row) => ({ id: row.id, shown: membersShownTo(row, row) }))
  const among = (at: 0 | 1) => listed(seen.filter(({ shown }) => shown[at]).map(({ id }) => id))
  return [user, among(0), among(1)]
}
/** Whose group it is, and who has brought one there, is told to everybody. */
export const MET = `(grp IN (SELECT value FROM json_each(?2)) OR (is_admin = 1 AND grp IN (SELECT value FROM json_each(?3)))
  OR EXISTS (SELECT 1 FROM members own JOIN groups ON id = own.grp WHERE own.user = ?1 AND own.grp = members.grp AND members.user IN (owner, own.inviter)))`

/** Whether everybody in a group reads something of somebody. */
export const isHeard = (service: Service, group: GroupRow, user: number): boolean =>
  service.store.get(
    "SELECT 1 FROM messages WHERE chat = ? AND sender = ? AND kind != 'service' AND audience = 0 AND is_deleted = 0 LIMIT 1",
    `g${group.id}`,
    user,
  ) !== undefined

/** Whether a group shows this member to everybody in it, by its list or by what he has written. */
const isShownToAll = (service: Service, group: GroupRow, member: MemberRow): boolean => {
  const [all, admins] = membersShownTo(group, { ...member, user: 0, is_admin: 0, is_guest: 0 })
  return all || (admins && member.is_admin === 1) || group.owner === member.user || isHeard(service, group, member.user)
}

/** Who meets somebody in groups. */
export function whoMeets(service: Service, user: number): number[] {
  const groups = service.store.all<GroupRow & MemberRow>(
    'SELECT groups.id, type, settings, owner, members.* FROM members JOIN groups ON id = grp WHERE members.user = ?',
    user,
  )
  return groups.flatMap((row) => {
    const readers = service.store.all<MemberRow>('SELECT * FROM members WHERE grp = ?', row.id)
    const isOpen = isShownToAll(service, row, row)
    return readers.filter((reader) => isOpen || sees(row, reader, row)).map((reader) => reader.user)
  })
}

export const isLarge = (service: Service, group: GroupRow): boolean => membersCount(service, group.id) > MEMBERS_AT_ONCE

export function fullGroup(service: Service, reader: number, row: GroupRow): GroupFull {
  const member = memberOf(service, row.id, reader)
  const isAsyncMembers = isLarge(service, row)
  const members = isAsyncMembers ? [] : membersSeenBy(service, row, reader)
  return GroupFull({
    id: row.id,
    createDate: row.created,
    ownerUid: row.owner,
    members: members.map(memberRecord),
    about: row.about ?? undefined,
    isAsyncMembers,
    isSharedHistory: true,
    shortName: row.short_name ?? undefined,
    permissions: fullPermissionsOf(row, member),
    isNotificationTextHidden: row.text_hidden === 1,
  })
}
