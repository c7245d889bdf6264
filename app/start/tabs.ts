import { lasting } from '../../api/lasting'
import { pageStorage } from '../../api/page-storage'

// Only one tab runs an engine, the latest. Two on one storage would send messages twice and overwrite each other's position in the updates.

const DEACTIVATED = '#/deactivated'
const LOCK = 'engine'
/** Held by each page that hasn't given way. Its first script takes it: the program may come seconds later. */
const PAGE = 'page'
const WAIT = 5000
/** Time for the tab that took over to ask for the storage. */
const SETTLED = 2000
/** A tab that is being closed keeps the storage for a moment longer. */
const AGAIN = 1000

/** Whether this tab gave way to another. Whoever only follows somebody's link to that page hasn't. */
export const isDeactivated = (): boolean => location.hash === DEACTIVATED && typeof history.state?.place === 'string'

interface Init {
  at: number
  id: string
  /** It holds what would be lost. Two such tabs would else give each other's place back without end. */
  isHolding?: boolean
}

const TAB = 'tab'

/** Stays the same over reloads. */
export const tabId: string = (() => {
  try {
    const id = sessionStorage.getItem(TAB) ?? String(Math.random())
    sessionStorage.setItem(TAB, id)
    return id
  } catch {
    return String(Math.random()) // switched off
  }
})()

/** Lets others know that this tab is there, also while it is deactivated. */
export function showTab(): void {
  if (!navigator.locks) return
  navigator.locks
    .request(`${TAB} ${tabId}`, { mode: 'shared' }, () => new Promise<void>(() => {}))
    .catch((error) => console.warn('This tab is hidden from others', error))
}

/** Tabs that gave way to this one. They are being loaded again, and nothing else tells for some seconds that they are there. */
const givenWay = new Set<string>()

/** The ids of all tabs that are there. */
export async function openTabs(): Promise<Set<string>> {
  const { held = [] } = (await navigator.locks?.query()) ?? {}
  return new Set([...givenWay, ...held.flatMap(({ name = '' }) => (name.startsWith(`${TAB} `) ? [name.slice(TAB.length + 1)] : []))])
}

/** Asks whoever would ask the person before the page goes: nobody sees that question in a tab that lies behind another. */
const mayGo = (): boolean => dispatchEvent(new Event('beforeunload', { cancelable: true }))

const LATEST = lasting('device', 'latest-tab')

/** When a tab has started: after all before it, also where somebody has put the clock back since. */
function laterThan(other: number): number {
  const at = Math.max(Date.now(), other + 1, Number(pageStorage.getItem(LATEST)) + 1)
  try {
    pageStorage.setItem(LATEST, String(at))
  } catch (error) {
    console.warn('The storage is full: tabs go by the clock', error)
  }
  return at
}

/** Tells the other tabs that this one has started, and gives way to one that starts later, unless something would be lost here. */
export function singleTabGuard(): void {
  if (isDeactivated() || !pageStorage.isKept || !('BroadcastChannel' in globalThis)) return
  const channel = new BroadcastChannel('tabs')
  const own: Init = { at: laterThan(0), id: String(Math.random()) }
  const isLater = (other: Init) => other.at > own.at || (other.at === own.at && other.id > own.id)
  channel.onmessage = ({ data }: MessageEvent<Init | { givingWay: string }>) => {
    if ('givingWay' in data) return void givenWay.add(data.givingWay)
    if (!isLater(data)) return channel.postMessage(own) // started together: the other one gives way
    if (!data.isHolding && !mayGo()) {
      own.at = laterThan(data.at)
      return channel.postMessage({ ...own, isHolding: true })
    }
    channel.postMessage({ givingWay: tabId })
    // In one step: Safari draws a new address at once, and without its place nobody would have given way.
    history.replaceState({ ...history.state, place: location.hash }, '', DEACTIVATED)
    location.reload() // ends this tab's engine, and keeps its drafts
  }
  channel.postMessage(own)
}

/** Waits until the tab before has let go of the storage; not for long, should it hang. */
export function ownStorage(): Promise<void> {
  if (!navigator.locks || !pageStorage.isKept) return Promise.resolve()
  return new Promise((resolve) => {
    const late = setTimeout(resolve, WAIT)
    void navigator.locks.request(LOCK, () => {
      clearTimeout(late)
      resolve()
      return new Promise<void>(() => {}) // held as long as the page lives
    })
  })
}

/** A tab that gave way comes back when somebody looks at it and no other one runs any more. */
export function returnWhenAlone(): void {
  if (!navigator.locks) return
  let next: ReturnType<typeof setTimeout> | undefined
  let wasAlone = false
  const look = async () => {
    clearTimeout(next)
    if (document.visibilityState !== 'visible') return
    const { held = [], pending = [] } = await navigator.locks.query()
    const isAlone = ![...held, ...pending].some(({ name }) => name === LOCK || name === PAGE)
    // A tab that is being loaded again, in a window beside this one, is away for a moment only.
    if (!isAlone || !wasAlone) {
      wasAlone = isAlone
      clearTimeout(next)
      next = setTimeout(look, AGAIN)
      return
    }
    location.replace(history.state?.place || '#/')
    location.reload()
  }
  setTimeout(() => {
    document.addEventListener('visibilitychange', look)
    window.addEventListener('focus', look)
    void look()
  }, SETTLED)
}
