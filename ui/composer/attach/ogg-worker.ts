import { BlobSource, BufferTarget, Conversion, Input, MP4, OGG, OggOutputFormat, Output, WEBM } from 'mediabunny'

export interface OggVoice {
  data: ArrayBuffer
  /** In seconds. */
  duration: number
}

/**
 * Browsers record into containers of their own choice; a voice note travels as Ogg Opus with one channel. Sound that is Opus already
 * is only packed anew, all other is encoded by the browser.
 */
async function toOgg(recording: Blob): Promise<OggVoice> {
  const input = new Input({ formats: [WEBM, MP4, OGG], source: new BlobSource(recording) })
  const target = new BufferTarget()
  const output = new Output({ format: new OggOutputFormat(), target })
  const conversion = await Conversion.init({ input, output, video: { discard: true }, audio: { codec: 'opus', numberOfChannels: 1 } })
  if (!conversion.isValid) throw new Error('The recording can not be turned into Ogg Opus here')
  await conversion.execute()
  return { data: target.buffer!, duration: await input.computeDuration() }
}

addEventListener('message', ({ data }: MessageEvent<Blob>) => {
  toOgg(data).then(
    (voice) => postMessage(voice, { transfer: [voice.data] }),
    (error: unknown) => postMessage({ error: String(error) }),
  )
})
