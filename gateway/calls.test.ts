/*
 * Plays calls and meetings through a running gateway, with Ali on one device and Sara on two. The
 * helper connected() brings a call to the point where both sides have introduced themselves and
 * Sara has answered; most call tests start there. Reading a device's updates through heard or
 * names also empties them, so each expectation covers what came since the last reading, and the
 * order of readings matters.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import * as rpc from '../engine/schema/calls'
import { CreateGroup } from '../engine/schema/groups'
import { LoadHistory } from '../engine/schema/messages'
import { readSignal, writeSignal } from '../engine/schema/signals'
import { AdvertiseSelf, OnRenegotiationNeeded, PeerSettings } from '../engine/schema/structs'
import { GetReferencedEntitites } from '../engine/schema/sync'
import { type Account, type Gateway, startGateway } from './gateway'

let gateway: Gateway
let ali: Account
let sara: Account
let phone: Account
/**
 * The gateway reads this variable as its clock, so a test can let time pass without waiting.
 */
let now = 1_700_000_000_000

beforeEach(async () => {
  gateway = await startGateway({ clock: { now: () => now } })
  ali = gateway.account('0912 000 0001', 'Ali')
  sara = gateway.account('0912 000 0002', 'Sara')
  // The same number leads to the same user, which makes this a second device of Sara's.
  phone = gateway.account('0912 000 0002')
})
afterEach(() => gateway.close())

interface BusMessage {
  $: string
  senderDeviceId?: bigint
  message: Uint8Array
}
/** What a device heard since it was asked last: signals by their name, all else as it is. */
const heard = (who: Account) =>
  who.updates.splice(0).map((update) => (update.$ === 'EventBusMessage' ? readSignal((update as unknown as BusMessage).message) : update))
const names = (who: Account) => heard(who).map((one) => one.$)

/** Rings, and lets Sara's first device answer. */
function connected() {
  // Ali's device enters the bus with the call itself, so he doesn't have to join.
  const { callId, eventBusId: id, deviceId } = ali.call(rpc.DoCall({ peer: sara.peer, timeout: 18_000n, isVideoPreferred: true }))
  expect([names(sara), names(phone)]).toEqual([['IncomingCall'], ['IncomingCall']])
  expect(sara.call(rpc.GetCallInfo({ callId }))).toMatchObject({
    peer: { type: 'PRIVATE', id: ali.id },
    eventBusId: id,
    isVideoPreferred: true,
  })
  const saras = sara.call(rpc.JoinEventBus({ id, timeout: 18_000n })).deviceId
  // The first update Ali got is the coordinator's greeting, and its sender is the coordinator's
  // address. It has to be read before names(ali) empties the list.
  const master = (ali.updates[0] as unknown as BusMessage).senderDeviceId!
  // A newcomer is announced to those already on the bus, so Ali hears of Sara but she doesn't hear
  // of herself.
  expect([names(ali), names(sara)]).toEqual([['AdvertiseMaster', 'EventBusDeviceConnected'], ['AdvertiseMaster']])
  const introduce = AdvertiseSelf({ peerSettings: PeerSettings({ canPreConnect: true }) })
  for (const who of [ali, sara]) who.call(rpc.PostToEventBus({ id, destinations: [master], message: writeSignal(introduce) }))
  // Both have introduced themselves, but Sara hasn't answered yet, so nothing is connected.
  expect(names(ali)).toEqual([])
  sara.call(rpc.JoinCall({ callId }))
  return { callId, id, master, alis: deviceId, saras }
}

test('the gateway brings two devices together, and again when they ask for it', () => {
  const { id, master, alis, saras } = connected()
  expect(names(phone)).toEqual(['CallHandled'])
  // Ali entered the bus first and is therefore asked for the offer.
  const [enable, offer] = heard(ali)
  expect([enable, offer]).toMatchObject([
    { $: 'EnableConnection', device: saras },
    { $: 'NeedOffer', device: saras, peerSettings: { canPreConnect: true } },
  ])
  expect(heard(sara)).toMatchObject([{ $: 'EnableConnection', device: alis }])

  const { sessionId } = offer as { sessionId: bigint }
  const again = (device: bigint) => writeSignal(OnRenegotiationNeeded({ device, sessionId }))
  // Sara's request replaces the session and makes her the offering side. Ali's request still names
  // the old session and is ignored, which is why one CloseSession reaches each of them and one
  // NeedOffer reaches Sara.
  sara.call(rpc.PostToEventBus({ id, destinations: [master], message: again(alis) }))
  ali.call(rpc.PostToEventBus({ id, destinations: [master], message: again(saras) }))
  expect([names(ali), names(sara)]).toEqual([['CloseSession'], ['CloseSession', 'NeedOffer']])

  // Between the two the gateway only carries.
  ali.call(rpc.PostToEventBus({ id, destinations: [saras], message: Uint8Array.of(1, 2, 3) }))
  expect(sara.updates.splice(0)).toMatchObject([
    { $: 'EventBusMessage', senderId: ali.id, senderDeviceId: alis, message: Uint8Array.of(1, 2, 3) },
  ])
  // This device rang but didn't join the bus, so it may not post there.
  expect(() => phone.call(rpc.PostToEventBus({ id, destinations: [alis], message: Uint8Array.of(1) }))).toThrow('BUS_NOT_JOINED')
})

