import type { CallOperations } from '../../../api'
import { peerFromPlain } from '../../plain/from-plain'
import type { Core } from '../core'
import { nothing } from '../request'

export function callOperations({ run }: Core): CallOperations {
  const notYet = (name: string) => (): never => {
    throw new Error(`${name} isn't offered yet`)
  }
  return {
    makeCall: async () => notYet('makeCall')(),
    makeGroupCall: async () => notYet('makeGroupCall')(),
    answerCall: notYet('answerCall'),
    endCall: notYet('endCall'),
    toggleCallMute: notYet('toggleCallMute'),
    startMeet: (peer, isAudioMuted, isVideoOff) =>
      run('startMeet', async ({ messages }, to) => (await messages.startMeet(to, isAudioMuted, isVideoOff)).meetData, peerFromPlain(peer)),
    joinMeet: (peer) => run('joinMeet', async ({ messages }, to) => (await messages.joinMeet(to)).meetId, peerFromPlain(peer)),
    rejectMeet: (peer) => run('rejectMeet', ({ messages }, to) => messages.rejectMeet(to), peerFromPlain(peer)).then(nothing),
    endMeet: (peer) => run('endMeet', ({ messages }, to) => messages.endMeet(to), peerFromPlain(peer)).then(nothing),
  }
}
