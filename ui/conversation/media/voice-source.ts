const OGG = /\.(opus|ogg|oga)(?=$|[?&])/i

/** What the browser plays of a recording. Where it doesn't know Ogg, the same sound is packed into a container that it does know. */
export async function voiceSource(url: string, name: string): Promise<string> {
  if (new Audio().canPlayType('audio/ogg; codecs="opus"') || !(OGG.test(name) || OGG.test(url))) return url
  const { BufferTarget, Conversion, Input, Mp4OutputFormat, OGG: ogg, Output, UrlSource } = await import('mediabunny')
  const target = new BufferTarget()
  const output = new Output({ format: new Mp4OutputFormat(), target })
  const conversion = await Conversion.init({ input: new Input({ formats: [ogg], source: new UrlSource(url) }), output })
  await conversion.execute()
  return URL.createObjectURL(new Blob([target.buffer!], { type: 'audio/mp4' }))
}
