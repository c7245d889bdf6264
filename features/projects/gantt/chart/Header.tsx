/*
 * Draws the two lines of names over the chart's columns, and only for the columns in sight. The
 * view's left and right px are turned into a range of column indexes, neighbours with the same
 * upper name are gathered into groups, and the scale gives each box its px. The names are sticky
 * between the edges, so they slide within their boxes while the chart scrolls. An observer on the
 * scroller then hides those that don't fit, and it is set up anew whenever other names are
 * rendered.
 */
import { type RefObject, useEffect, useRef } from 'react'
import { isRtl } from '../../../../app/texts'
import { useSettings } from './options'
import type { Scale } from './scale'
import type { Span } from './tasks'
import type { View } from './use-view'

/** What covers the ends of the chart, in px: the names of the tasks, and at the upper line also the buttons. */
export interface Edges {
  left: number
  right: number
  upperRight: number
}

/** Names are shown whole or not at all: what is left of "27 Dec" would read "7 Dec". */
function useWholeNames(scroller: RefObject<HTMLElement | null>, { left, right, upperRight }: Edges, shown: string) {
  const header = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other columns have other names
  useEffect(() => {
    const watch = (line: string, end: number) => {
      // The negative margins shrink the watched area to what the edges leave free. A name may lose
      // up to 3% of itself, such as 1 px of 40, before it is hidden, so rounding doesn't make it
      // flicker. Observing also reports each name once at the start, which settles those that
      // never move.
      const observer = new IntersectionObserver(
        (entries) => {
          for (const { target, intersectionRatio } of entries)
            (target as HTMLElement).style.visibility = intersectionRatio < 0.97 ? 'hidden' : ''
        },
        { root: scroller.current, rootMargin: `0px ${-end}px 0px ${-left}px`, threshold: 0.97 },
      )
      // Only the names rendered by now are found, which is why `shown` must change along with
      // them.
      for (const name of header.current!.querySelectorAll(`[data-line=${line}]`)) observer.observe(name)
      return observer
    }
    const observers = [watch('upper', upperRight), watch('lower', right)]
    return () => {
      for (const observer of observers) observer.disconnect()
    }
  }, [scroller, left, right, upperRight, shown])
  return header
}

/** Two lines of names over the columns: above what several of them share, which stays in sight while any of them is. */
export function Header({
  scale,
  view,
  scroller,
  edges,
  now,
  marked,
}: {
  scale: Scale
  view: View
  scroller: RefObject<HTMLElement | null>
  edges: Edges
  /**
   * With null there is neither a dot nor a current column.
   */
  now: number | null
  /** The dates of the bar that the pointer rests on. */
  marked: Span | undefined
}) {
  const { mode, language } = scale
  const { upper_header_height, lower_header_height } = useSettings()
  // With heights of 45 and 30 this line goes from 49 to 81, within the 85 that settingsOf counts
  // for the header.
  const lower = { top: upper_header_height + 4, height: lower_header_height + 2, lineHeight: `${lower_header_height + 2}px` }
  const direction = isRtl() ? 'rtl' : 'ltr'
  const current = now === null ? null : scale.column(now)
  const first = Math.floor(view.left / mode.columnWidth)
  // The end is exclusive: with columns of 100 px, a view from 350 to 720 gives 3 to 8, so columns
  // 3 to 7. Past the last column there is nothing to name.
  const last = Math.min(scale.count, Math.ceil(view.right / mode.columnWidth))
  const columns = Array.from({ length: Math.max(0, last - first) }, (_, index) => first + index)
  const groups: { name: string; from: number; to: number }[] = []
  for (const column of columns) {
    const name = mode.upper(scale.start(column), language)
    const group = groups.at(-1)
    // Only the group before is compared: May, May, June from column 3 on give May 3 to 5 and June
    // 5 to 6. A group cut by the view begins at the first column in sight.
    if (group?.name === name) group.to = column + 1
    else groups.push({ name, from: column, to: column + 1 })
  }
  // The start of column 0 belongs to the key because free room added before the tasks gives the
  // same indexes other dates.
  const header = useWholeNames(scroller, edges, `${mode.name} ${scale.start(0)} ${first} ${last}`)
  return (
    <div
      ref={header}
      className="relative shrink-0 border-dividerBorder border-b bg-background-backgroundPaper text-xs"
      style={{ width: scale.width }}
    >
      {groups.map(({ name, from, to }) => (
        <div
          key={from}
          className="absolute top-0"
          style={{
            left: from * mode.columnWidth,
            width: (to - from) * mode.columnWidth,
            lineHeight: `${upper_header_height - 1}px`,
          }}
        >
          <span
            dir={direction}
            data-line="upper"
            className="sticky inline-block max-w-full truncate px-3 font-medium text-sm text-typo-primary"
            style={{ left: edges.left, right: edges.upperRight }}
          >
            {name}
          </span>
        </div>
      ))}
      {marked && (
        <span
          className="absolute animate-[fade-in_120ms_200ms_both] rounded-md bg-[color-mix(in_oklab,var(--color-primary)_11%,transparent)]"
          style={{
            top: lower.top + 2,
            height: lower.height - 4,
            left: scale.x(marked.start),
            width: scale.x(marked.end) - scale.x(marked.start),
          }}
        />
      )}
      {columns.map((column) => (
        <div
          key={column}
          aria-current={column === current ? 'date' : undefined}
          className="absolute text-center text-typo-secondary aria-[current]:font-bold aria-[current]:text-typo-primary"
          style={{ ...lower, left: column * mode.columnWidth, width: mode.columnWidth }}
        >
          <span
            dir={direction}
            data-line="lower"
            className="sticky inline-block max-w-full truncate px-1"
            style={{ left: edges.left, right: edges.right }}
          >
            {mode.lower(scale.start(column), scale.start(column + 1), language)}
          </span>
        </div>
      ))}
      {now !== null && <span className="absolute bottom-0 size-1.5 rounded-full bg-primary" style={{ left: scale.x(now) - 2.5 }} />}
    </div>
  )
}
