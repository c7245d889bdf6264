import { expect, test } from 'vitest'
import { type Peer, peerFromApi, samePeer } from '../../model/peer'
import { ClearChat } from '../../schema'
import type { EntityListener } from '../listeners/entity-events'
import { memoryLoadStore } from './history/load-store'
import { chat, DANIEL, type Person, SARA } from './test-chat'

const SEED = Number(process.env.RELIABILITY_SEED ?? 1)
const STORES_IN_MS = 300
const here = chat()

/** An interface that takes its time to store what it hears, and forgets the rest when the program ends. */
class SlowInterface {
  private stored = new Map<bigint, string>()
  private shown = new Map<bigint, string>()
  private last: Promise<void> = Promise.resolve()
  /** How far histories are loaded is remembered, too. */
  private readonly loads = memoryLoadStore()

  constructor(private readonly peer: () => Peer) {}

  readonly whenStored = (): Promise<void> => this.last

  private change(what: (rows: Map<bigint, string>) => void): void {
    what(this.shown)
    const { stored } = this
    this.last = this.last.then(() => new Promise<void>((done) => here.clock.after(STORES_IN_MS, done))).then(() => what(stored))
  }

  follow({ modules }: Person): void {
    Object.assign(modules.messages, { loads: this.loads })
    // What the run before had not stored is lost.
    this.stored = new Map(this.stored)
    this.shown = new Map(this.stored)
    this.last = Promise.resolve()
    const listener: EntityListener = {
      onEvent: (peer, event) => {
        if (!peer || !samePeer(peer, this.peer())) return
        const messages = 'messages' in event ? event.messages : 'message' in event ? [event.message] : []
        if (event.kind === 'messagechange') return // comes as an update too
        for (const { rid, content, messageState } of messages) {
          const text = `${content.kind === 'text' && content.text} ${messageState === 'PENDING' ? 'pending' : ''}`
          this.change((rows) => rows.set(rid, text))
        }
        if (event.kind === 'messagedelete') this.change((rows) => event.rids.forEach((rid) => void rows.delete(rid)))
        if (event.kind === 'dialogdelete') this.change((rows) => rows.clear())
      },
      onUpdate: (update) => {
        if (update.$ !== 'MessageContentChanged' || !samePeer(peerFromApi(update.peer), this.peer())) return
        const { rid, message } = update
        if ('text' in message) this.change((rows) => void (rows.has(rid) && rows.set(rid, `${message.text} `)))
      },
    }
    modules.listeners.add(listener)
  }

  get texts(): string[] {
    return [...this.shown.values()].filter((text) => text.startsWith('#')).sort()
  }
}

test('an interface that stores slowly and a program that ends at any moment have in the end what the service has', async () => {
  const screen = new SlowInterface(() => toDaniel)
  const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { whenStored: screen.whenStored } })
  screen.follow(sara)
  let state = SEED
  const roll = (below: number) => {
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff
    return (state >>> 8) % below
  }
  const mine: bigint[] = []
  for (let step = 0; step < 250; step++) {
    const { messages } = daniel.modules
    const rid = mine[mine.length - 1 - roll(Math.min(mine.length, 12))]
    const action = roll(10)
    if (action < 4 || rid === undefined) mine.push(messages.sendMessage(toSara, `#${step}`, null))
    else if (action < 6) messages.editMessage(toSara, rid, `#${step} edited`).catch(() => {})
    else if (action === 6) messages.deleteMessage(toSara, [rid], true)
    else if (action === 7) sara.modules.messages.sendMessage(toDaniel, `#${step} from Sara`, null)
    else if (action === 8) sara.modules.messages.loadMoreHistory(toDaniel, { mode: 'BACKWARD' }, false, 1n)
    else {
      // What was just written has been taken over.
      await new Promise<void>((taken) => sara.modules.messages.sender.run(taken))
      sara.restart()
      screen.follow(sara)
    }
    if (roll(25) === 0) here.gateway.cut()
    // On another device.
    if (step < 150 && roll(60) === 0) {
      // Nobody writes in the same millisecond.
      await here.clock.pass(1)
      here.gateway.account(SARA).call(ClearChat({ peer: here.gateway.account(DANIEL).peer }))
      await here.clock.pass(1)
    }
    if (roll(3) === 0) await here.clock.pass(roll(900))
  }
  await here.clock.pass(120_000)
  const fresh = await here.join(SARA)
  const unread = ({ modules }: Person) => modules.messages.chats.state(toDaniel).unreadCount
  expect(unread(sara)).toBe(unread(fresh))
  fresh.modules.messages.loadMoreHistory(toDaniel, { mode: 'BACKWARD' }, true, 1n)
  await here.clock.pass(5000)
  const truth = fresh.modules.messages.list(toDaniel).ordered.flatMap(({ content }) => (content.kind === 'text' ? `${content.text} ` : []))
  expect(truth.length).toBeGreaterThan(20)
  expect(screen.texts).toEqual(truth.filter((text) => text.startsWith('#')).sort())
})
