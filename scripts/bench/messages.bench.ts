/*
 * Runs a gateway and an engine in one thread on a shared test clock, and measures the loading of
 * 10,000 messages of history and the cost of one new message in a short and a long list of
 * dialogs. The clock is driven by hand, while the figures come from performance.now(). The history
 * is written before the engine logs in. Both runs for new messages use the same engine, so the
 * short list has to come first.
 */
import type { Dialog } from '../../engine/model/dialog'
import { userPeer } from '../../engine/model/peer'
import { dialogFilter } from '../../engine/modules/messages/dialogs/list-filter'
import { TestEngine } from '../../engine/modules/test-engine'
import { setLogHandler } from '../../engine/runtime/log'
import { DisplayListSource } from '../../engine/runtime/storage/display-list'
import { TestClock } from '../../engine/runtime/test-surroundings'
import { SendMessage } from '../../engine/schema/messages'
import { TextMessage } from '../../engine/schema/structs'
import { type Gateway, startGateway } from '../../gateway'
import { milliseconds, type Row } from './row'

const [SARA, DANIEL] = ['09121111111', '09122222222'] as const
const ROUNDS = 2000
const LINE = 'about as long as what people write to each other.'

/**
 * Shared by both runs, so that no rid comes twice. It starts far above the 10,000 to 19,999 that
 * the history uses.
 */
let rid = 1_000_000n

/** New messages from this many people, through the gateway, with the list on the screen. Comes to the milliseconds for one. */
async function perMessage(gateway: Gateway, clock: TestClock, engine: TestEngine, chats: number): Promise<number> {
  const { modules } = engine
  const sara = gateway.account(SARA)
  const people = Array.from({ length: chats }, (_, n) => gateway.account(`${989_300_000_000 + n}`))
  const write = async (count: number) => {
    for (let n = 0; n < count; n++) {
      // 7919 has no factor in common with 20 or 2000, so the order jumps about and still reaches
      // each person once in every `chats` messages. With 20 chats it goes 0, 19, 18 and so on.
      people[(n * 7919) % chats]!.call(SendMessage({ peer: sara.peer, rid: ++rid, message: TextMessage({ text: LINE }) }))
      if (n % 20 === 0) await clock.settle()
    }
    await clock.pass(1000)
  }
  // Not measured: one message from each person makes the dialogs exist, so the timed rounds only
  // change a list that is already full.
  await write(chats)
  const { list } = modules.messages.dialogs
  if (list.count() < chats) throw new Error('Some chats are missing')
  let shown = 0
  const show = () => void shown++
  const lists = new DisplayListSource<Dialog, Dialog>(list, { convert: (dialog) => dialog })
  lists.subscribe(show, { filter: dialogFilter(modules, { mode: 'HOME', includeSpecial: true }) })
  const start = performance.now()
  await write(ROUNDS)
  const spent = performance.now() - start
  lists.unsubscribe(show)
  // Fewer calls than messages would mean that several were shown at once, and the time for one
  // would come out too low.
  if (shown < ROUNDS) throw new Error(`The list was shown ${shown} times`)
  return spent / ROUNDS
}

export async function rows(): Promise<Row[]> {
  setLogHandler(() => {})
  const clock = new TestClock()
  const gateway = await startGateway({ clock, seed: 'small' })
  const [sara, daniel] = [gateway.account(SARA), gateway.account(DANIEL)]
  for (let n = 0; n < 10_000; n++) {
    const [from, to] = n % 2 ? [sara, daniel] : [daniel, sara]
    from.call(SendMessage({ peer: to.peer, rid: BigInt(10_000 + n), message: TextMessage({ text: `${n}: ${LINE}` }) }))
  }
  const engine = await new TestEngine(gateway, { clock }).logIn(SARA)
  try {
    await clock.pass(1000)
    const peer = userPeer(daniel.id)
    let loaded = 0
    let isDone = false
    // Added before the loading starts, so that no page and no end of it is missed.
    engine.modules.listeners.add({
      onEvent: (_, event) => {
        if (event.kind === 'messageload') loaded += event.messages.length
        if (event.kind === 'loadcomplete') isDone = true
      },
    })
    const start = performance.now()
    engine.modules.messages.loadMoreHistory(peer, { mode: 'BACKWARD' }, true, 1n)
    await clock.until(() => isDone)
    const seconds = (performance.now() - start) / 1000
    if (loaded < 10_000) throw new Error(`Only ${loaded} messages came`)

    const few = await perMessage(gateway, clock, engine, 20)
    const many = await perMessage(gateway, clock, engine, 2000)
    return [
      {
        name: 'messages: 10,000 of history into the engine',
        value: `${seconds.toFixed(2)} s`,
        note: 'pages of 20, through the gateway in the same thread',
      },
      {
        name: 'messages: a new one in a list of 2,000 dialogs',
        value: milliseconds(many),
        beside: `${milliseconds(few)} in a list of 20`,
        note: 'stored, counted, shown and confirmed; with the gateway’s work',
      },
    ]
  } finally {
    // Runs after a failed measurement too, so the engine and the gateway don't outlive it and
    // logging comes back.
    engine.stop()
    await gateway.close()
    setLogHandler(null)
  }
}
