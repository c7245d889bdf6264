import { type RefObject, useCallback, useLayoutEffect, useMemo, useState } from 'react'
import { equal } from '../../../app/state'
import { rowAt, startsOf } from '../../kit/components/row-places'

const OVERSCAN = 3

export const rangeOf = (starts: Float64Array, top: number, height: number): readonly [from: number, to: number] => [
  Math.max(0, rowAt(starts, top) - OVERSCAN),
  Math.min(starts.length - 1, rowAt(starts, top + height) + 1 + OVERSCAN),
]

/** Which rows of known heights are in sight. Drawing follows only when that has changed. */
export function useRowWindow(container: RefObject<HTMLElement | null>, heights: readonly number[]) {
  // Every message makes new rows, mostly of the same heights: then nothing has to be measured again.
  const [known, setKnown] = useState(heights)
  if (!equal(known, heights)) setKnown(heights)
  const starts = useMemo(() => startsOf(known.length, (index) => known[index]!), [known])
  const [[from, to], setRange] = useState<readonly [number, number]>([0, 20])

  const look = useCallback(() => {
    const element = container.current
    if (!element) return
    const next = rangeOf(starts, element.scrollTop, element.clientHeight)
    setRange((now) => (now[0] === next[0] && now[1] === next[1] ? now : next))
  }, [container, starts])

  useLayoutEffect(() => {
    look()
    const observer = new ResizeObserver(look)
    if (container.current) observer.observe(container.current)
    return () => observer.disconnect()
  }, [look, container])

  return {
    from,
    to: Math.min(to, heights.length),
    total: starts.at(-1)!,
    topOf: (index: number) => starts[index]!,
    onScroll: look,
    /** Scrolls no further than it must. */
    reveal(index: number) {
      const element = container.current
      const [top, bottom] = [starts[index], starts[index + 1]]
      if (!element || top === undefined || bottom === undefined) return
      if (top < element.scrollTop) element.scrollTop = top
      else if (bottom > element.scrollTop + element.clientHeight) element.scrollTop = bottom - element.clientHeight
      look()
    },
  }
}
