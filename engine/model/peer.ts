import * as api from '../schema'
import { i32, type Of, struct } from '../schema/codec'

export type PeerType = 'PRIVATE' | 'GROUP' | 'PRIVATE_ENCRYPTED'

/** A partner of conversation: a user or a group. */
export interface Peer {
  readonly peerType: PeerType
  readonly peerId: number
}

export const userPeer = (uid: number): Peer => ({ peerType: 'PRIVATE', peerId: uid })
export const groupPeer = (gid: number): Peer => ({ peerType: 'GROUP', peerId: gid })
export const isGroup = (peer: Peer): boolean => peer.peerType === 'GROUP'

export const samePeer = (one: Peer, other: Peer): boolean => one.peerId === other.peerId && one.peerType === other.peerType

/** The key of all that is kept for a conversation: the id as 32 bits, and above them a 1 for groups alone. */
export const uniqueId = (peer: Peer): bigint => (isGroup(peer) ? 1n << 32n : 0n) | BigInt(peer.peerId >>> 0)

export const peerFromUniqueId = (id: bigint): Peer => {
  const peerId = Number(BigInt.asIntN(32, id))
  return BigInt.asIntN(64, id) >> 32n === 1n ? groupPeer(peerId) : userPeer(peerId)
}

export const peerFromApi = (peer: api.Peer): Peer => (peer.type === 'GROUP' ? groupPeer(peer.id) : userPeer(peer.id))

const apiTypes = { PRIVATE: 'PRIVATE', GROUP: 'GROUP', PRIVATE_ENCRYPTED: 'ENCRYPTEDPRIVATE' } as const
export const apiPeerType = (type: PeerType) => apiTypes[type]
export const peerToApi = (peer: Peer): api.Peer => api.Peer({ type: apiPeerType(peer.peerType), id: peer.peerId })

/** "GROUP_12", as events name a peer. */
export const peerKey = (peer: Peer): string => `${peer.peerType}_${peer.peerId}`
/** "{type:GROUP, id:12}", as logs and the paths of actors name it. */
export const peerText = (peer: Peer): string => `{type:${peer.peerType}, id:${peer.peerId}}`

export const peerJson = (peer: Peer): object => ({ ...peer, uniqueId: uniqueId(peer), unmappedObjects: null })

export const StoredPeer = struct('Peer', { peerId: i32(1), kind: i32(2) })
export type StoredPeer = Of<typeof StoredPeer>

const kinds = { PRIVATE: 1, GROUP: 3, PRIVATE_ENCRYPTED: 4 } as const
export const storePeer = (peer: Peer): StoredPeer => StoredPeer({ peerId: peer.peerId, kind: kinds[peer.peerType] })
export const restorePeer = ({ kind, peerId }: StoredPeer): Peer => ({
  peerType: kind === kinds.GROUP ? 'GROUP' : kind === kinds.PRIVATE_ENCRYPTED ? 'PRIVATE_ENCRYPTED' : 'PRIVATE',
  peerId,
})
