import { type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react'

export interface LabelItem<Data> {
  id: string
  data: Data & { sortKey?: string }
}

/** A row of labels that shows as many as fit and stands for the others with one remainder, such as "+3". */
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
      // Every label is laid out, those that don't fit wrap into the hidden lines below; the remainder needs its own room.
      const boxes = [...element.querySelectorAll<HTMLElement>('[data-label]')]
      const remainder = element.querySelector<HTMLElement>('[data-remainder]')
      const gap = 4
      let used = 0
      let count = 0
      for (const [index, box] of boxes.entries()) {
        const isLast = index === boxes.length - 1
        const needed = used + box.offsetWidth + (isLast ? 0 : gap + (remainder?.offsetWidth ?? 0))
        if (needed > element.clientWidth) break
        used += box.offsetWidth + gap
        count = index + 1
      }
      setFitting(count)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [sorted])
  const rest = sorted.length - fitting
  return (
    <div ref={row} className="relative flex w-full gap-1 overflow-hidden" style={{ height }}>
      {sorted.map(({ id, data }, index) => (
        <span
          key={id}
          data-label=""
          id={containerId && `${containerId}-dynamicLabel-${id}`}
          aria-hidden={index >= fitting || undefined}
          className="shrink-0"
          style={index >= fitting ? { visibility: 'hidden', position: 'absolute' } : undefined}
        >
          {renderItems(data)}
        </span>
      ))}
      <span data-remainder="" className="shrink-0" style={rest > 0 ? undefined : { visibility: 'hidden', position: 'absolute' }}>
        {renderReminder({ reminder: Math.max(1, rest) })}
      </span>
    </div>
  )
}
