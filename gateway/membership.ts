/*
 * Changes who belongs to a group and keeps the clients concerned in step. Joining, leaving, a new
 * owner and deletion write to the tables first where the updates depend on it: tellMember,
 * tellRights and tellList read members afresh and would report the old state if called earlier. A
 * GroupRow handed in is a snapshot that these writes don't refresh. Who hears what of a member
 * follows the visibility rules of the group, while the lines in the chat itself go through post.
 * An owner who leaves hands the group on, or it is deleted when nobody else is left.
 */
import {
  type MapValue,
  type MessageContentUnion,
  ServiceExGroupCreated,
  type ServiceExUnion,
  ServiceExUserInvited,
  ServiceExUserJoined,
  ServiceExUserKicked,
  ServiceExUserLeft,
  ServiceMessage,
  type WireGroupType,
} from '../engine/schema/structs'
import * as update from '../engine/schema/updates'
import { tell, type Update } from './changes'
import { dialogOf, groupKey, openDialog, peerSeenBy } from './chats'
import { tellConfidential } from './confidential'
import {
  membersCount as countMembers,
  defaultSettings,
  findGroup,
  fullPermissionsOf,
  type GroupRow,
  isLarge,
  type MemberRow,
  memberOf,
  memberRecord,
  membersOf,
  membersSeenBy,
  membersShownTo,
  onlookersOf,
  permissionsOf,
  sees,
  settingsOf,
  writeSettings,
} from './groups'
import { EVERYBODY, ONLY_RECEIVER, post } from './messages'
import { writeMap } from './people'
import { randomLong, randomToken, refuse, type Service } from './service'

// How people come into groups and leave them, and what everybody is told of it.

/** Programs leave a conversation in its place when this comes. */
export const LEFT = ServiceMessage({ text: 'Left the group', ext: ServiceExUserLeft({}) })

/**
 * The owner needn't be among the members, and duplicates there do no harm, since createGroup puts
 * them all through a Set.
 */
export interface NewGroup {
  title: string
  type: WireGroupType
  owner: number
  members: number[]
  parent?: number | undefined
  ext?: MapValue | undefined
}

export function createGroup(service: Service, given: NewGroup): GroupRow {
  const { store } = service
  const now = service.now()
  // Readers of a channel aren't shown to each other.
  const settings = { ...defaultSettings, showJoinLeaveMessages: given.type !== 'CHANNEL' }
  // RETURNING brings back the complete row, with its new id and the columns that the table fills
  // by itself; the members, the dialogs and the first line all need that id.
  const group = store.get<GroupRow>(
    `INSERT INTO groups (hash, type, title, ext, owner, parent, settings, invite, integration, created) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?) RETURNING *`,
    ...[randomLong(), given.type, given.title, writeMap(given.ext), given.owner, given.parent, writeSettings(settings)],
    ...[randomToken(), randomToken(), now],
  )!
  // With owner 5 and members 7, 5, 7 this runs twice, for 5 and then 7, and only 5 becomes an
  // administrator. The owner also counts as everybody's inviter, himself included.
  for (const user of new Set([given.owner, ...given.members])) {
    store.run(
      'INSERT INTO members (grp, user, inviter, date, is_admin) VALUES (?, ?, ?, ?, ?)',
      group.id,
      user,
      given.owner,
      now,
      user === given.owner,
    )
    openDialog(service, user, groupKey(group.id))
  }
  // This line makes the entry in everybody's list.
  announce(service, group, given.owner, 'Group created', ServiceExGroupCreated({}))
  return group
}

const announce = (service: Service, group: GroupRow, sender: number, text: string, ext: ServiceExUnion, only?: number) =>
  inform(service, group, sender, ServiceMessage({ text, ext }), only)

/**
 * Without `only` the line is for the whole group; with it, just that user receives it.
 */
const inform = (service: Service, group: GroupRow, sender: number, content: MessageContentUnion, only?: number) =>
  post(service, groupKey(group.id), {
    sender,
    content,
    audience: only === undefined ? EVERYBODY : ONLY_RECEIVER,
    receiver: only,
  })

/**
 * Refusals come before the first write. Somebody who joins by himself is passed as his own
 * inviter, which decides the wording of the line in the chat.
 */
