/*
 * Answers requests that create, edit and delete groups, and those for their settings and invite
 * links. An edit usually runs one way: find the group while checking the caller's rights, test the
 * input, write the row, tell the people concerned, and answer with a position in the caller's
 * changes. The row found at the start keeps its old values after the write, and several methods
 * use that to compare before with after. Where the position is read by `whenTold` or
 * `whenToldDated`, that must come last, or it would miss changes just told.
 */
import { GroupExtResponse, InviteUrl, Seq, SeqDate } from '../../engine/schema/answers'
import { encode } from '../../engine/schema/codec'
import * as rpc from '../../engine/schema/groups'
import {
  Avatar,
  type GroupOutPeer,
  type MapValue,
  type MapValueItem,
  ServiceExChangedAvatar,
  ServiceExChangedTitle,
  type ServiceExUnion,
  ServiceMessage,
} from '../../engine/schema/structs'
import * as update from '../../engine/schema/updates'
import { own, positionOf, tell, type Update } from '../changes'
import { groupKey } from '../chats'
import { tellConfidential } from '../confidential'
import {
  adminsOf,
  extFor,
  findGroup,
  fullGroup,
  type GroupRow,
  groupNamed,
  groupsSeenBy,
  ledGroup,
  type MemberRow,
  type Membership,
  mayEditInfo,
  memberOf,
  membersOf,
  membersShownTo,
  namedGroup,
  onlookersOf,
  ownGroup,
  settingsOf,
  writeSettings,
} from '../groups'
import { on, once } from '../handlers'
import { createGroup, deleteGroup, tellList, tellRights } from '../membership'
import { post } from '../messages'
import { hasBlocked, isName, notEndless, readMap, userNamed, usersSeenBy, withEntry, writeMap } from '../people'
import { type Context, randomToken, refuse } from '../service'
import { avatarFrom, isNameTaken, PUBLIC_NAME } from './people'

const MOST_MEMBERS = 5000
const LONGEST_UNKNOWN = 1000
/** They travel twice in one parcel: as a change, and in the group that it names. */
const LONGEST_SETTINGS = 900_000

function checkSettings(ext: MapValue | undefined): void {
  // Absent settings count as length zero and pass.
  if ((writeMap(ext)?.length ?? 0) > LONGEST_SETTINGS) refuse('SETTINGS_TOO_LONG')
}

/** Where an answer has no change of its own, clients wait until the last of the changes arrived. */
export const whenTold = ({ service, me }: Context) => Seq(positionOf(service, me))
/**
 * The position is read at the moment of the call, so call this after the last `tell` or `say` of a
 * method.
 */
export const whenToldDated = ({ service, me }: Context) => SeqDate({ ...positionOf(service, me), date: service.now() })

const create = on(rpc.CreateGroup, (context, request) =>
  once(context, rpc.CreateGroup, request.rid, () => {
    const { service, me } = context
    const title = request.title.trim()
    if (!isName(title)) refuse('TITLE_INVALID')
    checkSettings(request.ext)
    if (request.groupType === 'NOTE' && request.users.length > 0) refuse('NO_PERMISSION')
    if (request.groupType === 'UNSUPPORTED_VALUE') refuse('GROUP_TYPE_INVALID')
    // A parent of zero means no parent, the same as leaving it out.
    const parent = request.parentId || undefined
    // Someone who isn't in the parent at all is refused too, because the missing membership makes
    // the test fail.
    if (parent !== undefined && !memberOf(service, parent, me)?.is_admin) refuse('NO_PERMISSION')
    // The list is cut before anyone is looked up, which bounds the work. People who can't be
    // resolved, or who have blocked the creator, are dropped silently instead of failing the whole
    // request.
    const members = request.users
      .slice(0, MOST_MEMBERS)
      .flatMap((peer) => userNamed(context, peer)?.id ?? [])
      .filter((user) => !hasBlocked(service, user, me))
    const group = createGroup(service, { title, type: request.groupType ?? 'GROUP', owner: me, members, parent, ext: request.ext })
    return rpc.CreateGroup.answer({
      group: groupsSeenBy(service, me, [group.id])[0],
      users: usersSeenBy(service, me, [me, ...members]),
      ...positionOf(service, me),
    })
  }),
)

// ---- Editing ----------------------------------------------------------------------------------------------------------

