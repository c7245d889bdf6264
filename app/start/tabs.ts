import { keepAllDrafts } from '../chat/chat'

// Two engines on one storage would send twice and overwrite each other's place in the updates. Only the latest tab has one.

const DEACTIVATED = '#/deactivated'
const LOCK = 'engine'
const WAIT = 5000

export const isDeactivated = (): boolean => location.hash === DEACTIVATED

interface Init {
  at: number
  id: string
}

/** Tells the other tabs that this one has started, and gives way to one that starts later. */
export function guardTab(): void {
  if (isDeactivated() || !('BroadcastChannel' in globalThis)) return
  const channel = new BroadcastChannel('tabs')
  const own: Init = { at: Date.now(), id: String(Math.random()) }
  const isLater = (other: Init) => other.at > own.at || (other.at === own.at && other.id > own.id)
  channel.onmessage = ({ data }: MessageEvent<Init>) => {
    if (!isLater(data)) return channel.postMessage(own) // started together: the other one gives way
    keepAllDrafts()
    location.replace(DEACTIVATED)
    location.reload() // ends this tab's engine
  }
  channel.postMessage(own)
}

/** Waits until the tab before has let go of the storage; not for long, should it hang. */
export function ownStorage(): Promise<void> {
  if (!navigator.locks) return Promise.resolve()
  return new Promise((resolve) => {
    const late = setTimeout(resolve, WAIT)
    void navigator.locks.request(LOCK, () => {
      clearTimeout(late)
      resolve()
      return new Promise<void>(() => {}) // held as long as the page lives
    })
  })
}
