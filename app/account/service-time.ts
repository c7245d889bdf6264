import { Api } from '../../api'
import { UpdateHeaderKey, withHeader } from '../../api/headers'
import { lasting } from '../../api/lasting'
import { follow, useStore } from '../state'
import { readStored, writeStored } from '../storage/local'

// Many office computers are an hour off: their rules for summer time are old, and people set the clock by hand. What several devices have to
// agree on, such as the end of an exam, goes by the service's clock.

const SECOND = 1000

/** How far the service's clock was ahead of this computer's when it was last heard. Without a network a start has nothing else to go by. */
const GAP = lasting('device', 'service-time-gap')

let gap = Number(readStored(GAP)) || 0

/** The service's time when this page's own count of milliseconds began. Nobody can set that one. */
let start: number | null = null

/** Takes the time of something that the service tells at once. Whatever was held up on its way looks older than it is. */
function hearServiceTime(date: number): void {
  start = Math.max(start ?? Number.NEGATIVE_INFINITY, date - performance.now())
  const now = serviceNow() - Date.now()
  // Somebody may set this computer's clock at any time: what was heard last holds.
  if (Math.abs(now - gap) <= SECOND) return
  gap = now
  writeStored(GAP, String(gap))
}

/** Presence and typing: they never come later. */
const LIVE = withHeader([
  UpdateHeaderKey.TYPING,
  UpdateHeaderKey.TYPING_STOP,
  UpdateHeaderKey.USER_ONLINE,
  UpdateHeaderKey.USER_OFFLINE,
  UpdateHeaderKey.USER_LAST_SEEN,
  UpdateHeaderKey.GROUP_ONLINE,
])
const DATE = /"updateDate":"?(\d+)/

export function hearLiveUpdate(json: string): void {
  const date = LIVE.test(json) && DATE.exec(json)?.[1]
  if (date) hearServiceTime(Number(date))
}

export const serviceNow = (): number => (start === null ? Date.now() + gap : Math.round(start + performance.now()))

const clockGap = () => Date.now() - performance.now()

/**
 * The service's time, second by second. In many browsers the page's count stands still while the computer sleeps. After a sleep the own
 * presence is told to the service at once: it comes back with the time, as it does every minute.
 */
export const ServiceSecondsStore = follow<number>(
  (deliver) => {
    let ahead = clockGap()
    let timer: ReturnType<typeof setTimeout>
    const tick = () => {
      const before = ahead
      ahead = clockGap()
      if (ahead - before > 2 * SECOND && document.visibilityState !== 'hidden') {
        // The engine tells only what is new to it, and hasn't noticed the sleep either.
        Api.onAppHidden()
        Api.onAppVisible()
      }
      deliver(inSeconds(serviceNow()))
      timer = setTimeout(tick, SECOND - (serviceNow() % SECOND))
    }
    tick()
    return { unbind: () => clearTimeout(timer) }
  },
  () => inSeconds(serviceNow()),
)
const inSeconds = (time: number) => Math.floor(time / SECOND) * SECOND

export const useServiceNow = (): number => useStore(ServiceSecondsStore)

/** Whether the service has told its time since this page was opened. Until then it is a guess, by which nothing may end. */
export const isServiceTimeKnown = (): boolean => start !== null
