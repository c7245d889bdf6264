/*
 * Measures a whole gateway in this process, with clients that go through the real encryption but
 * keep their storage in memory. One part fills a single chat and reads it back page by page; the
 * other lets a hundred clients write at once and waits until each message has reached the rest of
 * its group. The parts run one after the other, each with a gateway of its own, and logging is
 * silent until both are through.
 */
import { setLogHandler } from '../../engine/runtime/log'
import { ApiBroker, type ApiUpdateBox } from '../../engine/runtime/net/broker'
import { memoryKey, noEvents, testNetwork } from '../../engine/runtime/net/test-network'
import { pageClock, pageTimers, secureRandom } from '../../engine/runtime/surroundings'
import { MemoryStorage } from '../../engine/runtime/test-surroundings'
import { StartPhoneAuth, ValidateCode } from '../../engine/schema/auth'
import { CreateGroup } from '../../engine/schema/groups'
import { DialogsCount, HistoryCount, LoadDialogs, LoadHistory, SendMessage } from '../../engine/schema/messages'
import { SearchInDialog } from '../../engine/schema/search'
import { TextMessage } from '../../engine/schema/structs'
import { type Gateway, startGateway } from '../../gateway'
import type { Row } from './row'

/**
 * Made anew for each client, so that no two share a storage.
 */
const surroundings = () => ({ storage: new MemoryStorage(), clock: pageClock, timers: pageTimers(), random: secureRandom })

/**
 * Shared by both parts and raised before each use, so no rid comes twice.
 */
let lastRid = 10_000n
const text = (peer: Parameters<typeof SendMessage>[0]['peer'], words: string) =>
  SendMessage({ peer, rid: ++lastRid, message: TextMessage({ text: words }) })

/** A client with a key of its own, through both encryption layers, logged in. */
async function client(gateway: Gateway, phone: string, update: (box: ApiUpdateBox) => void = () => {}): Promise<ApiBroker> {
  // The given handler replaces the one from noEvents, so a caller hears updates from the login on.
  const broker = new ApiBroker(testNetwork(gateway, surroundings()), memoryKey(), { ...noEvents, update })
  broker.start()
  const device = { appId: 1, apiKey: '', deviceHash: new Uint8Array(32), deviceTitle: 'Bench', preferredLanguages: ['en'] }
  const { transactionHash } = await broker.request(StartPhoneAuth({ phoneNumber: BigInt(phone), ...device }))
  await broker.request(ValidateCode({ transactionHash, code: gateway.loginCode }))
  return broker
}

const seconds = (from: number) => (performance.now() - from) / 1000

const SEARCHES = 20

async function history(): Promise<Row[]> {
  const gateway = await startGateway()
  const [ali, sara] = [gateway.account('989120000001', 'Ali'), gateway.account('989120000002', 'Sara')]
  const writing = performance.now()
  // Even numbers go from Ali to Sara, odd ones back, so it is one chat seen from two sides. The
  // calls bypass the network, which leaves the service's own work.
  for (let n = 0; n < 10_000; n++)
    (n % 2 ? ali : sara).call(text((n % 2 ? sara : ali).peer, `Message ${n}: about as long as what people write.`))
  const written = seconds(writing)

  const start = performance.now()
  const broker = await client(gateway, '989120000001')
  const { value: count } = await broker.request(DialogsCount({}))
  const { dialogs } = await broker.request(LoadDialogs({ minDate: -1, limit: 10 }))
  // A wrong list would make the times below meaningless, so the run stops here.
  if (count !== 1 || dialogs.length !== 1) throw new Error('The list of chats is wrong')
  // The largest signed 64-bit number, later than any message, so the first page holds the newest.
  let date = 2n ** 63n - 1n
  let loaded = 0
  for (let more = true; more; ) {
    const page = await broker.request(LoadHistory({ peer: sara.peer, date, loadMode: 'BACKWARD', limit: 200 }))
    loaded += page.history.length
    // The last message of a page sets where the next one starts. 10,000 messages at 200 a page
    // take 50 requests, each sent only after the one before is answered.
    date = BigInt(page.history.at(-1)!.date)
    more = page.hasMore === true
  }
  const spent = seconds(start)
  // Catches pages that overlap as well as pages that leave something out. The clock has already
  // stopped.
  if (loaded !== (await broker.request(HistoryCount({ peer: sara.peer }))).value) throw new Error('Some history is missing')
  // Starts with words that are in each message and goes on with others that are in none.
  const phrase = 'about as nobody writes'
  const searching = performance.now()
  for (let n = 0; n < SEARCHES; n++) await broker.request(SearchInDialog({ peer: sara.peer, phrase, offset: 0, limit: 200 }))
  const searched = (seconds(searching) * 1000) / SEARCHES
  broker.stop()
  await gateway.close()
  return [
    { name: 'gateway: a search among 10,000 messages', value: `${searched.toFixed(0)} ms`, note: 'for words that none of them has' },
    {
      name: 'gateway: login, dialogs and 10,000 messages of history',
      value: `${spent.toFixed(2)} s`,
      note: 'pages of 200, both encryption layers',
    },
    { name: 'gateway: 10,000 messages taken in', value: `${Math.round(10_000 / written)}/s`, note: 'the service without a connection' },
  ]
}

