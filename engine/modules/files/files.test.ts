/*
 * Runs uploads and file addresses through an engine that talks to a gateway started anew for each
 * test. The engine's `fetch` is wrapped, so the PUT of a block is noted in `puts` and may be
 * answered from `answers` instead of going out. Engine and gateway share one test clock, which the
 * tests move by hand to reach retries and the expiry of addresses, while real HTTP traffic is
 * awaited by polling. `upload` collects both what the requester is sent and what the bound
 * callback hears.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Gateway, startGateway } from '../../../gateway'
import { setLogHandler } from '../../runtime/log'
import { TestClock } from '../../runtime/test-surroundings'
import { GetFileUploadPartUrl, GetFileUrls } from '../../schema'
import { TestEngine } from '../test-engine'
import { BLOCK } from './upload'
import type { UploadCallback, UploadResult } from './upload-manager'

let clock: TestClock
let gateway: Gateway
let engine: TestEngine
/** What the next PUTs are answered with instead of being sent. */
let answers: (number | 'lost')[]
let puts: string[]

const http: typeof fetch = async (url, options) => {
  if (options?.method === 'PUT') {
    // The leading slash leaves index 0 empty, so index 3 is the third path segment, the block's
    // number. Failed attempts are noted too.
    puts.push(new URL(String(url)).pathname.split('/')[3]!)
    const answer = answers.shift()
    if (answer === 'lost') throw new TypeError('Failed to fetch')
    if (answer) return new Response(null, { status: answer })
  }
  return fetch(url, options)
}

beforeEach(async () => {
  setLogHandler(() => {})
  clock = new TestClock()
  answers = []
  puts = []
  gateway = await startGateway({ clock, seed: 'small' })
  engine = await new TestEngine(gateway, { clock, platform: { fetch: http } }).logIn('09121111111')
})
afterEach(async () => {
  engine.stop()
  await gateway.close()
  setLogHandler(null)
})

const bytesOf = (size: number) => Uint8Array.from({ length: size }, (_, at) => (at * 31 + (at >> 8)) & 255)

function upload(rid: bigint, bytes: Uint8Array<ArrayBuffer>, name = 'گزارش.bin') {
  const { files } = engine.modules
  const states: string[] = []
  const callback: UploadCallback = {
    onNotUploading: () => states.push('stopped'),
    onUploading: (progress) => states.push(progress.toFixed(2)),
    onUploaded: () => states.push('done'),
  }
  const results: UploadResult[] = []
  files.requestUpload(rid, files.local.register(new File([bytes], name)), name, { send: (result) => results.push(result) })
  // Bound before the request, the callback would first hear `stopped`, as no such upload would be
  // queued yet.
  files.bindUpload(rid, callback)
  return { states, results }
}
/**
 * Polls in real time: the PUTs go out through the real `fetch`, which the test clock doesn't
 * drive.
 */
const soon = (check: () => void) => vi.waitFor(check, { interval: 5 })