// A timeout of 1 is how a client leaves the bus.
test.each([
  ['hanging up', 'ServiceExPhoneCall', ({ id }: ReturnType<typeof connected>) => ali.call(rpc.KeepAliveEventBus({ id, timeout: 1n }))],
  [
    'silence',
    'ServiceExPhoneCall',
    ({ id }: ReturnType<typeof connected>) => {
      // Ali's 18 seconds run out within these 20, while Sara renews hers halfway and has 8 left
      // when the gateway looks for silent devices.
      now += 10_000
      sara.call(rpc.KeepAliveEventBus({ id, timeout: 18_000n }))
      now += 10_000
      gateway.tick()
    },
  ],
])('%s ends a call for the other side and leaves a line in the chat', (_name, line, end) => {
  const call = connected()
  sara.updates.length = 0
  end(call)
  expect(names(sara)).toEqual(expect.arrayContaining(['EventBusDeviceDisconnected', 'EventBusDisposed', 'Message']))
  // A date far in the future asks for the newest messages.
  const { history } = sara.call(LoadHistory({ peer: ali.peer, date: 2n ** 62n, limit: 5 }))
  expect(history).toMatchObject([{ senderUid: ali.id, message: { ext: { $: line } } }])
})

test('whoever declines on a device that rings on goes on talking on another one', () => {
  const { callId, id } = connected()
  phone.call(rpc.JoinEventBus({ id, timeout: 18_000n }))
  // Clears the notice that the phone joined, so that the next reading shows just what the
  // rejection causes.
  heard(ali)
  phone.call(rpc.RejectCall({ callId }))
  // The call goes on: the bus isn't disposed and no line is posted.
  expect(names(ali)).toEqual(['EventBusDeviceDisconnected'])
})

test('a declined call is a missed one, and is over for the caller', () => {
  const { callId } = ali.call(rpc.DoCall({ peer: sara.peer }))
  // Sara was the only one who could answer, so her refusal ends the call.
  sara.call(rpc.RejectCall({ callId }))
  // CallHandled comes once, though both rejecting and ending send it to those who ring. The names
  // are sorted because their order isn't the point here.
  expect(names(phone).sort()).toEqual(['CallHandled', 'IncomingCall', 'Message'])
  // Ali's device is still on the bus and hears that it closes; Sara's devices hadn't joined.
  expect(names(ali).sort()).toEqual(['AdvertiseMaster', 'EventBusDisposed', 'Message'])
  expect(() => sara.call(rpc.GetCallInfo({ callId }))).toThrow('CALL_NOT_FOUND')
})

test('a meeting shows in its group until it ends', () => {
  const { id } = ali.call(CreateGroup({ rid: 5000n, title: 'Office', users: [sara.userPeer] })).group!
  const { peer, groupPeer } = ali.group(id)
  sara.updates.length = 0
  const { meetData } = ali.call(rpc.StartMeet({ peer }))
  expect(sara.updates[0]).toMatchObject({ $: 'MeetStarted', peer: { type: 'GROUP', id }, meetData })
  expect(sara.call(GetReferencedEntitites({ groups: [groupPeer] })).groups[0]?.meetData).toBe(meetData)
  expect(sara.call(rpc.JoinedMeet({ peer })).meetId).toBe(JSON.parse(meetData).id)
  // Sara is a plain member of the group that Ali created, and ending its meeting is refused to
  // her.
  expect(() => sara.call(rpc.EndMeet({ peer }))).toThrow('NO_PERMISSION')
  ali.call(rpc.EndMeet({ peer }))
  expect(sara.updates.map((update) => update.$)).toContain('MeetEnded')
})
