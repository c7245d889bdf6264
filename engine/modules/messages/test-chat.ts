import { afterEach, beforeEach, vi } from 'vitest'
import { type Gateway, startGateway } from '../../../gateway/gateway'
import type { MessageState } from '../../model/enums'
import type { Message } from '../../model/message'
import { type Peer, samePeer, userPeer } from '../../model/peer'
import { setLogHandler } from '../../runtime/log'
import { TestClock } from '../../runtime/test-surroundings'
import type { Modules } from '../container/modules'
import type { EntityEvent } from '../listeners/entity-events'
import { TestEngine, type TestEngineOptions } from '../test-engine'

export const SARA = '09121111111'
export const DANIEL = '09122222222'

export type Told = EntityEvent & { readonly peer: Peer | null }

/** Somebody with a whole engine, and all that it has told its interface. */
export interface Person {
  readonly engine: TestEngine
  readonly modules: Modules
  readonly uid: number
  readonly told: Told[]
  kinds(): string[]
  restart(): void
}

/** A gateway and its people, made anew for each test. */
export function chat() {
  const engines: TestEngine[] = []
  const here = {
    clock: new TestClock(),
    gateway: null as unknown as Gateway,
    async join(phone: string, options: Partial<TestEngineOptions> = {}): Promise<Person> {
      const engine = new TestEngine(here.gateway, { clock: here.clock, ...options })
      engines.push(engine)
      const told: Told[] = []
      const listen = () => engine.modules.listeners.add({ onEvent: (peer, event) => told.push({ ...event, peer }) })
      listen()
      await engine.logIn(phone)
      await here.clock.pass(1000)
      return {
        engine,
        get modules() {
          return engine.modules
        },
        uid: engine.modules.auth.myUid,
        told,
        kinds: () => told.map(({ kind }) => kind).filter((kind) => kind !== 'messagepending'),
        restart() {
          engine.restart()
          listen()
        },
      }
    },
    /** Sara and Daniel, and how each names the other. */
    async pair(options: Partial<TestEngineOptions> = {}) {
      const sara = await here.join(SARA, options)
      const daniel = await here.join(DANIEL)
      sara.told.length = 0
      daniel.told.length = 0
      return { sara, daniel, toDaniel: userPeer(daniel.uid), toSara: userPeer(sara.uid) }
    },
  }
  beforeEach(async () => {
    setLogHandler(process.env.ENGINE_LOG ? (tag, level, text) => process.stdout.write(`[${level}] ${tag}: ${text}\n`) : () => {})
    vi.spyOn(console, 'error').mockImplementation(() => {})
    here.clock = new TestClock()
    here.gateway = await startGateway({ clock: here.clock, seed: 'small' })
  })
  afterEach(async () => {
    for (const engine of engines.splice(0)) engine.stop()
    await here.gateway.close()
    setLogHandler(null)
    vi.restoreAllMocks()
  })
  return here
}

interface Shown {
  readonly text: string
  readonly date: number
  readonly state: MessageState
}

/** What an interface would show of a conversation, oldest first, from nothing but what it was told. */
export function screenOf({ told }: Pick<Person, 'told'>, peer: Peer): readonly Shown[] {
  const messages = new Map<bigint, Shown>()
  const put = ({ rid, date, content, messageState: state }: Message) =>
    messages.set(rid, { text: content.kind === 'text' ? content.text : content.kind, date, state })
  for (const event of told) {
    if (!event.peer || !samePeer(event.peer, peer)) continue
    if ('messages' in event) event.messages.forEach(put)
    if ('message' in event) put(event.message)
    if (event.kind === 'messagedelete') for (const rid of event.rids) messages.delete(rid)
    if (event.kind === 'dialogdelete')
      for (const [rid, { state }] of messages) if (!event.keepsUnsent || !['PENDING', 'ERROR'].includes(state)) messages.delete(rid)
  }
  return [...messages.values()].sort((a, b) => a.date - b.date)
}
