import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Gateway, startGateway } from '../../../gateway/gateway'
import { type Peer, userPeer } from '../../model/peer'
import { setLogHandler } from '../../runtime/log'
import { TestClock } from '../../runtime/test-surroundings'
import { LoadHistory, SendMessage } from '../../schema'
import type { EntityEvent } from '../conductor/entity-events'
import { TestEngine } from '../test-engine'

// RELIABILITY=20000 runs the long form.
const MESSAGES = Number(process.env.RELIABILITY ?? 1000)
const SEED = Number(process.env.RELIABILITY_SEED ?? 7)
const NAMES = ['sara', 'daniel']
const isOurs = (text: string) => NAMES.includes(text.split(' ')[0]!)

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
    }
    this.engine.modules.conductor.addListener({ onEvent })
  }

  private put(messages: readonly { rid: bigint; date: number; messageState: string; content: { kind: string } }[]): void {
    for (const { rid, date, messageState, content } of messages) {
      this.messages.set(rid, { text: 'text' in content ? String(content.text) : '', date, state: messageState })
    }
  }

  get said(): string[] {
    const sent = [...this.messages.values()].filter(({ state }) => state !== 'ERROR')
    return sent.sort((a, b) => a.date - b.date).map(({ text }) => text)
  }

  get refused(): string[] {
    return [...this.messages.values()].filter(({ state }) => state === 'ERROR').map(({ text }) => text)
  }
}

/** All that was written in the test, as the service has it. */
function onService(): string[] {
  const [sara, daniel] = [gateway.account('09121111111'), gateway.account('09122222222')]
  const texts: string[] = []
  for (let date = -(2n ** 63n), more = true; more; ) {
    const page = sara.call(LoadHistory({ peer: daniel.peer, date, loadMode: 'FORWARD', limit: 200 }))
    const messages = page.history.toSorted((a, b) => a.date - b.date)
    texts.push(...messages.map(({ message }) => ('text' in message ? message.text : '')).filter(isOurs))
    date = BigInt(messages.at(-1)!.date)
    more = page.hasMore ?? false
  }
  return texts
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
      const text = `${NAMES[who]} ${written[who]!.length}`
      written[who]!.push(text)
      engine.modules.messages.sendMessage(peer, text, null)
    }
    const trouble = roll(20)
    if (trouble < 3) gateway.cut()
    else if (trouble < 6) gateway.loseAnswer()
    else if (trouble < 8) gateway.delay = roll(3) * 700
    // Not both at once: what was refused just before a restart is sent again, and then stands behind what followed it.
    else if (trouble < 10 && sent > MESSAGES * 0.8) gateway.failNext('NO_PERMISSION', SendMessage.header)
    else if (trouble < 10) {
      // The engine ends in the middle of everything, right after it has taken the last message over.
      await new Promise<void>((taken) => engine.modules.messages.sender.run(taken))
      engine.restart()
      screens[who]!.listen()
    }
    if (roll(3) === 0) await clock.pass(roll(2500))
  }
  gateway.delay = 0
  const isQuiet = () => screens.every(({ messages }) => [...messages.values()].every(({ state }) => state !== 'PENDING'))
  await clock.until(isQuiet, 600_000)
  await clock.pass(60_000)

  const truth = onService()
  for (const { said } of screens) expect(said).toEqual(truth)
  for (const [who, screen] of screens.entries()) {
    // What the service refused says so on its writer's screen, and nowhere else. All the rest stands there as it was written.
    const refused = new Set(screen.refused)
    expect(truth.filter((text) => text.startsWith(NAMES[who]!))).toEqual(written[who]!.filter((text) => !refused.has(text)))
    expect(refused.size).toBeLessThan(MESSAGES / 20)
    expect(screen.engine.modules.preferences.getBytes('sender_pending')).toHaveLength(0)
  }
}, 60_000)