export function addMember(service: Service, group: GroupRow, user: number, inviter: number): void {
  const { store } = service
  if (memberOf(service, group.id, user)) refuse('USER_ALREADY_JOINED')
  // Programs keep somebody's own notes in the one that they find.
  if (group.type === 'NOTE') refuse('NO_PERMISSION')
  if (store.get('SELECT 1 FROM banned WHERE grp = ? AND user = ?', group.id, user)) refuse('USER_IS_BANNED')
  const settings = settingsOf(group)
  const member = store.get<MemberRow>(
    'INSERT INTO members (grp, user, inviter, date, is_guest) VALUES (?, ?, ?, ?, ?) RETURNING *',
    ...[group.id, user, inviter, service.now(), settings.makeMembersGuestAtJoin],
  )!
  // What was said before isn't unread; those who come back may have counted some of it.
  const key = groupKey(group.id)
  const newest = store.get<{ date: number | null }>('SELECT max(date) AS date FROM messages WHERE chat = ?', key)?.date ?? 0
  // An empty chat gives null and so counts as 0. At time 1000 with a newest message of 900,
  // everything up to 999 counts as read; if the newest is dated 1005, the mark moves to 1005, so
  // that no earlier message is left unread.
  const read = Math.max(service.now() - 1, newest)
  // Has to be asked before openDialog: a dialog found here is left from an earlier stay, and its
  // devices may still show an old counter.
  if (dialogOf(service, user, key))
    tell(service, [user], update.MessageReadByMe({ peer: peerSeenBy(key, user), startDate: read, unreadCounter: 0 }))
  openDialog(service, user, key, read)
  tell(service, [user], update.GroupMemberChanged({ groupId: group.id, isMember: true }))
  tellRights(service, group, [user])
  tellMember(service, group, undefined, member)
  service.presence.tellGroup(group.id)
  // In a quiet group the line still goes to the one who joined, but to nobody else.
  const only = settings.showJoinLeaveMessages ? undefined : user
  if (user === inviter) announce(service, group, user, 'Joined the group', ServiceExUserJoined({}), only)
  else announce(service, group, inviter, 'Added a member', ServiceExUserInvited({ invitedUid: user }), only)
  // Membership here also opens these groups to him, so his client learns of them now. Only direct
  // children count, not the groups below those.
  for (const child of openChildren(service, [group.id]))
    tell(service, [user], update.GroupParentIdChanged({ groupId: child, parentId: group.id }))
}

/** Groups under these that their members may look into. */
export const openChildren = (service: Service, parents: Iterable<number>): number[] =>
  [...parents].flatMap((parent) =>
    service.store
      .all<{ id: number }>('SELECT id FROM groups WHERE parent = ? AND access_in_parent = 1 AND is_deleted = 0', parent)
      .map((row) => row.id),
  )

/**
 * The member's row is read before it is deleted, because tellMember needs it to work out who could
 * see him. An owner can only leave by himself; nobody else may remove him.
 */
export function removeMember(service: Service, group: GroupRow, user: number, by: number): void {
  const { store } = service
  const groupId = group.id
  const member = memberOf(service, groupId, user) ?? refuse('NOT_A_MEMBER')
  if (group.owner === user) {
    if (user !== by) refuse('NO_PERMISSION')
    // Administrators come first, then members who aren't guests, then whoever has been there
    // longest. An administrator who joined yesterday goes before a plain member of the first day.
    const heir = store.get<{ user: number }>(
      'SELECT user FROM members WHERE grp = ? AND user != ? ORDER BY is_admin DESC, is_guest, date LIMIT 1',
      groupId,
      user,
    )
    if (!heir) {
      deleteGroup(service, group)
      return
    }
    // The heir takes over while the old owner still has his row, so the change of owner is told to
    // him too.
    makeOwner(service, group, heir.user)
  }
  store.run('DELETE FROM members WHERE grp = ? AND user = ?', groupId, user)
  store.run('UPDATE dialogs SET is_gone = 1 WHERE user = ? AND chat = ?', user, groupKey(groupId))
  service.presence.hide('group', groupId, user)
  // From here on he is no longer among the members read from the table, so he is told by his id.
  tell(service, [user], update.GroupMemberChanged({ groupId, isMember: false }))
  // What he can't open any more is no news on any of his devices.
  tell(service, [user], update.MessageReadByMe({ peer: peerSeenBy(groupKey(groupId), user), startDate: service.now(), unreadCounter: 0 }))
  // Without a row in members both sets of rights come out as 0.
  tellRights(service, group, [user])
  tellMember(service, group, member, undefined)
  service.presence.tellGroup(groupId)
  // Unlike joining, leaving a quiet group posts no line at all, not even to the one who left.
  if (!settingsOf(group).showJoinLeaveMessages) return
  if (user === by) inform(service, group, user, LEFT)
  else announce(service, group, by, 'Removed a member', ServiceExUserKicked({ kickedUid: user }))
}

/**
 * The user must be a member already, since the UPDATE adds no row. The former owner stays an
 * administrator; only ownership moves.
 */
export function makeOwner(service: Service, group: GroupRow, user: number): void {
  const before = memberOf(service, group.id, user)
  service.store.run('UPDATE groups SET owner = ? WHERE id = ?', user, group.id)
  service.store.run('UPDATE members SET is_admin = 1, is_guest = 0, is_moderator = 0 WHERE grp = ? AND user = ?', group.id, user)
  if (group.text_hidden && !before?.is_admin) tellConfidential(service, group, [user])
  const members = membersOf(service, group.id)
  tell(service, members, update.GroupOwnerChanged({ groupId: group.id, userId: user }))
  tellMember(service, group, before, memberOf(service, group.id, user))
  // `group.owner` is still the former owner, as the object wasn't changed by the UPDATE.
  // tellRights loads the row again, so he loses the owner's bit and the new one gains it.
  tellRights(service, group, [group.owner, user])
}

