import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { GanttSettings } from './options'
import { createScale, type ViewMode } from './scale'
import type { Span } from './tasks'

/** What lies so far outside the view, in px, is drawn already; and the view is followed in steps of this. */
const MARGIN = 480

/** The part of the chart that is drawn, in px from where its bars begin. */
export interface View {
  left: number
  right: number
  top: number
  bottom: number
}

function firstTime(target: GanttSettings['scroll_to'], { start, end }: Span, today: number): number {
  if (target === 'today') return today
  if (target === 'start') return start
  if (target === 'end') return end
  const time = new Date(typeof target === 'string' ? `${target}T00:00` : target).getTime()
  return Number.isNaN(time) ? today : time
}

/** How the chart is scrolled: which part of it is to be drawn, and at which time it stands. */
export function useView(
  mode: ViewMode,
  range: Span,
  now: number,
  rowsHeight: number,
  { header_height, language, scroll_to }: Pick<GanttSettings, 'header_height' | 'language' | 'scroll_to'>,
) {
  const scroller = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState({ width: 0, height: 0 })
  const [seen, setSeen] = useState({ left: 0, top: 0 })
  const [away, setAway] = useState<'before' | 'after' | null>(null)

  const isNarrow = size.width < 600
  const sideWidth = Math.round(Math.min(440, Math.max(isNarrow ? 136 : 240, size.width / 3)))
  const room = Math.max(0, size.width - sideWidth)
  const { start, end } = range
  const scale = useMemo(() => createScale(mode, start, end, room, language), [mode, start, end, room, language])
  const isNowIn = scale.x(now) >= 0 && scale.x(now) <= scale.width
  const height = Math.max(rowsHeight, size.height - header_height)

  /** The time at the end of the view's first quarter. It stays there when columns or tasks change. */
  const focus = useRef<number | null>(null)
  /** Where the chart was put for that: coarse columns may have no room to scroll that far, which is no choice of the person. */
  const put = useRef(0)
  const placeOf = useCallback((time: number) => Math.max(0, scale.x(time) - room / 4), [scale, room])

  const follow = useCallback(() => {
    const { scrollLeft, scrollTop } = scroller.current!
    if (Math.abs(scrollLeft - put.current) > 1) focus.current = scale.time(scrollLeft + room / 4)
    const [left, top] = [scrollLeft, scrollTop].map((place) => Math.floor(place / MARGIN) * MARGIN) as [number, number]
    setSeen((before) => (before.left === left && before.top === top ? before : { left, top }))
    setAway(scrollLeft > scale.x(end) + 100 ? 'before' : scrollLeft + room < scale.x(start) - 100 ? 'after' : null)
  }, [scale, room, start, end])

  useLayoutEffect(() => {
    const element = scroller.current!
    const measure = () => setSize({ width: element.clientWidth, height: element.clientHeight })
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  const first = firstTime(scroll_to, range, isNowIn ? now : start)
  useLayoutEffect(() => {
    if (room === 0) return
    focus.current ??= first
    scroller.current!.scrollLeft = placeOf(focus.current)
    put.current = scroller.current!.scrollLeft
    follow()
  }, [room, follow, placeOf, first])

  const part = (from: number, length: number, whole: number) => [
    Math.max(0, Math.min(from - MARGIN, whole - length)),
    Math.min(whole, from + length + 2 * MARGIN),
  ]
  const [left, right] = part(seen.left, room, scale.width) as [number, number]
  const [top, bottom] = part(seen.top, size.height, height) as [number, number]
  const view: View = { left, right, top, bottom }
  return {
    scroller,
    scale,
    view,
    height,
    sideWidth,
    isNarrow,
    isNowIn,
    /** On which side of the view all bars are, when none can be seen. */
    away,
    follow,
    show: (time: number) => scroller.current!.scrollTo({ left: placeOf(time), behavior: 'smooth' }),
  }
}
