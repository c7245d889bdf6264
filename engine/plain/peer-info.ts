/*
 * Works out how a user or a group is named, coloured and pictured in the API. `buildPeerInfo`
 * starts from values that need no lookup, then lays over them what the context knows of the peer.
 * Nothing is remembered between calls, so a later call shows what has become known since.
 */
import type { JsPeer, JsPeerInfo, PlaceholderColor } from '../../api/types'
import type { Avatar } from '../model/avatar'
import { type Peer, userPeer } from '../model/peer'
import { displayName } from '../model/user'
import { logDebug } from '../runtime/log'
import type { PlainContext } from './context'

/**
 * Whatever isn't `'GROUP'` counts as a user, an encrypted private peer too. The letter in `key`
 * keeps user 7 (`u7`) apart from group 7 (`g7`).
 */
export const toJsPeer = ({ peerType, peerId: id }: Peer): JsPeer =>
  peerType === 'GROUP' ? { type: 'group', id, key: `g${id}` } : { type: 'user', id, key: `u${id}` }

/**
 * The order is part of the result: moving a colour changes what existing ids get.
 */
const colors: readonly PlaceholderColor[] = ['lblue', 'blue', 'purple', 'red', 'orange', 'yellow', 'green']
/**
 * `%` keeps the sign, so without `Math.abs` a negative id would miss the array. -15 gives 15 % 7 =
 * 1, `'blue'`.
 */
export const placeholder = (id: number): PlaceholderColor => colors[Math.abs(id) % colors.length]!

/**
 * Null without an avatar and also for one that has no small image; the large one doesn't step in.
 */
export const smallAvatar = (context: PlainContext, avatar: Avatar | undefined): string | null =>
  avatar?.smallImage ? context.fileUrl(avatar.smallImage.fileReference) : null
export const largeAvatar = (context: PlainContext, avatar: Avatar | undefined): string | null =>
  avatar?.largeImage ? context.fileUrl(avatar.largeImage.fileReference) : null

/**
 * How a peer is named and pictured. A user whom the engine doesn't know yet shows under `title`. An unknown group throws:
 * the engine stores groups before anything that speaks of them.
 */
export function buildPeerInfo(context: PlainContext, peer: Peer, title = ''): JsPeerInfo {
  // The given `title` survives only for an unknown user, as both other ways out overwrite it.
  const shown = { peer: toJsPeer(peer), title, userName: null, avatar: null, placeholder: placeholder(peer.peerId) }
  if (peer.peerType === 'GROUP') {
    const group = context.group(peer.peerId)?.group
    if (!group) throw new Error(`Unable to find object #${peer.peerId}`)
    return {
      ...shown,
      title: group.title,
      userName: group.shortName ?? null,
      avatar: smallAvatar(context, group.avatar),
      verifiedInfo: '',
      isVerified: group.isVerified,
      isDeleted: false,
    }
  }
  // 0 is nobody, such as the sender of a removed message.
  const user = peer.peerId === 0 ? undefined : context.user(peer.peerId)?.user
  if (!user) {
    // Id 0 is expected to have no user, so it isn't logged.
    if (peer.peerId !== 0) logDebug('PeerInfo', `Unable to find user: ${peer.peerId}`)
    return { ...shown, verifiedInfo: '', isVerified: false, isDeleted: false }
  }
  return {
    ...shown,
    title: displayName(user),
    userName: user.nick ?? null,
    avatar: smallAvatar(context, user.avatar),
    verifiedInfo: user.verifiedInfo ?? null,
    isVerified: user.isVerified,
    isDeleted: user.isDeleted,
  }
}

export const toUserInfo = (context: PlainContext, uid: number, title?: string): JsPeerInfo => buildPeerInfo(context, userPeer(uid), title)
