import type { JsPeer } from '../../api'

/** A conversation partner as the interface names it. Compare peers by `key`: a user and a group may share a number. */
export type UiPeer = JsPeer

/** A peer as the engine's own records and updates name it. */
export interface EnginePeer {
  type: string
  id: number
}

export const userPeer = (id: number): UiPeer => ({ type: 'user', id, key: `u${id}` })
export const groupPeer = (id: number): UiPeer => ({ type: 'group', id, key: `g${id}` })

export const toUiPeer = ({ type, id }: EnginePeer): UiPeer => (type === 'GROUP' ? groupPeer(id) : userPeer(id))
export const toEnginePeer = ({ type, id }: Pick<UiPeer, 'type' | 'id'>): EnginePeer => ({
  type: type === 'group' ? 'GROUP' : 'PRIVATE',
  id,
})

export const isGroupPeer = (peer: Pick<UiPeer, 'type'> | null | undefined): boolean => peer?.type === 'group'

/** The peer of a key such as "g-12"; networks, mailboxes and organisations are groups. Null for any other text. */
export function peerFromKey(key: string | null | undefined): UiPeer | null {
  const [, prefix, digits] = /^([ugnmo])(-?\d{1,10})$/.exec(key ?? '') ?? []
  if (!digits) return null
  return prefix === 'u' ? userPeer(Number(digits)) : groupPeer(Number(digits))
}

export function stringToPeer(key: string): UiPeer {
  const peer = peerFromKey(key)
  if (!peer) throw new Error(`"${key}" names no peer`)
  return peer
}
