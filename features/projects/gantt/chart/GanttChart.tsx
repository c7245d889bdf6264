import { type ReactNode, useMemo, useState } from 'react'
import { useNow } from '../../../../app/state'
import { isRtl } from '../../../../app/texts'
import { Button } from '../../../../ui/kit/components/Button'
import { cx } from '../../../../ui/kit/components/cx'
import { IconButton } from '../../../../ui/kit/components/IconButton'
import { ArrowBackIcon, ChevronDownIcon } from '../../../../ui/kit/icons'
import { openMenu } from '../../../../ui/main/menus/menu'
import { startOfDay } from '../../days'
import { Columns } from './Columns'
import { HEADER_HEIGHT, Header } from './Header'
import { Aside, BAR_HEIGHT, ROW_HEIGHT, Row } from './Row'
import { GANTT_VIEW_MODES, type ViewMode } from './scale'
import { arrowPath, type Box, type ChartTask, rangeOf, spanOf } from './tasks'
import { ganttText } from './texts'
import { type Changes, useDragging } from './use-dragging'
import { useView } from './use-view'

export interface GanttChartProps extends Changes {
  tasks: readonly ChartTask[]
  mode: ViewMode['name']
  onModeChange: (mode: ViewMode['name']) => void
  onPress: (id: string) => void
  /** Stands beside each row, and stays in sight. */
  side: (id: string) => ReactNode
  /** Stands above that. */
  corner: ReactNode
}

/**
 * Tasks over time: a row for each, with a bar from its first to its last day, and lines between those that follow each other.
 * Time runs from left to right in every language. Only what is in view is drawn, however many tasks or years there are.
 */
