import type { ICEServer } from '../../schema'

/** The part of a peer connection that calls use. Tests bring their own. */
export type MediaConnection = Pick<
  RTCPeerConnection,
  | 'addTrack'
  | 'createOffer'
  | 'createAnswer'
  | 'setLocalDescription'
  | 'setRemoteDescription'
  | 'addIceCandidate'
  | 'close'
  | 'connectionState'
  | 'onicecandidate'
  | 'ontrack'
  | 'onconnectionstatechange'
>

/** Microphone, camera, connections and loudspeaker. */
export interface CallMedia {
  /** Fails when there is no microphone or the user doesn't allow it. */
  capture(withVideo: boolean): Promise<MediaStream>
  connect(iceServers: readonly ICEServer[]): MediaConnection
  /** Lets a stream be heard until the result is called. */
  play(stream: MediaStream): () => void
}

export function pageMedia(): CallMedia {
  return {
    async capture(withVideo) {
      const { mediaDevices } = navigator
      if (!withVideo) return mediaDevices.getUserMedia({ audio: true })
      // Somebody without a camera can still talk.
      return mediaDevices.getUserMedia({ audio: true, video: true }).catch(() => mediaDevices.getUserMedia({ audio: true }))
    },
    connect: (iceServers) =>
      new RTCPeerConnection({
        iceServers: iceServers.map(({ url, username, credential }) => ({
          urls: url,
          ...((username ?? credential) !== undefined && { username: username ?? '', credential: credential ?? '' }),
        })),
      }),
    play(stream) {
      const player = new Audio()
      player.srcObject = stream
      player.play().catch((failure) => console.warn(failure))
      return () => {
        player.pause()
        player.srcObject = null
      }
    },
  }
}

export function stopStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}
