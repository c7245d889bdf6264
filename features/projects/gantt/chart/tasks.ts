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
  /** In place of an end: "3d 4h", in years, months, days, hours, minutes, seconds ("y", "m", "d", "h", "min", "s"). */
  duration?: string
  /** A row without dates is meant to have none. */
  _no_date?: boolean
  /** 0 to 100. */
  progress: number
  /** Tasks that this one follows, and how. */
  dependencies: readonly { id: string; type: number }[]
  /** Colours of the bar, and of what is done of it. */
  color?: string
  color_progress?: string
  /** Further classes of the bar. */
  custom_class?: string
  /** Address of a picture at the bar's start. */
  thumbnail?: string
  /** Drawn as an outline, without progress, and nothing to press. */
  invalid?: boolean
}

/** Where a bar stands in time: from one midnight to another, its last day included. */
export interface Span {
  start: number
  end: number
}

const LONGEST_YEARS = 10

type Dates = Pick<ChartTask, 'start' | 'end' | 'duration' | '_no_date'>

const DURATION = /(\d+)\s*(min|ms|[ymdhs])/g

/** The time after a duration such as "3d 4h". */
export function addDuration(start: number, duration: string): number {
  const date = new Date(start)
  for (const [, count, unit] of duration.matchAll(DURATION)) {
    if (unit === 'y') date.setFullYear(date.getFullYear() + Number(count))
    else if (unit === 'm') date.setMonth(date.getMonth() + Number(count))
    else if (unit === 'd') date.setDate(date.getDate() + Number(count))
    else date.setTime(date.getTime() + Number(count) * { h: 3_600_000, min: 60_000, s: 1000, ms: 1 }[unit as 'h' | 'min' | 's' | 'ms'])
  }
  return date.getTime()
}

/** The days of a task, or why it has no bar: null where it is meant to have none, else the text that tells the reason. */
export function placeTask({ start, end, duration, _no_date }: Dates): Span | string | null {
  if (_no_date) return null
  if (start === null || !Number.isFinite(start)) return 'task_no_start_date'
  // A task of one day is over when the next one begins.
  const last = end ?? (duration ? addDuration(start, duration) - 1 : null)
  if (last === null || !Number.isFinite(last)) return 'task_no_end_date'
  const span = { start: startOfDay(start), end: addDays(startOfDay(last), 1) }
  if (span.end <= span.start) return 'task_start_after_end'
  const latest = new Date(span.start)
  latest.setFullYear(latest.getFullYear() + LONGEST_YEARS)
  return span.end > latest.getTime() ? 'task_duration_too_long' : span
}

export function spanOf(task: Dates): Span | null {
  const place = placeTask(task)
  return typeof place === 'string' ? null : place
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

const TIP = 13

/** Sizes that an arrow depends on, in px. */
export interface ArrowSizes {
  bar_height: number
  padding: number
  arrow_curve: number
}

/** The line from a task to one that follows it, with its arrowhead. */
export function arrowPath(from: Box, to: Box, type: number, sizes: ArrowSizes): string {
  const { bar_height, padding: gap, arrow_curve: curve } = sizes
  const isDown = from.y < to.y
  const turn = isDown ? curve : -curve
  const [fromEnd, toEnd] = [from.x + from.width, to.x + to.width]
  const arc = (isClockwise: boolean, dx: number) => `a${curve} ${curve} 0 0 ${Number(isClockwise)} ${dx} ${turn}`
  const arriveRight = `V${to.y - turn} ${arc(!isDown, curve)} H${to.x - TIP} m-5 -5 l5 5 l-5 5`

  if (type === TaskRelationshipType.END_END) {
    const right = Math.max(fromEnd, toEnd) + gap
    return `M${fromEnd} ${from.y} H${right - curve} ${arc(isDown, curve)} V${to.y - turn} ${arc(isDown, -curve)} H${toEnd + TIP} m5 -5 l-5 5 l5 5`
  }
  if (type === TaskRelationshipType.START_START)
    return `M${from.x} ${from.y} H${Math.min(from.x, to.x) - gap + curve} ${arc(!isDown, -curve)} ${arriveRight}`
  if (to.x - TIP > fromEnd + gap) return `M${fromEnd} ${from.y} ${arriveRight}`
  // The follower begins too early for a straight way: back between the rows, and in from before it.
  const between = from.y + (isDown ? 1 : -1) * (bar_height / 2 + 6)
  const left = Math.min(fromEnd, to.x) - gap
  return `M${fromEnd} ${from.y} V${between - turn} ${arc(isDown, -curve)} H${left + curve} ${arc(!isDown, -curve)} ${arriveRight}`
}
