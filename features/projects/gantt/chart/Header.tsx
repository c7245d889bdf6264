import { isRtl } from '../../../../app/texts'
import { useSettings } from './options'
import type { Scale } from './scale'
import type { Span } from './tasks'
import type { View } from './use-view'

/** Two lines of names over the columns: above what several of them share, which stays in sight while any of them is. */
export function Header({
  scale,
  view,
  edge,
  now,
  marked,
}: {
  scale: Scale
  view: View
  edge: number
  now: number | null
  /** The dates of the bar that the pointer rests on. */
  marked: Span | undefined
}) {
  const { mode, language } = scale
  const { upper_header_height, lower_header_height } = useSettings()
  const lower = { top: upper_header_height + 4, height: lower_header_height + 2, lineHeight: `${lower_header_height + 2}px` }
  const direction = isRtl() ? 'rtl' : 'ltr'
  const current = now === null ? null : scale.column(now)
  const first = Math.floor(view.left / mode.columnWidth)
  const last = Math.min(scale.count, Math.ceil(view.right / mode.columnWidth))
  const columns = Array.from({ length: Math.max(0, last - first) }, (_, index) => first + index)
  const groups: { name: string; from: number; to: number }[] = []
  for (const column of columns) {
    const name = mode.upper(scale.start(column), language)
    const group = groups.at(-1)
    if (group?.name === name) group.to = column + 1
    else groups.push({ name, from: column, to: column + 1 })
  }
  return (
    <div className="relative shrink-0 border-dividerBorder border-b bg-background-backgroundPaper text-xs" style={{ width: scale.width }}>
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
            className="sticky inline-block max-w-full truncate px-3 font-medium text-sm text-typo-primary"
            style={{ left: edge }}
          >
            {name}
          </span>
        </div>
      ))}
      {marked && (
        <span
          className="absolute animate-[fade-in_120ms_200ms_both] rounded-md bg-[color-mix(in_oklab,var(--color-primary)_18%,transparent)]"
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
          dir={direction}
          aria-current={column === current ? 'date' : undefined}
          className="absolute truncate text-center text-typo-secondary aria-[current]:font-bold aria-[current]:text-primary"
          style={{ ...lower, left: column * mode.columnWidth, width: mode.columnWidth }}
        >
          {mode.lower(scale.start(column), scale.start(column + 1), language)}
        </div>
      ))}
      {now !== null && <span className="absolute bottom-0 size-1.5 rounded-full bg-primary" style={{ left: scale.x(now) - 2.5 }} />}
    </div>
  )
}
