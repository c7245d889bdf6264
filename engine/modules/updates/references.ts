/*
 * Lists the ids of the users and groups that an update mentions, so that `SequenceActor` can load
 * the difference instead of applying an update whose peers aren't stored yet. One switch picks the
 * ids for each kind of update, and small helpers build the two lists. Ids may repeat, which
 * doesn't matter to a search for unknown ones.
 */
import type { Peer } from '../../schema'
import type { Update } from '../container/update'

export interface References {
  readonly users: readonly number[]
  readonly groups: readonly number[]
}

const NONE: References = { users: [], groups: [] }

const user = (...users: number[]): References => ({ users, groups: [] })
const group = (groupId: number, ...users: number[]): References => ({ users, groups: [groupId] })
const withInviters = (members: readonly { uid: number; inviterUid: number }[]) =>
  members.flatMap(({ uid, inviterUid }) => [uid, inviterUid])

/**
 * A message from user 5 in group 9 gives users [5] and groups [9]; from 5 in the private chat with
 * 8 it gives users [5, 8]. Peers of another type are left out.
 */
function ofPeers(peers: readonly Peer[], ...users: number[]): References {
  return {
    users: [...users, ...peers.filter(({ type }) => type === 'PRIVATE').map(({ id }) => id)],
    groups: peers.filter(({ type }) => type === 'GROUP').map(({ id }) => id),
  }
}

/** Whom an update names: it makes no sense before they are known here. */
export function referencesOf(update: Update): References {
  switch (update.$) {
    case 'Message':
      return ofPeers([update.peer], update.senderUid)
    case 'ContactRegistered':
    case 'UserLocalNameChanged':
      return user(update.uid)
    case 'ContactsAdded':
    case 'ContactsRemoved':
      return user(...update.uids)
    case 'ChatGroupsChanged':
      return ofPeers(update.dialogs.flatMap(({ dialogs }) => dialogs.map(({ peer }) => peer)))
    case 'GroupMemberChanged':
    case 'GroupMembersCountChanged':
    case 'GroupFullExtChanged':
    case 'GroupExtChanged':
      return group(update.groupId)
    case 'GroupMemberDiff':
      return group(update.groupId, ...update.removedUsers, ...withInviters(update.addedMembers))
    case 'GroupMembersUpdated':
      return group(update.groupId, ...withInviters(update.members))
    case 'GroupMemberRoleChanged':
    case 'GroupOwnerChanged':
      return group(update.groupId, update.userId)
    // Counts as naming nobody, so such an update isn't held back for an unknown peer.
    default:
      return NONE
  }
}
