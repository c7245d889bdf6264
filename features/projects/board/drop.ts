import { serviceNow } from '../../../app/account/service-time'
import { bySortKey, midpointSortKey, type Placed } from '../model'

/** The distance between keys where nothing is before or behind them. */
const STEP = 1000

const keyOf = ({ sortKey }: Placed): number => Number(sortKey ?? 0)

/** Keys beyond these aren't read. Another program may have put an item at the very end. */
const within = (key: number): string => String(Math.max(Number.MIN_SAFE_INTEGER, Math.min(Number.MAX_SAFE_INTEGER, key)))

/**
 * The sort keys that put an item directly before another one, or last for `null`: nearly always only its own. Empty where it
 * stands there already. `items` holds all that stand there, also those that a filter hides.
 */
export function placeBefore(
  items: readonly Placed[],
  moved: string,
  before: string | null,
  now = serviceNow(),
): ReadonlyMap<string, string> {
  const sorted = [...items].sort(bySortKey)
  const others = sorted.filter(({ rid }) => rid !== moved)
  const found = others.findIndex(({ rid }) => rid === before)
  const place = found < 0 ? others.length : found
  if (before === moved || sorted[place]?.rid === moved) return new Map()

  const previous = others[place - 1]
  const next = others[place]
  if (!previous) return new Map([[moved, within(next ? Math.min(-now, keyOf(next) - 1) : -now)]])
  const lower = keyOf(previous)
  const upper = next ? keyOf(next) : Math.max(now, lower + STEP)
  if (upper - lower >= 2) return new Map([[moved, within(Number(midpointSortKey(lower, upper)))]])

  return spread(others, place, moved)
}

/**
 * Where neighbours have no number left between them, the items around the place are moved apart: as few as find enough room, and the
 * more of them, the more room they get, so that it lasts for many drops into the same place.
 */
function spread(others: readonly Placed[], place: number, moved: string): ReadonlyMap<string, string> {
  const keys = others.map(keyOf)
  /** The distance before an item; beyond both ends there is plenty. */
  const gap = (index: number) => (index > 0 && index < keys.length ? keys[index]! - keys[index - 1]! : STEP)
  let [from, to] = [place, place]
  for (;;) {
    const count = to - from + 1
    const lower = from > 0 ? keys[from - 1]! : keys[0]! - STEP * count
    const upper = to < keys.length ? keys[to]! : keys.at(-1)! + STEP * count
    const step = (upper - lower) / (count + 1)
    if (step >= 2 + count / 2) {
      const stretch = [...others.slice(from, place).map(({ rid }) => rid), moved]
      stretch.push(...others.slice(place, to).map(({ rid }) => rid))
      return new Map(stretch.map((id, index) => [id, String(Math.round(lower + step * (index + 1)))]))
    }
    if (to === keys.length || (from > 0 && gap(from - 1) >= gap(to + 1))) from--
    else to++
  }
}
