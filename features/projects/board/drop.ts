import { bySortKey, midpointSortKey } from '../model'

interface Sorted {
  RANDOM_ID: string
  SORT_KEY?: string
}

/** Between neighbours that have no number left between them, those behind make room in these steps. */
const STEP = 1000

const keyOf = ({ SORT_KEY }: Sorted): number => Number(SORT_KEY ?? 0)

/**
 * The sort keys that put an item directly before another one, or last for `null`: nearly always only its own. Empty where it
 * stands there already. `items` holds all that stand there, also those that a filter hides.
 */
export function placeBefore(items: readonly Sorted[], moved: string, before: string | null, now = Date.now()): ReadonlyMap<string, string> {
  const sorted = [...items].sort(bySortKey)
  const others = sorted.filter(({ RANDOM_ID }) => RANDOM_ID !== moved)
  const found = others.findIndex(({ RANDOM_ID }) => RANDOM_ID === before)
  const place = found < 0 ? others.length : found
  if (before === moved || sorted[place]?.RANDOM_ID === moved) return new Map()

  const previous = others[place - 1]
  const next = others[place]
  if (!previous) return new Map([[moved, String(next ? Math.min(-now, keyOf(next) - 1) : -now)]])
  const lower = keyOf(previous)
  const upper = next ? keyOf(next) : Math.max(now, lower + STEP)
  if (upper - lower >= 2) return new Map([[moved, midpointSortKey(lower, upper)]])

  let last = lower + STEP
  const keys = new Map([[moved, String(last)]])
  for (const item of others.slice(place)) {
    if (keyOf(item) > last) break
    last += STEP
    keys.set(item.RANDOM_ID, String(last))
  }
  return keys
}