async function chatting(): Promise<Row> {
  const gateway = await startGateway()
  const CLIENTS = 100
  const CIRCLE = 10
  const EACH = 10
  const phones = Array.from({ length: CLIENTS }, (_, n) => `${989130000000 + n}`)
  const accounts = phones.map((phone) => gateway.account(phone))
  const groups = Array.from({ length: CLIENTS / CIRCLE }, (_, n) => {
    // Group n takes ten accounts in a row, the first as its owner: group 1 has accounts 10 to 19.
    const [owner, ...members] = accounts.slice(n * CIRCLE, (n + 1) * CIRCLE)
    const made = owner!.call(CreateGroup({ rid: ++lastRid, title: `Group ${n}`, users: members.map((one) => one.userPeer) }))
    return owner!.group(made.group!.id)
  })
  let delivered = 0
  let allThere = () => {}
  // Each message is delivered to the nine others of its group: 100 × 10 × 9 = 9,000.
  const expected = CLIENTS * EACH * (CIRCLE - 1)
  const brokers: ApiBroker[] = []
  for (const phone of phones) {
    brokers.push(
      await client(gateway, phone, (box) => {
        // Looks allThere up at the moment of the last delivery, so it finds the function that is
        // put there after the logins.
        if (box.$ === 'FatSeqUpdate' && ++delivered === expected) allThere()
      }),
    )
  }
  // Updates that came in while the clients were still logging in don't belong to the chat.
  delivered = 0
  const start = performance.now()
  // Set up before the first message is sent, so the last delivery can't come before somebody waits
  // for it.
  const arrived = new Promise<void>((resolve) => {
    allThere = resolve
  })
  const waits: number[] = []
  // The clients run side by side, but each waits for a confirmation before it writes again, so at
  // most 100 requests are open at once.
  await Promise.all(
    brokers.map(async (broker, n) => {
      for (let said = 0; said < EACH; said++) {
        const asked = performance.now()
        // The same division as in the groups above: client 37 writes to group 3.
        await broker.request(text(groups[Math.floor(n / CIRCLE)]!.peer, `${said}`))
        waits.push(performance.now() - asked)
      }
    }),
  )
  // Time runs until the last delivery, which can come after the last confirmation.
  await arrived
  const spent = seconds(start)
  for (const broker of brokers) broker.stop()
  await gateway.close()
  const median = waits.sort((a, b) => a - b)[waits.length >> 1]!
  return {
    name: `gateway: ${CLIENTS} clients chatting at once, in groups of ${CIRCLE}`,
    value: `${Math.round((CLIENTS * EACH) / spent)} messages/s`,
    note: `${expected} deliveries; half are confirmed within ${Math.round(median)} ms; clients and gateway share one thread`,
  }
}

export async function rows(): Promise<Row[]> {
  setLogHandler(() => {})
  try {
    return [...(await history()), await chatting()]
  } finally {
    setLogHandler(null)
  }
}
