/*
 * Measures the cost of a connection from the inside out: the bare ciphers beside OpenSSL, then
 * sealing and opening both layers, then whole requests to a gateway on this machine beside a plain
 * WebSocket echo. The first two parts are synchronous and finish before the loopback begins, so
 * they don't slow each other down. Each part warms its JavaScript up before it counts.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { WebSocket, WebSocketServer } from 'ws'
import { kuznyechik } from '../../engine/runtime/crypto/cipher-box'
import { streebog256 } from '../../engine/runtime/crypto/streebog'
import { openLayers, sealLayers, sessionCiphers } from '../../engine/runtime/crypto/transport-keys'
import { setLogHandler } from '../../engine/runtime/log'
import { ApiBroker } from '../../engine/runtime/net/broker'
import { parseEndpointUrl } from '../../engine/runtime/net/endpoints'
import type { OpenSocket } from '../../engine/runtime/net/socket'
import { memoryKey, noEvents, testNetwork } from '../../engine/runtime/net/test-network'
import { pageClock, pageTimers, secureRandom } from '../../engine/runtime/surroundings'
import { MemoryStorage } from '../../engine/runtime/test-surroundings'
import { encode, GetBrandConfigs } from '../../engine/schema'
import { memoryKeys, startTransport } from '../../gateway/transport'
import type { Row } from './row'

const MB = 1024 * 1024

/**
 * Three rounds warm up, then 20 rounds of 2 MB make 40 MB. With milliseconds below the line that
 * gives 40 × 1000: 400 ms are 100 MB/s.
 */
function speed(work: (data: Uint8Array) => unknown): number {
  const data = secureRandom(2 * MB)
  for (let n = 0; n < 3; n++) work(data)
  const start = performance.now()
  for (let n = 0; n < 20; n++) work(data)
  return 40_000 / (performance.now() - start)
}

/** The same work by OpenSSL's GOST engine, in MB a second; none where it isn't installed. */
function openssl(file: string, ...command: string[]): number | null {
  // The start of the process counts too; 200 MB of input keep its share small. The number is 200 ×
  // 1000 over milliseconds, so 2 seconds are 100 MB/s.
  const start = performance.now()
  const [name = '', ...others] = command
  // The file comes last, which is why the enc commands end in -in, while dgst takes it as a plain
  // argument.
  const { status } = spawnSync('openssl', [name, '-engine', 'gost', ...others, file], { stdio: 'ignore' })
  return status === 0 ? 200_000 / (performance.now() - start) : null
}

function ciphers(): Row[] {
  const folder = mkdtempSync(path.join(tmpdir(), 'bench-'))
  const file = path.join(folder, 'zeros')
  writeFileSync(file, new Uint8Array(200 * MB))
  const key = secureRandom(32)
  const iv = secureRandom(16)
  const cipher = kuznyechik(key)
  const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex')
  // Without padding the input must be whole blocks of 16 bytes, which 200 MB are. It also lets -d
  // run over the same file of zeros, though nobody encrypted it.
  const enc = ['enc', '-kuznyechik-cbc', '-nopad', '-bufsize', `${MB}`, '-K', hex(key), '-iv', hex(iv)]
  const rows = (
    [
      ['Kuznyechik-CBC, encrypt', speed((data) => cipher.encrypt(iv, data)), openssl(file, ...enc, '-in')],
      ['Kuznyechik-CBC, decrypt', speed((data) => cipher.decrypt(iv, data)), openssl(file, ...enc, '-d', '-in')],
      ['Streebog-256', speed((data) => streebog256(data)), openssl(file, 'dgst', '-md_gost12_256')],
    ] as const
  ).map(([name, ours, theirs]) => ({
    name,
    value: `${ours.toFixed(0)} MB/s`,
    beside: theirs === null ? "OpenSSL's GOST engine isn't installed" : `${theirs.toFixed(0)} MB/s by OpenSSL's GOST engine`,
  }))
  rmSync(folder, { recursive: true })
  return rows
}

