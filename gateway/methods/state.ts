/*
 * Brings a client up to date: its present position, the changes it missed, and the users and
 * groups those changes refer to. A client asks for the difference from its last seq and repeats
 * this while needMore is set, then can load entities it still lacks by reference.
 */
import { Seq } from '../../engine/schema/answers'
import { UpdateContainer } from '../../engine/schema/structs'
import * as rpc from '../../engine/schema/sync'
import { knowsMore, missedSince, positionOf } from '../changes'
import { findGroup, groupsSeenBy, groupsThatFit, isOpenTo, memberOf } from '../groups'
import { on } from '../handlers'
import { userNamed, usersSeenBy } from '../people'
import { type Context, refuse } from '../service'

const MOST_AT_ONCE = 1000

const difference = on(rpc.GetDifference, (context, request) => {
  const { service, me } = context
  // Has to come before missedSince: both refuse with SEQUENCE_EXPIRED, but only this case adds
  // DATA_PUT_BACK.
  if (knowsMore(service, me, request)) refuse('SEQUENCE_EXPIRED', rpc.DATA_PUT_BACK)
  const missed = missedSince(service, me, request.seq) ?? refuse('SEQUENCE_EXPIRED')
  // The size of the changes is handed to groupsThatFit, which splits the groups into full and
  // merely named ones.
  const bytes = missed.changes.reduce((sum, { body }) => sum + body.length, 0)
  const { groups, named } = groupsThatFit(service, me, missed.groups, bytes)
  return rpc.GetDifference.answer({
    seq: missed.seq,
    state: missed.state,
    users: usersSeenBy(service, me, missed.users),
    groups,
    groupRefs: named,
    updates: missed.changes.map((change) => UpdateContainer({ updateHeader: change.header, update: change.body, date: change.date })),
    needMore: missed.more,
  })
})

function isGroupAllowed({ service, me }: Context, id: number, accessHash: bigint): boolean {
  // Any of three grounds is enough: the right hash, an open group, or membership. The hash needs
  // BigInt, since === between a number and a bigint is false even for equal values.
  const group = findGroup(service, id)
  return (
    group !== undefined && (BigInt(group.hash) === accessHash || isOpenTo(service, group, me) || memberOf(service, id, me) !== undefined)
  )
}

const referenced = on(rpc.GetReferencedEntitites, (context, request) => {
  const { service, me } = context
  const users = request.users.slice(0, MOST_AT_ONCE).filter((peer) => userNamed(context, peer))
  const groups = request.groups.slice(0, MOST_AT_ONCE).filter((peer) => isGroupAllowed(context, peer.groupId, peer.accessHash))
  return rpc.GetReferencedEntitites.answer({
    users: usersSeenBy(
      service,
      me,
      users.map((peer) => peer.uid),
    ),
    groups: groupsSeenBy(
      service,
      me,
      groups.map((peer) => peer.groupId),
    ),
  })
})

export const stateMethods = [on(rpc.GetState, ({ service, me }) => Seq(positionOf(service, me))), difference, referenced]
