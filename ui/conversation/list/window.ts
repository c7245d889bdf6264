/** What the list needs to know of a message to place it. */
interface Dated {
  /** Seconds. */
  sortDate: number
  state?: string
}

/**
 * Which of the messages are drawn, by the dates of the first and the last. Dates hold when messages come and go around them;
 * `to` is endless while the newest are shown, so that new ones belong to it.
 */
export interface ListWindow {
  from: number
  to: number
}

/** A few screens: the rest is drawn while the reader looks. */
const FIRST_ROWS = 40
/** Few enough to be drawn between two pictures of a moving list. */
const STEP = 16
/** On each side of a message that was jumped to. */
const AROUND = 50
const MOST_ROWS = 300

const at = (messages: readonly Dated[], index: number) => messages[Math.max(0, Math.min(index, messages.length - 1))]?.sortDate ?? 0
const endOf = (messages: readonly Dated[], end: number) => (end >= messages.length ? Number.POSITIVE_INFINITY : at(messages, end - 1))

/** Index of the first message that is at least as new. Messages stand in order. */
function indexOfDate(messages: readonly Dated[], date: number): number {
  let low = 0
  let high = messages.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (messages[middle]!.sortDate < date) low = middle + 1
    else high = middle
  }
  return low
}

/** Start and end index of the drawn messages. */
export function rangeOf(messages: readonly Dated[], { from, to }: ListWindow): [start: number, end: number] {
  let end = to === Number.POSITIVE_INFINITY ? messages.length : indexOfDate(messages, to)
  while (end < messages.length && messages[end]!.sortDate <= to) end++
  return [indexOfDate(messages, from), end]
}

export function newestWindow(messages: readonly Dated[]): ListWindow {
  // An own message gets its date when it is sent. Until then a list that begins with one has no beginning: it would drop out, and be drawn
  // anew under somebody's hands.
  const isUndated = messages.length <= FIRST_ROWS && messages[0]?.state === 'pending'
  return { from: isUndated ? Number.NEGATIVE_INFINITY : at(messages, messages.length - FIRST_ROWS), to: Number.POSITIVE_INFINITY }
}

export const windowAround = (messages: readonly Dated[], index: number): ListWindow => ({
  from: at(messages, index - AROUND),
  to: endOf(messages, index + AROUND),
})

/** Further back; what is then far below is no longer drawn. Null where there is nothing older. */
export function olderWindow(messages: readonly Dated[], window: ListWindow): ListWindow | null {
  const [start, end] = rangeOf(messages, window)
  if (start === 0) return null
  const from = start - STEP
  return { from: at(messages, from), to: end - from > MOST_ROWS ? endOf(messages, Math.max(from, 0) + MOST_ROWS) : window.to }
}

export function newerWindow(messages: readonly Dated[], window: ListWindow): ListWindow | null {
  const [start, end] = rangeOf(messages, window)
  if (end >= messages.length) return null
  const to = Math.min(end + STEP, messages.length)
  return { from: to - start > MOST_ROWS ? at(messages, to - MOST_ROWS) : window.from, to: endOf(messages, to) }
}

/** Of more rows than that, as after many arrivals, those at the end that is further from the reader are no longer drawn. */
export function trimmedWindow(messages: readonly Dated[], window: ListWindow, isOldestFurther: boolean): ListWindow {
  const [start, end] = rangeOf(messages, window)
  if (end - start <= MOST_ROWS) return window
  const kept = MOST_ROWS - 2 * STEP
  return isOldestFurther ? { from: at(messages, end - kept), to: window.to } : { from: window.from, to: endOf(messages, start + kept) }
}