/** What a group is called and looks like. Who can look into it is up to its administrators. */
function editedGroup(context: Context, peer: GroupOutPeer): Membership {
  // Two checks in a row: `ownGroup` finds the group with the caller's membership, and
  // `mayEditInfo` decides whether that membership is enough for title, picture and description.
  const found = ownGroup(context, peer)
  return mayEditInfo(found.group, found.member) ? found : refuse('NO_PERMISSION')
}

/**
 * The recipients are read from the database at each call, so they are the members at that moment.
 */
const tellMembers = (context: Context, group: GroupRow, change: Update) =>
  tell(context.service, membersOf(context.service, group.id), change)

/**
 * Puts the change into the group's own chat as a service message sent by the caller, beside the
 * update that clients apply to the group itself.
 */
const say = (context: Context, group: GroupRow, text: string, ext: ServiceExUnion) =>
  post(context.service, groupKey(group.id), { sender: context.me, content: ServiceMessage({ text, ext }) })

const editTitle = on(rpc.EditGroupTitle, (context, request) => {
  const { group } = editedGroup(context, request.groupPeer)
  const title = request.title.trim()
  if (!isName(title)) refuse('TITLE_INVALID')
  // Trimming and testing come first, so a refused title leaves the row untouched and nobody is
  // told.
  context.store.run('UPDATE groups SET title = ? WHERE id = ?', title, group.id)
  tellMembers(context, group, update.GroupTitleChanged({ groupId: group.id, title }))
  say(context, group, title, ServiceExChangedTitle({ title }))
  return whenToldDated(context)
})

const editShortName = on(rpc.EditGroupShortName, (context, request) => {
  const { group } = ledGroup(context, request.groupPeer)
  // A blank name becomes undefined, which removes the short name and skips the tests below.
  const shortName = request.shortName?.trim() || undefined
  // Compared without regard to case, so that turning "Club" into "club" isn't tested against the
  // group's own name. The new spelling is still stored and told.
  if (shortName !== undefined && shortName.toLowerCase() !== group.short_name?.toLowerCase()) {
    if (!PUBLIC_NAME.test(shortName)) refuse('SHORT_NAME_INVALID')
    if (isNameTaken(context.service, shortName)) refuse('SHORT_NAME_BUSY')
  }
  context.store.run('UPDATE groups SET short_name = ? WHERE id = ?', shortName, group.id)
  tellMembers(context, group, update.GroupShortNameChanged({ groupId: group.id, shortName }))
  return whenTold(context)
})

const editParent = on(rpc.EditGroupParentId, (context, request) => {
  const { service, store, me } = context
  const { group } = ledGroup(context, request.groupPeer)
  const parentId = request.parentId || undefined
  // Climbs from the new parent to the top and refuses if it meets this group, which keeps the tree
  // free of circles. With 1 above 2 above 3, putting 1 under 3 visits 3, 2, 1 and is refused. A
  // group as its own parent fails on the first step.
  for (let above = parentId; above !== undefined; above = findGroup(service, above)?.parent ?? undefined)
    if (above === group.id) refuse('PARENT_INVALID')
  if (parentId !== undefined && !memberOf(service, parentId, me)?.is_admin) refuse('NO_PERMISSION')
  // Must be read before the update: these are the people who see the group through its old parent.
  // Without access from the parent there are none to tell.
  const before = group.access_in_parent ? onlookersOf(service, group) : []
  store.run('UPDATE groups SET parent = ? WHERE id = ?', parentId, group.id)
  // The row is loaded again because `group` still names the old parent. Both sets of onlookers are
  // told along with the members, so that old and new ones alike learn of the move.
  const after = group.access_in_parent ? onlookersOf(service, findGroup(service, group.id)!) : []
  const people = [...membersOf(service, group.id), ...before, ...after]
  tell(service, people, update.GroupParentIdChanged({ groupId: group.id, parentId }))
  return whenToldDated(context)
})

