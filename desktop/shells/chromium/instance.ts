import { mkdir, rm } from 'node:fs/promises'
import net from 'node:net'
import path from 'node:path'

const MOST_TEXT = 10_000

/** True when this is the only running instance; otherwise the running one has heard `said`. */
export async function claim(folder: string, said: string, onStart: (said: string) => void): Promise<boolean> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const socket = path.join(folder, 'instance')
  const server = net.createServer((client) => {
    let text = ''
    client.setEncoding('utf8')
    client.on('data', (part) => {
      text += part
      if (text.length > MOST_TEXT) client.destroy()
    })
    client.on('end', () => onStart(text))
    client.on('error', (error) => console.warn('A second start broke off:', error))
  })
  const listen = () =>
    new Promise<boolean>((done, fail) => {
      server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? done(false) : fail(error)))
      server.listen(socket, () => done(true))
    })
  const tell = () =>
    new Promise<boolean>((done) => {
      const client = net.connect(socket, () => client.end(said, () => done(true)))
      client.on('error', () => done(false))
    })
  if (await listen()) return true
  if (await tell()) return false
  // What stands there was left by an instance that ended without a word.
  await rm(socket, { force: true })
  return listen()
}
