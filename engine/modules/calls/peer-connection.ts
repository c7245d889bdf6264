import { asError, logWarning } from '../../runtime/log'
import { Answer, Candidate, type NeedOffer, Offer, PeerSettings } from '../../schema'
import type { MediaConnection } from './media'
import { preferIsac } from './sdp'

/** What this client tells others of itself. */
export const OWN_SETTINGS = PeerSettings({ is3DESSupported: false, isMobile: false, canBeAudioRelay: false, canPreConnect: false })

/** What the two ends of a session say to each other, and the coordinator's word that this end begins. */
export type SessionSignal = NeedOffer | Offer | Answer | Candidate

export interface ConnectionEvents {
  send(signal: Offer | Answer | Candidate): void
  onNegotiated(): void
  onStream(stream: MediaStream): void
  /** The way between the devices broke down. */
  onLost(): void
  /** Nothing will come of this connection. */
  onFailed(failure: unknown): void
}

/** One session with another device: an offer, an answer, and the addresses at which both can be reached. */
export class PeerConnection {
  private stage: 'new' | 'offered' | 'negotiated' | 'closed' = 'new'
  private work: Promise<void> = Promise.resolve()
  private readonly earlyCandidates: Candidate[] = []

  constructor(
    readonly sessionId: bigint,
    private readonly media: MediaConnection,
    own: MediaStream,
    private readonly events: ConnectionEvents,
  ) {
    for (const track of own.getTracks()) media.addTrack(track, own)
    media.onicecandidate = ({ candidate }) => {
      // An empty one marks the end.
      if (this.stage === 'closed' || !candidate?.candidate) return
      events.send(Candidate({ sessionId, index: candidate.sdpMLineIndex ?? 0, id: candidate.sdpMid ?? '', sdp: candidate.candidate }))
    }
    media.ontrack = ({ streams: [stream] }) => {
      if (stream && this.stage !== 'closed') events.onStream(stream)
    }
    media.onconnectionstatechange = () => {
      if (media.connectionState === 'failed' && this.stage !== 'closed') events.onLost()
    }
  }

  /** Each signal waits until the one before it is done. */
  take(signal: SessionSignal): void {
    this.work = this.work.then(async () => {
      try {
        if (this.stage !== 'closed') await this.handle(signal)
      } catch (failure) {
        if (this.stage === 'closed') return
        this.close()
        this.events.onFailed(failure)
      }
    })
  }

  close(): void {
    if (this.stage === 'closed') return
    this.stage = 'closed'
    this.media.close()
  }

  private async handle(signal: SessionSignal): Promise<void> {
    const { sessionId, media } = this
    switch (signal.$) {
      case 'NeedOffer': {
        if (this.stage !== 'new') return
        const sdp = await this.describe(await media.createOffer({ offerToReceiveAudio: true, offerToReceiveVideo: true }))
        this.stage = 'offered'
        return this.events.send(Offer({ sessionId, sdp, ownPeerSettings: OWN_SETTINGS }))
      }
      case 'Offer': {
        if (this.stage !== 'new') return
        await media.setRemoteDescription({ type: 'offer', sdp: signal.sdp })
        const sdp = await this.describe(await media.createAnswer())
        this.events.send(Answer({ sessionId, sdp }))
        return this.negotiated()
      }
      case 'Answer':
        if (this.stage !== 'offered') return
        await media.setRemoteDescription({ type: 'answer', sdp: signal.sdp })
        return this.negotiated()
      case 'Candidate':
        if (this.stage === 'negotiated') await this.reach(signal)
        else this.earlyCandidates.push(signal)
    }
  }

  /** Sets the own description; comes to the text that the other side is sent. */
  private async describe({ type, sdp }: RTCSessionDescriptionInit): Promise<string> {
    const text = preferIsac(sdp ?? '')
    await this.media.setLocalDescription({ type, sdp: text })
    return text
  }

  private async negotiated(): Promise<void> {
    this.stage = 'negotiated'
    this.events.onNegotiated()
    for (const candidate of this.earlyCandidates.splice(0)) await this.reach(candidate)
  }

  /** One address of many: the others may do. */
  private async reach({ index, id, sdp }: Candidate): Promise<void> {
    const candidate = { candidate: sdp, sdpMLineIndex: index, sdpMid: id || null }
    await this.media.addIceCandidate(candidate).catch((failure) => logWarning('Calls', `Address refused: ${asError(failure).message}`))
  }
}
