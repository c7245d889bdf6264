/*
 * Runs the client's broker, with the connection and key handling under it, against two kinds of
 * server: the gateway's own transport in the same process, and one whose answers each test writes
 * itself. Time moves by hand through `surroundings.clock`, so minutes of silence cost nothing.
 * `surroundings` is made anew before each test, and the hooks inside the describes build on it.
 * Flags such as `muted`, `broken` and `place` are read at the moment of each event, so a test can
 * change the server under a running broker. Numbers of attempts are checked as ranges, because the
 * back-off draws on a random source.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { acceptConnection } from '../../../gateway/connection'
import type { SessionLine } from '../../../gateway/sessions'
import { memoryKeys, startTransport, type Transport } from '../../../gateway/transport'
import { encode, GetBrandConfigs, WeakUpdate } from '../../schema'
import { BinaryInput } from '../../schema/binary'
import { HttpError } from '../http'
import { setLogHandler } from '../log'
import { type TestClock, type TestSurroundings, testSurroundings } from '../test-surroundings'
import { ApiBroker, type BrokerEvents } from './broker'
import { ConnectionEndpoints, parseEndpointUrl, trustedKey } from './endpoints'
import { decodeFrame, type Frame, FrameKind } from './frame'
import type { Network } from './network'
import { sendPersistentRequests } from './persistent-requests'
import { type ProtoStruct, readProtoStruct, writeProtoStruct } from './proto-records'
import { type RpcResult, readRpcRequest, writeProtoUpdate, writeRpcResult } from './rpc-records'
import type { OpenSocket } from './socket'
import { memoryKey, noEvents, testNetwork } from './test-network'

let surroundings: TestSurroundings
/**
 * The answer carries the app id as text, so a test sees which request it belongs to: `answerTo(7)`
 * is read back as '7'.
 */
const answerTo = (appId: number): RpcResult => {
  const { answer } = GetBrandConfigs
  return { $: 'RpcOk', header: answer.header, body: encode(answer, answer({ jsConfig: `${appId}` })) }
}