describe('uploads', () => {
  test.each([
    ['an empty file', 0, 0],
    ['whole blocks', 2 * BLOCK, 2],
    ['a last block of one byte', 2 * BLOCK + 1, 3],
  ])('%s arrives as it was, and its address serves it', async (_name, size, blocks) => {
    const bytes = bytesOf(size)
    const { results, states } = upload(5000n, bytes)
    await soon(() => expect(results).toHaveLength(1))
    // Up to four blocks travel at once, so the PUTs may come in any order. An empty file has no
    // blocks and is only announced and committed.
    expect(puts.toSorted()).toEqual(Array.from({ length: blocks }, (_, block) => `${block}`))
    const [result] = results
    if (result?.type !== 'UploadCompleted') throw new Error('Not completed')
    expect(result.file).toMatchObject({ fileName: 'گزارش.bin', fileSize: size })
    // The requester is called directly but callbacks on a later turn, so `done` may still be on
    // its way.
    await clock.settle()
    expect(states.at(-1)).toBe('done')

    const { fileId, accessHash } = result.file.fileLocation
    const url = await engine.wait(engine.modules.files.urls.load(fileId, accessHash))
    const response = await fetch(url)
    expect(Buffer.from(await response.arrayBuffer()).equals(bytes)).toBe(true)
  })

  test('a lost connection or a service in trouble costs the block under way and no other', async () => {
    answers = [503, 'lost']
    const { results } = upload(5001n, bytesOf(9 * BLOCK))
    gateway.failNext('INTERNAL_ERROR', GetFileUploadPartUrl.header, 500)
    // Of the four blocks under way, one gets no address and two PUTs fail; these three wait 15 s.
    // The remaining sender carries the other six blocks: 2 + 6 = 8 PUTs.
    await soon(() => expect(puts).toHaveLength(8))
    gateway.cut()
    expect(results).toEqual([])
    await clock.pass(14_000)
    expect(puts).toHaveLength(8)
    await clock.pass(30_000)
    await soon(() => expect(results).toMatchObject([{ type: 'UploadCompleted' }]))
    // The three waiting blocks go out once more: 8 + 3 = 11 PUTs for 9 different blocks.
    expect(puts).toHaveLength(11)
    expect(new Set(puts).size).toBe(9)
  })

  test.each([
    ['a block is refused', () => void answers.push(403)],
    ['the address of a block is refused', () => gateway.failNext('UPLOAD_NOT_FOUND', GetFileUploadPartUrl.header, 404)],
  ])('ends when %s, lets the next one go on, and can be tried again', async (_name, spoil) => {
    // Neither refusal counts as passing trouble, so the upload ends at once; the clock needn't
    // move for a retry.
    spoil()
    const first = upload(5002n, bytesOf(BLOCK))
    const second = upload(5003n, bytesOf(10))
    // Both files are small, so the second starts only when the first has ended. The failed one
    // stays in the queue, stopped, and is passed by until it is resumed.
    await soon(() => expect(second.results).toMatchObject([{ type: 'UploadCompleted' }]))
    expect(first.results).toEqual([{ type: 'UploadFailed', rid: 5002n }])
    expect(first.states.at(-1)).toBe('stopped')
    engine.modules.files.resumeUpload(5002n)
    await soon(() => expect(first.results).toHaveLength(2))
    expect(first.results[1]).toMatchObject({ type: 'UploadCompleted', rid: 5002n })
  })

  test('small files pass a film on its way, and keep their own order', async () => {
    const { files } = engine.modules
    const order: bigint[] = []
    const film = 11 * 2 ** 20
    for (const [rid, size] of [
      [1n, film],
      [2n, film],
      [3n, 10],
      [4n, 10],
    ] as const)
      files.requestUpload(rid, files.local.register(new File([new Uint8Array(size)], 'a')), 'a', { send: (end) => order.push(end.rid) })
    // Film 1 starts and 3 runs beside it; 4 waits for 3, as two small ones don't run together, and
    // film 2 waits for film 1.
    await soon(() => expect(order).toEqual([3n, 4n, 1n, 2n]))
  })

  test('pauses, goes on and is called off', async () => {
    const { files } = engine.modules
    const paused = upload(5004n, bytesOf(3 * BLOCK))
    files.pauseUpload(5004n)
    // Pausing doesn't move the queue on, but this request does: 5005 is already running when it is
    // cancelled.
    const cancelled = upload(5005n, bytesOf(3 * BLOCK))
    files.cancelUpload(5005n)
    await clock.settle()
    expect([paused.states.at(-1), cancelled.states.at(-1)]).toEqual(['stopped', 'stopped'])
    files.resumeUpload(5004n)
    await soon(() => expect(paused.results).toMatchObject([{ type: 'UploadCompleted' }]))
    expect(cancelled.results).toEqual([])
  })
})

