import type { LongArg, PeerArg } from '../types'

/** For other programs: no screen calls these. `makeCall` and `makeGroupCall` reject with the message text alone, the meetings with a `JsError`. */
export interface CallOperations {
  makeCall: (uid: number) => Promise<void>
  makeGroupCall: (gid: number) => Promise<void>
  answerCall: (callId: LongArg) => void
  endCall: (callId: LongArg) => void
  toggleCallMute: (callId: LongArg) => void
  /** Resolves with what names the meeting to the meeting service. */
  startMeet: (peer: PeerArg, isAudioMuted: boolean, isVideoOff: boolean) => Promise<string>
  joinMeet: (peer: PeerArg) => Promise<string>
  rejectMeet: (peer: PeerArg) => Promise<null>
  endMeet: (peer: PeerArg) => Promise<null>
}
