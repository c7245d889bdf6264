/*
 * Runs one call from ringing to its end, for the caller through place and for the person called
 * through ring and then answer. Messages from the bus arrive in onBusMessage, which hands them to
 * the RemoteDevice they concern or, if they come from the master, to obey; what the devices have
 * to say leaves through send and tellMaster. The tracks of both sides are written into the CallVM
 * for the screens. The call can end during any wait, so isOver is looked at again before a result
 * is used, and end takes effect once.
 */
import { type Peer, peerFromApi } from '../../model/peer'
import { asError, logDebug, logError, logWarning } from '../../runtime/log'
import * as api from '../../schema'
import type { Call as Request } from '../../schema/codec'
import { unionLine } from '../../schema/forms'
import { readSignal, writeSignal } from '../../schema/signals'
import type { Modules } from '../container/modules'
import { known, outPeer } from '../container/peers'
import { BUS_TIMEOUT_MS, Bus, type BusListener } from '../event-bus/bus'
import { CallVM } from './call-vm'
import { type CallMedia, stopStream } from './media'
import { OWN_SETTINGS } from './peer-connection'
import { type DeviceHost, RemoteDevice } from './remote-device'

const TAG = 'Call'

export interface CallEvents {
  /** The other side can be seen and heard. */
  onConnected(call: Call): void
  /** Told once. */
  onEnded(call: Call): void
}

/**
 * One call: its place on the service's bus, the own microphone, and the other devices. A participant that the service has chosen
 * coordinates them all; this client never does.
 */
export class Call implements BusListener, DeviceHost {
  id = 0n
  vm: CallVM | null = null
  isOver = false
  ownStream: MediaStream | null = null
  /**
   * Null until a master has advertised itself; meetMaster sets it and then lets the waiting
   * devices proceed.
   */
  iceServers: readonly api.ICEServer[] | null = null
  private bus: Bus | null = null
  private master: bigint | null = null
  /**
   * Signals for a master that isn't known yet, in the order they were made. meetMaster sends and
   * removes them.
   */
  private readonly forMaster: api.WebRtcSignalUnion[] = []
  private readonly devices = new Map<bigint, RemoteDevice>()
  /**
   * Also true from the start for a call placed here, which makes answer and decline do nothing on
   * it.
   */
  private isAnswered = false
  private isConnected = false
  private withVideo = false
  /**
   * True while startMedia waits for a stream, so that setVideoEnabled doesn't begin a second
   * capture beside it.
   */
  private isCapturing = false

  constructor(
    private readonly modules: Modules,
    readonly media: CallMedia,
    private readonly events: CallEvents,
  ) {}

  /** Ends when the others' devices ring. */
  async place(peer: Peer, withVideo: boolean): Promise<void> {
    const out = known(outPeer(this.modules, peer))
    this.isAnswered = true
    this.withVideo = withVideo
    // Nobody is rung by somebody who can't speak.
    await this.startMedia()
    // The person may have hung up while the microphone was being opened; without this check the
    // others would still be rung.
    this.checkNotOver()
    const timeout = BigInt(BUS_TIMEOUT_MS)
    const request = api.DoCall({ peer: out, timeout, isAudioOnlyCall: false, isVideoOnlyCall: false, isVideoPreferred: withVideo })
    // Sent later it would ring when nobody calls any more.
    const { callId, eventBusId } = await this.modules.api.request(request, BUS_TIMEOUT_MS)
    this.id = callId
    this.vm = new CallVM(peer, true, this.othersIn(peer))
    // startMedia ran before there was a vm, so its tracks reach the screens only now.
    this.showOwnTracks()
    this.bus = new Bus(this.modules, eventBusId, this)
    this.bus.startBus()
    // If end ran during the request, there was no bus yet for it to dispose. That is made up for
    // here, before the check below throws.
    if (this.isOver) this.bus.dispose()
    this.checkNotOver()
  }

  /** Ends when this device can be answered. */
  async ring(id: bigint): Promise<void> {
    this.id = id
    const { peer, eventBusId, isVideoPreferred } = await this.request(api.GetCallInfo({ callId: id }))
    if (!peer || eventBusId === undefined) throw new Error('The service tells nothing of this call')
    // Ended while the service was asked: no bus is joined, and vm stays null.
    if (this.isOver) return
    this.withVideo = isVideoPreferred ?? false
    this.vm = new CallVM(peerFromApi(peer), false, [])
    this.bus = new Bus(this.modules, eventBusId, this)
    await this.bus.joinBus()
  }

