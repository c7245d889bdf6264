/*
 * Answers requests about who belongs to a group: coming, going, roles, ownership, bans and the
 * lists of members. Handlers that change a membership resolve the group and the other person first
 * and refuse before they write. The change then goes through addMember, removeMember, makeOwner or
 * setRole, and the answer is built afterwards so that it reflects the new state. Kicking and
 * blocking share the checks in kick; giving and taking roles share setRole.
 */
import { searchFor } from '../../api/search'
import * as rpc from '../../engine/schema/groups'
import type { GroupOutPeer, UserOutPeer } from '../../engine/schema/structs'
import * as update from '../../engine/schema/updates'
import { positionOf, tellMe } from '../changes'
import { tellConfidential } from '../confidential'
import {
  type GroupRow,
  groupsSeenBy,
  isOpenTo,
  ledGroup,
  type MemberRow,
  memberOf,
  memberRecord,
  membersShownTo,
  namedGroup,
  ownGroup,
  SEEN_MEMBERS,
  settingsOf,
} from '../groups'
import { on } from '../handlers'
import { addMember, makeOwner, removeMember, tellMember, tellRights } from '../membership'
import { hasBlocked, namedUser, outPeersOf, type UserRow } from '../people'
import { type Context, refuse } from '../service'
import { listed } from '../store'
import { whenTold, whenToldDated } from './groups'
import { namesOf } from './people'

const LONGEST_PAGE = 100

// ---- Coming and going ---------------------------------------------------------------------------------------------------

const join = on(rpc.JoinGroup, (context, request) => {
  const { service, store, me } = context
  // Either the invite or the short name of a group will do, and spaces around it don't matter.
  // Deleted groups aren't found by either.
  const token = request.token.trim()
  const group =
    store.get<GroupRow>('SELECT * FROM groups WHERE is_deleted = 0 AND (invite = ?1 OR short_name = ?1)', token) ??
    refuse('INVALID_INVITE_TOKEN')
  // This has to come before the answer, which reads the asker's position and view of the group
  // afterwards.
  addMember(service, group, me, me)
  return rpc.JoinGroup.answer({
    ...positionOf(service, me),
    group: groupsSeenBy(service, me, [group.id])[0],
    users: outPeersOf(service, [group.owner, me]),
  })
})

/**
 * Only checks and resolves; the callers do the removing. An administrator passes even if the
 * person isn't a member, which lets BlockMember ban somebody who isn't in the group. For anybody
 * else a missing target has no inviter to match, so the answer is NO_PERMISSION.
 */
function kick(context: Context, request: { groupPeer: GroupOutPeer; user: UserOutPeer }): { group: GroupRow; user: number } {
  const { group, member } = ownGroup(context, request.groupPeer)
  const user = namedUser(context, request.user).id
  const target = memberOf(context.service, group.id, user)
  // Whoever brought somebody in may take them out again, but not once they lead the group.
  if (!member.is_admin && (target?.inviter !== context.me || target.is_admin)) refuse('NO_PERMISSION')
  if (user === context.me) refuse('USER_INVALID')
  return { group, user }
}

// ---- Roles --------------------------------------------------------------------------------------------------------------

function setRole(
  context: Context,
  request: { groupPeer: GroupOutPeer; userPeer: UserOutPeer },
  role: { isAdmin: boolean; isGuest: boolean; isModerator: boolean },
): void {
  const { service, store } = context
  const { group } = ledGroup(context, request.groupPeer)
  const userId = namedUser(context, request.userPeer).id
  // Read before the UPDATE, because tellMember takes the row from before and the one from after.
  const before = memberOf(service, group.id, userId) ?? refuse('NOT_A_MEMBER')
  const wasAdmin = before.is_admin === 1
  if (userId === group.owner) refuse('NO_PERMISSION')
  store.run(
    'UPDATE members SET is_admin = ?, is_guest = ?, is_moderator = ? WHERE grp = ? AND user = ?',
    ...[role.isAdmin, role.isGuest, role.isModerator, group.id, userId],
  )
  // Tasks come before their cards show.
  if (group.text_hidden && role.isAdmin && !wasAdmin) tellConfidential(service, group, [userId])
  tellMember(service, group, before, memberOf(service, group.id, userId))
  tellRights(service, group, [userId])
  // After a demotion the order is reversed: role and rights are told first. An administrator who
  // stays one causes neither of the two tellConfidential calls.
  if (group.text_hidden && wasAdmin && !role.isAdmin) tellConfidential(service, group, [userId])
}

// ---- Lists --------------------------------------------------------------------------------------------------------------

