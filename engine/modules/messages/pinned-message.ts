/*
 * Keeps a group's pinned message as one string entry in the group's ext items, under a single
 * fixed key. Pinning and unpinning first pass the same checks on the locally held group, then
 * await the change through the groups module; reading looks only at that local group and needs no
 * rights.
 */
import type { GroupType } from '../../model/enums'
import type { Group } from '../../model/group'
import type { Peer } from '../../model/peer'
import { StringValue } from '../../schema'
import type { Modules } from '../container/modules'

const KEY = 'meta-pinned-message'
const TYPES = new Set<GroupType>(['GROUP', 'WORKGROUP', 'CHANNEL'])

/** `rawJson` names the message; everybody in the group sees it above the conversation. */
export async function pinMessage(modules: Modules, peer: Peer | null, rawJson: string | null): Promise<void> {
  if (!peer || rawJson === null) throw new Error('peer or rawJson is null')
  const { gid } = groupToPinIn(modules, peer)
  await modules.groups.addGroupExt(gid, KEY, StringValue({ text: rawJson }))
}

export async function unpinMessage(modules: Modules, peer: Peer): Promise<void> {
  await modules.groups.removeGroupExt(groupToPinIn(modules, peer).gid, KEY)
}

/**
 * Null covers a non-group peer, an unknown group, a missing entry and a value that isn't a string;
 * an empty string comes back as is.
 */
export function pinnedMessage(modules: Modules, peer: Peer): string | null {
  const group = peer.peerType === 'GROUP' ? modules.groups.get(peer.peerId) : null
  const value = group?.ext?.items.find(({ key }) => key === KEY)?.value
  return value?.$ === 'StringValue' ? value.text : null
}

/**
 * Throws before any change is requested; both callers are async, so theirs see a rejected promise.
 */
function groupToPinIn(modules: Modules, peer: Peer): Group {
  if (peer.peerType !== 'GROUP') throw new Error('peer type is not a group')
  const group = modules.groups.get(peer.peerId)
  if (!group) throw new Error('can not find group')
  if (!TYPES.has(group.groupType)) throw new Error('groupType is not supported')
  if (!group.canEditAdmins) throw new Error('you are not allow to pin message')
  return group
}
