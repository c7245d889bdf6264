import { pageStorage } from '../../api/page-storage'

// What the engine takes from the place it runs in. Everything comes as one record of arguments, so that whole engines can run
// side by side in one process, on storage in memory and a clock that a test holds (see test-surroundings.ts).

/** Text keys, text values: the page's local storage, or anything that behaves like it. `setItem` throws when it is full. */
export type TextStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>

export type Timers = {
  /** Runs once after `ms`; the result calls it off. */
  after(ms: number, run: () => void): () => void
  /** Runs on a later turn of the event loop, never inside the caller; in the order asked. */
  soon(run: () => void): void
}

export interface Clock {
  /** The time of day. It jumps when somebody sets it, and when the computer wakes. */
  now(): number
  /** Milliseconds since some moment, for measuring how long something lasts. Never set back; may stand still while the computer sleeps. */
  steady(): number
}

export const pageClock: Clock = { now: () => Date.now(), steady: () => Math.floor(performance.now()) }

export type Surroundings = {
  readonly storage: TextStorage
  readonly clock: Clock
  readonly timers: Timers
  /** Secure random bytes: keys, nonces and ids are drawn from here. */
  readonly random: (length: number) => Uint8Array
}

export function pageSurroundings(): Surroundings {
  return { storage: pageStorage, clock: pageClock, timers: pageTimers(), random: secureRandom }
}

export function secureRandom(length: number): Uint8Array {
  const bytes = new Uint8Array(length)
  // The platform hands out at most 65,536 bytes a call.
  for (let at = 0; at < length; at += 65_536) crypto.getRandomValues(bytes.subarray(at, at + 65_536))
  return bytes
}

/** Milliseconds that a page may take before it goes. */
const FAREWELL = 1000

/** Browsers slow the timers of a hidden window to one a minute; those of a worker keep time, and so does a message to oneself. */
export function pageTimers(): Timers {
  let worker: Worker | null = null
  let nextId = 0
  const waiting = new Map<number, { due: number; run: () => void; plain?: ReturnType<typeof setTimeout> }>()

  const fire = (id: number) => {
    const timer = waiting.get(id)
    waiting.delete(id)
    timer?.run()
  }
  const armPlain = (id: number) => {
    const timer = waiting.get(id)
    if (timer && timer.plain === undefined) timer.plain = setTimeout(fire, Math.max(0, timer.due - pageClock.steady()), id)
  }

  try {
    if (typeof Worker !== 'undefined') {
      const started = new Worker(new URL('./timer-worker.ts', import.meta.url), { type: 'module' })
      started.onmessage = ({ data }: MessageEvent<number | 'ready'>) => {
        // Its script may hang on the network without an error, and with it every timer. Until it runs, plain timers do.
        if (data === 'ready') worker = started
        else fire(data)
      }
      started.onerror = () => {
        console.warn('Timer worker failed; going on with plain timers')
        worker = null
        for (const id of waiting.keys()) armPlain(id)
      }
    }
  } catch {
    // No worker allowed here: plain timers do.
  }

  return {
    soon: makeSoon(),
    after(ms, run) {
      const id = nextId++
      waiting.set(id, { due: pageClock.steady() + ms, run })
      if (worker) worker.postMessage({ id, ms })
      else armPlain(id)
      return () => {
        const timer = waiting.get(id)
        if (!timer) return
        waiting.delete(id)
        if (timer.plain === undefined) worker?.postMessage({ id })
        else clearTimeout(timer.plain)
      }
    },
  }
}

export function makeSoon(): Timers['soon'] {
  if (typeof setImmediate === 'function') return (run) => void setImmediate(run)
  const { port1, port2 } = new MessageChannel()
  let tasks: (() => void)[] = []
  let head = 0
  const next = () => {
    const task = tasks[head++]
    if (head >= tasks.length) {
      tasks = []
      head = 0
    }
    task?.()
  }
  port1.onmessage = next
  // A page that goes gets no more messages. What somebody has sent in its last moment is stored all the same.
  let end = 0
  let isFinishing = false
  const finish = async () => {
    if (isFinishing) return
    isFinishing = true
    while (tasks.length > 0 && performance.now() < end) {
      next()
      // As after every message, whoever waited for this one goes on before the next.
      for (let step = 0; step < 10; step++) await null
    }
    isFinishing = false
  }
  globalThis.addEventListener?.('pagehide', () => {
    end = performance.now() + FAREWELL
    void finish()
  })
  return (run) => {
    tasks.push(run)
    port2.postMessage(null)
    if (performance.now() < end) queueMicrotask(finish)
  }
}
