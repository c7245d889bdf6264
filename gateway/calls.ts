/*
 * Runs calls from ringing to the line left in the chat, and coordinates the connection between
 * devices. A call has a bus that devices enter, keep alive and leave; messages to the master's id
 * are handled here, and those to other devices are passed on unread. Two devices are linked once
 * both have answered and introduced themselves, in whichever order that happens. A call ends
 * through end(), reached when too few active devices remain or nobody is left to ring.
 */
import { readSignal, writeSignal } from '../engine/schema/signals'
import {
  AdvertiseMaster,
  CloseSession,
  EnableConnection,
  ICEServer,
  NeedOffer,
  type PeerSettings,
  ServiceExPhoneCall,
  ServiceExPhoneMissed,
  ServiceMessage,
  type WebRtcSignalUnion,
} from '../engine/schema/structs'
import * as update from '../engine/schema/updates'
import { carryOut, devicesOf, tellWeakly } from './changes'
import { post } from './messages'
import { randomLong, randomToken, refuse, type Service } from './service'
import type { Session } from './sessions'

/** A damaged signal concerns nobody but its sender. */
function heard(message: Uint8Array): WebRtcSignalUnion | undefined {
  try {
    return readSignal(message)
  } catch {
    return undefined
  }
}

/** One member of a bus. */
interface Device {
  readonly id: bigint
  readonly user: number
  readonly session: Session
  /**
   * The device counts as silent from this moment on, unless keepAlive moves it.
   */
  until: number
  /** What it said of itself to the coordinator. */
  settings?: PeerSettings | undefined
  /**
   * True from the start for the caller's first device. Others get it by answering, and while it is
   * false they neither get linked nor hold the call open.
   */
  hasAnswered: boolean
}

interface Call {
  readonly id: bigint
  readonly bus: string
  readonly chat: string
  readonly caller: number
  /** Whose devices ring. */
  readonly ringing: Set<number>
  readonly isVideo: boolean | undefined
  /** The coordinator's own place on the bus. Clients never coordinate a call, so the gateway does. */
  readonly master: bigint
  /**
   * Kept in the order of joining, which decides who makes the first offer.
   */
  readonly devices: Map<bigint, Device>
  /** Sessions between two devices, by both their ids. */
  readonly links: Map<string, bigint>
  /**
   * The time of the first answer in milliseconds. While it is undefined, the call ends as a missed
   * one.
   */
  answered: number | undefined
}

/**
 * A longer timeout is cut to this many milliseconds: a request for 600,000 gives the device
 * 120,000.
 */
const LONGEST = 120_000

/** Calls and the buses that carry their signals. They live in memory: none outlives the process. */
export class Calls {
  private readonly calls = new Map<bigint, Call>()

  constructor(
    private readonly service: () => Service,
    private readonly iceServers: readonly string[] = [],
  ) {}

  // ---- Ringing ----------------------------------------------------------------------------------------------------------

  start(
    caller: number,
    session: Session,
    chat: string,
    people: number[],
    isVideo: boolean | undefined,
    timeout: number,
  ): { call: Call; device: bigint } {
    const call: Call = {
      id: randomLong(),
      bus: randomToken(),
      chat,
      caller,
      ringing: new Set(people.filter((user) => user !== caller)),
      isVideo,
      master: randomLong(),
      devices: new Map(),
      links: new Map(),
      answered: undefined,
    }
    this.calls.set(call.id, call)
    const device = this.enter(call, caller, session, timeout)
    device.hasAnswered = true
    for (const user of call.ringing) this.tellUser(user, update.IncomingCall({ callId: call.id, attemptIndex: 0 }))
    return { call, device: device.id }
  }

  /** A call that this user takes part in. */
  find(id: bigint, user: number): Call {
    const call = this.calls.get(id)
    // An unknown call and one that the user has no part in are refused alike.
    return call && (call.caller === user || call.ringing.has(user)) ? call : refuse('CALL_NOT_FOUND')
  }

  answer(id: bigint, user: number, session: Session): void {
    const call = this.find(id, user)
    // Only a device already on the bus is marked, so it has to join before it answers.
    for (const device of call.devices.values()) if (device.session === session) device.hasAnswered = true
    // A later answer from another person or device doesn't move the start, from which the duration
    // is counted.
    call.answered ??= this.service().now()
    this.tellUser(user, update.CallHandled({ callId: id }), session)
    this.connect(call)
  }

