/*
 * Tells which of the given people are members of a group: from the list the group carries itself,
 * or, where its members load separately, by asking about just these ids.
 */
import { useQuery } from '@tanstack/react-query'
import type { JsGroup, JsGroupMember } from '../../../api'
import { membersAmong } from '../../../app/peers/members'

/** Those of these people who belong to the group already, by their ids. */
export function useMembership(group: JsGroup | null, uids: readonly number[]): ReadonlyMap<number, JsGroupMember> {
  const isLarge = Boolean(group?.asyncMembers)
  const { data } = useQuery({
    queryKey: ['groupMembers', group?.id, 'among', uids],
    // The group is there, because the query is enabled only if isLarge holds, and that is false
    // without a group.
    queryFn: () => membersAmong(group!, uids),
    // Keeps the former answer while one for other ids is under way, so known members don't lose
    // their mark in between.
    placeholderData: (before) => before,
    enabled: isLarge && uids.length > 0,
  })
  const members = isLarge ? data : group?.members
  // Without a group or an answer yet, this is an empty map, so nobody counts as a member for the
  // moment.
  return new Map(members?.map((member) => [member.peerInfo.peer.id, member]))
}