describe('addresses', () => {
  const FILE = 77n

  test('are asked for together, kept as long as they hold, and asked for again after a failure', async () => {
    const { urls } = engine.modules.files
    const results: UploadResult[] = upload(5006n, bytesOf(10)).results
    await soon(() => expect(results).toHaveLength(1))
    const [result] = results
    if (result?.type !== 'UploadCompleted') throw new Error('Not completed')
    const { fileId, accessHash } = result.file.fileLocation
    const heard: bigint[][] = []
    urls.addListener((ids) => heard.push([...ids]))

    gateway.failNext('INTERNAL_ERROR', GetFileUrls.header, 500)
    await expect(engine.wait(urls.load(fileId, accessHash))).rejects.toThrow()
    expect(urls.get(fileId, accessHash)).toBeNull()
    const missing = urls.load(FILE, 1n).catch((failure: Error) => failure.message)
    await clock.pass(100)
    // Since the failure only the `get` above has named this file, so `get` itself asks for an
    // address. The id that isn't found is left out of the notice.
    expect(heard).toEqual([[fileId]])
    expect(await missing).toContain('#77')
    const url = urls.get(fileId, accessHash)
    expect(url).toMatch(/^http/)

    engine.restart()
    await clock.settle()
    expect(engine.modules.files.urls.get(fileId, accessHash)).toBe(url)
    await clock.pass(3600_000 + 1000)
    // The address has run out after an hour. This `get` also sets off the request whose answer is
    // read a second later.
    expect(engine.modules.files.urls.get(fileId, accessHash)).toBeNull()
    await clock.pass(1000)
    const next = engine.modules.files.urls.get(fileId, accessHash)
    expect(next).not.toBe(url)
    // The clock was a day ahead, and somebody sets it right.
    vi.spyOn(clock, 'now').mockReturnValue(clock.now() - 24 * 3600_000)
    expect(engine.modules.files.urls.get(fileId, accessHash)).toBeNull()
    vi.restoreAllMocks()
  })

  test('those on a screen are asked for again before they run out, and no others', async () => {
    const { urls } = engine.modules.files
    const results = [5008n, 5009n].map((rid) => upload(rid, bytesOf(10)).results)
    await soon(() => expect(results.flat()).toHaveLength(2))
    const [shown, loaded] = results.flat().map((result) => {
      if (result.type !== 'UploadCompleted') throw new Error('Not completed')
      return result.file.fileLocation
    })
    const url = await engine.wait(urls.load(shown!.fileId, shown!.accessHash))
    await engine.wait(urls.load(loaded!.fileId, loaded!.accessHash))
    // This `get` is what marks the file as shown; the other one is only loaded.
    expect(urls.get(shown!.fileId, shown!.accessHash)).toBe(url)
    const heard: bigint[][] = []
    urls.addListener((ids) => heard.push([...ids]))
    for (let minutes = 0; minutes < 60; minutes++) {
      await clock.pass(60_000)
      urls.renew()
    }
    // One notice in sixty calls of `renew`: the new address needs no replacement within the hour.
    expect(heard).toEqual([[shown!.fileId]])
    expect(urls.get(shown!.fileId, shown!.accessHash)).toMatch(/^http/)
    expect(urls.get(shown!.fileId, shown!.accessHash)).not.toBe(url)
  })

  test('whoever names a file with a wrong key keeps nobody from the file', async () => {
    const { urls } = engine.modules.files
    const { results } = upload(5007n, bytesOf(10))
    await soon(() => expect(results).toHaveLength(1))
    const [result] = results
    if (result?.type !== 'UploadCompleted') throw new Error('Not completed')
    const { fileId, accessHash } = result.file.fileLocation
    // As a card of a colleague does that stands above the photo.
    expect(urls.get(fileId, 5n)).toBeNull()
    await clock.pass(1000)
    // The answer to the wrong key doesn't serve the right one. This second `get` asks with the
    // right key, and its address is there a second later.
    expect([urls.get(fileId, 5n), urls.get(fileId, accessHash)]).toEqual([null, null])
    await clock.pass(1000)
    expect(urls.get(fileId, accessHash)).toMatch(/^http/)
  })
})
