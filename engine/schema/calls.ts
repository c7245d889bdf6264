/*
 * Declares the requests for calls, meets and the event buses. `DoCall` answers with a `callId`,
 * the key that the other call requests take as field 1, and with an `eventBusId`. Meets are
 * addressed by `peer` instead, and bus requests by the text `id` of the bus.
 */
import { getCallInfoAnswer } from './chosen-numbers'
import { bool, bytes, i64, list, of, rpc, str } from './codec'
import { GroupOutPeer, OutPeer, PeerSettings, UserOutPeer } from './structs'

export const DoCall = rpc(
  2597,
  'DoCall',
  { peer: of(1, OutPeer), timeout: i64(2).opt, isAudioOnlyCall: bool(3).opt, isVideoOnlyCall: bool(4).opt, isVideoPreferred: bool(6).opt },
  2598,
  { callId: i64(1).as('hidden'), eventBusId: str(2).as('hidden'), deviceId: i64(3).as('hidden') },
)
export const GetCallInfo = rpc(2600, 'GetCallInfo', { callId: i64(1) }, 2606, getCallInfoAnswer)
export const JoinCall = rpc(2683, 'JoinCall', { callId: i64(1) })
export const RejectCall = rpc(2684, 'RejectCall', { callId: i64(1) })
export const UpgradeCall = rpc(2677, 'UpgradeCall', { callId: i64(1), peer: of(2, GroupOutPeer) })
export const DoCallAgain = rpc(2678, 'DoCallAgain', { callId: i64(1), user: of(2, UserOutPeer) })
/**
 * Only the `sdp` text comes back; `type` isn't repeated in the answer, so the caller has to keep
 * it alongside.
 */
export const OptimizeSDP = rpc(
  2685,
  'OptimizeSDP',
  { type: str(1), sdp: str(2), ownSettings: of(3, PeerSettings), theirSettings: of(4, PeerSettings) },
  2686,
  { sdp: str(1).as('hidden') },
)
export const StartMeet = rpc(41552, 'StartMeet', { peer: of(1, OutPeer), isAudioMuted: bool(2).opt, isVideoOff: bool(3).opt }, 41568, {
  meetData: str(1).as('hidden'),
})
/**
 * The answer has a number of its own, 41569, though it carries no fields.
 */
export const EndMeet = rpc(41553, 'EndMeet', { peer: of(1, OutPeer) }, 41569, {})
export const JoinedMeet = rpc(41554, 'JoinedMeet', { peer: of(1, OutPeer) }, 41570, { meetId: str(1).as('hidden') })
export const RejectMeet = rpc(41555, 'RejectMeet', { peer: of(1, OutPeer) })
export const CreateNewEventBus = rpc(2665, 'CreateNewEventBus', { timeout: i64(1).opt, isOwned: bool(2).opt }, 2666, {
  id: str(1).as('hidden'),
  deviceId: i64(2).as('hidden'),
})
/**
 * `rejoinToken` is optional here but required by `ReJoinEventBus`, so a caller has to keep it and
 * can't rejoin that way if none came. Rejoining answers with a `deviceId` and no new token.
 */
export const JoinEventBus = rpc(2668, 'JoinEventBus', { id: str(1), timeout: i64(2).opt }, 2669, {
  deviceId: i64(1).as('hidden'),
  rejoinToken: bytes(2).opt.as('hidden'),
})
export const ReJoinEventBus = rpc(2675, 'ReJoinEventBus', { id: str(1), rejoinToken: bytes(2).as('masked') }, 2676, {
  deviceId: i64(1).as('hidden'),
})
export const KeepAliveEventBus = rpc(2670, 'KeepAliveEventBus', { id: str(1), timeout: i64(2).opt })
export const PostToEventBus = rpc(2671, 'PostToEventBus', { id: str(1), destinations: list(i64(2)), message: bytes(3).as('hidden') })
export const DisposeEventBus = rpc(2667, 'DisposeEventBus', { id: str(1) })