function bothLayers(): Row[] {
  const masterKey = secureRandom(256)
  // Both ends derive their ciphers from one master key, so that what the client seals the server
  // can open.
  const [client, server] = [sessionCiphers(masterKey, 'client'), sessionCiphers(masterKey, 'server')]
  return ([200, 2048, 2_000_000] as const).map((size) => {
    const data = secureRandom(size)
    const times = size >= MB ? 10 : 2000
    let [seal, open] = [0, 0]
    // The turns below zero warm up, and their sums are thrown away at n = 0: 200 of them before
    // 2000 counted ones, or a single one before 10. Sealing and opening get the same n.
    for (let n = -times / 10; n < times; n++) {
      if (n === 0) [seal, open] = [0, 0]
      const start = performance.now()
      const sealed = sealLayers(client.outgoing, n, data, secureRandom)
      const between = performance.now()
      openLayers(server.incoming, n, sealed)
      seal += between - start
      open += performance.now() - between
    }
    const each = (ms: number) => `${(ms / times).toFixed(ms / times < 1 ? 2 : 0)} ms`
    return { name: `Both layers, ${size >= MB ? '2 MB' : `${size} bytes`}`, value: `seal ${each(seal)}, open ${each(open)}` }
  })
}

/** One after the other, as a person's clicks come. */
async function roundTrips(ask: () => Promise<unknown>): Promise<string> {
  // 500 unmeasured trips come first. The rate is taken over the whole loop and the median from the
  // single trips, so a few long pauses lower the rate but hardly touch the median.
  const times: number[] = []
  for (let n = 0; n < 500; n++) await ask()
  const start = performance.now()
  for (let n = 0; n < 3000; n++) {
    const asked = performance.now()
    await ask()
    times.push(performance.now() - asked)
  }
  const median = times.sort((a, b) => a - b)[1500]!
  return `${((3000 * 1000) / (performance.now() - start)).toFixed(0)} a second, median ${median.toFixed(2)} ms`
}

/**
 * Fits a ws socket to what the network code expects. An error and a close are both reported as
 * closed(), and terminate() ends the socket without waiting for the other side's closing
 * handshake.
 */
const openSocket: OpenSocket = (address, events) => {
  const socket = new WebSocket(address)
  socket.on('open', () => events.opened())
  socket.on('message', (data: Buffer) => events.received(new Uint8Array(data)))
  socket.on('close', () => events.closed())
  socket.on('error', () => events.closed())
  return { send: (bytes) => socket.send(bytes), close: () => socket.terminate() }
}

async function loopback(): Promise<Row[]> {
  setLogHandler(() => {})
  const { answer } = GetBrandConfigs
  // Encoded once, so that the time is spent on the way there and back and not on making an answer.
  const reply = { header: answer.header, body: encode(answer, answer({ jsConfig: 'x'.repeat(100) })) }
  const gateway = await startTransport({ keys: memoryKeys(), events: { request: async () => reply } })
  const surroundings = { storage: new MemoryStorage(), clock: pageClock, timers: pageTimers(), random: secureRandom }
  const network = testNetwork({ ...gateway, openSocket }, surroundings)
  network.endpoints.list = [parseEndpointUrl(gateway.url.replace('http', 'ws'))]
  const broker = new ApiBroker(network, memoryKey(), noEvents)
  broker.start()
  const requests = await roundTrips(() => broker.request(GetBrandConfigs({ appId: 1 })))
  broker.stop()
  await gateway.close()
  setLogHandler(null)

  // The floor to compare with: the same library and machine, without encryption, broker or
  // compression.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false })
  server.on('connection', (socket) => socket.on('message', (data) => socket.send(data)))
  // The port that the system chose can be read only once the server is listening.
  await new Promise((resolve) => server.on('listening', resolve))
  const socket = new WebSocket(`ws://127.0.0.1:${(server.address() as { port: number }).port}`)
  await new Promise((resolve) => socket.on('open', resolve))
  // As long as a request's frame is with all that surrounds it.
  const bytes = new Uint8Array(300)
  const echo = await roundTrips(
    () =>
      new Promise((resolve) => {
        // Listening starts before the send. As one trip ends before the next begins, the next
        // message is the answer to this one.
        socket.once('message', resolve)
        socket.send(bytes)
      }),
  )
  socket.terminate()
  server.close()
  return [{ name: 'Requests over loopback', value: requests, beside: `bare WebSocket echo: ${echo}` }]
}

export const rows = async (): Promise<Row[]> => [...ciphers(), ...bothLayers(), ...(await loopback())]
