import { type RefObject, useCallback, useLayoutEffect, useMemo, useState } from 'react'
import { equal } from '../../../app/state'

const OVERSCAN = 3

/** The first row that ends below a height. `ends` rises. */
function rowAt(ends: readonly number[], height: number): number {
  let low = 0
  let high = ends.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (ends[middle]! <= height) low = middle + 1
    else high = middle
  }
  return low
}

export const rangeOf = (ends: readonly number[], top: number, height: number): readonly [from: number, to: number] => [
  Math.max(0, rowAt(ends, top) - OVERSCAN),
  Math.min(ends.length, rowAt(ends, top + height) + 1 + OVERSCAN),
]

/** Which rows of known heights are in sight. Drawing follows only when that has changed. */
export function useRowWindow(container: RefObject<HTMLElement | null>, heights: readonly number[]) {
  // Every message makes new rows, mostly of the same heights: then nothing has to be measured again.
  const [known, setKnown] = useState(heights)
  if (!equal(known, heights)) setKnown(heights)
  const ends = useMemo(() => {
    let end = 0
    return known.map((height) => (end += height))
  }, [known])
  const [[from, to], setRange] = useState<readonly [number, number]>([0, 20])

  const look = useCallback(() => {
    const element = container.current
    if (!element) return
    const next = rangeOf(ends, element.scrollTop, element.clientHeight)
    setRange((now) => (now[0] === next[0] && now[1] === next[1] ? now : next))
  }, [container, ends])

  useLayoutEffect(() => {
    look()
    const observer = new ResizeObserver(look)
    if (container.current) observer.observe(container.current)
    return () => observer.disconnect()
  }, [look, container])

  const topOf = (index: number) => (index === 0 ? 0 : ends[index - 1]!)
  return {
    from,
    to: Math.min(to, heights.length),
    total: ends.at(-1) ?? 0,
    topOf,
    onScroll: look,
    /** Scrolls no further than it must. */
    reveal(index: number) {
      const element = container.current
      if (!element || ends[index] === undefined) return
      if (topOf(index) < element.scrollTop) element.scrollTop = topOf(index)
      else if (ends[index] > element.scrollTop + element.clientHeight) element.scrollTop = ends[index] - element.clientHeight
      look()
    },
  }
}