const load = on(rpc.LoadMembers, (context, request) => {
  const { service, store, me } = context
  const group = namedGroup(context, request.group)
  const limit = Math.min(Math.max(request.limit, 1), LONGEST_PAGE)
  // The page mark is the offset as decimal text. A missing or unreadable one parses to NaN and
  // becomes 0, as does a negative one.
  const offset = Math.max(0, Number.parseInt(new TextDecoder().decode(request.next), 10) || 0)
  const isFound = searchFor(request.query ?? '')
  // Both members and relations have a user column, so the bare name in SEEN_MEMBERS must be
  // qualified. membersShownTo has to fill exactly ?3 and ?4, since ?5 is the list of wanted ids,
  // where '[]' means no restriction. Sorting by user last gives rows of equal date a fixed order
  // across pages.
  const rows = store
    .all<MemberRow & UserRow & { local_name: string | null; local_surname: string | null }>(
      `SELECT members.*, users.name, users.surname, users.nick, r.name AS local_name, r.surname AS local_surname
       FROM members JOIN users ON users.id = members.user LEFT JOIN relations r ON r.user = ?2 AND r.other = members.user
       WHERE grp = ?1 AND ${SEEN_MEMBERS.replaceAll('user =', 'members.user =')} AND (?5 = '[]' OR members.user IN (SELECT value FROM json_each(?5)))
       ORDER BY is_admin DESC, members.date, members.user`,
      ...[group.id, me, ...membersShownTo(group, memberOf(service, group.id, me)), listed(request.userIds)],
    )
    .filter((row) => isFound(namesOf(row)))
  // Offsets count rows that passed the search, so the query must stay the same from page to page.
  // With 230 matches and a limit of 250, cut to 100, the first page hands out 100 as next. At
  // offset 200 the last 30 rows follow, and as 300 isn't below 230, next is left out.
  const page = rows.slice(offset, offset + limit)
  return rpc.LoadMembers.answer({
    members: page.map(memberRecord),
    users: outPeersOf(
      service,
      page.map((row) => row.user),
    ),
    next: offset + limit < rows.length ? new TextEncoder().encode(`${offset + limit}`) : undefined,
  })
})

export const memberMethods = [
  join,
  on(rpc.JoinGroupByPeer, (context, request) => {
    const group = namedGroup(context, request.groupPeer)
    if (!isOpenTo(context.service, group, context.me))
      refuse(memberOf(context.service, group.id, context.me) ? 'USER_ALREADY_JOINED' : 'NO_PERMISSION')
    addMember(context.service, group, context.me, context.me)
    return whenTold(context)
  }),
  on(rpc.InviteUser, (context, request) => {
    const { group, member } = ownGroup(context, request.groupPeer)
    // Administrators may invite regardless of the setting. Others need canMembersInvite, and
    // guests are refused even then.
    if (!member.is_admin && (member.is_guest || !settingsOf(group).canMembersInvite)) refuse('NO_PERMISSION')
    const { id } = namedUser(context, request.user)
    if (hasBlocked(context.service, id, context.me)) refuse('USER_IS_BLOCKED')
    addMember(context.service, group, id, context.me)
    return whenToldDated(context)
  }),
  on(rpc.KickUser, (context, request) => {
    const { group, user } = kick(context, request)
    removeMember(context.service, group, user, context.me)
    return whenToldDated(context)
  }),
  on(rpc.LeaveAndDelete, (context, request) => {
    const { group } = ownGroup(context, request.groupPeer)
    removeMember(context.service, group, context.me, context.me)
    tellMe(context, update.ChatDelete({ peer: { $: 'Peer', type: 'GROUP', id: group.id } }))
    return whenTold(context)
  }),
  on(rpc.AddUserRole, (context, request) => {
    const { isAdmin = false, isGuest = false, isModerator = false } = request
    // At most one role is set: administrator wins over guest, and guest over moderator. A request
    // with isGuest and isModerator stores a guest only.
    setRole(context, request, { isAdmin, isGuest: isGuest && !isAdmin, isModerator: isModerator && !isAdmin && !isGuest })
    return whenToldDated(context)
  }),
  on(rpc.DismissUserRole, (context, request) => {
    setRole(context, request, { isAdmin: false, isGuest: false, isModerator: false })
    return whenTold(context)
  }),
  on(rpc.TransferOwnership, (context, request) => {
    const { group } = ownGroup(context, request.groupPeer)
    const heir = namedUser(context, request.newOwner).id
    if (group.owner !== context.me) refuse('NO_PERMISSION')
    if (!memberOf(context.service, group.id, heir)) refuse('NOT_A_MEMBER')
    makeOwner(context.service, group, heir)
    return whenToldDated(context)
  }),
  on(rpc.BlockMember, (context, request) => {
    const { group } = ledGroup(context, request.groupPeer)
    const { user } = kick(context, request)
    // kick doesn't look at ownership, so the owner is turned away here, before the ban is written.
    if (user === group.owner) refuse('NO_PERMISSION')
    context.store.run('INSERT OR IGNORE INTO banned (grp, user) VALUES (?, ?)', group.id, user)
    // A ban also works on somebody who isn't a member. Nothing is removed then, and the asker is
    // told an empty update instead.
    if (memberOf(context.service, group.id, user)) removeMember(context.service, group, user, context.me)
    else tellMe(context, update.EmptyUpdate({}))
    return whenToldDated(context)
  }),
  on(rpc.UnblockMember, (context, request) => {
    const { group } = ledGroup(context, request.groupPeer)
    context.store.run('DELETE FROM banned WHERE grp = ? AND user = ?', group.id, request.user.uid)
  }),
  on(rpc.LoadBlockMembers, (context, request) => {
    const { group } = ledGroup(context, request.group)
    const isFound = searchFor(request.query ?? '')
    const rows = context.store.all<UserRow>('SELECT users.* FROM banned JOIN users ON users.id = banned.user WHERE grp = ?', group.id)
    // Missing surnames and nicks become empty text; otherwise a search for "null" would find them.
    const found = rows.filter((row) => isFound(`${row.name} ${row.surname ?? ''} ${row.nick ?? ''}`))
    return rpc.LoadBlockMembers.answer({
      users: outPeersOf(
        context.service,
        found.map((row) => row.id),
      ),
    })
  }),
  load,
]
