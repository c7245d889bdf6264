import { addDays, daysBetween } from '../../days'
import type { ViewMode } from './scale'
import { type ChartTask, followersOf, type Span } from './tasks'

// Changing a chart by hand: a bar is moved, with all that follow it, or one of its ends is.

export type Grip = 'bar' | 'start' | 'end' | 'progress'

/** Whole days that a bar goes along with the pointer, in the steps of the view. */
export function draggedDays(dx: number, { unit, step, columnWidth, snapDays }: ViewMode): number {
  const daysInColumn = step * { hour: 1 / 24, day: 1, month: 30, year: 365 }[unit]
  return Math.trunc(((dx / columnWidth) * daysInColumn) / snapDays) * snapDays || 0
}

/** Where the bars stand after one of them was dragged by so many days: those that changed, by the id of their task. */
export function draggedSpans(
  id: string,
  grip: Exclude<Grip, 'progress'>,
  days: number,
  tasks: readonly ChartTask[],
  spans: ReadonlyMap<string, Span>,
): ReadonlyMap<string, Span> {
  const span = spans.get(id)
  if (!span || days === 0) return new Map()
  const longest = daysBetween(span.start, span.end) - 1
  if (grip === 'end') return new Map([[id, { ...span, end: addDays(span.end, Math.max(days, -longest)) }]])
  const moved = grip === 'start' ? Math.min(days, longest) : days
  // No task begins before the one that it follows.
  const before = tasks.find((task) => task.id === id)?.dependencies ?? []
  if (before.some((other) => (spans.get(other.id)?.start ?? Number.NEGATIVE_INFINITY) > addDays(span.start, moved))) return new Map()
  const move = (one: Span): Span => ({ start: addDays(one.start, moved), end: addDays(one.end, moved) })
  const changed = new Map([[id, grip === 'start' ? { ...span, start: addDays(span.start, moved) } : move(span)]])
  for (const follower of followersOf(id, tasks)) {
    const other = spans.get(follower)
    if (other) changed.set(follower, move(other))
  }
  return changed
}

/** Progress after its mark was dragged along a bar. */
export const draggedProgress = (progress: number, dx: number, width: number): number =>
  Math.round(Math.min(100, Math.max(0, progress + (dx / width) * 100)))
