import { useNow } from '../state/use-now'

// Many office computers are an hour off: their rules for summer time are old, and people set the clock by hand. What several devices have to
// agree on, such as the end of an exam, goes by the service's clock.

/** The service's time when this page's own count of milliseconds began. Nobody can set that one. */
let start: number | null = null

/** Takes the time of something that the service tells at once. Whatever was held up on its way looks older than it is. */
function hearServiceTime(date: number): void {
  start = Math.max(start ?? Number.NEGATIVE_INFINITY, date - performance.now())
}

/** Presence and typing: they never come later. */
const LIVE = /"headerKey":(?:6|7|8|9|33|81)\D/
const DATE = /"updateDate":"?(\d+)/

export function hearLiveUpdate(json: string): void {
  const date = LIVE.test(json) && DATE.exec(json)?.[1]
  if (date) hearServiceTime(Number(date))
}

export const serviceNow = (): number => (start === null ? Date.now() : Math.round(start + performance.now()))
/** The same, in steps of so many milliseconds. */
export const useServiceNow = (step: number): number => useNow(step) + Math.round((serviceNow() - Date.now()) / 100) * 100
