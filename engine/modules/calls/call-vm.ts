/*
 * Holds the observable values of one call, which Call changes while the call runs.
 */
import type { Peer } from '../../model/peer'
import { sameList, ValueModel } from '../values/value-model'

export type CallState = 'RINGING' | 'CONNECTING' | 'IN_PROGRESS' | 'ENDED'
export type CallMemberState = 'RINGING' | 'RINGING_REACHED' | 'CONNECTING' | 'IN_PROGRESS' | 'ENDED'
export interface CallMember {
  readonly uid: number
  readonly state: CallMemberState
}

const tracks = () => new ValueModel<readonly MediaStreamTrack[]>([], sameList())

/** A call as screens show it; it stays when the call is over. */
export class CallVM {
  readonly state = new ValueModel<CallState>('RINGING')
  readonly members: ValueModel<readonly CallMember[]>
  readonly ownAudioTracks = tracks()
  readonly ownVideoTracks = tracks()
  readonly theirAudioTracks = tracks()
  readonly theirVideoTracks = tracks()
  readonly isAudioEnabled = new ValueModel(true)
  /**
   * Stays false for a video call too, until Call.showOwnTracks copies its own flag here.
   */
  readonly isVideoEnabled = new ValueModel(false)

  constructor(
    readonly peer: Peer,
    readonly isOutgoing: boolean,
    uids: readonly number[],
  ) {
    // Call passes no uids for an incoming call, so its list begins empty; for an outgoing one
    // everybody begins as RINGING.
    this.members = new ValueModel<readonly CallMember[]>(uids.map((uid) => ({ uid, state: 'RINGING' })))
  }
}
