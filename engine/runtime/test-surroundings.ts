// Surroundings for tests: storage in memory, a clock that moves only when told to, random bytes that repeat.
import type { Clock, Surroundings, TextStorage } from './surroundings'
import { makeSoon } from './surroundings'

export type TestSurroundings = Surroundings & { readonly clock: TestClock; readonly storage: MemoryStorage }

/**
 * `testSurroundings()` stands alone. Give a second engine, or the gateway, the same `clock` to let them live in one time, and the
 * `storage` of an earlier engine to start it again where it stopped.
 */
export function testSurroundings(shared: { clock?: TestClock; storage?: MemoryStorage; seed?: number } = {}): TestSurroundings {
  const clock = shared.clock ?? new TestClock()
  return { clock, timers: clock, storage: shared.storage ?? new MemoryStorage(), random: seededRandom(shared.seed ?? nextSeed++) }
}

let nextSeed = 1

type Timer = { due: number; order: number; run: () => void }

/** Work that is due now runs by itself; timers wait until the test lets time pass. */
export class TestClock implements Clock {
  private time: number
  /** How far the time of day was set forward. */
  private ahead = 0
  private timers: Timer[] = []
  private order = 0
  private outstanding = 0
  private readonly later = makeSoon()

  constructor(start = Date.UTC(2026, 0, 5, 9)) {
    this.time = start
  }

  now(): number {
    return this.time + this.ahead
  }

  steady(): number {
    return this.time
  }

  /** Somebody sets the time of day. */
  set(ahead: number): void {
    this.ahead += ahead
  }

  /** The computer sleeps: time goes on, timers don't. */
  sleep(ms: number): void {
    this.time += ms
    for (const timer of this.timers) timer.due += ms
  }

  after(ms: number, run: () => void): () => void {
    const timer = { due: this.time + Math.max(0, ms), order: this.order++, run }
    this.timers.push(timer)
    return () => {
      this.timers = this.timers.filter((other) => other !== timer)
    }
  }

  soon(run: () => void): void {
    this.outstanding++
    this.later(() => {
      this.outstanding--
      run()
    })
  }

  /** Lets `ms` go by: every timer fires at its time, with all work before it done. */
  async pass(ms: number): Promise<void> {
    const end = this.time + ms
    await this.settle()
    for (let timer = this.next(end); timer; timer = this.next(end)) {
      this.time = Math.max(this.time, timer.due)
      this.timers = this.timers.filter((other) => other !== timer)
      timer.run()
      await this.settle()
    }
    this.time = Math.max(this.time, end)
  }

  /** Lets time pass, from timer to timer, until the condition holds; fails when it doesn't within `ms`. */
  async until(condition: () => boolean, ms = 60_000): Promise<void> {
    const end = this.time + ms
    await this.settle()
    while (!condition()) {
      const timer = this.next(end)
      if (!timer) throw new Error(`Still not so after ${ms} ms: ${condition}`)
      await this.pass(Math.max(0, timer.due - this.time))
    }
  }

  /** Lets time pass until the promise has come to its end. */
  async wait<T>(promise: Promise<T>, ms?: number): Promise<T> {
    let done = false
    const end = () => {
      done = true
    }
    promise.then(end, end)
    await this.until(() => done, ms)
    return promise
  }

  /** Waits until nothing is left to do at the present time. */
  async settle(): Promise<void> {
    for (let quiet = 0; quiet < 3; quiet = this.outstanding === 0 ? quiet + 1 : 0) await new Promise<void>((done) => this.later(done))
  }

  private next(end: number): Timer | undefined {
    let first: Timer | undefined
    for (const timer of this.timers) {
      if (timer.due <= end && (!first || timer.due < first.due || (timer.due === first.due && timer.order < first.order))) first = timer
    }
    return first
  }
}

export class MemoryStorage implements TextStorage {
  private readonly entries = new Map<string, string>()
  private names: string[] | null = null
  /** Set it to let every write fail, as a full disk does. */
  full = false
  /** Counts writes, for tests of what a change costs. */
  writes = 0

  get length(): number {
    return this.entries.size
  }
  key(index: number): string | null {
    this.names ??= this.keys()
    return this.names[index] ?? null
  }
  getItem(key: string): string | null {
    return this.entries.get(key) ?? null
  }
  setItem(key: string, value: string): void {
    if (this.full) throw new DOMException('The storage is full', 'QuotaExceededError')
    this.writes++
    this.names = null
    this.entries.set(key, value)
  }
  removeItem(key: string): void {
    this.names = null
    this.entries.delete(key)
  }
  keys(): string[] {
    return [...this.entries.keys()]
  }
}

// mulberry32: small, and good enough to keep ids apart in a test.
function seededRandom(seed: number): (length: number) => Uint8Array {
  let state = (seed * 0x9e3779b1) | 0
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return (mixed ^ (mixed >>> 14)) >>> 24
  }
  return (length) => Uint8Array.from({ length }, next)
}

/** What an engine is told at its start, for one that talks to a test's gateway. */
export const testConfig = (gateway: { readonly publicKey: string }) => ({
  gateways: ['https://gateway.invalid'],
  endpoints: ['ws://gateway/'],
  trustedKeys: [gateway.publicKey],
  forceLocale: 'en',
  appVersion: '1',
  appId: 1000,
  appName: 'Test',
  joinEndpoint: 'https://join.example/',
})
