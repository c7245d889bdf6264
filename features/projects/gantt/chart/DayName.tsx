/*
 * Shows the name of a holiday near the pointer. It listens on the scrolling element itself, works
 * out the day below the pointer, and starts a timer whenever that day has a name. Leaving,
 * scrolling or reaching another day takes the name away.
 */
import { type RefObject, useEffect, useState } from 'react'
import { startOfDay } from '../../days'
import { useDayNames } from './Columns'
import type { Scale } from './scale'

const REST_MS = 300

/** The name of a holiday, once the pointer has rested on it. */
export function DayName({ scroller, scale, offset }: { scroller: RefObject<HTMLElement | null>; scale: Scale; offset: number }) {
  const nameOf = useDayNames()
  const [shown, setShown] = useState<{ name: string; x: number; y: number } | null>(null)
  useEffect(() => {
    const element = scroller.current
    if (!element) return
    // The day last pointed at, with 0 for none. It lives in the effect, so moving within a day
    // renders nothing.
    let day = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    const hide = () => {
      day = 0
      clearTimeout(timer)
      setShown(null)
    }
    const move = ({ clientX, clientY }: PointerEvent) => {
      const { left, top } = element.getBoundingClientRect()
      const [x, y] = [clientX - left, clientY - top]
      // From window to chart: at 300 px in the element, scrolled by 1000 and with an offset of
      // 200, the pointer is at 1100 on the scale.
      const now = startOfDay(scale.time(x + element.scrollLeft - offset))
      // Within the same day the timer runs on, so small movements don't put the name off.
      if (now === day) return
      hide()
      // Has to follow `hide`, which sets the day back to 0.
      day = now
      const name = nameOf(now)
      if (name) timer = setTimeout(() => setShown({ name, x, y }), REST_MS)
    }
    element.addEventListener('pointermove', move)
    element.addEventListener('pointerleave', hide)
    element.addEventListener('scroll', hide)
    return () => {
      clearTimeout(timer)
      element.removeEventListener('pointermove', move)
      element.removeEventListener('pointerleave', hide)
      element.removeEventListener('scroll', hide)
    }
  }, [scroller, scale, offset, nameOf])
  return (
    shown && (
      <bdi
        className="pointer-events-none absolute z-40 rounded-md bg-background-backgroundPaper px-2 py-1 text-typo-primary text-xs shadow-4"
        style={{ left: shown.x + 10, top: shown.y - 10 }}
      >
        {shown.name}
      </bdi>
    )
  )
}