beforeEach(() => {
  setLogHandler(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Outer hooks run before those of a describe, so the inner ones already find this test's own
  // clock and timers here.
  surroundings = testSurroundings()
})
afterEach(() => {
  setLogHandler(null)
  vi.restoreAllMocks()
})

// What follows the @ is no part of the address. A port that is missing or 0 becomes that of the
// scheme, 80 for ws and 443 for wss, and the scheme may be in capitals. A tcp endpoint can be read
// but has no address for a socket.
test.each([
  ['wss://h@k:8443/', 'wss://h:8443/'],
  ['ws://h', 'ws://h:80/'],
  ['WSS://h:0', 'wss://h:443/'],
  ['tcp://h:8080/', null],
])('endpoint %s', (url, address) => expect(parseEndpointUrl(url).address).toBe(address))

test('endpoints take turns; those that cannot be opened here are left out', () => {
  // An unknown scheme throws, unlike tcp, which is a known one that merely cannot be opened here.
  expect(() => parseEndpointUrl('http://h')).toThrow('Unknown scheme type: http')
  const list = ['tcp://a', 'ws://b', 'ws://c', 'wss://d'].map(parseEndpointUrl)
  const take = (endpoints: ConnectionEndpoints) => [1, 2, 3].map(() => endpoints.nextEndpoint()?.host)
  // Of the four only d is ever given: a has no address, and b and c are left out as well. The next
  // line brings its own rule, which lets just b and c through; they alternate, beginning with c.
  expect(take(new ConnectionEndpoints(list))).toEqual(['d', 'd', 'd'])
  expect(take(new ConnectionEndpoints(list, (address) => address.startsWith('ws:')))).toEqual(['c', 'b', 'c'])
  // Null means that nothing can be opened. The Manager counts that as a failed attempt and tries
  // again later.
  expect(new ConnectionEndpoints([parseEndpointUrl('tcp://a')]).nextEndpoint()).toBeNull()
  // One wss endpoint in the list is enough for `isEncrypted`.
  expect([['ws://a'], ['ws://a', 'wss://b']].map((list) => new ConnectionEndpoints(list.map(parseEndpointUrl)).isEncrypted)).toEqual([
    false,
    true,
  ])
})

describe('a line that is there but says nothing', () => {
  let gateway: Transport
  let muted: boolean
  // Counts each socket asked for, also those that agree on a key and those that stay mute.
  let opened: number
  const connected = vi.fn()

  /** Swallows everything while `muted`, as a network does that is gone without a word. */
  const openSocket: OpenSocket = (address, events) => {
    opened++
    const socket = gateway.openSocket(address, {
      ...events,
      // While muted the left side is true and the event never reaches the client. `closed` is not
      // replaced, so a cut is still noticed in a muted state.
      opened: () => muted || events.opened(),
      received: (bytes) => muted || events.received(bytes),
    })
    return { close: () => socket.close(), send: (bytes) => muted || socket.send(bytes) }
  }

  // `others` overrides parts of the network, even `openSocket`. The 20 seconds leave time to agree
  // on a key and connect, but nothing here checks that it worked, since some tests want it to
  // fail.
  const start = async (others: Partial<Network> = {}) => {
    const broker = new ApiBroker(testNetwork({ ...gateway, openSocket }, surroundings, others), memoryKey(), { ...noEvents, connected })
    broker.start()
    await surroundings.clock.pass(20_000)
    return broker
  }

  beforeEach(async () => {
    muted = false
    opened = 0
    // The mock is shared by the whole describe, so calls of an earlier test would otherwise count
    // in checks such as `not.toHaveBeenCalledWith(true)`.
    connected.mockClear()
    // The gateway's request handler returns an answer without the `$` tag, so it is taken off
    // here.
    const { $: _, ...answer } = answerTo(1) as Extract<RpcResult, { $: 'RpcOk' }>
    gateway = await startTransport({ keys: memoryKeys(), events: { request: async () => answer } })
  })
  afterEach(() => gateway.close())

  test('is given up 30 seconds after the first unanswered message, and the request goes over the next one', async () => {
    const broker = await start()
    const answered = vi.fn()
    muted = true
    void broker.request(GetBrandConfigs({ appId: 1 })).then(answered)
    // The two checks stand a second on either side of the limit: at 29 seconds the line still
    // counts as connected, at 31 it no longer does.
    await surroundings.clock.pass(29_000)
    expect(connected).toHaveBeenLastCalledWith(true)
    await surroundings.clock.pass(2000)
    expect(connected).toHaveBeenLastCalledWith(false)
    muted = false
    // An attempt made meanwhile hangs until its own time is up.
    await surroundings.clock.pass(60_000)
    expect(answered).toHaveBeenCalled()
    broker.stop()
  })

  // The Manager measures silence with `clock.steady()`. An hour's jump of the clock, either way,
  // or an hour of sleep must neither stretch nor break the limit, so the same 31 seconds have to
  // do.
  test.each<[string, (clock: TestClock) => void]>([
    ['the clock was set forward', (clock) => clock.set(3_600_000)],
    ['the clock was set back', (clock) => clock.set(-3_600_000)],
    ['the computer slept', (clock) => clock.sleep(3_600_000)],
  ])('is given up as soon after %s', async (_, happen) => {
    const broker = await start()
    await surroundings.clock.pass(40_000)
    muted = true
    happen(surroundings.clock)
    void broker.request(GetBrandConfigs({ appId: 1 }))
    await surroundings.clock.pass(31_000)
    expect(connected).toHaveBeenLastCalledWith(false)
    broker.stop()
  })

  test('is found out by a ping after five quiet minutes, or at once when somebody looks', async () => {
    const broker = await start()
    // Over 16 minutes without a request must not end a line that still answers.
    await surroundings.clock.pass(1_000_000)
    expect(connected).toHaveBeenLastCalledWith(true)
    muted = true
    // Five minutes until the ping, 30 seconds of waiting for its answer and one to spare: 300 + 30
    // + 1 = 331 seconds.
    await surroundings.clock.pass(331_000)
    expect(connected).toHaveBeenLastCalledWith(false)
    muted = false
    await surroundings.clock.pass(60_000)
    expect(connected).toHaveBeenLastCalledWith(true)
    muted = true
    broker.checkConnection()
    await surroundings.clock.pass(31_000)
    expect(connected).toHaveBeenLastCalledWith(false)
    broker.stop()
  })

  test('is found out as soon each time a phone wakes, if all was well in between', async () => {
    const broker = await start()
    // Each silent round doubles the Manager's patience, from 8 seconds to 16 and then 32. The
    // answered request in between shows a quick line, which sets it back to 8. Without that reset
    // the second round would still be waiting at 8.5 seconds.
    for (let time = 0; time < 3; time++) {
      await broker.request(GetBrandConfigs({ appId: 1 }))
      await surroundings.clock.pass(1000)
      muted = true
      broker.checkConnection()
      await surroundings.clock.pass(8500)
      expect(connected).toHaveBeenLastCalledWith(false)
      muted = false
      await surroundings.clock.pass(60_000)
      expect(connected).toHaveBeenLastCalledWith(true)
    }
    broker.stop()
  })

  test('is given up at once when the network is gone, and another one is tried', async () => {
    const broker = await start()
    await surroundings.clock.pass(40_000)
    broker.checkConnection(true)
    // Ten milliseconds leave no room for a ping and its time-out: the connection has to be closed
    // right away.
    await surroundings.clock.pass(10)
    expect(connected).toHaveBeenLastCalledWith(false)
    await surroundings.clock.pass(10_000)
    expect(connected).toHaveBeenLastCalledWith(true)
    broker.stop()
  })

  test('costs one attempt at a time, and a few seconds between them', async () => {
    const broker = await start()
    muted = true
    gateway.cut()
    // Set back after the cut, so only the attempts to come are counted. More than 15 and fewer
    // than 45 in 600 seconds means one every 13 to 40 seconds on average. After `stop()` there
    // must be none, so no timer may live on.
    opened = 0
    await surroundings.clock.pass(600_000)
    expect(opened).toBeGreaterThan(15)
    expect(opened).toBeLessThan(45)
    broker.stop()
    opened = 0
    await surroundings.clock.pass(600_000)
    expect(opened).toBe(0)
  })

  test('a socket that cannot even be made is tried again later', async () => {
    let broken = true
    const broker = await start({
      openSocket: (address, events) => {
        if (broken) throw new Error('Not from this page')
        return openSocket(address, events)
      },
    })
    expect(connected).not.toHaveBeenCalledWith(true)
    broken = false
    await surroundings.clock.pass(60_000)
    expect(connected).toHaveBeenLastCalledWith(true)
    broker.stop()
  })

  test('a gateway with a key that nobody trusts gets no request', async () => {
    // The gateway's key is not in this list, so the client must not go on to send its request. It
    // keeps trying, but at a bounded rate: fewer than 100 sockets in about ten minutes.
    const broker = await start({ trustedKeys: [trustedKey('ab'.repeat(32))] })
    const answered = vi.fn()
    void broker.request(GetBrandConfigs({ appId: 1 })).then(answered)
    await surroundings.clock.pass(600_000)
    expect(answered).not.toHaveBeenCalled()
    expect(opened).toBeGreaterThan(10)
    expect(opened).toBeLessThan(100)
    broker.stop()
  })

  test('a key counts as forgotten only once the service agrees on another one', async () => {
    const key = { id: 5n, masterKey: new Uint8Array(256) }
    const keyForgotten = vi.fn()
    let isStarting = true
    const openSocket: OpenSocket = (address, client) => {
      const socket = gateway.openSocket(address, client)
      // While starting, the service closes at the first thing sent, whatever it is. The key is
      // refused again and again, and after five refusals over at least ten seconds KeyDoubt tries
      // to agree on another one, but that fails too. So two minutes of refusals prove nothing yet.
      return isStarting ? { ...socket, send: () => socket.close() } : socket
    }
    const broker = new ApiBroker(
      testNetwork({ ...gateway, openSocket }, surroundings),
      { ...memoryKey(), load: () => key },
      { ...noEvents, keyForgotten },
    )
    broker.start()
    await surroundings.clock.pass(120_000)
    expect(keyForgotten).not.toHaveBeenCalledWith(true)
    isStarting = false
    // Now another key can be agreed on, while the one with id 5 is still unknown. The next refusal
    // after that agreement is the one that reports the loss.
    await surroundings.clock.pass(60_000)
    expect(keyForgotten).toHaveBeenLastCalledWith(true)
    broker.stop()
  })

  test('a service that agrees on keys and then hangs has forgotten nobody', async () => {
    const keyForgotten = vi.fn()
    const openSocket: OpenSocket = (address, client) => {
      const socket = gateway.openSocket(address, client)
      // A package of the session begins with the id of its key, here 5, while those that agree on
      // a key begin with 0. Only the former are swallowed, so handshakes and pings still get
      // through. The connection hangs instead of being refused, and KeyDoubt hears nothing of it.
      const isOfSession = ({ kind, body }: Frame) => kind === FrameKind.data && new BinaryInput(body).readInt64() !== 0n
      return { ...socket, send: (bytes) => isOfSession(decodeFrame(bytes)) || socket.send(bytes) }
    }
    const key = { id: 5n, masterKey: new Uint8Array(256) }
    const network = testNetwork({ ...gateway, openSocket }, surroundings)
    const broker = new ApiBroker(network, { ...memoryKey(), load: () => key }, { ...noEvents, keyForgotten })
    broker.start()
    void broker.request(GetBrandConfigs({ appId: 1 })).catch(() => {})
    await surroundings.clock.pass(1_200_000)
    expect(keyForgotten).not.toHaveBeenCalledWith(true)
    broker.stop()
  })

  // An empty list makes the Manager load endpoints first, and it passes a count that rises with
  // each try, which moves on to the next gateway. Only the 403 is told as a refusal; text that is
  // not JSON is a plain failure.
  test('without endpoints the gateways are asked in turn; one may refuse', async () => {
    const onRefused = vi.fn()
    const fetchText = vi.fn(async (url: string) => {
      if (url === 'http://a') throw new HttpError(403)
      if (url === 'http://b') return 'not JSON'
      return '{"tcp":[],"webSocket":["ws://c"]}'
    })
    const broker = await start({
      endpoints: new ConnectionEndpoints([]),
      gateways: ['http://a', 'http://b', 'http://c'],
      fetchText,
      onRefused,
    })
    await surroundings.clock.pass(60_000)
    expect(fetchText.mock.calls.map(([url]) => url)).toEqual(['http://a', 'http://b', 'http://c'])
    expect(onRefused.mock.calls).toEqual([[true], [false], [false]])
    expect(connected).toHaveBeenLastCalledWith(true)
    broker.stop()
  })

  test('a service that moved is found again; while its gateway names no place, it is asked now and then', async () => {
    let place: string | null = 'ws://old'
    const fetchText = vi.fn(async () => JSON.stringify({ webSocket: place === null ? [] : [place] }))
    const broker = await start({
      endpoints: new ConnectionEndpoints([]),
      fetchText,
      openSocket: (address, events) => {
        // The port is the one ws gets by default. With `place` null no address can match, so the
        // endpoint known from before fails as well.
        if (address !== `${place}:80/`) throw new Error('Nobody there')
        return openSocket(address, events)
      },
    })
    expect(connected).toHaveBeenLastCalledWith(true)
    place = null
    gateway.cut()
    fetchText.mockClear()
    await surroundings.clock.pass(3_600_000)
    // Between 10 and 200 questions in an hour: the client neither gives up nor asks more often
    // than every 18 seconds on average.
    expect(fetchText.mock.calls.length).toBeGreaterThan(10)
    expect(fetchText.mock.calls.length).toBeLessThan(200)
    place = 'ws://new'
    await surroundings.clock.pass(300_000)
    expect(connected).toHaveBeenLastCalledWith(true)
    broker.stop()
  })
})

describe('a server that answers in other ways', () => {
  // Both sides hold this key from the start, the client through `storage` and the server through
  // `masterKey`, so no exchange is needed and one would throw.
  const key = { id: 5n, masterKey: Uint8Array.from({ length: 256 }, (_, i) => i) }
  const got: ProtoStruct[] = []
  let broker: ApiBroker
  // Set by the first message that arrives, and again by later ones, so `tell` needs the hello to
  // have come in before.
  let line: SessionLine
  let lastId: bigint
  /** What the server does with a request. */
  let serve: (requestId: bigint, appId: number) => void
  // Without an id of its own a message takes the next number. The default is worked out after the
  // record, so a `lastId` inside the record still names the message before.
  const tell = (record: ProtoStruct, id = ++lastId) => line.send({ id, payload: writeProtoStruct(record) })
  const answer = (requestId: bigint, result: RpcResult) => tell({ $: 'ResponseBox', requestId, response: writeRpcResult(result) })

  const events: BrokerEvents = {
    connected: vi.fn(),
    update: vi.fn(),
    newSession: vi.fn(),
    authorisationLost: vi.fn(),
    keyForgotten: vi.fn(),
  }
  const storage = memoryKey()

  beforeEach(async () => {
    got.length = 0
    lastId = 0n
    // The test of an invalid key empties this store, which all tests here share.
    storage.key = key
    const handle = (id: bigint, record: ProtoStruct) => {
      // A container is unpacked, however deep, and is not itself kept in `got`. Each message
      // inside keeps its own id, which is what an answer must name.
      if (record.$ === 'Container') for (const item of record.messages) handle(item.id, readProtoStruct(item.payload))
      else got.push(record)
      // The body is one tag byte and then the app id, which fits one byte as long as it is below
      // 128. An empty body counts as 0.
      if (record.$ === 'RequestBox') serve(id, readRpcRequest(record.request).body[1] ?? 0)
    }
    const openSocket: OpenSocket = (_address, client) => {
      const socket = {
        // Nothing calls back before the call that caused it has returned, as with a real socket.
        // If `opened` ran at once, the client would hear of it before it had the socket in hand.
        send: (bytes: Uint8Array) => queueMicrotask(() => client.received(bytes)),
        close: () => queueMicrotask(() => client.closed()),
      }
      const connection = acceptConnection(socket, {
        masterKey: () => key.masterKey,
        exchange: () => {
          throw new Error('No new keys')
        },
        sessionOf: () => ({
          leave() {},
          receive(here, message) {
            line = here
            handle(message.id, readProtoStruct(message.payload))
          },
        }),
        closed() {},
      })
      queueMicrotask(() => client.opened())
      return { send: (bytes) => queueMicrotask(() => connection.received(bytes)), close: () => connection.close() }
    }
    broker = new ApiBroker(testNetwork({ openSocket, publicKey: 'ab'.repeat(32) }, surroundings), storage, events)
    broker.start()
    // The hello has arrived when a test begins, so `line` is set.
    await surroundings.clock.settle()
  })
  afterEach(() => broker.stop())

  // The object stays empty while the request is open and gets a value either way: the config, or
  // the tag of the failure.
  const ask = (appId: number, timeoutMs?: number) => {
    const seen: { value?: unknown } = {}
    broker.request(GetBrandConfigs({ appId }), timeoutMs).then(
      ({ jsConfig }) => (seen.value = jsConfig),
      (failure) => (seen.value = failure.tag),
    )
    return seen
  }

  test('a client without anything to send says hello', () => expect(got.map(({ $ }) => $)).toEqual(['SessionHello']))

  test.each<[string, RpcResult]>([
    ['wait', { $: 'RpcFloodWait', seconds: 3 }],
    ['try again', { $: 'RpcInternalError', canTryAgain: 1, seconds: 3 }],
  ])('asked to %s, it asks again after that time, and without its time-out', async (_, result) => {
    let times = 0
    serve = (id, appId) => answer(id, ++times === 1 ? result : answerTo(appId))
    const seen = ask(7, 2000)
    // The time-out of 2000 ms has passed by now, yet the request must still be open, because the
    // server asked for 3 seconds. At 3100 ms the second try has its answer.
    await surroundings.clock.pass(2900)
    expect(seen).toEqual({})
    await surroundings.clock.pass(200)
    expect(seen.value).toBe('7')
    expect(times).toBe(2)
  })

  test('asked to wait twice by the same answer, it asks once', async () => {
    let times = 0
    serve = (id, appId) => {
      if (++times > 1) return answer(id, answerTo(appId))
      // As after a lost connection, when the server doesn't know whether the first one arrived.
      for (const _ of [1, 2]) answer(id, { $: 'RpcFloodWait', seconds: 3 })
    }
    const seen = ask(7)
    // Two waits for one request must not lead to two repeats: `times` is 2, the first try and a
    // single second one.
    await surroundings.clock.pass(60_000)
    expect(seen.value).toBe('7')
    expect(times).toBe(2)
  })

  test('a server in trouble that names no time is asked less and less often', async () => {
    let times = 0
    serve = (id) => {
      times++
      answer(id, { $: 'RpcInternalError', canTryAgain: 1, seconds: 0 })
    }
    ask(7)
    await surroundings.clock.pass(600_000)
    // A fixed pause of 3 seconds would give about 200 tries in this time. Fewer than 20 shows that
    // the pauses grow, more than 10 that they stay bounded.
    expect(times).toBeGreaterThan(10)
    expect(times).toBeLessThan(20)
  })

  test('answers that cannot be read fail their request and nothing else', async () => {
    // Four ways to fail: a result with an unknown header, a body that breaks off, an answer of
    // another type, and an error that rules out a new try. In the second, 10 announces a field
    // with a length, and 200 has its top bit set, so the length itself would go on in a byte that
    // isn't there.
    const damaged = new Map<number, (id: bigint) => void>([
      [1, (id) => tell({ $: 'ResponseBox', requestId: id, response: Uint8Array.of(99) })],
      [2, (id) => answer(id, { $: 'RpcOk', header: GetBrandConfigs.answer.header, body: Uint8Array.of(10, 200) })],
      [3, (id) => answer(id, { $: 'RpcOk', header: 50, body: new Uint8Array() })],
      [4, (id) => answer(id, { $: 'RpcInternalError', canTryAgain: 0, seconds: 0 })],
    ])
    serve = (id, appId) => (damaged.get(appId) ?? (() => answer(id, answerTo(appId))))(id)
    const seen = [1, 2, 3, 4, 5].map((appId) => ask(appId))
    await surroundings.clock.settle()
    expect(seen.map(({ value }) => value)).toEqual([...Array(4).fill('INTERNAL_ERROR'), '5'])
  })

  test('an announced answer that never came is asked for; one that came is confirmed', async () => {
    serve = (id) => answer(id, answerTo(1))
    ask(1)
    await surroundings.clock.settle()
    // `lastId` is the id of the answer just received, so nothing is missing there. Message 77
    // never came, and it alone may be asked for.
    tell({ $: 'UnsentResponse', requestId: 8n, responseId: lastId, length: 1 })
    tell({ $: 'UnsentMessage', messageId: 77n, length: 1 })
    await surroundings.clock.settle()
    expect(got.filter(({ $ }) => $ === 'RequestResend')).toEqual([{ $: 'RequestResend', messageId: 77n }])
  })

  test('messages are confirmed in tens, or after ten seconds', async () => {
    const update = writeProtoUpdate({
      header: WeakUpdate.header,
      body: encode(WeakUpdate, WeakUpdate({ date: 1, updateHeader: 6, update: new Uint8Array() })),
    })
    const confirmed = () => got.flatMap((record) => (record.$ === 'MessageAck' ? record.messageIds : [])).length
    for (let n = 0; n < 9; n++) tell({ $: 'UpdateBox', update })
    await surroundings.clock.pass(9000)
    // Nine are too few, and nine seconds too short. The tenth sends all ten off at once, and the
    // eleventh starts a wait of its own, over after 10,001 ms.
    expect(confirmed()).toBe(0)
    tell({ $: 'UpdateBox', update })
    await surroundings.clock.pass(1)
    expect(confirmed()).toBe(10)
    tell({ $: 'UpdateBox', update })
    await surroundings.clock.pass(9000)
    expect(confirmed()).toBe(10)
    await surroundings.clock.pass(1001)
    expect(confirmed()).toBe(11)
  })

  test('a key that is no longer valid is dropped, and the loss told once', async () => {
    tell({ $: 'AuthIdInvalid' })
    await surroundings.clock.settle()
    expect(storage.key).toBeNull()
    expect(events.authorisationLost).toHaveBeenCalledTimes(1)
  })
})

test('requests kept from the last start go out, and leave the store once answered', async () => {
  const { header } = GetBrandConfigs
  const sent: number[] = []
  const answers: (() => void)[] = []
  const broker = {
    requestStored: ({ body }: { body: Uint8Array }) => {
      sent.push(body[0]!)
      // The first request succeeds and the second fails. Both have had their answer, so both must
      // leave the store.
      return new Promise<void>((resolve, reject) => answers.push(sent.length === 1 ? resolve : () => reject(new Error('no'))))
    },
  }
  // Two requests, one of them damaged, and two keyed ones of which the second is answered: written out by hand.
  const request = (n: number) => [8, 0x80 | (header & 127), header >> 7, 18, 1, n]
  // A field with a length, as protobuf writes it: `field(1, [9])` is 10, 1, 9. Tag and length take
  // one byte each, so the content must stay below 128 bytes.
  const field = (number: number, bytes: number[]) => [(number << 3) | 2, bytes.length, ...bytes]
  const keyed = (letter: number, time: number, rest: number[]) => field(2, [...field(1, [letter]), 16, time, ...rest])
  // The lone 255 has its top bit set and nothing after it, so it can't be read as a request. It is
  // skipped without holding up the others.
  let stored = Uint8Array.from([...field(1, request(1)), ...field(1, [255]), ...keyed(97, 5, field(3, request(2))), ...keyed(98, 6, [])])
  sendPersistentRequests(broker, { read: () => stored, write: (state) => (stored = state as typeof stored) })
  expect(sent).toEqual([1, 2])
  for (const done of answers) done()
  await surroundings.clock.settle()
  // The plain requests are gone, the damaged one too. Key 97 keeps its time 5 but has lost its
  // request, and now stands behind 98.
  expect([...stored]).toEqual([...keyed(98, 6, []), ...keyed(97, 5, [])])
})
