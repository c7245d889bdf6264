// Keeps the engine's timers while its window is hidden. `{ id, ms }` arms one, `{ id }` calls it off; a timer that is due answers its id.

const armed = new Map<number, ReturnType<typeof setTimeout>>()

self.onmessage = ({ data }: MessageEvent<{ id: number; ms?: number }>) => {
  clearTimeout(armed.get(data.id))
  armed.delete(data.id)
  if (data.ms === undefined) return
  const fire = () => {
    armed.delete(data.id)
    self.postMessage(data.id)
  }
  armed.set(data.id, setTimeout(fire, data.ms))
}
self.postMessage('ready')

export {}
