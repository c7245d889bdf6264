/*
 * Starts, answers and ends calls and meetings for the interface. Answering, ending and muting act
 * directly on the account's calls, while starting a call and everything about meetings goes
 * through `run` and gives a promise. Peers and ids are converted from the interface's form on the
 * way in.
 */
import type { CallOperations, JsError } from '../../../api'
import { groupPeer, type Peer, userPeer } from '../../model/peer'
import { fromJsPeer, long } from '../../plain/from-plain'
import type { Core } from '../core'
import { account, nothing } from '../request'

export function callOperations({ modules, run }: Core): CallOperations {
  // Looked up anew at each use, so no calls object of an earlier account is held on to.
  const calls = () => account(modules).calls
  /** Rejects with the failure's text alone. */
  const call = (name: string, peer: Peer): Promise<void> =>
    run(name, async ({ calls }) => void (await calls.doCall(peer))).catch(({ message }: JsError) => {
      // The caller catches a plain string here, not an error object.
      throw message
    })
  return {
    makeCall: (uid) => call('doCall', userPeer(uid)),
    makeGroupCall: (gid) => call('doGroupCall', groupPeer(gid)),
    answerCall: (callId) => calls().answerCall(long(callId)),
    endCall: (callId) => calls().endCall(long(callId)),
    toggleCallMute(callId) {
      const id = long(callId)
      // A call that is not found counts as muted and goes to `unmuteCall`.
      if (calls().getCall(id)?.isAudioEnabled.get()) calls().muteCall(id)
      else calls().unmuteCall(id)
    },
    startMeet: (peer, isAudioMuted, isVideoOff) =>
      run('startMeet', async ({ messages }, to) => (await messages.startMeet(to, isAudioMuted, isVideoOff)).meetData, fromJsPeer(peer)),
    joinMeet: (peer) => run('joinMeet', async ({ messages }, to) => (await messages.joinMeet(to)).meetId, fromJsPeer(peer)),
    rejectMeet: (peer) => run('rejectMeet', ({ messages }, to) => messages.rejectMeet(to), fromJsPeer(peer)).then(nothing),
    endMeet: (peer) => run('endMeet', ({ messages }, to) => messages.endMeet(to), fromJsPeer(peer)).then(nothing),
  }
}