  answer(): void {
    if (this.isAnswered || this.isOver) return
    this.isAnswered = true
    this.vm?.state.change('CONNECTING')
    // Not waited for, and a failure is only noted. A missing microphone, on the other hand, ends
    // the call.
    this.request(api.JoinCall({ callId: this.id })).catch(noted)
    this.startMedia().catch((failure) => {
      logError(TAG, failure)
      this.end()
    })
  }

  decline(): void {
    if (this.isAnswered || this.isOver) return
    this.request(api.RejectCall({ callId: this.id })).catch(noted)
    this.end()
  }

  end(): void {
    if (this.isOver) return
    // Set before anything is closed, so that whatever calls back in meanwhile finds the call over,
    // and a second end returns above.
    this.isOver = true
    this.bus?.dispose()
    for (const device of this.devices.values()) device.close()
    this.devices.clear()
    if (this.ownStream) stopStream(this.ownStream)
    this.ownStream = null
    // With the stream gone and the devices cleared, this call and the next empty the track lists
    // on the screens.
    this.showOwnTracks()
    this.onTracksChanged()
    this.vm?.state.change('ENDED')
    this.events.onEnded(this)
  }

  setAudioEnabled(isEnabled: boolean): void {
    // Without a vm, or when the value is already the wanted one, nobody is told anything.
    if (!this.vm?.isAudioEnabled.change(isEnabled)) return
    this.showOwnTracks()
    for (const id of this.devices.keys()) this.tellMediaFlags(id)
  }

  /** The first time, a stream with a picture takes the place of the one without. */
  async setVideoEnabled(isEnabled: boolean): Promise<void> {
    if (this.withVideo === isEnabled || this.isOver) return
    this.withVideo = isEnabled
    // A function rather than a value, because startMedia replaces ownStream between the two times
    // it is asked.
    const hasCamera = () => (this.ownStream?.getVideoTracks().length ?? 0) > 0
    if (isEnabled && this.ownStream && !hasCamera() && !this.isCapturing) {
      await this.startMedia()
      // A capture that was asked for a picture can still come back with sound alone.
      if (!hasCamera()) this.withVideo = false
    }
    this.showOwnTracks()
    for (const id of this.devices.keys()) this.tellMediaFlags(id)
    // Thrown last, after the other devices have been told that there is no picture after all.
    if (isEnabled && !this.withVideo && !this.isOver) throw new Error('NO_CAMERA')
  }

  // ---- The bus

  onBusMessage(device: bigint, message: Uint8Array) {
    let signal: api.WebRtcSignalUnion
    try {
      signal = readSignal(message)
    } catch (failure) {
      // A message that can't be read is logged and dropped; the call goes on.
      return logError(TAG, failure)
    }
    logDebug(TAG, `Message Received: ${unionLine(api.WebRtcSignalUnion, signal)}`)
    switch (signal.$) {
      case 'AdvertiseMaster':
        return this.meetMaster(device, signal.iceServers)
      case 'Offer':
      case 'Answer':
      case 'Candidate':
        return this.device(device).take(signal)
      case 'MediaStreamsUpdated':
        // A flag that is left out counts as on.
        return this.device(device).setMediaFlags(signal.isAudioEnabled ?? true, signal.isVideoEnabled ?? true)
      default:
        // Whoever else is in the call must not decide whom this device talks to.
        if (device === this.master) this.obey(signal)
    }
  }

  onDeviceDisconnected(device: bigint): void {
    this.devices.get(device)?.close()
    this.devices.delete(device)
    this.onTracksChanged()
  }

  onEnded(): void {
    this.end()
  }

  private meetMaster(device: bigint, iceServers: readonly api.ICEServer[]): void {
    // The first device to advertise itself stays master for the whole call; later ones are
    // ignored.
    if (this.master !== null) return
    this.master = device
    this.iceServers = iceServers
    // This device introduces itself before the waiting signals follow. The devices proceed last,
    // when iceServers is set.
    this.send(device, api.AdvertiseSelf({ peerSettings: OWN_SETTINGS }))
    for (const signal of this.forMaster.splice(0)) this.send(device, signal)
    for (const other of this.devices.values()) other.proceed()
  }

  private obey(signal: api.WebRtcSignalUnion) {
    switch (signal.$) {
      case 'EnableConnection':
        return this.device(signal.device).enable()
      case 'NeedOffer':
        return this.device(signal.device).take(signal)
      case 'CloseSession':
        return this.device(signal.device).closeSession(signal.sessionId)
      case 'NeedDisconnect':
        return this.onDeviceDisconnected(signal.device)
      default:
    }
  }

