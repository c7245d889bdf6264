import type { OggVoice } from './ogg-worker'

export interface Voice {
  file: File
  /** In seconds. */
  duration: number
}

export interface Recording {
  /** Ends it and gives the microphone back. Null for one that was hardly begun. */
  finish(): Promise<Voice | null>
  cancel(): void
}

/** The name that the service knows voice notes by. */
const NAME = 'voice.opus'
const SHORTEST = 0.5
const FORMATS = ['audio/ogg;codecs=opus', 'audio/webm;codecs=opus', 'audio/mp4;codecs=opus', 'audio/mp4']

export const canRecord = (): boolean => Boolean(navigator.mediaDevices) && typeof MediaRecorder === 'function'

/** Whether the device has anything to record with. Browsers list a microphone without its name before it is allowed. */
export async function hasMicrophone(): Promise<boolean> {
  const devices = await navigator.mediaDevices?.enumerateDevices?.()
  return !devices || devices.some(({ kind }) => kind === 'audioinput')
}

/** Opens the microphone and records until told otherwise. Rejects when the person or the device refuses. */
export async function startRecording(): Promise<Recording> {
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: { channelCount: 1, echoCancellation: false, autoGainControl: false, noiseSuppression: false },
  })
  const packer = startPacker()
  const close = () => {
    for (const track of stream.getTracks()) track.stop()
    packer.close()
  }
  try {
    const mimeType = FORMATS.find((format) => MediaRecorder.isTypeSupported(format))
    const recorder = new MediaRecorder(stream, { ...(mimeType && { mimeType }), audioBitsPerSecond: 32_000 })
    const pieces: Blob[] = []
    recorder.ondataavailable = ({ data }) => pieces.push(data)
    const ended = new Promise<void>((resolve) => {
      recorder.onstop = () => resolve()
    })
    const startedAt = performance.now()
    // Each second is handed over when it is there, so that a microphone pulled out takes none of them along.
    recorder.start(1000)
    const stop = () => {
      if (recorder.state !== 'inactive') recorder.stop()
    }
    return {
      async finish() {
        const length = (performance.now() - startedAt) / 1000
        stop()
        await ended
        for (const track of stream.getTracks()) track.stop()
        const voice = length < SHORTEST ? null : await pack(new Blob(pieces, { type: recorder.mimeType }), length, packer)
        packer.close()
        return voice
      },
      cancel() {
        stop()
        close()
      },
    }
  } catch (error) {
    close()
    throw error
  }
}

/** What can't be turned into a voice note is kept as it was recorded: nobody says everything a second time. */
async function pack(recording: Blob, length: number, packer: Packer): Promise<Voice> {
  try {
    const { data, duration } = await packer.toOgg(recording)
    return { file: new File([data], NAME, { type: 'audio/ogg' }), duration }
  } catch (error) {
    console.warn('A recording stays as the browser made it', error)
    const [type = ''] = recording.type.split(';')
    return { file: new File([recording], `voice.${type.split('/')[1]}`, { type }), duration: length }
  }
}

type Packer = ReturnType<typeof startPacker>

/** The background worker that packs a recording. It is fetched while the person speaks, so that the note is ready at once. */
function startPacker() {
  const worker = new Worker(new URL('./ogg-worker.ts', import.meta.url), { type: 'module' })
  const answer = new Promise<OggVoice>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<OggVoice | { error: string }>) =>
      'error' in data ? reject(new Error(data.error)) : resolve(data)
    worker.onerror = ({ message }) => reject(new Error(message || 'The worker could not be started'))
  })
  // It may fail long before anybody asks.
  answer.catch(() => {})
  return {
    toOgg(recording: Blob): Promise<OggVoice> {
      worker.postMessage(recording)
      return answer
    },
    close: () => worker.terminate(),
  }
}
