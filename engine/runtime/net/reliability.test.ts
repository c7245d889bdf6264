/*
 * Runs an ApiBroker against a gateway in the same process and checks what callers see when lines
 * break, frames are damaged or bytes make no sense. The appId identifies a request throughout: the
 * gateway counts its runs under it and sends it back as the answer, so a repeated or missing run
 * shows in the shared map. Most tests move a simulated clock by hand, so nothing happens on time
 * until they let it pass; the last one uses real sockets and timers.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { memoryKeys, RpcFailure, startTransport, type Transport } from '../../../gateway/transport'
import { decode, encode, GetBrandConfigs, SeqUpdateTooLong, WeakUpdate } from '../../schema'
import { setLogHandler } from '../log'
import { makeSoon, pageClock, secureRandom } from '../surroundings'
import { MemoryStorage, testSurroundings } from '../test-surroundings'
import { ApiBroker, RpcException } from './broker'
import { ConnectionEndpoints } from './endpoints'
import { encodeFrame, FrameKind } from './frame'
import { fetchText } from './network'
import type { OpenSocket } from './socket'
import { disturbed, memoryKey, noEvents, testNetwork } from './test-network'

let gateway: Transport
/** How often the gateway carried out each request. */
const runs = new Map<number, number>()

beforeEach(async () => {
  // The broken lines cause warnings by design, which would bury the test results.
  setLogHandler(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  runs.clear()
  gateway = await startTransport({
    keys: memoryKeys(),
    events: {
      async request(_session, _header, body) {
        const { appId } = decode(GetBrandConfigs, body)
        // Counted before the refusal below, so a refused request counts as carried out too.
        runs.set(appId, (runs.get(appId) ?? 0) + 1)
        if (appId < 0) throw new RpcFailure(400, 'NEGATIVE', 'No such brand', true)
        return {
          header: GetBrandConfigs.answer.header,
          body: encode(GetBrandConfigs.answer, GetBrandConfigs.answer({ jsConfig: `${appId}` })),
        }
      },
    },
  })
})

afterEach(async () => {
  await gateway.close()
  setLogHandler(null)
  vi.restoreAllMocks()
})

/**
 * The answer repeats the appId as text: asking for 7 comes to '7'.
 */
const ask = async (broker: ApiBroker, appId: number) => (await broker.request(GetBrandConfigs({ appId }))).jsConfig

/** Seeded, so that a failure comes again. */
function dice(seed: number) {
  const { random } = testSurroundings({ seed })
  // Four random bytes read as an unsigned number and divided by 2^32 give at least 0 and less than
  // 1; the bytes 128, 0, 0, 0 give 0.5. So Math.floor(chance() * 4) is 0 to 3.
  return () => new DataView(random(4).buffer).getUint32(0) / 2 ** 32
}

describe('a thousand requests over a line that keeps breaking', () => {
  test.each([1, 2, 3])('are each carried out once and answered once (%i)', async (seed) => {
    const surroundings = testSurroundings({ seed })
    // Another seed than that of the surroundings, so that the disturbances don't repeat the random
    // numbers the client draws.
    const chance = dice(seed + 100)
    let cuts = 0
    const openSocket = disturbed(gateway.openSocket, (frame) => {
      // About 3 frames in 100, in either direction, are replaced by null and counted as a cut.
      if (chance() > 0.03) return frame
      cuts++
      return null
    })
    const broker = new ApiBroker(testNetwork({ ...gateway, openSocket }, surroundings), memoryKey(), noEvents)
    broker.start()

    const answers: string[] = []
    for (let n = 0; n < 1000; n++) {
      // Not awaited, so that many requests are open when the line breaks. A failed one would add
      // no answer, and the wait for a thousand would not be met.
      void ask(broker, n).then((answer) => answers.push(answer))
      if (chance() < 0.02) gateway.cut()
      if (chance() < 0.02) gateway.loseAnswer()
      // Time passes in about every fifth round only, by 0 to 299 ms, so requests pile up in
      // between.
      if (chance() < 0.2) await surroundings.clock.pass(Math.floor(chance() * 300))
    }
    await surroundings.clock.until(() => answers.length >= 1000, 3_600_000)
    // Confirmations of the last answers are still to come; nothing may follow from them.
    await surroundings.clock.pass(60_000)
    broker.stop()

    // Without enough cuts the test would prove nothing.
    expect(cuts).toBeGreaterThan(20)
    // Answers may arrive in any order. Both lists are sorted as text, '10' before '2', so only
    // their contents count.
    expect(answers.sort()).toEqual(Array.from({ length: 1000 }, (_, n) => `${n}`).sort())
    // A request that was sent again and run twice would leave a 2 here. The size below shows that
    // none was left out.
    expect([...runs.values()].filter((times) => times !== 1)).toEqual([])
    expect(runs.size).toBe(1000)
  })
})

test('updates pushed while the line is down arrive after it, in order and none missing', async () => {
  const surroundings = testSurroundings()
  const key = memoryKey()
  const got: number[] = []
  const broker = new ApiBroker(testNetwork(gateway, surroundings), key, {
    ...noEvents,
    update: (box) => box.$ === 'WeakUpdate' && got.push(box.date),
  })
  broker.start()
  // The key is null until it has been agreed on; 0n stands in until then. Pushing needs a session
  // that is already open.
  await surroundings.clock.until(() => gateway.sessionsOf(key.key?.id ?? 0n).some(({ isOpen }) => isOpen))
  const [session] = gateway.sessionsOf(key.key!.id)
  const push = (date: number) =>
    session!.push(WeakUpdate.header, encode(WeakUpdate, WeakUpdate({ date, updateHeader: 6, update: new Uint8Array() })))
  push(1)
  await surroundings.clock.settle()
  gateway.cut()
  // These two are pushed right after the cut, before the clock lets the client connect again.
  push(2)
  push(3)
  await surroundings.clock.pass(5000)
  // The first may come twice, since its confirmation was lost with the line.
  expect([...new Set(got)]).toEqual([1, 2, 3])
  broker.stop()
})

test('a client that was away too long is told to load the difference', async () => {
  const surroundings = testSurroundings()
  const key = memoryKey()
  const newSession = vi.fn()
  const update = vi.fn()
  const broker = new ApiBroker(testNetwork(gateway, surroundings), key, { ...noEvents, newSession, update })
  broker.start()
  await surroundings.clock.pass(20_000)
  // The first session is reported as new as well, so only the second call below comes from the
  // absence.
  expect(newSession).toHaveBeenCalledTimes(1)
  const [session] = gateway.sessionsOf(key.key!.id)
  gateway.cut()
  // Pushed with the line cut and no time passing. None of the 600 is to be delivered; a second
  // newSession takes their place.
  for (let n = 0; n < 600; n++) session!.push(SeqUpdateTooLong.header, new Uint8Array())
  await surroundings.clock.pass(20_000)
  expect(newSession).toHaveBeenCalledTimes(2)
  expect(update).not.toHaveBeenCalled()
  broker.stop()
})

test('errors, time-outs, requests called off and requests too long reach their callers and nobody else', async () => {
  const surroundings = testSurroundings()
  const broker = new ApiBroker(testNetwork(gateway, surroundings), memoryKey(), noEvents)
  broker.start()
  // The object is returned at once and filled when the promise settles, with the value or the
  // failure. Until then it stays empty, which is how a request that never settles is recognised.
  const outcome = (promise: Promise<unknown>) => {
    const seen: { value?: unknown } = {}
    promise.then(
      (value) => (seen.value = value),
      (failure) => (seen.value = failure),
    )
    return seen
  }
  const refused = outcome(ask(broker, -1))
  await surroundings.clock.pass(5000)
  expect(refused.value).toMatchObject({ tag: 'NEGATIVE', code: 400, message: 'No such brand', canTryAgain: true })

  // Longer than the 500 ms that the next two requests allow, so the time limit comes before any
  // answer.
  gateway.delay = 1000
  const late = outcome(broker.request(GetBrandConfigs({ appId: 1 }), 500))
  const off = new AbortController()
  const calledOff = outcome(broker.request(GetBrandConfigs({ appId: 2 }), 500, off.signal))
  off.abort()
  await surroundings.clock.pass(600)
  expect(late.value).toMatchObject({ tag: 'TIMEOUT' })
  await surroundings.clock.pass(10_000)
  // Both its time limit and the delayed answer are long past, yet a request called off settles
  // neither way.
  expect(calledOff).toEqual({})

  gateway.delay = 0
  // A body of 2 MiB, 2 × 1024 × 1024 bytes, fails without the clock being moved on. The request
  // after it shows that the broker still works.
  const tooLong = outcome(broker.requestStored({ header: 1, body: new Uint8Array(2_097_152) }))
  await surroundings.clock.settle()
  expect(tooLong.value).toBeInstanceOf(RpcException)
  const next = outcome(ask(broker, 3))
  await surroundings.clock.pass(100)
  expect(next.value).toBe('3')
  broker.stop()
})

describe('hostile bytes', () => {
  test('damaged frames from the server close the connection, and the client goes on', async () => {
    const surroundings = testSurroundings()
    const chance = dice(7)
    let damaged = 0
    const openSocket = disturbed(gateway.openSocket, (frame, toServer) => {
      // Only frames on their way to the client are damaged, about 15 in 100.
      if (toServer || chance() > 0.15) return frame
      damaged++
      const changed = frame.slice()
      // Nine bytes come before the contents (counter 4, kind 1, length 4) and a checksum of four
      // after them. In a frame of 33 bytes a chance of 0.5 gives 9 + 10 = 19, within the contents
      // at 9 to 28.
      const at = 9 + Math.floor(chance() * (frame.length - 13))
      switch (Math.floor(chance() * 4)) {
        case 0: // a wrong checksum
          changed[changed.length - 1]! ^= 1
          return changed
        case 1: // cut off
          return frame.subarray(0, Math.floor(chance() * frame.length))
        case 2: // a wrong counter
          // The last byte of the big-endian counter, so the number is off by one.
          changed[3]! ^= 1
          return changed
        default: // a right checksum over wrong contents
          changed[at]! ^= 1
          // Encoded anew with the old counter and kind, the frame has a valid checksum, so the
          // change has to be noticed further in.
          return encodeFrame(new DataView(frame.buffer, frame.byteOffset).getInt32(0), frame[4]!, changed.subarray(9, -4))
      }
    })
    const broker = new ApiBroker(testNetwork({ ...gateway, openSocket }, surroundings), memoryKey(), noEvents)
    broker.start()
    const answers: string[] = []
    for (let n = 0; n < 100; n++) {
      void ask(broker, n).then((answer) => answers.push(answer))
      // Spreads the requests over many connections instead of sending them all on the first.
      await surroundings.clock.pass(100)
    }
    await surroundings.clock.until(() => answers.length >= 100, 3_600_000)
    expect(damaged).toBeGreaterThan(20)
    expect(new Set(answers).size).toBe(100)
    expect([...runs.values()].every((times) => times === 1)).toBe(true)
    broker.stop()
  })

  test('frames that make no sense end their own connection; the gateway serves the others on', async () => {
    const surroundings = testSurroundings()
    const key = memoryKey()
    const sent: Uint8Array[] = []
    // Passes every frame on unchanged and keeps those to the server; the first of them is a
    // genuine greeting, used again below.
    const recording = disturbed(gateway.openSocket, (frame, toServer) => {
      if (toServer) sent.push(frame)
      return frame
    })
    const broker = new ApiBroker(testNetwork({ ...gateway, openSocket: recording }, surroundings), key, noEvents)
    broker.start()
    void ask(broker, 1)
    await surroundings.clock.pass(5000)
    expect(runs.get(1)).toBe(1)

    const { random } = testSurroundings({ seed: 9 })
    const greeting = sent[0]!
    const frame = (index: number, kind: number, body: Uint8Array) => encodeFrame(index, kind, body)
    const someone = new Uint8Array(100)
    // Only the first eight bytes are filled, with the id of the running client's key; the other 92
    // stay zero.
    new DataView(someone.buffer).setBigInt64(0, key.key!.id)
    // Each list is sent in order on a connection of its own. Where a greeting goes first it has
    // used counter 0, so the next frame needs 1, and 5 is wrong. The lengths in the hand-made
    // frames are 2,147,483,647 and, read as signed, -1.
    const attacks: [string, Uint8Array[]][] = [
      ['noise', [random(64)]],
      ['nothing', [new Uint8Array()]],
      ['no greeting', [frame(0, FrameKind.data, random(40))]],
      ['a truncated greeting', [greeting.subarray(0, 20)]],
      ['a length beyond the frame', [Uint8Array.of(0, 0, 0, 0, 255, 127, 255, 255, 255, 0, 0, 0, 0)]],
      ['a negative length', [Uint8Array.of(0, 0, 0, 0, 255, 255, 255, 255, 255, 0, 0, 0, 0)]],
      ['two greetings', [greeting, frame(1, FrameKind.handshake, greeting.subarray(9, -4))]],
      ['a wrong counter', [greeting, frame(5, FrameKind.data, random(40))]],
      ['an unknown key', [greeting, frame(1, FrameKind.data, random(100))]],
      ["another client's name", [greeting, frame(1, FrameKind.data, someone)]],
    ]
    for (const [name, frames] of attacks) {
      const closed = vi.fn()
      const socket = gateway.openSocket('', { opened() {}, received() {}, closed })
      for (const bytes of frames) socket.send(bytes)
      await surroundings.clock.settle()
      // The name tells which of the cases failed.
      expect(closed, name).toHaveBeenCalled()
    }
    const answered = vi.fn()
    // This client has been connected all along and must not notice the others being closed.
    void ask(broker, 2).then(answered)
    await surroundings.clock.pass(100)
    expect(answered).toHaveBeenCalledWith('2')
    broker.stop()
  })

  test('a recorded connection played again carries nothing out twice', async () => {
    const surroundings = testSurroundings()
    let sent: Uint8Array[] = []
    const recording: OpenSocket = (address, events) => {
      // Starts over with each connection, so that what is played again is one connection from its
      // greeting on.
      sent = []
      return disturbed(gateway.openSocket, (frame, toServer) => {
        if (toServer) sent.push(frame)
        return frame
      })(address, events)
    }
    const broker = new ApiBroker(testNetwork({ ...gateway, openSocket: recording }, surroundings), memoryKey(), noEvents)
    broker.start()
    for (let n = 0; n < 5; n++) void ask(broker, n)
    await surroundings.clock.pass(5000)
    const socket = gateway.openSocket('', { opened() {}, received() {}, closed() {} })
    for (const frame of [...sent]) socket.send(frame)
    await surroundings.clock.pass(5000)
    // The five requests ran once when first sent; a replay that got through would turn some of
    // these into 2.
    expect([...runs.values()]).toEqual([1, 1, 1, 1, 1])
    broker.stop()
  })
})

test('the same over real sockets: list of endpoints, key, requests, cuts', async () => {
  const openSocket: OpenSocket = (address, events) => {
    const socket = new WebSocket(address)
    socket.on('open', () => events.opened())
    socket.on('message', (data: Buffer) => events.received(data))
    socket.on('close', () => events.closed())
    socket.on('error', () => events.closed())
    // terminate ends the connection at once, without the closing handshake.
    return { send: (bytes) => socket.readyState === WebSocket.OPEN && socket.send(bytes), close: () => socket.terminate() }
  }
  const timers = {
    soon: makeSoon(),
    after(ms: number, run: () => void) {
      const timer = setTimeout(run, ms)
      return () => clearTimeout(timer)
    },
  }
  const surroundings = { storage: new MemoryStorage(), clock: pageClock, timers, random: secureRandom }
  // With no endpoints to begin with, the client first has to fetch the list from the gateway's URL
  // over HTTP.
  const network = testNetwork({ ...gateway, openSocket }, surroundings, {
    endpoints: new ConnectionEndpoints([]),
    gateways: [gateway.url],
    fetchText,
  })
  const broker = new ApiBroker(network, memoryKey(), noEvents)
  broker.start()
  const asked: Promise<string>[] = []
  for (let n = 0; n < 200; n++) {
    asked.push(ask(broker, n))
    // Cuts after requests 25, 75, 125 and 175. Waiting for the answer first makes sure that there
    // is a working connection to cut.
    if (n % 50 === 25) {
      await asked[n]
      gateway.cut()
    }
  }
  // Promise.all keeps the order of asking, so this also proves that each caller got its own
  // answer.
  expect(await Promise.all(asked)).toEqual(Array.from({ length: 200 }, (_, n) => `${n}`))
  expect([...runs.values()].every((times) => times === 1)).toBe(true)
  broker.stop()
})