  reject(id: bigint, user: number, session: Session): void {
    const call = this.find(id, user)
    // Taken before anything is removed, since leave changes the map.
    const own = [...call.devices.values()].filter((device) => device.user === user)
    // He talks on another device: this one hadn't heard of it, and rang on.
    if (own.some((device) => device.hasAnswered && device.session !== session)) {
      for (const device of own) if (device.session === session) this.leave(call, device)
      return
    }
    this.tellUser(user, update.CallHandled({ callId: id }), session)
    // He is removed before his devices leave, because leaving may end the call, and end() tells
    // everyone still ringing that it is handled. He would hear it twice.
    call.ringing.delete(user)
    for (const device of own) this.leave(call, device)
    // In a group the call rings on for the others. If a device's leaving has ended it already,
    // end() returns at once.
    if (call.ringing.size === 0) this.end(call)
  }

  // ---- The bus ------------------------------------------------------------------------------------------------------------

  private onBus(bus: string, user: number): Call {
    for (const call of this.calls.values()) if (call.bus === bus && (call.caller === user || call.ringing.has(user))) return call
    return refuse('BUS_NOT_FOUND')
  }

  private deviceOf(call: Call, session: Session): Device {
    for (const device of call.devices.values()) if (device.session === session) return device
    return refuse('BUS_NOT_JOINED')
  }

  join(bus: string, user: number, session: Session, timeout: number): bigint {
    return this.enter(this.onBus(bus, user), user, session, timeout).id
  }

  private enter(call: Call, user: number, session: Session, timeout: number): Device {
    const until = this.service().now() + Math.min(timeout, LONGEST)
    const device: Device = { id: randomLong(), user, session, until, hasAnswered: false }
    const joined = update.EventBusDeviceConnected({ id: call.bus, userId: user, deviceId: device.id })
    // The others are told before the newcomer is added, so it gets no notice of itself.
    tellWeakly(
      this.service(),
      [...call.devices.values()].map((other) => other.session),
      joined,
    )
    call.devices.set(device.id, device)
    // The greeting carries the master's id as its sender, and that is how a device learns where to
    // send its introduction.
    this.signal(call, device, AdvertiseMaster({ iceServers: this.iceServers.map((url) => ICEServer({ url })) }))
    return device
  }

  keepAlive(bus: string, user: number, session: Session, timeout: number): void {
    const call = this.onBus(bus, user)
    const device = this.deviceOf(call, session)
    // A moment is how clients say that they leave.
    if (timeout <= 1) this.leave(call, device)
    else device.until = this.service().now() + Math.min(timeout, LONGEST)
  }

  post(bus: string, user: number, session: Session, destinations: readonly bigint[], message: Uint8Array): void {
    const call = this.onBus(bus, user)
    // Looked up before the loop, so a session that hasn't joined is refused before anything is
    // delivered.
    const sender = this.deviceOf(call, session)
    for (const id of destinations) {
      // A destination that has left in the meantime is skipped without an error.
      const to = call.devices.get(id)
      if (id === call.master) this.hear(call, sender, message)
      else if (to) this.deliver(call, to, message, sender)
    }
  }

  private deliver(call: Call, to: Device, message: Uint8Array, sender?: Device): void {
    // Without a sender the message comes from the coordinator: no user, and the master's id as the
    // device.
    const change = update.EventBusMessage({ id: call.bus, senderId: sender?.user, senderDeviceId: sender?.id ?? call.master, message })
    tellWeakly(this.service(), [to.session], change)
  }

  private leave(call: Call, device: Device): void {
    call.devices.delete(device.id)
    for (const pair of [...call.links.keys()]) if (pair.includes(`${device.id}`)) call.links.delete(pair)
    const left = update.EventBusDeviceDisconnected({ id: call.bus, userId: device.user, deviceId: device.id })
    tellWeakly(
      this.service(),
      [...call.devices.values()].map((other) => other.session),
      left,
    )
    const active = [...call.devices.values()].filter((other) => other.hasAnswered)
    // An answered call needs two active devices: when one of two hangs up, it ends. Before an
    // answer the caller alone is enough, so a ringing device may join and leave without ending it.
    if (active.length === 0 || (call.answered !== undefined && active.length < 2)) this.end(call)
  }