  private device(id: bigint): RemoteDevice {
    const met = this.devices.get(id)
    if (met) return met
    const device = new RemoteDevice(id, this)
    this.devices.set(id, device)
    // setAudioEnabled and setVideoEnabled reach only devices that are in the map, so one that is
    // new learns the present flags here.
    this.tellMediaFlags(id)
    return device
  }

  // ---- What the devices need

  send(device: bigint, signal: api.WebRtcSignalUnion): void {
    logDebug(TAG, `Message Sent: ${unionLine(api.WebRtcSignalUnion, signal)}`)
    this.bus?.sendToDevice(device, writeSignal(signal))
  }

  tellMaster(signal: api.WebRtcSignalUnion): void {
    if (this.master === null) this.forMaster.push(signal)
    else this.send(this.master, signal)
  }

  onTracksChanged(): void {
    const devices = [...this.devices.values()]
    const tracks = devices.flatMap((device) => device.tracks)
    this.vm?.theirAudioTracks.change(tracks.filter(({ kind }) => kind === 'audio'))
    this.vm?.theirVideoTracks.change(tracks.filter(({ kind }) => kind === 'video'))
    // Runs at every change of tracks, but only the first active device makes the call IN_PROGRESS;
    // isConnected keeps the event to one.
    if (this.isConnected || this.isOver || !devices.some(({ isActive }) => isActive)) return
    this.isConnected = true
    this.vm?.state.change('IN_PROGRESS')
    this.events.onConnected(this)
  }

  onFailed(device: RemoteDevice, failure: unknown): void {
    // With devices A and B, a failure of A leaves the call alone while B is active, and ends it
    // when B isn't.
    logError(TAG, failure)
    // Others in the call may still be heard; alone with a device that can't be reached there is nothing to wait for.
    if ([...this.devices.values()].every((other) => other === device || !other.isActive)) this.end()
  }

  // ---- The own microphone and camera

  private checkNotOver(): void {
    if (this.isOver) throw new Error('The call has ended')
  }

  private async startMedia(): Promise<void> {
    this.isCapturing = true
    const stream = await this.media
      .capture(this.withVideo)
      .catch((failure) => {
        logWarning(TAG, `No microphone: ${asError(failure).message}`)
        throw new Error('NO_MICROPHONE', { cause: failure })
      })
      .finally(() => {
        this.isCapturing = false
      })
    // The stream came after end, which couldn't stop it; left alone, the microphone would stay
    // open.
    if (this.isOver) return stopStream(stream)
    const before = this.ownStream
    this.ownStream = stream
    this.showOwnTracks()
    for (const device of this.devices.values()) {
      // Where there was a stream, the devices may already be sending it and have to agree on the
      // new one. Without one they were still waiting for it. The old stream is stopped only after
      // that.
      if (before) device.renegotiate()
      else device.proceed()
    }
    if (before) stopStream(before)
  }

  private showOwnTracks(): void {
    const [audio, video] = [this.ownStream?.getAudioTracks() ?? [], this.ownStream?.getVideoTracks() ?? []]
    const isAudioEnabled = this.vm?.isAudioEnabled.get() ?? true
    for (const track of audio) track.enabled = isAudioEnabled
    // A disabled track stays captured and connected but carries no picture, so it can be switched
    // on again without a new capture.
    for (const track of video) track.enabled = this.withVideo
    this.vm?.ownAudioTracks.change(isAudioEnabled ? audio : [])
    this.vm?.ownVideoTracks.change(this.withVideo ? video : [])
    this.vm?.isVideoEnabled.change(this.withVideo)
  }

  private tellMediaFlags(device: bigint): void {
    const isAudioEnabled = this.vm?.isAudioEnabled.get() ?? true
    this.send(device, api.MediaStreamsUpdated({ isAudioEnabled, isVideoEnabled: this.withVideo }))
  }

  private othersIn({ peerType, peerId }: Peer): readonly number[] {
    // In a group it is everybody but this user: members 1, 2 and 3 with myUid 1 give 2 and 3. A
    // group that isn't known gives an empty list.
    if (peerType !== 'GROUP') return [peerId]
    const members = this.modules.groups.get(peerId)?.members ?? []
    return members.map(({ uid }) => uid).filter((uid) => uid !== this.modules.auth.myUid)
  }

  private request<A>(call: Request<A>): Promise<A> {
    return this.modules.api.request(call)
  }
}

/**
 * For requests whose failure changes nothing here: it leaves a warning, and the call takes its
 * course.
 */
const noted = (failure: unknown) => logWarning(TAG, asError(failure).message)
