import type { JsExtMap } from './ext'
import type { LongText } from './values'

export interface JsPeer {
  type: 'user' | 'group'
  id: number
  /** "u" or "g" and the id: names the conversation in routes and local databases. */
  key: string
}

/** All the engine reads of a peer that it is given. */
export type PeerArg = Pick<JsPeer, 'type' | 'id'>

/** Stands in for a missing picture; chosen by the peer's id. */
export type PlaceholderColor = 'lblue' | 'blue' | 'purple' | 'red' | 'orange' | 'yellow' | 'green'

export interface JsPeerInfo {
  peer: JsPeer
  title: string
  userName: string | null
  /** Address of the small picture; null while it isn't known yet, then delivered with a later value. */
  avatar: string | null
  /** Null only for the sender of a quote whom the engine cannot find. */
  placeholder: PlaceholderColor | null
  verifiedInfo: string | null
  isVerified: boolean
  isDeleted: boolean
}

export interface JsUser {
  id: number
  /** Names given by the own user come before those the person chose. */
  name: string
  surname: string | null
  completeName: string
  /** What the person chose: the other names stay on this device. */
  ownName: string
  nick: string | null
  about: string | null
  avatar: string | null
  bigAvatar: string | null
  placeholder: PlaceholderColor
  isContact: boolean
  isBot: boolean
  /** Ready to show, in the engine's language; null while unknown. */
  presence: string | null
  isOnline: boolean
  isBlocked: boolean
  phones: readonly JsPhone[]
  emails: readonly JsEmail[]
  timeZone: string | null
  verifiedInfo: string | null
  isVerified: boolean
  isDeleted: boolean
  preferredLanguages: readonly string[]
  ext: JsExtMap | null
}

export interface JsPhone {
  number: LongText
  title: string
}

export interface JsEmail {
  email: string
  title: string
}

export interface JsUserOnline {
  message: string
  isOnline: boolean
}

/** One row of the contact list. */
export interface JsContact {
  uid: number
  name: string
  surname: string | null
  completeName: string
  placeholder: PlaceholderColor
  avatar: string | null
}

/** A found user or group. */
export interface JsPeerResult {
  peerInfo: JsPeerInfo
}
