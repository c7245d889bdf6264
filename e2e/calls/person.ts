// Runs in a page: one person's engine with the page's own microphone, sockets and connections.

import { userPeer } from '../../engine/model/peer'
import { configurationDefaults } from '../../engine/modules/container/configuration'
import { Modules } from '../../engine/modules/container/modules'
import { openPageSocket } from '../../engine/runtime/net/page-socket'
import { pageSurroundings } from '../../engine/runtime/surroundings'

/**
 * Plain strings throughout, because it comes into the page as JSON; the phone number becomes a
 * bigint only here.
 */
export interface Start {
  readonly endpoint: string
  readonly publicKey: string
  readonly phone: string
  readonly code: string
}

/**
 * One engine for each page. `logIn` sets it, so it must have finished before any other function
 * here is called.
 */
let modules: Modules
let call = 0n

export async function logIn({ endpoint, publicKey, phone, code }: Start): Promise<number> {
  modules = new Modules(
    {
      ...configurationDefaults,
      appId: 1,
      appName: 'Calls',
      appVersion: '1',
      deviceTitle: phone,
      deviceId: phone,
      timeZone: 'Etc/GMT',
      preferredLanguages: ['en'],
      gateways: [],
      endpoints: [endpoint],
      trustedKeys: [publicKey],
    },
    {
      surroundings: pageSurroundings(),
      openSocket: openPageSocket,
      fetchText: () => Promise.reject(new Error('The endpoint is known')),
      fetch: (...request) => fetch(...request),
      restart: () => {},
      calls: {
        // Tells the id both to the one who rings and to the one who is rung, who has no other way
        // to learn it. It is kept when the call ends, so that `state` can still say so.
        onCallStarted: (id) => {
          call = id
        },
        onCallEnded: () => {},
        startRingback: () => {},
        stopRingback: () => {},
        stopRingtone: () => {},
      },
    },
  )
  modules.start()
  // The code belongs to the login that this begins, so the order matters; the uid is known only
  // after both.
  await modules.auth.startPhoneAuth(BigInt(phone))
  await modules.auth.validateCode(code)
  return modules.auth.myUid
}

/**
 * The result is dropped, so nothing has to be carried out of the page.
 */
export const ring = async (uid: number): Promise<void> => void (await modules.calls.doCall(userPeer(uid)))
/**
 * Undefined as long as the engine knows no such call, as before the first one.
 */
export const state = (): string | undefined => modules.calls.getCall(call)?.state.get()
export const answer = (): void => modules.calls.answerCall(call)
export const hangUp = (): void => modules.calls.endCall(call)

/** How loud the other side is: 0 for silence, above 0.01 for anything that a person would hear. */
export async function loudness(): Promise<number> {
  const tracks = modules.calls.getCall(call)?.theirAudioTracks.get() ?? []
  if (tracks.length === 0) return 0
  const context = new AudioContext()
  // A context may begin suspended, and would then yield nothing but silence.
  await context.resume()
  const analyser = context.createAnalyser()
  // The analyser leads to no output: the sound is measured, not played.
  context.createMediaStreamSource(new MediaStream([...tracks])).connect(analyser)
  const samples = new Float32Array(analyser.fftSize)
  let loudest = 0
  // The test device beeps once a second.
  for (let look = 0; look < 60; look++) {
    // 60 looks with 25 ms between them take 1.5 s, longer than the pause between two beeps. Each
    // look covers 2048 samples, about 43 ms at 48 kHz, so no gap is left between them.
    await new Promise((done) => setTimeout(done, 25))
    analyser.getFloatTimeDomainData(samples)
    loudest = Math.max(loudest, ...samples.map(Math.abs))
  }
  // Each measurement opens a context of its own, and a browser has room for only so many.
  await context.close()
  return loudest
}

export const showFace = (isShown: boolean): Promise<void> => modules.calls.setVideoEnabled(call, isShown)

/** How wide the other side's picture is; 0 while there is none. */
export async function pictureWidth(): Promise<number> {
  const [track] = modules.calls.getCall(call)?.theirVideoTracks.get() ?? []
  if (!track) return 0
  const video = document.createElement('video')
  // Without sound a video may play though nobody has pressed anything.
  video.muted = true
  video.srcObject = new MediaStream([track])
  // `play` can wait without end for a track that brings no frames. After two seconds the width is
  // read anyway, and is 0 if nothing has come.
  await Promise.race([video.play(), new Promise((done) => setTimeout(done, 2000))])
  return video.videoWidth
}
