import { type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react'

export interface LabelItem<Data> {
  id: string
  data: Data & { sortKey?: string }
}

const GAP = 4

/**
 * How many labels stand in so many rows. Unless all do, the remainder needs room behind them. A label that is wider than the
 * row is cut off rather than left out.
 */
export function countFitting(widths: readonly number[], remainder: number, room: number, rows: number): number {
  const add = ([row, used]: readonly [number, number], width: number): readonly [number, number] =>
    used === 0 || used + GAP + width <= room ? [row, used + (used && GAP) + width] : [row + 1, width]
  let end: readonly [number, number] = [1, 0]
  let fitting = 0
  for (const [index, width] of widths.entries()) {
    end = add(end, width)
    const [row] = index === widths.length - 1 ? end : add(end, remainder)
    if (row <= rows) fitting = index + 1
  }
  return fitting
}

/** Labels in rows: as many as the height has room for, and one remainder, such as "+3", that stands for the others. */
export function DynamicLabels<Data>({
  items,
  renderItems,
  renderReminder,
  height = 28,
  containerId,
}: {
  items: readonly LabelItem<Data>[]
  renderItems: (data: Data) => ReactNode
  renderReminder: (remainder: { reminder: number }) => ReactNode
  height?: number
  containerId?: string
}) {
  const row = useRef<HTMLDivElement>(null)
  const sorted = useMemo(() => [...items].sort((a, b) => Number(a.data.sortKey ?? 0) - Number(b.data.sortKey ?? 0)), [items])
  const [fitting, setFitting] = useState(sorted.length)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other labels have other widths
  useLayoutEffect(() => {
    const element = row.current!
    const measure = () => {
      const boxes = [...element.querySelectorAll<HTMLElement>('[data-label]')]
      const remainder = element.querySelector<HTMLElement>('[data-remainder]')!
      const rows = Math.max(1, Math.floor((height + GAP) / (remainder.offsetHeight + GAP)))
      const widths = boxes.map(({ offsetWidth }) => offsetWidth)
      setFitting(countFitting(widths, remainder.offsetWidth, element.clientWidth, rows))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [sorted, height])
  const rest = sorted.length - fitting
  return (
    <div ref={row} className="relative flex w-full flex-wrap gap-1 overflow-hidden" style={{ maxHeight: height }}>
      {sorted.map(({ id, data }, index) => (
        <span
          key={id}
          data-label=""
          id={containerId && `${containerId}-dynamicLabel-${id}`}
          aria-hidden={index >= fitting || undefined}
          className="flex max-w-full shrink-0"
          style={index >= fitting ? { visibility: 'hidden', position: 'absolute' } : undefined}
        >
          {renderItems(data)}
        </span>
      ))}
      {rest > 0 && <span className="flex shrink-0">{renderReminder({ reminder: rest })}</span>}
      {/* Only to be measured: no remainder is wider than one for all. */}
      <span data-remainder="" aria-hidden="true" className="invisible absolute flex">
        {renderReminder({ reminder: sorted.length })}
      </span>
    </div>
  )
}