  private end(call: Call): void {
    // Deleting first makes a second call to end() do nothing, so the notices and the line in the
    // chat come once.
    if (!this.calls.delete(call.id)) return
    const service = this.service()
    tellWeakly(
      service,
      [...call.devices.values()].map((device) => device.session),
      update.EventBusDisposed({ id: call.bus }),
    )
    // Whoever still rings without having come to the bus.
    for (const user of call.ringing) this.tellUser(user, update.CallHandled({ callId: call.id }))
    // Calls in group chats leave no line.
    if (call.chat[0] === 'g') return
    // Two have called each other at once, and talk in the other call.
    if (call.answered === undefined && [...this.calls.values()].some(({ chat }) => chat === call.chat)) return
    // An answer 20,400 milliseconds ago gives a duration of 20 seconds.
    const ext =
      call.answered === undefined
        ? ServiceExPhoneMissed({})
        : ServiceExPhoneCall({ duration: Math.round((service.now() - call.answered) / 1000) })
    post(service, call.chat, {
      sender: call.caller,
      content: ServiceMessage({ text: call.answered === undefined ? 'Missed call' : 'Call', ext }),
    })
  }

  /** Lets go of devices that fell silent. */
  tick(): void {
    const service = this.service()
    // Gathered into a list first, because leaving removes devices and calls from the very maps
    // read here.
    const silent = [...this.calls.values()].flatMap((call) =>
      [...call.devices.values()].filter((device) => device.until <= service.now()).map((device) => ({ call, device })),
    )
    if (silent.length === 0) return
    carryOut(service, () => {
      // The first silent device may end the call for the second one as well, which then has
      // nothing left to leave.
      for (const { call, device } of silent) if (this.calls.has(call.id)) this.leave(call, device)
    })
  }

  // ---- The coordinator ------------------------------------------------------------------------------------------------------

  private signal(call: Call, to: Device, signal: WebRtcSignalUnion): void {
    this.deliver(call, to, writeSignal(signal))
  }

  private hear(call: Call, sender: Device, message: Uint8Array): void {
    const said = heard(message)
    if (said?.$ === 'AdvertiseSelf') {
      // An introduction without settings still gets an object, since connect takes missing
      // settings to mean that the device hasn't introduced itself.
      sender.settings = said.peerSettings ?? { $: 'PeerSettings' }
      this.connect(call)
    } else if (said?.$ === 'OnRenegotiationNeeded') {
      const other = call.devices.get(said.device)
      // Both sides may ask at once; the second one speaks of a session that is over.
      if (!other || call.links.get(linkOf(sender, other)) !== said.sessionId) return
      // Both sides close the old session before link() announces its successor, each being told
      // the id of the other device.
      for (const [to, about] of [
        [sender, other],
        [other, sender],
      ] as const)
        this.signal(call, to, CloseSession({ device: about.id, sessionId: said.sessionId }))
      // The one who asked makes the new offer. The old link is still in the map, so link()
      // replaces its session without enabling the connection again.
      this.link(call, sender, other)
    }
  }

  /** Brings together all who have answered and introduced themselves. */
  private connect(call: Call): void {
    const ready = [...call.devices.values()].filter((device) => device.hasAnswered && device.settings)
    for (const [at, one] of ready.entries()) {
      // Each pair comes up once: with three devices ready, the first meets the second and third,
      // then the second meets the third. Pairs already linked keep their session, so connect can
      // run after every answer and introduction.
      for (const other of ready.slice(at + 1)) if (!call.links.has(linkOf(one, other))) this.link(call, one, other)
    }
  }

  private link(call: Call, offering: Device, other: Device): void {
    const sessionId = randomLong()
    // Has to be read before the new session is stored, or no link would count as new.
    const isNew = !call.links.has(linkOf(offering, other))
    call.links.set(linkOf(offering, other), sessionId)
    if (isNew) {
      this.signal(call, offering, EnableConnection({ device: other.id, sessionId }))
      this.signal(call, other, EnableConnection({ device: offering.id, sessionId }))
    }
    // One side alone is asked for an offer, and it gets the settings that the other gave of
    // itself.
    this.signal(call, offering, NeedOffer({ device: other.id, sessionId, peerSettings: other.settings }))
  }

  /**
   * The session left out is the device that acted itself, as when it answers and the user's other
   * devices have to stop ringing.
   */
  private tellUser(user: number, change: Parameters<typeof tellWeakly>[2], without?: Session): void {
    tellWeakly(
      this.service(),
      devicesOf(this.service(), user).filter((session) => session !== without),
      change,
    )
  }
}

/**
 * The smaller id goes first, so devices 5 and 9 share the key "5/9" whichever of them is named
 * first.
 */
const linkOf = (a: Device, b: Device): string => (a.id < b.id ? `${a.id}/${b.id}` : `${b.id}/${a.id}`)
