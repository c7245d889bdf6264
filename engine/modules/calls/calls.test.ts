/*
 * Lets whole engines call one another through a gateway started for each test, with microphone,
 * camera and connections replaced by objects in memory. login starts an engine for a phone number
 * and gathers in told what its CallProvider is told, in order. A test acts through the calls
 * module, lets time pass on the shared TestClock, and then compares call states, tracks,
 * connections and told. Two tests also speak for an account directly through gateway.account, to
 * send signals that an engine wouldn't send by itself.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { type Gateway, startGateway } from '../../../gateway'
import { groupPeer, type Peer, userPeer } from '../../model/peer'
import { setLogHandler } from '../../runtime/log'
import type { OpenSocket } from '../../runtime/net/socket'
import { TestClock } from '../../runtime/test-surroundings'
import {
  AdvertiseSelf,
  DoCall,
  EnableConnection,
  GetCallInfo,
  JoinCall,
  JoinEventBus,
  KeepAliveEventBus,
  Offer,
  PeerSettings,
  PostToEventBus,
  type WebRtcSignalUnion,
} from '../../schema'
import type { Of } from '../../schema/codec'
import { readSignal, writeSignal } from '../../schema/signals'
import type { EventBusDeviceConnected } from '../../schema/updates'
import { TestEngine } from '../test-engine'
import type { CallMedia, MediaConnection } from './media'

let clock: TestClock
let gateway: Gateway
let people: Person[]
/**
 * Read whenever a socket is opened, so a test can take the line from all engines at once and give
 * it back later.
 */
let isOffline: boolean

/** A microphone and a network in memory: descriptions name the connection that wrote them. */
class TestMedia implements CallMedia {
  /**
   * Shared by both ends of every call, which is how one connection finds the other. The place in
   * the list is also the connection's id.
   */
  static readonly connections: TestConnection[] = []
  hasMicrophone = true
  hasCamera = true
  readonly captured: MediaStream[] = []
  /**
   * The streams that are playing right now: the function that play returns takes its stream out
   * again.
   */
  readonly played = new Set<MediaStream>()

  async capture(withVideo: boolean): Promise<MediaStream> {
    if (!this.hasMicrophone) throw new Error('Requested device not found')
    // A camera that is asked for but missing yields sound alone and no error; this is the way to
    // NO_CAMERA. Only a missing microphone rejects.
    const tracks = (withVideo && this.hasCamera ? ['audio', 'video'] : ['audio']).map((kind) => {
      const track = { kind, enabled: true, readyState: 'live', stop: () => void (track.readyState = 'ended') }
      return track
    })
    const of = (kind: string) => tracks.filter((track) => track.kind === kind)
    const stream = {
      getTracks: () => tracks,
      getAudioTracks: () => of('audio'),
      getVideoTracks: () => of('video'),
    } as unknown as MediaStream
    this.captured.push(stream)
    return stream
  }
  connect(): MediaConnection {
    // The length before the push is the index the connection is about to get: the first one has id
    // 0 and stands at connections[0].
    const connection = new TestConnection(TestMedia.connections.length)
    TestMedia.connections.push(connection)
    return connection as unknown as MediaConnection
  }
  play(stream: MediaStream) {
    this.played.add(stream)
    return () => void this.played.delete(stream)
  }
}

class TestConnection {
  connectionState = 'new'
  remote: TestConnection | null = null
  readonly candidates: string[] = []
  stream: MediaStream | null = null
  onicecandidate: ((event: object) => void) | null = null
  ontrack: ((event: object) => void) | null = null
  onconnectionstatechange: (() => void) | null = null

  constructor(readonly id: number) {}

