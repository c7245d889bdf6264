import { addDays, daysBetween } from '../../days'
import type { IsIgnored } from './ignored'
import type { ViewMode } from './scale'
import { type ChartTask, followersOf, type Span } from './tasks'

// Changing a chart by hand: a bar is moved, with all that follow it, or one of its ends is.

export type Grip = 'bar' | 'start' | 'end' | 'progress'

export const daysInColumn = ({ unit, step }: ViewMode): number => step * { hour: 1 / 24, day: 1, month: 30, year: 365 }[unit]

/** Whole days that a bar goes along with the pointer, in the steps of the view. */
export const draggedDays = (dx: number, mode: ViewMode): number =>
  Math.trunc(((dx / mode.columnWidth) * daysInColumn(mode)) / mode.snapDays) * mode.snapDays || 0

const YEAR = 366
/** So many days that the day reached is one that counts: others are passed over. */
function passIgnored(from: number, days: number, isIgnored: IsIgnored): number {
  const step = Math.sign(days)
  for (let more = 0; more < YEAR; more++) if (!isIgnored(addDays(from, days + more * step))) return days + more * step
  return days
}

/** Where the bars stand after one of them was dragged by so many days: those that changed, by the id of their task. */
export function draggedSpans(
  id: string,
  grip: Exclude<Grip, 'progress'>,
  days: number,
  tasks: readonly ChartTask[],
  spans: ReadonlyMap<string, Span>,
  { isIgnored, withFollowers }: { isIgnored: IsIgnored; withFollowers: boolean },
): ReadonlyMap<string, Span> {
  const span = spans.get(id)
  if (!span || days === 0) return new Map()
  const longest = daysBetween(span.start, span.end) - 1
  if (grip === 'end') {
    const stretched = passIgnored(addDays(span.end, -1), days, isIgnored)
    return new Map([[id, { ...span, end: addDays(span.end, Math.max(stretched, -longest)) }]])
  }
  const passed = passIgnored(span.start, days, isIgnored)
  const moved = grip === 'start' ? Math.min(passed, longest) : passed
  // No task begins before the one that it follows.
  const before = tasks.find((task) => task.id === id)?.dependencies ?? []
  if (before.some((other) => (spans.get(other.id)?.start ?? Number.NEGATIVE_INFINITY) > addDays(span.start, moved))) return new Map()
  const move = (one: Span): Span => ({ start: addDays(one.start, moved), end: addDays(one.end, moved) })
  const changed = new Map([[id, grip === 'start' ? { ...span, start: addDays(span.start, moved) } : move(span)]])
  for (const follower of withFollowers ? followersOf(id, tasks) : []) {
    const other = spans.get(follower)
    if (other) changed.set(follower, move(other))
  }
  return changed
}