/**
 * The row stays and is only marked as deleted, so the group can still be found by its id. Members
 * are collected first, because their rows are gone by the end.
 */
export function deleteGroup(service: Service, group: GroupRow): void {
  const { store } = service
  const groupId = group.id
  const members = membersOf(service, groupId)
  const children = store.all<{ id: number }>('SELECT id FROM groups WHERE parent = ?', groupId)
  store.run('UPDATE groups SET is_deleted = 1, short_name = NULL WHERE id = ?', groupId)
  // Must run before the members are deleted: afterwards the members who also belong to the group
  // above would count as onlookers and be told twice.
  const onlookers = group.access_in_parent ? onlookersOf(service, group) : []
  tell(service, [...members, ...onlookers], update.GroupDeleted({ groupId }))
  tell(service, members, update.ChatDelete({ peer: { $: 'Peer', type: 'GROUP', id: groupId } }))
  store.run('DELETE FROM members WHERE grp = ?', groupId)
  store.run('UPDATE dialogs SET is_gone = 1 WHERE chat = ?', groupKey(groupId))
  // What lay under it goes on by itself.
  for (const { id } of children) {
    store.run('UPDATE groups SET parent = NULL, access_in_parent = 0 WHERE id = ?', id)
    tell(service, membersOf(service, id), update.GroupParentIdChanged({ groupId: id }))
  }
}

/** Tells a group what has become of one of its members, each as far as that person is shown to them. */
export function tellMember(service: Service, group: GroupRow, before: MemberRow | undefined, after: MemberRow | undefined): void {
  const groupId = group.id
  const membersCount = countMembers(service, groupId)
  const readers = service.store.all<MemberRow>('SELECT * FROM members WHERE grp = ?', groupId)
  // Picks the readers by whether they saw the person before and see him now. If plain members see
  // only administrators, a promotion looks to them like an added member, and a demotion like a
  // removed one.
  const tellThose = (saw: boolean, see: boolean, change: Update) =>
    tell(
      service,
      readers
        .filter(
          (reader) =>
            (before !== undefined && sees(group, reader, before)) === saw && (after !== undefined && sees(group, reader, after)) === see,
        )
        .map(({ user }) => user),
      change,
    )
  if (after) tellThose(false, true, update.GroupMemberDiff({ groupId, addedMembers: [memberRecord(after)], membersCount }))
  if (before) tellThose(true, false, update.GroupMemberDiff({ groupId, removedUsers: [before.user], membersCount }))
  // Those who see him neither before nor after still need the new count when somebody came or
  // went. A change of role leaves the count as it was, so they hear nothing of it.
  if (!before || !after) {
    tellThose(false, false, update.GroupMembersCountChanged({ groupId, membersCount }))
    return
  }
  const role = { isAdmin: after.is_admin === 1, isGuest: after.is_guest === 1, isModerator: after.is_moderator === 1 }
  tellThose(true, true, update.GroupMemberRoleChanged({ groupId, userId: after.user, ...role }))
  // Arrays are compared as text, since two of them are never equal by identity. A promotion may
  // turn "false,true" into "true,true", and then he needs the whole list again.
  if (`${membersShownTo(group, before)}` !== `${membersShownTo(group, after)}`) tellList(service, group, [after.user])
}

/** Gives people the list of members anew, when they see others in it than before. */
export function tellList(service: Service, group: GroupRow, readers: readonly number[]): void {
  // A long list is loaded where it is shown.
  if (isLarge(service, group)) return
  const membersCount = countMembers(service, group.id)
  for (const reader of readers) {
    const members = membersSeenBy(service, group, reader).map(memberRecord)
    tell(service, [reader], update.GroupMembersUpdated({ groupId: group.id, members }))
    // Clients count the list. Whoever writes there has to know how many read it, also those he doesn't see.
    if (members.length < membersCount) tell(service, [reader], update.GroupMembersCountChanged({ groupId: group.id, membersCount }))
  }
}

/** Tells people what they may do in a group now. */
export function tellRights(service: Service, group: GroupRow, users: number[]): void {
  // Read again because the caller's row may hold an old owner or old settings. The row exists even
  // for a deleted group.
  const present = findGroup(service, group.id)!
  const byRights = new Map<string, { some: number[]; permissions: bigint; full: bigint }>()
  for (const user of new Set(users)) {
    const member = memberOf(service, group.id, user)
    const [permissions, full] = [permissionsOf(present, member), fullPermissionsOf(present, member)]
    // People with equal rights share one update. In a group of type GROUP with the default
    // settings a plain member has 65/64 and the owner 73/193, so a hundred members and their owner
    // make two entries.
    const entry = byRights.get(`${permissions}/${full}`) ?? { some: [], permissions, full }
    byRights.set(`${permissions}/${full}`, entry)
    entry.some.push(user)
  }
  for (const { some, permissions, full } of byRights.values()) {
    tell(service, some, update.GroupPermissionsChanged({ groupId: group.id, permissions }))
    tell(service, some, update.GroupFullPermissionsChanged({ groupId: group.id, permissions: full }))
  }
}
