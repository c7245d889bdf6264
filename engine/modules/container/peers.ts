import { type Peer, peerText } from '../../model/peer'
import { GroupOutPeer, OutPeer, UserOutPeer } from '../../schema'
import type { Modules } from './modules'

// Peers as requests name them: with the access hash that proves this client has met them. None when it hasn't.

export function userOutPeer({ users }: Modules, uid: number): UserOutPeer | null {
  const user = users.get(uid)
  return user && UserOutPeer({ uid, accessHash: user.accessHash })
}

export function groupOutPeer({ groups }: Modules, gid: number): GroupOutPeer | null {
  const group = groups.get(gid)
  return group && GroupOutPeer({ groupId: gid, accessHash: group.accessHash })
}

export function outPeer(modules: Modules, { peerType, peerId }: Peer): OutPeer | null {
  switch (peerType) {
    case 'PRIVATE': {
      const user = modules.users.get(peerId)
      return user && OutPeer({ type: 'PRIVATE', id: peerId, accessHash: user.accessHash })
    }
    case 'GROUP': {
      const group = modules.groups.get(peerId)
      return group && OutPeer({ type: 'GROUP', id: peerId, accessHash: group.accessHash })
    }
    default:
      throw new Error(`Unknown peer: ${peerText({ peerType, peerId })}`)
  }
}

/** For requests that cannot go out without their peer. */
export function known<P>(peer: P | null): P {
  if (peer === null) throw new Error('This user or group is not known here')
  return peer
}