const editAccess = on(rpc.EditGroupAccessInParent, (context, request) => {
  const { service, store } = context
  const { group } = ledGroup(context, request.groupPeer)
  const accessInParent = request.accessInParent === true
  store.run('UPDATE groups SET access_in_parent = ? WHERE id = ?', accessInParent, group.id)
  tellMembers(context, group, update.GroupAccessInParentChanged({ groupId: group.id, accessInParent }))
  const onlookers = onlookersOf(service, group)
  // The members above see it from now on; this makes their clients load it.
  if (accessInParent) tell(service, onlookers, update.GroupParentIdChanged({ groupId: group.id, parentId: group.parent ?? undefined }))
  // `group` was read before the write, so this compares the old value, stored as a number, with
  // the new one. Onlookers hear of the access only when it really changed, whereas members are
  // told each time.
  if (accessInParent !== (group.access_in_parent === 1))
    tell(service, onlookers, update.GroupAccessInParentChanged({ groupId: group.id, accessInParent }))
  return whenToldDated(context)
})

/**
 * Sets one entry of the settings, or takes it away when `entry` is left out. Administrators and
 * other members get different versions of the result, because `extFor` builds it according to
 * whether the reader is an administrator.
 */
function changeExt(context: Context, peer: GroupOutPeer, key: string, entry?: MapValueItem) {
  const { service, store, me } = context
  const { group, member } = ownGroup(context, peer)
  // Settings hold the questions of exams, the fields of forms and who may do what. How a network looks is part of its information.
  const isLook = key.startsWith('meta-network-') && mayEditInfo(group, member)
  // Administrators may change any key. Another member gets through only with a key that starts
  // with "meta-network-", and only if they may edit the group's information.
  if (!member.is_admin && !isLook) refuse('NO_PERMISSION')
  // The settings are stored as one value, so a change to one key reads, alters and writes back the
  // whole map.
  const ext = withEntry(readMap(group.ext), key, entry)
  // Taking one away is always allowed: a group may have been made with more.
  if (entry) checkSettings(ext)
  store.run('UPDATE groups SET ext = ? WHERE id = ?', writeMap(ext), group.id)
  // The caller is left out here, since `own` at the end handles the change for them and gives the
  // position for the answer.
  const members = store.all<{ user: number; is_admin: number }>(
    'SELECT user, is_admin FROM members WHERE grp = ? AND user != ?',
    group.id,
    me,
  )
  const changed = (isAdmin: boolean) => update.GroupExtChanged({ groupId: group.id, ext: extFor(ext, isAdmin) })
  // One call for each audience, since the two get different contents. The values are numbers
  // because `is_admin` is compared as stored.
  for (const isAdmin of [0, 1])
    tell(
      service,
      members.filter((one) => one.is_admin === isAdmin).map((one) => one.user),
      changed(isAdmin === 1),
    )
  return GroupExtResponse({ ...own(context, changed(member.is_admin === 1)), ext: extFor(ext, member.is_admin === 1) })
}

const editAvatar = on(rpc.EditGroupAvatar, (context, request) => {
  const { group } = editedGroup(context, request.groupPeer)
  // Made before the row is written, so a location that can't be used leaves the old picture in
  // place.
  const avatar = avatarFrom(context, request.fileLocation)
  context.store.run('UPDATE groups SET avatar = ? WHERE id = ?', encode(Avatar, avatar), group.id)
  // The position belongs to the picture's change. It is taken before `say` posts its message, so
  // the answer doesn't cover that message.
  const position = own(context, update.GroupAvatarChanged({ groupId: group.id, avatar }), membersOf(context.service, group.id))
  say(context, group, 'Changed the picture', ServiceExChangedAvatar({ avatar }))
  return rpc.EditGroupAvatar.answer({ ...position, avatar })
})

const removeAvatar = on(rpc.RemoveGroupAvatar, (context, request) => {
  const { group } = editedGroup(context, request.groupPeer)
  context.store.run('UPDATE groups SET avatar = NULL WHERE id = ?', group.id)
  // A change without an avatar tells clients that the picture is gone.
  const position = own(context, update.GroupAvatarChanged({ groupId: group.id }), membersOf(context.service, group.id))
  say(context, group, 'Removed the picture', ServiceExChangedAvatar({}))
  return SeqDate({ ...position, date: context.service.now() })
})

const inviteUrl = (context: Context, token: string) =>
  InviteUrl({ url: `${context.service.settings.joinEndpoint(context.service.address())}/${token}` })

