import { addDays, startOfDay } from '../../days'
import { TaskRelationshipType } from '../../dependencies'

/** One row of the chart. */
export interface ChartTask {
  id: string
  name: string
  description?: string
  /** Times within the first and the last day; without both the row has no bar. */
  start: number | null
  end: number | null
  /** 0 to 100. */
  progress: number
  /** Tasks that this one follows, and how. */
  dependencies: readonly { id: string; type: number }[]
}

/** Where a bar stands in time: from one midnight to another, its last day included. */
export interface Span {
  start: number
  end: number
}

const LONGEST_YEARS = 10

/** The days of a task. None without both dates, when it would end before it begins, or when it lasts longer than ten years. */
export function spanOf({ start, end }: Pick<ChartTask, 'start' | 'end'>): Span | null {
  if (start === null || end === null || !Number.isFinite(start + end)) return null
  const span = { start: startOfDay(start), end: addDays(startOfDay(end), 1) }
  const latest = new Date(span.start)
  latest.setFullYear(latest.getFullYear() + LONGEST_YEARS)
  return span.end > span.start && span.end <= latest.getTime() ? span : null
}

/** The first and the last moment that any bar covers; now when there is none. */
export function rangeOf(spans: readonly (Span | null)[], now: number): Span {
  const range = { start: Number.POSITIVE_INFINITY, end: Number.NEGATIVE_INFINITY }
  for (const span of spans) {
    if (!span) continue
    range.start = Math.min(range.start, span.start)
    range.end = Math.max(range.end, span.end)
  }
  return range.start < range.end ? range : { start: now, end: now }
}

/** All tasks that follow a task, directly or through others. */
export function followersOf(id: string, tasks: readonly ChartTask[]): ReadonlySet<string> {
  const followers = new Map<string, string[]>()
  for (const task of tasks)
    for (const { id: before } of task.dependencies) followers.set(before, [...(followers.get(before) ?? []), task.id])
  const found = new Set(followers.get(id))
  for (const next of found) for (const follower of followers.get(next) ?? []) found.add(follower)
  found.delete(id)
  return found
}

/** A bar on the page, in px. */
export interface Box {
  x: number
  width: number
  /** The middle of its row. */
  y: number
}

const CURVE = 5
const GAP = 25
const TIP = 13

/** The line from a task to one that follows it, with its arrowhead. */
export function arrowPath(from: Box, to: Box, type: number, barHeight: number): string {
  const isDown = from.y < to.y
  const turn = isDown ? CURVE : -CURVE
  const [fromEnd, toEnd] = [from.x + from.width, to.x + to.width]
  const arc = (isClockwise: boolean, dx: number) => `a${CURVE} ${CURVE} 0 0 ${Number(isClockwise)} ${dx} ${turn}`
  const arriveRight = `V${to.y - turn} ${arc(!isDown, CURVE)} H${to.x - TIP} m-5 -5 l5 5 l-5 5`

  if (type === TaskRelationshipType.END_END) {
    const right = Math.max(fromEnd, toEnd) + GAP
    return `M${fromEnd} ${from.y} H${right - CURVE} ${arc(isDown, CURVE)} V${to.y - turn} ${arc(isDown, -CURVE)} H${toEnd + TIP} m5 -5 l-5 5 l5 5`
  }
  if (type === TaskRelationshipType.START_START)
    return `M${from.x} ${from.y} H${Math.min(from.x, to.x) - GAP + CURVE} ${arc(!isDown, -CURVE)} ${arriveRight}`
  if (to.x - TIP > fromEnd + GAP) return `M${fromEnd} ${from.y} ${arriveRight}`
  // The follower begins too early for a straight way: back between the rows, and in from before it.
  const between = from.y + (isDown ? 1 : -1) * (barHeight / 2 + 6)
  const left = Math.min(fromEnd, to.x) - GAP
  return `M${fromEnd} ${from.y} V${between - turn} ${arc(isDown, -CURVE)} H${left + CURVE} ${arc(!isDown, -CURVE)} ${arriveRight}`
}
