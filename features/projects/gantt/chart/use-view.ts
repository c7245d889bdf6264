import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { HEADER_HEIGHT } from './Header'
import { createScale, type ViewMode, viewMode } from './scale'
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

/** How the chart is scrolled: which part of it is to be drawn, and at which time it stands. */
export function useView(mode: ViewMode['name'], range: Span, now: number, rowsHeight: number) {
  const scroller = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState({ width: 0, height: 0 })
  const [seen, setSeen] = useState({ left: 0, top: 0 })
  const [away, setAway] = useState<'before' | 'after' | null>(null)

  const sideWidth = Math.round(Math.min(440, Math.max(size.width < 600 ? 136 : 240, size.width / 3)))
  const room = Math.max(0, size.width - sideWidth)
  const { start, end } = range
  const scale = useMemo(() => createScale(viewMode(mode), start, end, room), [mode, start, end, room])
  const isNowIn = scale.x(now) >= 0 && scale.x(now) <= scale.width
  const height = Math.max(rowsHeight, size.height - HEADER_HEIGHT)

  /** The time at the edge of the view. It stays there when columns or tasks change. */
  const edge = useRef<number | null>(null)
  /** Where the chart was put for that: coarse columns may have no room to scroll that far, which is no choice of the person. */
  const put = useRef(0)
  /** Where to scroll to for a time: it stands at the end of the first quarter. */
  const placeOf = useCallback((time: number) => Math.max(0, scale.x(time) - room / 4), [scale, room])

  const follow = useCallback(() => {
    const { scrollLeft, scrollTop } = scroller.current!
    if (Math.abs(scrollLeft - put.current) > 1) edge.current = scale.time(scrollLeft)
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

  const first = isNowIn ? now : start
  useLayoutEffect(() => {
    if (room === 0) return
    edge.current ??= scale.time(placeOf(first))
    scroller.current!.scrollLeft = scale.x(edge.current)
    put.current = scroller.current!.scrollLeft
    follow()
  }, [room, scale, follow, placeOf, first])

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
    isNowIn,
    /** On which side of the view all bars are, when none can be seen. */
    away,
    follow,
    show: (time: number) => scroller.current!.scrollTo({ left: placeOf(time), behavior: 'smooth' }),
  }
}