export function GanttChart({ tasks, mode, onModeChange, onPress, side, corner, ...changes }: GanttChartProps) {
  const now = useNow(60_000)
  const today = startOfDay(now)
  const spans = useMemo(
    () =>
      new Map(
        tasks.flatMap((task) => {
          const span = spanOf(task)
          return span ? [[task.id, span] as const] : []
        }),
      ),
    [tasks],
  )
  const range = useMemo(() => rangeOf([...spans.values()], today), [spans, today])
  const { scroller, scale, view, height, sideWidth, isNowIn, away, follow, show } = useView(mode, range, now, tasks.length * ROW_HEIGHT)
  const dragging = useDragging(tasks, spans, scale.mode, changes)

  const boxOf = (row: number): Box | null => {
    const span = dragging.spanOf(tasks[row]!.id)
    if (!span) return null
    const x = scale.x(span.start)
    return { x, width: scale.x(span.end) - x, y: (row + 0.5) * ROW_HEIGHT }
  }
  const firstRow = Math.floor(view.top / ROW_HEIGHT)
  const rows = tasks.slice(firstRow, Math.ceil(view.bottom / ROW_HEIGHT))

  const followers = useMemo(() => {
    const places = new Map(tasks.map(({ id }, row) => [id, row]))
    return tasks.flatMap(({ dependencies }, to) =>
      dependencies.flatMap(({ id, type }) => (places.has(id) ? [{ from: places.get(id)!, to, type }] : [])),
    )
  }, [tasks])
  const arrows = followers.flatMap(({ from, to, type }) => {
    if ((Math.max(from, to) + 1) * ROW_HEIGHT < view.top || Math.min(from, to) * ROW_HEIGHT > view.bottom) return []
    const [before, after] = [boxOf(from), boxOf(to)]
    return before && after ? [{ key: `${from} ${to}`, path: arrowPath(before, after, type, BAR_HEIGHT) }] : []
  })

  const [pointed, setPointed] = useState<string | null>(null)
  const isSideLast = isRtl()
  /** Where the bars begin, in px. */
  const offset = isSideLast ? 0 : sideWidth

  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={scroller}
        dir="ltr"
        onScroll={() => {
          // The bar may be gone without a word from the pointer.
          setPointed(null)
          follow()
        }}
        className="absolute inset-0 overflow-auto bg-background-backgroundPaper"
        style={{ scrollPaddingTop: HEADER_HEIGHT }}
        data-testid="gantt"
      >
        {/* Clipped, so that a name beside the last bar doesn’t widen it; and wide at once, since it is scrolled right then. */}
        <div className="relative overflow-clip transition-none" style={{ width: scale.width + sideWidth, height: height + HEADER_HEIGHT }}>
          <div className={cx('sticky top-0 z-30 flex', isSideLast && 'flex-row-reverse')} style={{ height: HEADER_HEIGHT }}>
            <Aside width={sideWidth} className="z-10 border-b">
              {corner}
            </Aside>
            <Header
              scale={scale}
              view={view}
              edge={offset}
              now={isNowIn ? now : null}
              marked={pointed === null ? undefined : dragging.spanOf(pointed)}
            />
          </div>

          <Columns scale={scale} view={view} offset={offset} now={isNowIn ? now : null} />
          <div className={cx('absolute inset-x-0 flex', isSideLast && 'justify-end')} style={{ top: HEADER_HEIGHT, height }}>
            <Aside width={sideWidth} />
          </div>
          {rows.map((task, index) => {
            const box = boxOf(firstRow + index)
            const isSeen = box && box.x + box.width > view.left && box.x < view.right
            return (
              <Row
                key={task.id}
                task={task}
                top={HEADER_HEIGHT + (firstRow + index) * ROW_HEIGHT}
                sideWidth={sideWidth}
                side={side}
                span={isSeen ? dragging.spanOf(task.id) : undefined}
                left={isSeen ? offset + box.x : 0}
                width={isSeen ? box.width : 0}
                edge={offset}
                dragging={dragging}
                onPoint={setPointed}
                onPress={onPress}
              />
            )
          })}
          <svg
            aria-hidden="true"
            className="pointer-events-none absolute fill-none stroke-(--color-text-hint) stroke-[1.5]"
            style={{ left: offset + view.left, top: HEADER_HEIGHT + view.top }}
            width={view.right - view.left}
            height={view.bottom - view.top}
            viewBox={`${view.left} ${view.top} ${view.right - view.left} ${view.bottom - view.top}`}
          >
            {arrows.map(({ key, path }) => (
              <path key={key} d={path} strokeLinecap="round" />
            ))}
          </svg>
        </div>
      </div>

      <div
        dir="ltr"
        className="absolute top-1.5 z-40 flex items-center bg-background-backgroundPaper ps-2 pe-1"
        style={{ right: isSideLast ? sideWidth + 1 : 0 }}
      >
        <Button size="small" disabled={!isNowIn} onPress={() => show(now)} data-testid="gantt-today">
          {ganttText('Today')}
        </Button>
        <Button
          size="small"
          aria-label={`${ganttText('Mode')}: ${ganttText(mode)}`}
          data-testid="gantt-mode"
          onPress={({ target }) =>
            openMenu(
              target,
              GANTT_VIEW_MODES.map(({ name }) => ({ text: ganttText(name), isOn: name === mode, run: () => onModeChange(name) })),
            )
          }
        >
          {ganttText(mode)}
          <ChevronDownIcon className="w-4" />
        </Button>
      </div>

      {spans.size === 0 && (
        <p
          className="pointer-events-none absolute top-1/2 z-10 text-balance px-6 text-center text-sm text-typo-secondary"
          style={{ [isSideLast ? 'left' : 'right']: 0, [isSideLast ? 'right' : 'left']: sideWidth }}
        >
          {ganttText('noDates')}
        </p>
      )}
      {away && spans.size > 0 && (
        <IconButton
          aria-label={ganttText('Dates')}
          color="primary"
          className="absolute bottom-5 z-30 border border-dividerBorder bg-background-backgroundPaper shadow-2"
          style={{ left: offset + 12 }}
          data-testid="gantt-back"
          onPress={() => show(away === 'before' ? Math.max(...[...spans.values()].map(({ start }) => start)) : range.start)}
        >
          <span dir="ltr" className={cx('flex', away === 'after' && 'rotate-180')}>
            <ArrowBackIcon />
          </span>
        </IconButton>
      )}
    </div>
  )
}
