import { useNow } from '../state/use-now'

// Many office computers are an hour off: their rules for summer time are old, and people set the clock by hand. What several devices have to
// agree on, such as the end of an exam, goes by the service's clock.

/** By how much that is ahead of the own one. */
let ahead: number | null = null

/** Takes the time of something that the service tells at once. Whatever was held up on its way looks older than it is. */
export function hearServiceTime(date: number): void {
  ahead = Math.max(ahead ?? Number.NEGATIVE_INFINITY, date - Date.now())
}

/** Presence and typing: they never come later. */
const LIVE = /"headerKey":(?:6|7|8|9|33|81)\D/
const DATE = /"updateDate":"?(\d+)/

export function hearLiveUpdate(json: string): void {
  const date = LIVE.test(json) && DATE.exec(json)?.[1]
  if (date) hearServiceTime(Number(date))
}

export const serviceNow = (): number => Date.now() + (ahead ?? 0)
/** The same, in steps of so many milliseconds. */
export const useServiceNow = (step: number): number => useNow(step) + (ahead ?? 0)
