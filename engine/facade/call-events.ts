import type { CallEvent } from '../../api'
import { longText } from '../../api/exact-json'
import type { CallProvider } from '../modules/calls/calls-module'

export type Tone = 'ringback' | 'ringtone'
/** Sounds until what it gives is called. */
export type PlayTone = (tone: Tone) => () => void

type Listener = (name: 'calls', event: CallEvent) => void

/** Tells the interface of calls, and lets them be heard. */
export class CallEvents implements CallProvider {
  private readonly listeners = new Set<Listener>()
  private readonly sounding = new Map<Tone, () => void>()

  constructor(
    private readonly isOutgoing: (callId: bigint) => boolean,
    private readonly play: PlayTone | undefined,
  ) {}

  listen(listener: Listener): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  onCallStarted(callId: bigint): void {
    this.tell({ id: longText(callId), type: 'started' })
    if (!this.isOutgoing(callId)) this.start('ringtone')
  }
  onCallEnded(callId: bigint): void {
    this.tell({ id: longText(callId), type: 'ended' })
    this.stop('ringtone')
  }
  startRingback = (): void => this.start('ringback')
  stopRingback = (): void => this.stop('ringback')
  stopRingtone = (): void => this.stop('ringtone')

  private tell(event: CallEvent): void {
    for (const listener of [...this.listeners]) listener('calls', event)
  }

  private start(tone: Tone): void {
    this.stop(tone)
    // Nothing rings where no screen would let anybody answer.
    if (this.play && this.listeners.size > 0) this.sounding.set(tone, this.play(tone))
  }
  private stop(tone: Tone): void {
    this.sounding.get(tone)?.()
    this.sounding.delete(tone)
  }
}

/** Hertz, and the seconds of each round with their sound on. */
const tones = {
  ringback: { hertz: [425], every: 5, on: [[0, 1]] },
  ringtone: {
    hertz: [660, 880],
    every: 3,
    on: [
      [0, 0.4],
      [0.6, 1],
    ],
  },
} as const

/** The tones are made, not recorded. Silent where the browser wants a click first. */
export const playToneInPage: PlayTone = (tone) => {
  const { hertz, every, on } = tones[tone]
  const audio = new AudioContext()
  const volume = audio.createGain()
  volume.gain.value = 0
  volume.connect(audio.destination)
  for (const frequency of hertz) {
    const oscillator = new OscillatorNode(audio, { frequency })
    oscillator.connect(volume)
    oscillator.start()
  }
  const round = () => {
    for (const [from, to] of on) {
      volume.gain.setTargetAtTime(0.1, audio.currentTime + from, 0.01)
      volume.gain.setTargetAtTime(0, audio.currentTime + to, 0.01)
    }
  }
  round()
  const timer = setInterval(round, every * 1000)
  return () => {
    clearInterval(timer)
    void audio.close()
  }
}
