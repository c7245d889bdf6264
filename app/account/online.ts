import { useSyncExternalStore } from 'react'
import { ConnectionStore } from './live'

// Only the engine knows. When the browser loses its network, the engine tries at once whether the service can still be reached: that may be
// on this very machine.

const isConnected = (): boolean => ['updating', 'online'].includes(ConnectionStore.getState())
const { subscribe } = ConnectionStore

/** Whether what is asked now can be answered. */
export const useOnline = (): boolean => useSyncExternalStore(subscribe, isConnected)

/** What becomes of some work, or null when the connection is lost before: then nobody should wait for it. */
export function whileOnline<Value>(work: Promise<Value>): Promise<Value | null> {
  return new Promise((resolve, reject) => {
    const look = () => {
      if (!isConnected()) resolve(null)
    }
    const stop = subscribe(look)
    look()
    work.then(resolve, reject).finally(stop)
  })
}

const when = (hasCome: () => boolean): Promise<void> =>
  new Promise((resolve) => {
    const look = () => {
      if (!hasCome()) return
      // `subscribe` may call before it returns.
      queueMicrotask(() => stop())
      resolve()
    }
    const stop = subscribe(look)
    look()
  })

/** Resolves once what is asked can be answered. */
export const whenConnected = (): Promise<void> => when(isConnected)
/** Resolves once the engine is connected and has loaded all updates that were missed. */
export const whenOnline = (): Promise<void> => when(() => ConnectionStore.getState() === 'online')

/** Why something wasn't even tried. */
export class Offline extends Error {
  override readonly name = 'Offline'
}

/** For what the person waits for: an answer after minutes would find him at something else, so without a connection there is none. */
export async function answerNow<Value>(work: Promise<Value>): Promise<Value> {
  const answer = await whileOnline(work)
  if (answer === null) throw new Offline('There is no connection')
  return answer
}

/** For what must not be done later, over what others have done by then. */
export function mustBeOnline(): void {
  if (!isOnline()) throw new Offline('There is no connection')
}

export function isOnline(): boolean {
  // The store knows it only while somebody follows it.
  const stop = ConnectionStore.subscribe(() => {})
  const answer = isConnected()
  stop()
  return answer
}