  addTrack(_track: object, stream: MediaStream) {
    this.stream = stream
  }
  /**
   * The o= line carries the id, so whoever receives the text can look up its writer: o=1 leads to
   * connections[1].
   */
  createOffer = async () => ({ type: 'offer', sdp: `v=0\r\no=${this.id}\r\ns=-\r\n` })
  createAnswer = async () => ({ type: 'answer', sdp: `v=0\r\no=${this.id}\r\ns=-\r\n` })
  async setLocalDescription() {
    // Each local description yields one candidate at once, named after the connection it leads to.
    this.onicecandidate?.({ candidate: { candidate: `way to ${this.id}`, sdpMid: '0', sdpMLineIndex: 0 } })
  }
  async setRemoteDescription({ sdp }: { sdp: string }) {
    // Takes the id out of the other side's text. That side must have added its tracks before, as
    // its stream is read on the next line.
    this.remote = TestMedia.connections[Number(/o=(\d+)/.exec(sdp)![1])]!
    // New objects, not the sender's own tracks: a mute has to arrive as a message and can't slip
    // through a shared object.
    const tracks = this.remote.stream!.getTracks().map(({ kind }) => ({ kind, enabled: true }))
    this.ontrack?.({ streams: [{ getTracks: () => tracks }] })
  }
  async addIceCandidate({ candidate }: { candidate: string }) {
    // A browser's connection refuses such a candidate as well, so an engine that applies
    // candidates too early shows up here.
    if (!this.remote) throw new Error('There is no remote description yet')
    this.candidates.push(candidate)
  }
  close() {
    // Calls no handler, just as closing a real connection fires no event for the side that closes
    // it; fail below does report itself.
    this.connectionState = 'closed'
  }
  fail() {
    this.connectionState = 'failed'
    this.onconnectionstatechange?.()
  }
}

interface Person {
  readonly engine: TestEngine
  readonly media: TestMedia
  /** What is told to the screens. */
  readonly told: string[]
}

async function login(phone: string): Promise<Person> {
  const media = new TestMedia()
  const told: string[] = []
  const calls = {
    onCallStarted: () => told.push('started'),
    onCallEnded: () => told.push('ended'),
    startRingback: () => told.push('ringback'),
    stopRingback: () => told.push('no ringback'),
    stopRingtone: () => told.push('no ringtone'),
  }
  const openSocket: OpenSocket = (...to) => {
    // Thrown at once, before the gateway hears of the attempt.
    if (isOffline) throw new Error('There is no line')
    return gateway.openSocket(...to)
  }
  const engine = await new TestEngine(gateway, { clock, platform: { media, calls, openSocket } }).logIn(phone)
  const person = { engine, media, told }
  people.push(person)
  return person
}

interface BusMessage {
  readonly senderDeviceId: bigint
  readonly message: Uint8Array
}

let sara: Person
let daniel: Person

beforeEach(async () => {
  // With ENGINE_LOG set the engines' log goes to the standard output; otherwise it is swallowed.
  setLogHandler(process.env.ENGINE_LOG ? (tag, level, text) => process.stdout.write(`[${level}] ${tag}: ${text}\n`) : () => {})
  clock = new TestClock()
  people = []
  isOffline = false
  // The list is static and outlives a test. Emptied in place, it lets ids start from 0 again, on
  // which the expected candidates and indexes rely.
  TestMedia.connections.length = 0
  gateway = await startGateway({ clock, seed: 'small' })
  sara = await login('09121111111')
  daniel = await login('09122222222')
  await clock.pass(1000)
})
afterEach(async () => {
  // The engines stop first, while the gateway they are connected to is still there.
  for (const { engine } of people) engine.stop()
  await gateway.close()
  setLogHandler(null)
})

const callsOf = ({ engine }: Person) => engine.modules.calls
/**
 * Undefined for a call that this person's engine has never shown or heard of.
 */
const stateFor = (person: Person, id: bigint) => callsOf(person).getCall(id)?.state.get()

async function ring(from = sara, to = daniel): Promise<bigint> {
  // doCall comes to its id when the other devices ring; the second that passes afterwards lets the
  // called engine catch up.
  const id = await from.engine.wait(callsOf(from).doCall(userPeer(to.engine.modules.auth.myUid)))
  await clock.pass(1000)
  return id
}

