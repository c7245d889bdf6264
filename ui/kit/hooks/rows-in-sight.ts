import { type RefObject, useLayoutEffect, useState } from 'react'

/** So many are drawn at once, wherever they stand. */
const FEW = 60
/** Rows beyond the window that are drawn as well, so that fast scrolling shows no gaps. In px. */
const MARGIN = 600

/** Which rows of a long list have to be drawn: from the first up to, but without, the last. All are of one height, and those left out keep their place. */
export function useRowsInSight(list: RefObject<HTMLElement | null>, count: number): readonly [first: number, last: number] {
  const [range, setRange] = useState<readonly [number, number]>([0, FEW])
  const isLong = count > FEW
  useLayoutEffect(() => {
    if (!isLong) return
    const measure = () => {
      const { top, height } = list.current!.getBoundingClientRect()
      const rowAt = (place: number) => Math.min(count, Math.max(0, Math.floor((place - top) / (height / count))))
      const next = [rowAt(-MARGIN), rowAt(innerHeight + MARGIN) + 1] as const
      setRange((before) => (before[0] === next[0] && before[1] === next[1] ? before : next))
    }
    measure()
    // It may stand in any area that scrolls.
    addEventListener('scroll', measure, { capture: true, passive: true })
    addEventListener('resize', measure)
    return () => {
      removeEventListener('scroll', measure, { capture: true })
      removeEventListener('resize', measure)
    }
  }, [list, count, isLong])
  return isLong ? range : [0, count]
}
