/*
 * Measures the runtime under the engine: messages through actors beside plain promise chains, and
 * what a stored list costs to write, read again, change and show. The message runs share one
 * countdown, whose end resolves the timed promise. The storage runs work on records in a
 * MemoryStorage and are timed directly, since their calls are synchronous. The work is run once
 * uncounted before the figures are taken.
 */
import { Actor } from '../../engine/runtime/actors/actor'
import { ActorSystem } from '../../engine/runtime/actors/system'
import { DisplayListSource } from '../../engine/runtime/storage/display-list'
import { JsStorageProvider } from '../../engine/runtime/storage/provider'
import { pageClock, pageTimers, type Surroundings, secureRandom } from '../../engine/runtime/surroundings'
import { MemoryStorage } from '../../engine/runtime/test-surroundings'
import { milliseconds, type Row } from './row'

/**
 * Each call brings an empty storage, so runs don't see each other's records. To simulate a
 * restart, the same object has to be used twice.
 */
const surroundings = (): Surroundings => ({
  storage: new MemoryStorage(),
  clock: pageClock,
  timers: pageTimers(),
  random: secureRandom,
})

const MESSAGES = 500_000

/** Counts down its share and says when all have. */
class Counter extends Actor<{ type: 'Count' }> {
  constructor(private readonly onCount: () => void) {
    super()
  }
  onReceive(): void {
    this.onCount()
  }
}

async function throughActors(actors: number): Promise<number> {
  const system = new ActorSystem(surroundings())
  return timed((done) => {
    // One count for all actors together: done() comes with the last of the 500,000 messages,
    // whichever actor receives it.
    let left = MESSAGES
    const onCount = () => {
      if (--left === 0) done()
    }
    const refs = Array.from({ length: actors }, (_, index) => system.actorOf(`counter/${index}`, () => new Counter(onCount)))
    // Takes the actors in turn: with 1,000 of them, message 1,000 goes to actor 0 again and each
    // gets 500.
    for (let sent = 0; sent < MESSAGES; sent++) refs[sent % actors]!.send({ type: 'Count' })
  })
}

function throughPromises(queues: number): Promise<number> {
  return timed((done) => {
    let left = MESSAGES
    const handle = (_message: { type: 'Count' }) => {
      if (--left === 0) done()
    }
    const tails = Array.from({ length: queues }, () => Promise.resolve())
    for (let sent = 0; sent < MESSAGES; sent++) {
      const message = { type: 'Count' } as const
      // Each message hangs on the one before it in its queue, which keeps their order. No handler
      // runs until the loop has ended, because promise callbacks wait for the running code.
      tails[sent % queues] = tails[sent % queues]!.then(() => handle(message))
    }
  })
}

async function timed(work: (done: () => void) => void): Promise<number> {
  const start = performance.now()
  // The work starts at once inside the constructor, so making the actors or queues and sending
  // count as well. Work that never calls done() leaves this waiting forever.
  await new Promise<void>(work)
  return performance.now() - start
}

type Item = { id: number; sort: number; text: string }
const item = (id: number, sort = id): Item => ({ id, sort, text: `پیام شماره ${id} با چند کلمه متن` })
const entity = {
  id: (one: Item) => one.id,
  sort: (one: Item) => one.sort,
  encode: (one: Item) => new TextEncoder().encode(JSON.stringify(one)),
  decode: (bytes: Uint8Array): Item => JSON.parse(new TextDecoder().decode(bytes)),
}

/** Milliseconds to write `count` records one by one, to read them after a restart, and microseconds to change one of them. */
function stored(count: number): { write: number; read: number; change: number } {
  const place = surroundings()
  const engine = new JsStorageProvider(place).listEngine('items', entity)
  let start = performance.now()
  for (let id = 0; id < count; id++) engine.addOrUpdateItem(item(id))
  const write = performance.now() - start

  start = performance.now()
  const again = new JsStorageProvider(place).listEngine('items', entity)
  // The count belongs to the time for reading, and it proves that the second provider found what
  // the first one wrote.
  if (again.count() !== count) throw new Error('Records are missing')
  const read = performance.now() - start

  start = performance.now()
  const changes = 5000
  // The new sort is higher than all before it, so each change also moves its record to the end.
  // With 100 records, turn 250 gives record 50 the sort 350.
  for (let turn = 0; turn < changes; turn++) again.addOrUpdateItem(item(turn % count, count + turn))
  // From milliseconds for all changes to microseconds for one: 25 ms for 5,000 come to 5 µs.
  return { write, read, change: ((performance.now() - start) / changes) * 1000 }
}

function shown(count: number): number {
  const engine = new JsStorageProvider(surroundings()).listEngine('items', entity)
  engine.addOrUpdateItems(Array.from({ length: count }, (_, id) => item(id)))
  let pushed = 0
  new DisplayListSource(engine, { convert: (one) => ({ title: one.text }) }).subscribe(() => pushed++)
  const start = performance.now()
  const changes = 5000
  for (let turn = 0; turn < changes; turn++) engine.addOrUpdateItem(item(turn % count, count + turn))
  // Nothing is awaited since the loop, so each change must have been pushed during its own call. A
  // source that gathers changes would fail here.
  if (pushed !== changes + 1) throw new Error('Changes were not shown')
  return ((performance.now() - start) / changes) * 1000
}

/**
 * For example, 500,000 messages in 250 ms are 2.00 M/s.
 */
const rate = (ms: number) => `${(MESSAGES / ms / 1000).toFixed(2)} M/s`

export const rows = async (): Promise<Row[]> => {
  // Once without counting, so that neither side pays for the other's warm-up.
  await throughActors(1000)
  await throughPromises(1000)
  stored(1000)
  const few = stored(100)
  const many = stored(10_000)
  return [
    { name: 'Messages through one actor', value: rate(await throughActors(1)), beside: `promise queue ${rate(await throughPromises(1))}` },
    {
      name: 'Messages through 1,000 actors in turn',
      value: rate(await throughActors(1000)),
      beside: `promise queues ${rate(await throughPromises(1000))}`,
      note: 'a promise queue never lets the page have its turn; actors do after every ten messages',
    },
    { name: 'Write 10,000 records, one by one', value: milliseconds(many.write) },
    { name: 'Read 10,000 records after a restart', value: milliseconds(many.read) },
    { name: 'Change one of 10,000 records', value: `${many.change.toFixed(1)} µs`, beside: `one of 100: ${few.change.toFixed(1)} µs` },
    { name: 'Change one of 2,000 items on show', value: `${shown(2000).toFixed(1)} µs`, beside: `one of 100: ${shown(100).toFixed(1)} µs` },
  ]
}