describe('calls', () => {
  test('two engines ring, answer, exchange their signals, mute and hang up', async () => {
    // A second engine with Daniel's number: the same user on another device, so a call for him
    // rings on both.
    const phone = await login('09122222222')
    const id = await ring()
    expect([sara, daniel, phone].map((person) => stateFor(person, id))).toEqual(['RINGING', 'RINGING', 'RINGING'])
    expect(callsOf(daniel).getCall(id)).toMatchObject({ isOutgoing: false, peer: userPeer(sara.engine.modules.auth.myUid) })
    expect(callsOf(sara).getCall(id)!.members.get()).toEqual([{ uid: daniel.engine.modules.auth.myUid, state: 'RINGING' }])
    // Nobody is listened to before they answer.
    expect(daniel.media.captured).toEqual([])

    callsOf(daniel).answerCall(id)
    await clock.pass(1000)
    // Daniel's other device ends its call as soon as he has answered on this one.
    expect([sara, daniel, phone].map((person) => stateFor(person, id))).toEqual(['IN_PROGRESS', 'IN_PROGRESS', 'ENDED'])
    // Connections 0 and 1 are the two ends of the call, and each holds the candidate of the other.
    expect(TestMedia.connections.map(({ candidates }) => candidates)).toEqual([['way to 1'], ['way to 0']])
    expect([sara.media.played.size, daniel.media.played.size]).toEqual([1, 1])
    // The ringback stops when the call connects, not when it ends; onConnected stops the ringtone
    // as well, though Sara had none.
    expect(sara.told).toEqual(['started', 'ringback', 'no ringback', 'no ringtone'])
    expect(phone.told).toEqual(['started', 'ended'])

    const heard = () => callsOf(daniel).getCall(id)!.theirAudioTracks.get().length
    expect(heard()).toBe(1)
    callsOf(sara).muteCall(id)
    await clock.pass(100)
    // Both sides of muting: Daniel's engine no longer lists the track, and Sara's own track is
    // disabled but still captured.
    expect([heard(), sara.media.captured[0]!.getTracks()[0]!.enabled]).toEqual([0, false])
    callsOf(sara).unmuteCall(id)
    await clock.pass(100)
    expect(heard()).toBe(1)

    // A moment without the service, then longer than it waits for a sign of life.
    gateway.cut()
    await clock.pass(60_000)
    expect(stateFor(sara, id)).toBe('IN_PROGRESS')
    callsOf(daniel).endCall(id)
    await clock.pass(1000)
    expect([sara, daniel].map((person) => stateFor(person, id))).toEqual(['ENDED', 'ENDED'])
    expect(TestMedia.connections.map(({ connectionState }) => connectionState)).toEqual(['closed', 'closed'])
    for (const { media, told } of [sara, daniel]) {
      // A single track for each of them: one capture without a picture, and it was stopped at the
      // end.
      expect(media.captured.flatMap((stream) => stream.getTracks()).map(({ readyState }) => readyState)).toEqual(['ended'])
      expect([media.played.size, told.at(-1)]).toEqual([0, 'ended'])
    }
  })

  test('in a group everybody who answers hears all others, and one who leaves ends nothing', async () => {
    const maryam = await login('09123333333')
    const everybody = [sara, daniel, maryam]
    const uids = everybody.map(({ engine }) => engine.modules.auth.myUid)
    const { groups } = sara.engine.modules
    // The first uid is Sara's own; she creates the group and isn't named among the members to add.
    const gid = await sara.engine.wait(groups.createGroup('تیم', uids.slice(1), 'GROUP'))
    await clock.pass(1000)
    const id = await sara.engine.wait(callsOf(sara).doCall(groupPeer(gid)))
    expect(
      callsOf(sara)
        .getCall(id)!
        .members.get()
        .map(({ uid }) => uid),
    ).toEqual(uids.slice(1))
    await clock.pass(1000)
    for (const person of [daniel, maryam]) callsOf(person).answerCall(id)
    await clock.pass(1000)
    // Everybody plays one stream for each of the two others.
    expect(everybody.map(({ media }) => media.played.size)).toEqual([2, 2, 2])
    callsOf(daniel).endCall(id)
    await clock.pass(1000)
    // Without Daniel the other two are left with each other's stream, and he plays nothing.
    expect(everybody.map(({ media }) => media.played.size)).toEqual([1, 0, 1])
    expect(everybody.map((person) => stateFor(person, id))).toEqual(['IN_PROGRESS', 'ENDED', 'IN_PROGRESS'])
  })

  test('who has left the call of a group is no longer listened to', async () => {
    // An account without an engine, so the test itself decides what she says on the bus and when.
    const listener = gateway.account('09123333333')
    const { groups } = sara.engine.modules
    const gid = await sara.engine.wait(groups.createGroup('تیم', [daniel.engine.modules.auth.myUid, listener.id], 'GROUP'))
    const callId = await sara.engine.wait(callsOf(sara).doCall(groupPeer(gid)))
    await clock.pass(1000)
    callsOf(daniel).answerCall(callId)
    await clock.pass(1000)
    /** What was said to her on the bus, and by whom. */
    const heard = () => listener.updates.splice(0).flatMap((one) => (one.$ === 'EventBusMessage' ? [one as unknown as BusMessage] : []))
    const id = listener.call(GetCallInfo({ callId })).eventBusId!
    const join = () => listener.call(JoinEventBus({ id, timeout: 18_000n }))
    const say = (signal: WebRtcSignalUnion, ...destinations: bigint[]) =>
      listener.call(PostToEventBus({ id, destinations, message: writeSignal(signal) }))
    const peerSettings = PeerSettings({ canPreConnect: true })

    // With a program of her own she talks to both, and hangs up.
    join()
    // The sender of the first message she hears is taken for the master, to whom an engine also
    // introduces itself with AdvertiseSelf.
    say(AdvertiseSelf({ peerSettings }), heard()[0]!.senderDeviceId)
    listener.call(JoinCall({ callId }))
    await clock.pass(1000)
    // Whoever has sent her an Offer, each device once; these are the engines of Sara and Daniel.
    const devices = [
      ...new Set(heard().flatMap(({ senderDeviceId, message }) => (readSignal(message).$ === 'Offer' ? [senderDeviceId] : []))),
    ]
    // Four connections: two are the ends between Sara and Daniel, and each of them has one more
    // for the listener, who has none of her own in this list.
    expect([devices.length, TestMedia.connections.length]).toEqual([2, 4])
    // With a timeout of 1 her place on the bus lapses almost at once, which is how she leaves the
    // call.
    listener.call(KeepAliveEventBus({ id, timeout: 1n }))
    await clock.pass(1000)

    // Then that program comes back without answering, and offers both a connection.
    join()
    say(Offer({ sessionId: 1n, sdp: 'v=0', ownPeerSettings: peerSettings }), ...devices)
    await clock.pass(1000)
    // The pair of Sara and Daniel is untouched and the two for the listener are closed. There is
    // no fifth connection, so her late offer has opened nothing.
    expect(TestMedia.connections.map(({ connectionState }) => connectionState)).toEqual(['new', 'new', 'closed', 'closed'])
    expect([sara, daniel].map((person) => stateFor(person, callId))).toEqual(['IN_PROGRESS', 'IN_PROGRESS'])
  })

  test('a call that is turned down ends on both sides', async () => {
    const id = await ring()
    callsOf(daniel).endCall(id)
    await clock.pass(1000)
    expect([sara, daniel].map((person) => stateFor(person, id))).toEqual(['ENDED', 'ENDED'])
    // The ringback stops after the end is told, because onEnded reports the end first. Here it was
    // still sounding, unlike in a call that was answered.
    expect(sara.told).toEqual(['started', 'ringback', 'ended', 'no ringback'])
  })

  test.each([0, 150, 300])('two who call each other %i ms apart talk to each other', async (apart) => {
    // The delay gives the two requests time to cross on their way, so the values of apart try
    // different moments at which one caller learns of the other.
    gateway.delay = 100
    const [mine, theirs] = [sara, daniel].map(({ engine }) => userPeer(engine.modules.auth.myUid)) as [Peer, Peer]
    const first = callsOf(sara).doCall(theirs)
    await clock.pass(apart)
    const second = callsOf(daniel).doCall(mine)
    await clock.pass(5000)
    expect([sara, daniel].map(({ media }) => media.played.size)).toEqual([1, 1])
    // Whichever call gives way, both promises have to come to the id of the one that stays.
    expect(await first).toBe(await second)
    callsOf(daniel).endCall(await second)
    await clock.pass(1000)
    expect([sara, daniel].map(({ told }) => told.at(-1))).toEqual(['ended', 'ended'])
    // This includes what was captured for the call that gave way: its microphone must not stay
    // open either.
    expect(
      [sara, daniel].flatMap(({ media }) => media.captured.flatMap((one) => one.getTracks())).map(({ readyState }) => readyState),
    ).not.toContain('live')
    // One note in the chat, for the call that took place; the one that gave way leaves none.
    const notes = sara.engine.modules.messages.chats.list(theirs).ordered.map(({ content }) => content.kind)
    expect(notes.filter((kind) => kind.startsWith('serviceCall'))).toEqual(['serviceCallEnded'])
  })

  test('who calls while one talks rings as soon as he has hung up for good', async () => {
    const maryam = await login('09123333333')
    const talk = await ring()
    callsOf(daniel).answerCall(talk)
    await clock.pass(1000)
    // Daniel is talking, so this call is known to his engine but isn't shown yet.
    const waiting = await ring(maryam, daniel)
    daniel.told.length = 0
    // He hangs up, and calls Sara once more.
    const again = await ring(daniel, sara)
    callsOf(sara).endCall(again)
    await clock.pass(1000)
    // The new call ends the talk, then starts and plays its ringback. Sara turns it down, which
    // ends it and silences the ringback. Only then does Maryam's call start: while Daniel was
    // placing his own, the slot counted as taken and she couldn't ring in between.
    expect(daniel.told).toEqual(['ended', 'started', 'ringback', 'ended', 'no ringback', 'started'])
    callsOf(daniel).answerCall(waiting)
    await clock.pass(1000)
    expect([maryam, daniel].map((person) => stateFor(person, waiting))).toEqual(['IN_PROGRESS', 'IN_PROGRESS'])
  })

  test('without a line a call is refused after a while, and one that goes on here alone ends', async () => {
    const id = await ring()
    callsOf(daniel).answerCall(id)
    await clock.pass(1000)
    // Set before the cut, because the engines would otherwise simply connect again.
    isOffline = true
    gateway.cut()
    await clock.pass(30_000)
    expect(stateFor(sara, id)).toBe('ENDED')
    // The expectation is attached before the clock moves; otherwise the call could be refused
    // while nobody handles the rejection.
    const late = expect(callsOf(sara).doCall(userPeer(daniel.engine.modules.auth.myUid))).rejects.toThrow()
    await clock.pass(30_000)
    await late
    daniel.told.length = 0
    isOffline = false
    await clock.pass(180_000)
    // With the line back for three minutes Daniel still hears nothing: the refused call wasn't
    // sent belatedly.
    expect(daniel.told).not.toContain('started')
    expect(sara.media.captured.flatMap((one) => one.getTracks()).map(({ readyState }) => readyState)).not.toContain('live')
  })

  test('without a microphone nobody is rung, and an answered call ends', async () => {
    sara.media.hasMicrophone = false
    // Fails before any request goes out, so no time has to pass on the clock.
    await expect(callsOf(sara).doCall(userPeer(daniel.engine.modules.auth.myUid))).rejects.toThrow('NO_MICROPHONE')
    await clock.pass(1000)
    expect(daniel.told).toEqual([])

    const id = await ring(daniel, sara)
    // Now it is the person called who lacks a microphone: answering fails in startMedia, and that
    // ends the call for both.
    callsOf(sara).answerCall(id)
    await clock.pass(1000)
    expect([sara, daniel].map((person) => stateFor(person, id))).toEqual(['ENDED', 'ENDED'])
  })

  test('a broken way between the devices is replaced by another', async () => {
    const id = await ring()
    callsOf(daniel).answerCall(id)
    await clock.pass(1000)
    // Goes through a copy, because a failure can make an engine add a new connection to this very
    // list, and that one must not be broken too.
    for (const connection of TestMedia.connections.slice()) connection.fail()
    await clock.pass(1000)
    expect(TestMedia.connections.map(({ connectionState }) => connectionState)).toEqual(['closed', 'closed', 'new', 'new'])
    // One stream each, so the one that came over the broken connection is no longer played beside
    // the new one.
    expect([sara.media.played.size, daniel.media.played.size]).toEqual([1, 1])
    expect(stateFor(sara, id)).toBe('IN_PROGRESS')
  })

  test('the camera is switched on and off while people talk', async () => {
    const id = await ring()
    callsOf(daniel).answerCall(id)
    await clock.pass(1000)
    const seen = () => callsOf(daniel).getCall(id)!.theirVideoTracks.get().length
    const own = () => callsOf(sara).getCall(id)!.ownVideoTracks.get().length
    expect([own(), seen()]).toEqual([0, 0])
    await callsOf(sara).setVideoEnabled(id, true)
    await clock.pass(1000)
    expect([own(), seen()]).toEqual([1, 1])
    // The first track of a stream is its sound. The old stream is stopped and a new one with sound
    // and picture takes its place, instead of a camera track being added.
    expect(sara.media.captured.map((stream) => stream.getTracks()[0]!.readyState)).toEqual(['ended', 'live'])
    expect([stateFor(sara, id), daniel.media.played.size]).toEqual(['IN_PROGRESS', 1])
    await callsOf(sara).setVideoEnabled(id, false)
    await clock.pass(1000)
    // Switching off disables the camera's track and keeps the stream.
    expect([own(), seen(), sara.media.captured[1]!.getVideoTracks()[0]!.enabled]).toEqual([0, 0, false])
    daniel.media.hasCamera = false
    // Daniel's new capture has sound alone. The call fails with NO_CAMERA, but the lines below
    // show that Sara still hears him and sees no picture.
    await expect(callsOf(daniel).setVideoEnabled(id, true)).rejects.toThrow('NO_CAMERA')
    await clock.pass(1000)
    expect(callsOf(sara).getCall(id)!.theirVideoTracks.get()).toEqual([])
    expect(callsOf(sara).getCall(id)!.theirAudioTracks.get()).toHaveLength(1)
  })

  test('a side that vanishes is missed, and the call ends', async () => {
    const id = await ring()
    callsOf(daniel).answerCall(id)
    await clock.pass(1000)
    // The engine stops without endCall, so Sara's side has to find out through the bus that he is
    // gone.
    daniel.engine.stop()
    await clock.pass(20_000)
    gateway.tick()
    await clock.pass(1000)
    expect(stateFor(sara, id)).toBe('ENDED')
  })

  test('a caller cannot switch on the microphone of somebody who has not answered', async () => {
    const caller = gateway.account('09122222222')
    const { peer } = gateway.account('09121111111')
    const { eventBusId: id, callId, deviceId } = caller.call(DoCall({ peer, timeout: 18_000n }))
    await clock.pass(1000)
    // Sara's engine joins the bus while it rings, before anybody answers. This finds the device it
    // joined with, to which the signals are addressed.
    const joined = caller.updates.find(({ $ }) => $ === 'EventBusDeviceConnected') as unknown as Of<typeof EventBusDeviceConnected>
    // Two ways to ask for a connection: EnableConnection is heeded only from the master, while an
    // Offer is handed to the RemoteDevice whoever sends it.
    for (const signal of [EnableConnection({ device: deviceId, sessionId: 1n }), Offer({ sessionId: 1n, sdp: 'v=0' })])
      caller.call(PostToEventBus({ id, destinations: [joined.deviceId], message: writeSignal(signal) }))
    await clock.pass(1000)
    expect(stateFor(sara, callId)).toBe('RINGING')
    // Still ringing, with nothing captured and no connection made: both wait for Sara to answer.
    expect([sara.media.captured, TestMedia.connections]).toEqual([[], []])
  })
})
