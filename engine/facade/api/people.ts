/*
 * Looks up users, groups and peers, loads those that are missing, and edits contacts, blocks and
 * the own profile. getUser and getGroup answer at once from what is held and give null for the
 * rest; the loadAndGet methods ask them, load a missing peer and ask again. Group lists are
 * filtered from the group store, and those by parent are remembered briefly in a map that belongs
 * to one set of operations.
 */
import type { JsGroup, PeopleOperations } from '../../../api'
import { longText } from '../../../api/exact-json'
import type { Group } from '../../model/group'
import { isGroup, peerFromUniqueId, uniqueId } from '../../model/peer'
import { fromJsPeer, long, optionalLong } from '../../plain/from-plain'
import { toGroup } from '../../plain/group'
import { toJsPeer } from '../../plain/peer-info'
import { toUser } from '../../plain/user'
import { nextRandomId } from '../../runtime/random'
import { GroupOutPeer, UserOutPeer } from '../../schema'
import type { Core } from '../core'
import { groupType } from '../events'
import { account } from '../request'

/**
 * How long, in milliseconds, a list in byParent may be reused.
 */
const REMEMBERED_MS = 1000

export function peopleOperations(core: Core): PeopleOperations {
  const { modules, run, context, files } = core
  const { clock, random } = modules.surroundings

  // The account is tested first, so without one the answer is null and users is not touched. The
  // binding is asked for only when the user is known.
  const getUser: PeopleOperations['getUser'] = (uid) =>
    modules.hasAccount && modules.users.get(uid) ? core.bindings().user(uid).get() : null
  const getGroup: PeopleOperations['getGroup'] = (gid) =>
    modules.hasAccount && modules.groups.get(gid) ? core.bindings().group(gid).get() : null

  // Turns null, and only null, into an error; an undefined value would slip through. The id serves
  // just for the message.
  const found = <Value>(value: Value | null, id: number): Value => {
    if (value === null) throw new Error(`Unable to find object #${id}`)
    return value
  }

  // Splits a mixed list into users and groups. In each flatMap a peer of the other kind yields an
  // empty list and so drops out.
  const loadRequiredPeers: PeopleOperations['loadRequiredPeers'] = (uniqueIds) =>
    run(
      'loadRequiredPeers',
      ({ updates }, peers) =>
        updates.loadMissingPeers(
          peers.flatMap((peer) => (isGroup(peer) ? [] : UserOutPeer({ uid: peer.peerId, accessHash: 0n }))),
          peers.flatMap((peer) => (isGroup(peer) ? GroupOutPeer({ groupId: peer.peerId, accessHash: 0n }) : [])),
        ),
      uniqueIds.map((id) => peerFromUniqueId(long(id))),
    )

  // Deleted groups are left out before the caller's test runs.
  const groupsWhere = (isWanted: (group: Group) => boolean): JsGroup[] =>
    [...account(modules).groups.store.values()]
      .filter((group) => !group.isDeleted && isWanted(group))
      .map(({ gid }) => toGroup(context, context.group(gid)!))

  /** Views ask again and again for the groups under one parent. */
  const byParent = new Map<bigint, { readonly at: number; readonly groups: readonly JsGroup[] }>()

  return {
    getUid: () => modules.auth.myUid,
    getUser,
    getGroup,
    loadAndGetUser: (uid) =>
      run('loadAndGetUser', async () => {
        // The uid is passed as it stands, which relies on a user's unique id being the same as the
        // uid. A group's has to be worked out with uniqueId.
        if (!getUser(uid)) await loadRequiredPeers([uid])
        // Read again after the load; a user that is still missing rejects the call.
        return found(getUser(uid), uid)
      }),
    loadAndGetGroup: (gid) =>
      run('loadAndGetGroup', async () => {
        if (!getGroup(gid)) await loadRequiredPeers([longText(uniqueId({ peerType: 'GROUP', peerId: gid }))])
        return found(getGroup(gid), gid)
      }),
    // Reads only what is held and throws if the group is absent. The fallback to null is needed
    // because found doesn't catch undefined.
    getGroupFromDb: (gid) => toGroup(context, found(account(modules) && (context.group(gid) ?? null), gid)),
    getGroupsByType(type) {
      const wanted = groupType(type)
      return groupsWhere((group) => group.groupType === wanted)
    },
    getGroupsByParentId(parentId) {
      const parent = long(parentId)
      // Keys are bigints, which a Map compares by value, so the same parent is found however it
      // was written.
      const known = byParent.get(parent)
      // A list made at 5000 on the steady clock is reused until just before 6000. Changes within
      // that second don't show, and callers share one array, so they must not alter it.
      if (known && clock.steady() - known.at < REMEMBERED_MS) return known.groups
      // Groups without a parent must drop out first, since BigInt throws on undefined.
      const groups = groupsWhere((group) => group.parentId !== undefined && BigInt(group.parentId) === parent)
      byParent.set(parent, { at: clock.steady(), groups })
      return groups
    },

    createRandomId: () => longText(nextRandomId(random)),
    getPeerFromUniqueId: (id) => toJsPeer(peerFromUniqueId(long(id))),
    getUniqueIdFromPeer: (peer) => longText(uniqueId(fromJsPeer(peer))),
    getUserPeer: (uid) => toJsPeer({ peerType: 'PRIVATE', peerId: uid }),
    getGroupPeer: (gid) => toJsPeer({ peerType: 'GROUP', peerId: gid }),
    loadRequiredPeers,
    loadUserFromServer: async (uid) => account(modules).users.requestFullUser(uid, true),

    addContact: (uid, phone) => run('addContact', ({ contacts }) => contacts.addContact(uid, optionalLong(phone))),
    removeContact: (uid) => run('removeContact', ({ contacts }) => contacts.removeContact(uid)),
    // An empty surname is sent as undefined, the same as one not given. The own surname, nick and
    // about text below follow this rule.
    editContactName: (uid, name, surname) =>
      run('editContact', ({ contacts }) => contacts.editContactName(uid, name, surname || undefined)),
    blockUser: (uid) => run('blockUser', ({ users }) => users.blockUser(uid)),
    unblockUser: (uid) => run('unblockUser', ({ users }) => users.unblockUser(uid)),
    loadBlockedUsers: () =>
      run('loadBlockedUsers', async ({ users }) => (await users.loadBlockedUsers()).map(({ uid }) => toUser(context, context.user(uid)!))),

    editMyName: (name, surname) => run('editMyName', ({ users }) => users.editMyName(name, surname || undefined)),
    editMyNick: (nick) => run('editMyNick', ({ users }) => users.editMyNick(nick || undefined)),
    editMyAbout: (about) => run('editMyAbout', ({ users }) => users.editMyAbout(about || undefined)),
    editMyPreferredLanguages: (languages) => run('editMyPreferredLanguages', ({ users }) => users.editMyPreferredLanguages(languages)),
    changeMyAvatar(file) {
      // Taken before the file is picked, so the avatar goes to the account in use at the time of
      // the call.
      const { profile } = account(modules)
      return files.pick(file, 'avatar.jpg', ({ fileDescriptor }) => void profile.changeMyAvatar(fileDescriptor))
    },
    removeMyAvatar: () => void account(modules).profile.removeMyAvatar(),
  }
}
