import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Gateway, startGateway } from '../../../gateway/gateway'
import { type Peer, userPeer } from '../../model/peer'
import { setLogHandler } from '../../runtime/log'
import { TestClock } from '../../runtime/test-surroundings'
import { LoadHistory } from '../../schema'
import type { EntityEvent } from '../conductor/entity-events'
import { TestEngine } from '../test-engine'

// RELIABILITY=20000 runs the long form.
const MESSAGES = Number(process.env.RELIABILITY ?? 1000)
const SEED = Number(process.env.RELIABILITY_SEED ?? 7)

let clock: TestClock
let gateway: Gateway
const engines: TestEngine[] = []

beforeEach(async () => {
  setLogHandler(process.env.ENGINE_LOG ? (tag, level, text) => process.stdout.write(`[${level}] ${tag}: ${text}\n`) : () => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  clock = new TestClock()
  gateway = await startGateway({ clock, seed: 'small' })
})

afterEach(async () => {
  for (const engine of engines.splice(0)) engine.stop()
  await gateway.close()
  setLogHandler(null)
  vi.restoreAllMocks()
})

/** What the interface keeps of one conversation, from the engine's events alone. */
class Screen {
  readonly messages = new Map<bigint, { text: string; date: number; state: string }>()
  received = 0

  constructor(
    readonly engine: TestEngine,
    readonly peer: Peer,
  ) {
    this.listen()
  }

  /** Again after every restart: the engine is a new one, the screen's database stays. */
  listen(): void {
    const onEvent = (peer: Peer | null, event: EntityEvent) => {
      if (peer?.peerId !== this.peer.peerId || peer.peerType !== this.peer.peerType) return
      if (event.kind === 'messagesend' || event.kind === 'messagesent' || event.kind === 'messageerror') this.put([event.message])
      if (event.kind === 'messagereceive' || event.kind === 'messageload') this.put(event.messages)
      if (event.kind === 'messagereceive') this.received += event.messages.length
    }
    this.engine.modules.conductor.addListener({ onEvent })
  }

  private put(messages: readonly { rid: bigint; date: number; messageState: string; content: { kind: string } }[]): void {
    for (const { rid, date, messageState, content } of messages) {
      this.messages.set(rid, { text: 'text' in content ? String(content.text) : '', date, state: messageState })
    }
  }

  get said(): string[] {
    return [...this.messages.values()].sort((a, b) => a.date - b.date).map(({ text }) => text)
  }
}

function dice(seed: number): (below: number) => number {
  let state = seed
  return (below) => {
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff
    return (state >>> 8) % below
  }
}

async function join(phone: string): Promise<TestEngine> {
  const engine = await new TestEngine(gateway, { clock }).logIn(phone)
  engines.push(engine)
  await clock.pass(1000)
  return engine
}

test(`${MESSAGES} messages survive cut connections, lost answers and restarts: each once, in order, the same on both sides`, async () => {
  const sara = await join('09121111111')
  const daniel = await join('09122222222')
  const screens = [new Screen(sara, userPeer(daniel.modules.auth.myUid)), new Screen(daniel, userPeer(sara.modules.auth.myUid))] as const
  const roll = dice(SEED)
  const written: [string[], string[]] = [[], []]

  for (let sent = 0; sent < MESSAGES; ) {
    const who = roll(2)
    const { engine, peer } = screens[who]!
    for (let more = 1 + roll(8); more > 0 && sent < MESSAGES; more--, sent++) {
      const text = `${who === 0 ? 'sara' : 'daniel'} ${written[who]!.length}`
      written[who]!.push(text)
      engine.modules.messages.sendMessage(peer, text, null)
    }
    const trouble = roll(20)
    if (trouble < 3) gateway.cut()
    else if (trouble < 6) gateway.loseAnswer()
    else if (trouble < 8) gateway.delay = roll(3) * 700
    if (trouble === 9) {
      // What was asked for has reached the engine's storage; everything after that may be cut short.
      await Promise.all([clock.settle()])
      engine.restart()
      screens[who]!.listen()
    }
    if (roll(3) === 0) await clock.pass(roll(2500))
  }
  gateway.delay = 0
  const isQuiet = () => screens.every(({ messages }) => [...messages.values()].every(({ state }) => state !== 'PENDING'))
  await clock.until(() => isQuiet() && screens.every(({ said }) => said.length >= MESSAGES), 600_000)
  await clock.pass(60_000)

  const ali = gateway.account('09121111111')
  const onService: string[] = []
  for (let date = 2n ** 63n - 1n, more = true; more; ) {
    const page = ali.call(LoadHistory({ peer: gateway.account('09122222222').peer, date, loadMode: 'BACKWARD', limit: 200 }))
    const texts = page.history.toSorted((a, b) => b.date - a.date).map(({ message }) => ('text' in message ? message.text : ''))
    onService.push(...texts)
    date = BigInt(Math.min(...page.history.map((message) => message.date)))
    more = page.hasMore ?? false
  }
  const ours = (texts: string[]) => texts.filter((text) => /^(sara|daniel) \d+$/.test(text))
  const truth = ours(onService).reverse()
  expect(truth).toHaveLength(MESSAGES)
  for (const { said } of screens) expect(ours(said)).toEqual(truth)
  // Each side's messages stand in the order in which they were written.
  expect(truth.filter((text) => text.startsWith('sara'))).toEqual(written[0])
  expect(truth.filter((text) => text.startsWith('daniel'))).toEqual(written[1])
  for (const { engine } of screens) expect(engine.modules.preferences.getBytes('sender_pending')?.length ?? 0).toBe(0)
}, 60_000)
