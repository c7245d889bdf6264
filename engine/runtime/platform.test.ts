/*
 * Checks the runtime's dealings with the platform: picked files, block uploads, log lines, random
 * ids and timers. Outside parts are real where that is cheap, such as an HTTP server on the
 * loopback address, and otherwise replaced by hand-driven ones: a fixed list of random bytes, a
 * clock variable, a fake worker, a bare event target as the page. Replaced globals are put back
 * inside the test that replaced them, and the log handler after each test.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, it, vi } from 'vitest'
import { LocalFiles, readBlock } from './files'
import { HttpError, uploadBlock } from './http'
import { logError, logWarning, setLogHandler, TimingTrace } from './log'
import { nextRandomId } from './random'
import { makeSoon, pageTimers, secureRandom } from './surroundings'

afterEach(() => setLogHandler(null))

it('reads blocks of a picked file, and says when one cannot be read', async () => {
  const files = new LocalFiles(secureRandom)
  const file = new File(['0123456789'], 'a.txt')
  const address = files.register(file)
  expect(address).toMatch(/^file:\/\/[0-9a-f]{32}$/)
  expect(files.register(file)).not.toBe(address)
  expect(files.lookup(address)?.file).toBe(file)
  expect(files.lookup('file://other')).toBeNull()
  // Offset 3 and length 4 give bytes 3 to 6.
  expect(new TextDecoder().decode(await readBlock(file, 3, 4))).toBe('3456')
  // Bytes 8 to 11 are asked of a file of 10: the read must fail, not return the two bytes that
  // exist.
  await expect(readBlock(file, 8, 4)).rejects.toThrow('ends before')
})

it('uploads a block, or fails with the status', async () => {
  const seen: string[] = []
  const server = createServer((request, response) => {
    request.on('data', (data) => seen.push(`${request.method} ${request.headers['content-type']} ${data}`))
    // Answering only at the end of the request means that the body has been read in full, even for
    // a refusal.
    request.on('end', () => response.writeHead(request.url === '/ok' ? 201 : 403).end())
  })
  // Port 0 lets the system choose a free one, which is read back below.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const block = new TextEncoder().encode('block')
  try {
    await uploadBlock(fetch, `${base}/ok`, block)
    expect(seen).toEqual(['PUT application/octet-stream block'])
    await expect(uploadBlock(fetch, `${base}/no`, block)).rejects.toMatchObject({ status: 403 })
  } finally {
    // The callback of close waits until the connections have ended, and fetch may keep its own
    // open for reuse.
    server.closeAllConnections()
    await new Promise((done) => server.close(done))
  }
  // With the server gone there is no status to report, and 0 stands for that.
  await expect(uploadBlock(fetch, `${base}/gone`, block)).rejects.toEqual(new HttpError(0))
})

it('draws ids that are none of the reserved thousand', () => {
  // Read as signed big-endian numbers: 3 * 256 + 231 = 999 is the last reserved id and is drawn
  // again, all 255 is -1, and 3 * 256 + 232 = 1000 is the first allowed one. Two ids thus use up
  // three draws.
  const draws = [
    [0, 0, 0, 0, 0, 0, 3, 231],
    [255, 255, 255, 255, 255, 255, 255, 255],
    [0, 0, 0, 0, 0, 0, 3, 232],
  ]
  const random = () => Uint8Array.from(draws.shift()!)
  expect([nextRandomId(random), nextRandomId(random)]).toEqual([-1n, 1000n])
  // Web Crypto's getRandomValues fills at most 65,536 bytes a call, so a long request has to be
  // filled in pieces; a forgotten tail would be all zeros.
  expect(secureRandom(200_000).some((byte, index) => index > 190_000 && byte !== 0)).toBe(true)
})

it('writes log lines to the handler, failures with their frames, and never fails itself', () => {
  const lines: string[][] = []
  setLogHandler((...line) => {
    lines.push(line)
    if (line[0] === 'bad') throw new Error('handler')
  })
  logWarning('A', 'text')
  expect(() => logWarning('bad', 'x')).not.toThrow()
  const failure = new Error('what')
  // A fixed stack, since a real one differs by machine. The expected line has neither the error's
  // class nor the indentation.
  failure.stack = 'Error: what\n    at one\n    at two'
  logError('B', failure)
  let now = 0
  const trace = new TimingTrace('START', { steady: () => now })
  trace.section('a')
  // The start of the second section ends the first, after 12 - 0 ms. The second is never ended and
  // so logs nothing.
  now = 12
  trace.section('b')
  expect(lines).toEqual([
    ['A', 'w', 'text'],
    ['bad', 'w', 'x'],
    ['B', 'e', 'what\nat one\nat two\n'],
    ['START', 'd', 'a loaded in 12 ms'],
  ])
})

it('keeps time while the worker has not started, and leaves it to the worker from then on', async () => {
  const asked: unknown[] = []
  let worker!: { onmessage(event: { data: unknown }): void }
  class HangingWorker {
    onmessage = () => {}
    postMessage = (message: unknown) => asked.push(message)
    constructor() {
      worker = this
    }
  }
  vi.stubGlobal('Worker', HangingWorker)
  try {
    const timers = pageTimers()
    // The worker has not reported ready, so the timer must fire without it and nothing may be
    // posted to it.
    await new Promise<void>((done) => void timers.after(1, done))
    expect(asked).toEqual([])
    worker.onmessage({ data: 'ready' })
    // A real minute would outlast the test, so this can only end through the worker's answer,
    // which is the bare id.
    const fired = new Promise<void>((done) => void timers.after(60_000, done))
    expect(asked).toEqual([{ id: 1, ms: 60_000 }])
    worker.onmessage({ data: 1 })
    await fired
  } finally {
    vi.unstubAllGlobals()
  }
})

it('keeps time without a worker too', async () => {
  const timers = pageTimers()
  const seen: string[] = []
  const cancel = timers.after(1, () => seen.push('cancelled'))
  await new Promise<void>((done) => {
    timers.after(5, () => {
      seen.push('timer')
      done()
    })
    makeSoon()(() => seen.push('soon'))
    // Cancelled in the same turn that set it, so the 1 ms timer has no chance to fire first; the 5
    // ms one waits long enough to show that it stays silent.
    cancel()
  })
  expect(seen).toEqual(['soon', 'timer'])
})

it('does before a page goes what was asked in its last moment, step by step', async () => {
  const page = new EventTarget()
  // Without setImmediate, makeSoon must use what a page offers. The stubs are needed only during
  // that call: its listener stays on `page` afterwards.
  vi.stubGlobal('setImmediate', undefined)
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  const soon = makeSoon()
  vi.unstubAllGlobals()
  const done: string[] = []
  soon(() => {
    // Promise reactions of one step must run before the next step, even while the page is going.
    void Promise.resolve().then(() => done.push('whoever waited for it'))
    soon(() => done.push('the next'))
  })
  page.dispatchEvent(new Event('pagehide'))
  // No message, and no timer, comes in this time.
  for (let step = 0; step < 100; step++) await null
  expect(done).toEqual(['whoever waited for it', 'the next'])
})
