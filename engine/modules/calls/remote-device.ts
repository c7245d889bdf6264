import type { Answer, Candidate, ICEServer, NegotinationSuccessful, Offer, OnRenegotiationNeeded } from '../../schema'
import * as api from '../../schema'
import type { CallMedia } from './media'
import { PeerConnection, type SessionSignal } from './peer-connection'

/** The call that a device belongs to. */
export interface DeviceHost {
  readonly media: CallMedia
  /** Null until the user has answered and let the microphone be used. */
  readonly ownStream: MediaStream | null
  /** Null until the coordinator has told them. */
  readonly iceServers: readonly ICEServer[] | null
  send(device: bigint, signal: Offer | Answer | Candidate): void
  tellMaster(signal: NegotinationSuccessful | OnRenegotiationNeeded): void
  /** What is seen and heard of this device is different. */
  onTracksChanged(): void
  onFailed(device: RemoteDevice, failure: unknown): void
}

/** Another device in the call, and the connection to it: one session at a time, as the coordinator says. */
export class RemoteDevice {
  private isEnabled = false
  private hasAudio = true
  private hasVideo = true
  private connection: PeerConnection | null = null
  private stream: MediaStream | null = null
  private silence = () => {}
  private readonly closedSessions = new Set<bigint>()
  /** What can't be handled yet, by session; the oldest first. */
  private readonly waiting = new Map<bigint, SessionSignal[]>()

  constructor(
    private readonly id: bigint,
    private readonly host: DeviceHost,
  ) {}

  /** Seen and heard: the coordinator has let this device in, and its stream is there. */
  get isActive(): boolean {
    return this.isEnabled && this.stream !== null
  }

  /** What this device shows and says at the moment. */
  get tracks(): MediaStreamTrack[] {
    return this.isActive ? this.stream!.getTracks().filter((track) => (track.kind === 'audio' ? this.hasAudio : this.hasVideo)) : []
  }

  enable(): void {
    this.isEnabled = true
    this.proceed()
    this.showTracks()
  }

  setMediaFlags(hasAudio: boolean, hasVideo: boolean): void {
    this.hasAudio = hasAudio
    this.hasVideo = hasVideo
    this.showTracks()
  }

  take(signal: SessionSignal): void {
    const { sessionId } = signal
    if (this.closedSessions.has(sessionId)) return
    this.waiting.set(sessionId, [...(this.waiting.get(sessionId) ?? []), signal])
    this.proceed()
  }

  /** Ends a session for good. The next one gets a connection of its own. */
  closeSession(sessionId: bigint): void {
    this.closedSessions.add(sessionId)
    this.waiting.delete(sessionId)
    if (this.connection?.sessionId === sessionId) this.disconnect()
    this.proceed()
  }

  /** The own stream is another one: the next session takes it along. */
  renegotiate(): void {
    if (this.connection) this.host.tellMaster(api.OnRenegotiationNeeded({ device: this.id, sessionId: this.connection.sessionId }))
  }

  /** Goes on when something it waited for is there. Nobody gets the own voice before the coordinator has let him in. */
  proceed(): void {
    const { ownStream, iceServers, media } = this.host
    if (!ownStream || !iceServers || !this.isEnabled) return
    const [next] = this.waiting.keys()
    if (next === undefined) return
    this.connection ??= this.connect(next, media.connect(iceServers), ownStream)
    const { sessionId } = this.connection
    const signals = this.waiting.get(sessionId) ?? []
    this.waiting.delete(sessionId)
    for (const signal of signals) this.connection.take(signal)
  }

  close(): void {
    this.disconnect()
    this.silence()
    this.stream = null
  }

  private connect(sessionId: bigint, media: ReturnType<CallMedia['connect']>, ownStream: MediaStream): PeerConnection {
    const session = { device: this.id, sessionId }
    return new PeerConnection(sessionId, media, ownStream, {
      send: (signal) => this.host.send(this.id, signal),
      onNegotiated: () => this.host.tellMaster(api.NegotinationSuccessful(session)),
      // The coordinator closes this session and begins another.
      onLost: () => this.host.tellMaster(api.OnRenegotiationNeeded(session)),
      onFailed: (failure) => this.host.onFailed(this, failure),
      onStream: (stream) => {
        if (stream !== this.stream) {
          this.silence()
          this.silence = this.host.media.play(stream)
        }
        this.stream = stream
        this.showTracks()
      },
    })
  }

  private disconnect(): void {
    this.connection?.close()
    this.connection = null
  }

  private showTracks(): void {
    const shown = new Set(this.tracks)
    for (const track of this.stream?.getTracks() ?? []) track.enabled = shown.has(track)
    this.host.onTracksChanged()
  }
}
