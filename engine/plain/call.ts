/*
 * Turns a call into the plain object the interface gets, with its members looked up by uid through
 * the context. Of the own video tracks only the first is passed on, or null without any.
 */
import type { JsCall } from '../../api/types'
import type { Peer } from '../model/peer'
import type { PlainContext } from './context'
import { toJsPeer, toUserInfo } from './peer-info'

export interface ShownCall {
  readonly peer: Peer
  readonly isOutgoing: boolean
  /** RINGING, CONNECTING, IN_PROGRESS; anything else is over. */
  readonly state: string
  readonly memberUids: readonly number[]
  readonly isAudioEnabled: boolean
  readonly ownVideoTracks: readonly MediaStreamTrack[]
  readonly theirVideoTracks: readonly MediaStreamTrack[]
}

/**
 * A state without an entry becomes 'ended' in toCall, so a new running state must be added here.
 */
const states: Record<string, JsCall['state']> = { RINGING: 'calling', CONNECTING: 'connecting', IN_PROGRESS: 'in_progress' }

export const toCall = (context: PlainContext, call: ShownCall): JsCall => ({
  peer: toJsPeer(call.peer),
  isOutgoing: call.isOutgoing,
  members: call.memberUids.map((uid) => toUserInfo(context, uid)),
  state: states[call.state] ?? 'ended',
  isMuted: !call.isAudioEnabled,
  ownVideo: call.ownVideoTracks[0] ?? null,
  tracks: call.theirVideoTracks,
})
