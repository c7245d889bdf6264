// Several devices in one process, each with the whole interface over the whole engine. What a browser gives a page, such as its databases, its
// storage and its timers, each has for itself: it is found by who runs. Time passes only when the test lets it, for all of them.
import { AsyncLocalStorage } from 'node:async_hooks'
import { Dexie } from 'dexie'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import type { TextStorage } from '../../engine/runtime/surroundings'
import { MemoryStorage, TestClock } from '../../engine/runtime/test-surroundings'

/** Browsers write their key-value storage to the disk so late. */
const WRITTEN_WITHIN = 60_000

/** What outlives the program on a device. */
export class Disk {
  readonly storage = new MemoryStorage()
  readonly databases = new IDBFactory()
  private latest: { readonly at: number; readonly key: string; readonly before: string | null }[] = []

  write(key: string, value: string | null): void {
    const at = clock.steady()
    if (this.latest[0] && this.latest[0].at < at - 2 * WRITTEN_WITHIN)
      this.latest = this.latest.filter((one) => one.at > at - WRITTEN_WITHIN)
    this.latest.push({ at, key, before: this.storage.getItem(key) })
    this.set(key, value)
  }

  /** The battery is empty: the databases are on the disk, and of the storage what it held so long ago. */
  lose(ms: number): void {
    const until = clock.steady() - Math.min(ms, WRITTEN_WITHIN)
    for (const { at, key, before } of this.latest.toReversed()) if (at > until) this.set(key, before)
    this.latest = []
  }

  private set(key: string, value: string | null): void {
    if (value === null) this.storage.removeItem(key)
    else this.storage.setItem(key, value)
  }
}

/** The program on a device, from its start until it is ended. Whatever it still had to do then doesn't happen. */
export class Run {
  isOver = false
  readonly storage: TextStorage
  private readonly connections: IDBDatabase[] = []

  constructor(private readonly disk: Disk) {
    const { storage } = disk
    this.storage = {
      get length() {
        return storage.length
      },
      key: (index) => storage.key(index),
      getItem: (key) => storage.getItem(key),
      setItem: (key, value) => void (this.isOver || disk.write(key, value)),
      removeItem: (key) => void (this.isOver || disk.write(key, null)),
    }
  }

  /** Does something there, with all that follows from it. */
  do<T>(what: () => T): T {
    return runs.run(this, what)
  }

  get databases(): IDBFactory {
    if (this.isOver) throw new DOMException('The program has ended', 'InvalidStateError')
    return this.disk.databases
  }

  open(name: string, version?: number): IDBOpenDBRequest {
    const request = this.databases.open(name, version)
    request.addEventListener('success', () => (this.isOver ? request.result.close() : this.connections.push(request.result)))
    return request
  }

  end(): void {
    this.isOver = true
    for (const connection of this.connections) connection.close()
  }
}

const runs = new AsyncLocalStorage<Run>()
const real = { setTimeout, clearTimeout, setImmediate, now: Date.now, steady: performance.now.bind(performance) }
let outstanding = 0

class WorldClock extends TestClock {
  override after(ms: number, what: () => void): () => void {
    const run = runs.getStore()
    return super.after(ms, run ? () => run.isOver || run.do(what) : what)
  }

  /** Knows of the work of databases too. */
  override async settle(): Promise<void> {
    for (let quiet = 0; quiet < 4; quiet = outstanding === 0 ? quiet + 1 : 0) await new Promise((done) => real.setImmediate(done))
  }
}

export const clock = new WorldClock()

/** For what doesn't happen on the device, such as the work of the service that it calls. */
export const elsewhere = <T>(what: () => T): T => runs.exit(what)

function here(): Run {
  const run = runs.getStore()
  if (!run) throw new Error('No device runs here')
  return run
}

const indexedDB = {
  open: (name: string, version?: number) => here().open(name, version),
  deleteDatabase: (name: string) => here().databases.deleteDatabase(name),
  databases: () => here().databases.databases(),
  cmp: (one: unknown, other: unknown) => new IDBFactory().cmp(one, other),
} as IDBFactory

Object.assign(Dexie.dependencies, { indexedDB, IDBKeyRange })
Object.assign(globalThis, {
  indexedDB,
  IDBKeyRange,
  setTimeout: (what: (...args: unknown[]) => void, ms = 0, ...args: unknown[]) =>
    runs.getStore() ? clock.after(Math.ceil(ms), () => what(...args)) : real.setTimeout(what, ms, ...args),
  clearTimeout: (timer: unknown) => (typeof timer === 'function' ? timer() : real.clearTimeout(timer as NodeJS.Timeout)),
  setImmediate: (what: (...args: unknown[]) => void, ...args: unknown[]) => {
    outstanding++
    return real.setImmediate(() => {
      outstanding--
      what(...args)
    })
  },
})
Object.defineProperty(globalThis, 'localStorage', { configurable: true, get: () => runs.getStore()?.storage ?? null })
Date.now = () => (runs.getStore() ? clock.now() : real.now())
performance.now = () => (runs.getStore() ? clock.steady() : real.steady())
