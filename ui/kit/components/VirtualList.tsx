import { type KeyboardEvent, type ReactNode, type Ref, useImperativeHandle, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { textScale } from '../hooks/layout'
import { cx } from './cx'
import { MovingRows } from './MovingRows'
import { rowAt, startsOf } from './row-places'

export interface VirtualListHandle {
  element: HTMLDivElement | null
  /** Brings a row into view, moving as little as it can. */
  reveal: (index: number) => void
}

export interface VirtualListProps<Item> {
  items: readonly Item[]
  keyOf: (item: Item) => string | number
  /** Height of a row in px at the usual size of text: one for all, or by item. */
  rowHeight: number | ((item: Item) => number)
  children: (item: Item, index: number) => ReactNode
  /** Stands above the rows and scrolls with them. */
  header?: ReactNode
  footer?: ReactNode
  /** How far above and below the visible part rows are drawn as well, so that fast scrolling shows no gaps. In px. */
  margin?: number
  onScroll?: (top: number) => void
  /** Called when the end comes near; load the next page then. */
  onEndReached?: () => void
  className?: string
  'aria-label'?: string
  testId?: string
  ref?: Ref<VirtualListHandle>
}

/** A list that draws only the rows in sight, however many there are. */
export function VirtualList<Item>({
  items,
  keyOf,
  rowHeight,
  children,
  header,
  footer,
  margin = 400,
  onScroll,
  onEndReached,
  className,
  testId,
  ref,
  ...rest
}: VirtualListProps<Item>) {
  const area = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const [[first, last], setRange] = useState<readonly [number, number]>([0, 20])
  const heightOf = (index: number) => textScale() * (typeof rowHeight === 'number' ? rowHeight : rowHeight(items[index]!))
  // biome-ignore lint/correctness/useExhaustiveDependencies: a height depends on its item alone
  const starts = useMemo(() => startsOf(items.length, heightOf), [items, typeof rowHeight === 'number' ? rowHeight : 0])
  const latest = useRef({ starts, onEndReached, margin })
  latest.current = { starts, onEndReached, margin }

  const measure = () => {
    const { starts: rows, onEndReached: reached, margin: spare } = latest.current
    const element = area.current
    if (!element) return
    const top = element.scrollTop - (list.current?.offsetTop ?? 0)
    const next = [rowAt(rows, top - spare), rowAt(rows, top + element.clientHeight + spare)] as const
    setRange((before) => (before[0] === next[0] && before[1] === next[1] ? before : next))
    if (reached && next[1] >= rows.length - 2) reached()
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: `measure` reads the latest values by itself
  useLayoutEffect(() => {
    const observer = new ResizeObserver(measure)
    observer.observe(area.current!)
    return () => observer.disconnect()
  }, [])
  const before = useRef({ items, starts })
  /** Rows that come or go further up leave those that somebody is looking at in their place. */
  const keepPlace = () => {
    const old = before.current
    before.current = { items, starts }
    const element = area.current!
    const top = element.scrollTop - list.current!.offsetTop
    if (old.items === items || top <= 0 || old.items.length < 2) return
    const row = Math.min(rowAt(old.starts, top), old.items.length - 2)
    const [key, next] = [keyOf(old.items[row]!), keyOf(old.items[row + 1]!)]
    const now = items.findIndex((item) => keyOf(item) === key)
    // In another order, or after a search, it is another list.
    if (now < 0 || now + 1 === items.length || keyOf(items[now + 1]!) !== next) return
    if (starts[now] !== old.starts[row]) element.scrollTop += starts[now]! - old.starts[row]!
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows stand elsewhere
  useLayoutEffect(() => {
    keepPlace()
    measure()
  }, [starts])

  useImperativeHandle(ref, () => ({
    element: area.current,
    reveal(index) {
      const element = area.current!
      const offset = list.current!.offsetTop
      const top = offset + latest.current.starts[index]!
      const bottom = offset + latest.current.starts[index + 1]!
      if (top < element.scrollTop) element.scrollTop = top
      else if (bottom > element.scrollTop + element.clientHeight) element.scrollTop = bottom - element.clientHeight
    },
  }))

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys only move between what the rows hold
    <div
      ref={area}
      onKeyDown={moveFocus}
      onScroll={(event) => {
        measure()
        onScroll?.(event.currentTarget.scrollTop)
      }}
      data-testid={testId}
      className={cx('relative min-h-0 flex-1 overflow-y-auto', className)}
    >
      {header}
      <MovingRows list={list} rows={items} />
      <div ref={list} role="list" aria-label={rest['aria-label']} className="relative" style={{ height: starts[items.length] }}>
        {items.slice(first, last + 1).map((item, place) => {
          const index = first + place
          return (
            <div
              key={keyOf(item)}
              role="listitem"
              aria-posinset={index + 1}
              aria-setsize={items.length}
              className="absolute inset-x-0"
              style={{ top: starts[index], height: starts[index + 1]! - starts[index]! }}
            >
              {children(item, index)}
            </div>
          )
        })}
      </div>
      {footer}
    </div>
  )
}

/** Up and down go from row to row. The row after the focused one is always drawn, and comes into view with the focus. */
function moveFocus(event: KeyboardEvent<HTMLDivElement>): void {
  if (event.defaultPrevented || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return
  const row = (event.target as Element).closest('[role=listitem]')
  const next = event.key === 'ArrowDown' ? row?.nextElementSibling : row?.previousElementSibling
  const target = next?.querySelector<HTMLElement>('a[href], button:not(:disabled), [tabindex="0"]')
  if (!target) return
  event.preventDefault()
  target.focus()
}