export const groupMethods = [
  create,
  on(rpc.DeleteGroup, (context, request) => {
    const { group } = ownGroup(context, request.groupPeer)
    // Being an administrator isn't enough here: only the owner may delete.
    if (group.owner !== context.me) refuse('NO_PERMISSION')
    deleteGroup(context.service, group)
    return whenTold(context)
  }),
  editTitle,
  on(rpc.EditGroupAbout, (context, request) => {
    const { group } = editedGroup(context, request.groupPeer)
    // A blank description becomes undefined and so clears the stored one.
    const about = notEndless(request.about?.trim() || undefined)
    context.store.run('UPDATE groups SET about = ? WHERE id = ?', about, group.id)
    tellMembers(context, group, update.GroupAboutChanged({ groupId: group.id, about }))
    return whenToldDated(context)
  }),
  editShortName,
  editParent,
  editAccess,
  on(rpc.EditGroupIsNotificationTextHidden, (context, request) => {
    const { group } = ledGroup(context, request.groupPeer)
    const isNotificationTextHidden = request.isNotificationTextHidden === true
    context.store.run('UPDATE groups SET text_hidden = ? WHERE id = ?', isNotificationTextHidden, group.id)
    const admins = adminsOf(context.service, group.id)
    // Only members who aren't administrators are passed to `tellConfidential` below.
    const others = membersOf(context.service, group.id).filter((user) => !admins.includes(user))
    // Tasks come back before their cards do.
    if (!isNotificationTextHidden && group.text_hidden) tellConfidential(context.service, group, others)
    tellMembers(context, group, update.GroupIsNotificationTextHiddenChanged({ groupId: group.id, isNotificationTextHidden }))
    // The mirror of the case above: when text becomes hidden, the switch is told first and
    // `tellConfidential` follows. Both tests look at the old row, so sending the value that is
    // already set runs neither.
    if (isNotificationTextHidden && !group.text_hidden) tellConfidential(context.service, group, others)
    return whenTold(context)
  }),
  on(rpc.AddGroupExt, (context, request) => changeExt(context, request.groupPeer, request.ext.key, request.ext)),
  on(rpc.RemoveGroupExt, (context, request) => changeExt(context, request.groupPeer, request.key)),
  editAvatar,
  removeAvatar,
  on(rpc.LoadFullGroups, (context, request) =>
    rpc.LoadFullGroups.answer({
      groups: request.groups.slice(0, 200).flatMap((peer) => {
        // Groups that `groupNamed` doesn't yield are left out, so the answer can be shorter than
        // the request.
        const group = groupNamed(context, peer)
        return group ? [fullGroup(context.service, context.me, group)] : []
      }),
    }),
  ),
  on(rpc.LoadAdminSettings, (context, request) =>
    rpc.LoadAdminSettings.answer({ settings: settingsOf(namedGroup(context, request.groupPeer)) }),
  ),
  on(rpc.SaveAdminSettings, (context, request) => {
    const { group } = ledGroup(context, request.groupPeer)
    const settings = writeSettings(request.settings)
    // They may hold what only newer programs know.
    if (settings.length > LONGEST_UNKNOWN) refuse('SETTINGS_TOO_LONG')
    context.store.run('UPDATE groups SET settings = ? WHERE id = ?', settings, group.id)
    const members = context.store.all<MemberRow>('SELECT * FROM members WHERE grp = ?', group.id)
    const after = findGroup(context.service, group.id)!
    // Works out for each member what they were shown under the old row and under the new one. The
    // results are compared as text, so two that were built separately but read the same count as
    // equal. Only those with a difference get the list again, while `tellRights` goes to
    // everybody.
    const changed = members.filter((one) => `${membersShownTo(group, one)}` !== `${membersShownTo(after, one)}`)
    tellList(
      context.service,
      after,
      changed.map(({ user }) => user),
    )
    tellRights(
      context.service,
      group,
      members.map(({ user }) => user),
    )
  }),
  on(rpc.GetGroupInviteUrl, (context, request) => {
    const { group, member } = ownGroup(context, request.groupPeer)
    // Administrators always get the link. Other members need `canMembersInvite` to be on, and a
    // guest who isn't an administrator is refused even then.
    if (!member.is_admin && (member.is_guest || !settingsOf(group).canMembersInvite)) refuse('NO_PERMISSION')
    return inviteUrl(context, group.invite)
  }),
  on(rpc.RevokeInviteUrl, (context, request) => {
    const { group } = ledGroup(context, request.groupPeer)
    const token = randomToken()
    // A group has one token at a time, so storing the new one replaces the one in earlier links.
    context.store.run('UPDATE groups SET invite = ? WHERE id = ?', token, group.id)
    return inviteUrl(context, token)
  }),
]
