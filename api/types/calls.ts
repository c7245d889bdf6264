/*
 * Describes a call as a read-only peer list with its state and media, and separately the event of
 * one starting or ending.
 */
import type { JsPeer, JsPeerInfo } from './peers'
import type { LongText } from './values'

export interface JsCall {
  peer: JsPeer
  isOutgoing: boolean
  members: readonly JsPeerInfo[]
  state: 'calling' | 'connecting' | 'in_progress' | 'ended'
  isMuted: boolean
  ownVideo: MediaStreamTrack | null
  /** Pictures from the other side. */
  tracks: readonly MediaStreamTrack[]
}

export interface CallEvent {
  /**
   * `JsCall` has no id to compare this with.
   */
  id: LongText
  type: 'started' | 'ended'
}
