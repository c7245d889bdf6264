/*
 * Puts the chart together: settings, the bars' spans, the time range and the view are worked out
 * in this order, each from those before. The view then decides which rows, arrows and columns are
 * drawn. Bars and arrows take their spans from `dragging`, so both agree on where a task is.
 * Children read the settings from the context, and pointing at a bar marks its span in the header.
 * Scrolling happens in one element, with the header and the side column sticking to its edges.
 */
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useNow } from '../../../../app/state'
import { isRtl } from '../../../../app/texts'
import { Button } from '../../../../ui/kit/components/Button'
import { cx } from '../../../../ui/kit/components/cx'
import { IconButton } from '../../../../ui/kit/components/IconButton'
import { MovingRows } from '../../../../ui/kit/components/MovingRows'
import { textScale } from '../../../../ui/kit/hooks/layout'
import { ArrowBackIcon, ChevronDownIcon } from '../../../../ui/kit/icons'
import { openMenu } from '../../../../ui/main/menus/menu'
import { startOfDay } from '../../days'
import { Columns } from './Columns'
import { DayName } from './DayName'
import { Header } from './Header'
import { progressEnd } from './ignored'
import { chosenMode, type GanttOptions, MORE_UNITS, SettingsContext, settingsOf } from './options'
import { Aside, Row } from './Row'
import { arrowPath, type Box, type ChartTask, placeTask, rangeOf, type Span } from './tasks'
import { ganttText } from './texts'
import { type Changes, type Presses, useDragging } from './use-dragging'
import { useView } from './use-view'

export interface GanttChartProps extends Changes, Presses {
  tasks: readonly ChartTask[]
  /** Name of one of the views. */
  mode: string
  /**
   * The chart doesn't keep the view itself: the name changes once the parent passes the new one as
   * `mode`.
   */
  onModeChange: (mode: string) => void
  /** The pointer came onto a bar, at that place of the window. */
  onHover?: (id: string, x: number, y: number) => void
  /** Stands beside each row, and stays in sight. */
  side: (id: string) => ReactNode
  /** Stands above that. */
  corner: ReactNode
  /** The same record while nothing of it changes. */
  options?: Partial<GanttOptions>
}

/**
 * One object for all renders. A literal as the default would be new each time, and the settings
 * and all that hangs on them would be worked out again.
 */
const STANDARD = {}

/** Wheeling adds room once within this time. */
const WHEEL_MS = 300

/** The bars of the tasks, or in words why one has none. That is written down for whoever made the tasks, too. */
function useSpans(tasks: readonly ChartTask[], language: GanttOptions['language']) {
  // Each place is a span, a string that names the reason why there is none, or nothing at all.
  const places = useMemo(() => tasks.map((task) => [task.id, placeTask(task)] as const), [tasks])
  // Pairs of id and reason that have been written to the console. It outlives renders, so a new
  // array with the same faulty task, or another language, doesn't repeat the message.
  const told = useRef(new Set<string>())
  useEffect(() => {
    for (const [id, place] of places) {
      if (typeof place !== 'string' || told.current.has(`${id} ${place}`)) continue
      told.current.add(`${id} ${place}`)
      console.error(ganttText(place, language, { id }))
    }
  }, [places, language])
  return useMemo(() => {
    // A task is in one of the maps at most. One without a place or a reason is in neither, and its
    // row simply has no bar.
    const spans = new Map<string, Span>()
    const reasons = new Map<string, string>()
    for (const [index, [id, place]] of places.entries())
      if (typeof place === 'string') reasons.set(id, ganttText(place, language, { id: tasks[index]!.name }))
      else if (place) spans.set(id, place)
    return { spans, reasons }
  }, [places, language, tasks])
}

/**
 * Tasks over time: a row for each, with a bar from its first to its last day, and lines between those that follow each other.
 * Time runs from left to right in every language. Only what is in view is drawn, however many tasks or years there are.
 */
export function GanttChart({ tasks, mode, onModeChange, side, corner, options = STANDARD, onHover, ...given }: GanttChartProps) {
  // Handlers for presses go to the rows, all that is left goes to the dragging.
  const { onPress, onDoublePress, ...changes } = given
  const settings = useMemo(() => settingsOf(options, textScale()), [options])
  const { header_height, row_height, isIgnored, language, infinite_padding, show_expected_progress, container_height } = settings
  const now = useNow(60_000)
  // Stays the same number until midnight, so that the range isn't worked out anew whenever `now`
  // moves on.
  const today = startOfDay(now)
  const { spans, reasons } = useSpans(tasks, language)
  const range = useMemo(() => rangeOf([...spans.values()], today), [spans, today])
  // Units of room added at either end by wheeling. They feed into the chosen mode, and through it
  // into the scale.
  const [more, setMore] = useState<[before: number, after: number]>([0, 0])
  const chosen = useMemo(() => chosenMode(mode, settings, more), [mode, settings, more])
  const rowsHeight = tasks.length * row_height
  const { scroller, scale, view, height, sideWidth, isNarrow, isNowIn, away, follow, show } = useView(
    chosen,
    range,
    now,
    rowsHeight,
    settings,
  )
  // Gets the scale of this render, so the view has to be ready before it.
  const dragging = useDragging(tasks, spans, scale, settings, changes)

  // When room was last added, by the clock of the events. As a ref it causes no render.
  const widened = useRef(0)
  /** Wheeling near an edge makes room there. */
  const widen = ({ timeStamp }: { timeStamp: number }) => {
    // One turn of the wheel fires many events, and without the pause each of them would add room.
    if (!infinite_padding || timeStamp - widened.current < WHEEL_MS) return
    const { scrollLeft, clientWidth, scrollWidth } = scroller.current!
    // Less than one width of the window from an edge counts as near. With 800 px in sight of 3000,
    // that is a scroll position below 800 or above 1400. If both are near, the beginning goes
    // first.
    const side = scrollLeft < clientWidth ? 0 : scrollLeft + 2 * clientWidth > scrollWidth ? 1 : null
    if (side === null) return
    // Set only when room is really added, so wheeling in the middle doesn't delay the next
    // widening.
    widened.current = timeStamp
    setMore(([before, after]) => (side === 0 ? [before + MORE_UNITS, after] : [before, after + MORE_UNITS]))
  }

  // The place of a bar in px, without the offset of the side column, or null for a task without a
  // span. The row counts in all tasks, not in those in view. `y` is the middle of the row: row 2
  // at a height of 40 gives 100.
  const boxOf = (row: number): Box | null => {
    const span = dragging.spanOf(tasks[row]!.id)
    if (!span) return null
    const x = scale.x(span.start)
    return { x, width: scale.x(span.end) - x, y: (row + 0.5) * row_height }
  }
  /** Per cent of a bar's width up to a time. */
  const shareOf = ({ x, width }: Box, time: number) => Math.min(100, Math.max(0, ((scale.x(time) - x) / width) * 100))
  // With rows of 40 px and a view from 130 to 530, rows 3 to 13 are drawn, including those only
  // partly in sight.
  const firstRow = Math.floor(view.top / row_height)
  const bars = useRef<HTMLDivElement>(null)
  const rows = tasks.slice(firstRow, Math.ceil(view.bottom / row_height))

  // Turns ids into row numbers once for a list of tasks. A dependency on a task that isn't in the
  // list is dropped, as there is no row to draw from.
  const followers = useMemo(() => {
    const places = new Map(tasks.map(({ id }, row) => [id, row]))
    return tasks.flatMap(({ dependencies }, to) =>
      dependencies.flatMap(({ id, type }) => (places.has(id) ? [{ from: places.get(id)!, to, type }] : [])),
    )
  }, [tasks])
  const arrows = followers.flatMap(({ from, to, type }) => {
    // Skips an arrow only if both its rows lie above the view or both below. One from row 1 to row
    // 90 is kept while row 40 is in sight, since its line passes through.
    if ((Math.max(from, to) + 1) * row_height < view.top || Math.min(from, to) * row_height > view.bottom) return []
    const [before, after] = [boxOf(from), boxOf(to)]
    // Needs a bar at both ends. These may be out of sight, as boxes are worked out for any row.
    return before && after ? [{ key: `${from} ${to}`, path: arrowPath(before, after, type, settings) }] : []
  })

  // The id of the bar below the pointer, or null.
  const [pointed, setPointed] = useState<string | null>(null)
  // In a language written from right to left the side column stands on the right. Time keeps its
  // direction, so the bars then begin at 0.
  const isSideLast = isRtl()
  /** Where the bars begin, in px. */
  const offset = isSideLast ? 0 : sideWidth

  const buttons = useRef<HTMLDivElement>(null)
  // Measured after layout but before the browser paints, as the label of the view and so the width
  // change with `mode`.
  const [buttonsWidth, setButtonsWidth] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the name of the view is one of them
  useLayoutEffect(() => setButtonsWidth(buttons.current!.offsetWidth), [mode, isNarrow])
  const right = isSideLast ? sideWidth : 0
  // How much of each side is covered. The buttons float over the right end of the header unless it
  // is narrow: with a side column of 200 px on the right and buttons of 150, `right` is 200 and
  // `upperRight` 350.
  const edges = { left: offset, right, upperRight: isNarrow ? right : right + buttonsWidth }

  const isFilling = container_height === 'fill'
  // "auto" makes the chart as high as its content: 10 rows of 40 below a header of 60 give 460. A
  // number is taken as it is, and "fill" leaves the height to the flex layout.
  const outerHeight = container_height === 'auto' ? header_height + rowsHeight : container_height
  return (
    <SettingsContext value={settings}>
      <div className={cx('relative flex min-h-0 flex-col', isFilling && 'flex-1')} style={isFilling ? undefined : { height: outerHeight }}>
        <div
          dir="ltr"
          ref={buttons}
          className={cx(
            'flex items-center ps-2 pe-1',
            isNarrow ? !isSideLast && 'justify-end' : 'absolute top-1.5 z-40 bg-background-backgroundPaper',
          )}
          style={isNarrow ? undefined : { right: edges.right && edges.right + 1 }}
        >
          {settings.today_button && (
            <Button size="small" disabled={!isNowIn} onPress={() => show(now)} data-testid="gantt-today">
              {ganttText('Today', language)}
            </Button>
          )}
          {settings.view_mode_select && (
            <Button
              size="small"
              aria-label={`${ganttText('Mode', language)}: ${ganttText(mode, language)}`}
              aria-haspopup="menu"
              data-testid="gantt-mode"
              onPress={({ target }) =>
                openMenu(
                  target,
                  settings.view_modes.map(({ name }) => ({
                    text: ganttText(name, language),
                    isOn: name === mode,
                    run: () => onModeChange(name),
                  })),
                )
              }
            >
              {ganttText(mode, language)}
              <ChevronDownIcon className="w-4" />
            </Button>
          )}
        </div>
        <div className="relative min-h-0 flex-1">
          <div
            ref={scroller}
            onWheel={widen}
            dir="ltr"
            onScroll={() => {
              // The bar may be gone without a word from the pointer.
              setPointed(null)
              follow()
            }}
            className="absolute inset-0 overflow-auto bg-background-backgroundPaper"
            style={{ scrollPaddingTop: header_height }}
            data-testid="gantt"
          >
            {/* Clipped, so that a name beside the last bar doesn’t widen it; and wide at once, since it is scrolled right then. */}
            <div
              className="relative overflow-clip transition-none"
              style={{ width: scale.width + sideWidth, height: height + header_height }}
            >
              <div className={cx('sticky top-0 z-30 flex', isSideLast && 'flex-row-reverse')} style={{ height: header_height }}>
                <Aside width={sideWidth} className="z-10 border-b">
                  {corner}
                </Aside>
                <Header
                  scale={scale}
                  view={view}
                  scroller={scroller}
                  edges={edges}
                  now={isNowIn ? now : null}
                  marked={pointed === null ? undefined : dragging.spanOf(pointed)}
                />
              </div>

              <Columns scale={scale} view={view} offset={offset} now={isNowIn ? now : null} />
              <div className={cx('absolute inset-x-0 flex', isSideLast && 'justify-end')} style={{ top: header_height, height }}>
                <Aside width={sideWidth} />
              </div>
              <MovingRows list={bars} rows={tasks} />
              <div ref={bars} className="contents">
                {rows.map((task, index) => {
                  // `index` counts within the drawn slice, so the first row is added to get the
                  // place among all tasks.
                  const box = boxOf(firstRow + index)
                  // True if any part of the bar is within the view. One that ends exactly where
                  // the view begins doesn't count.
                  const isSeen = box && box.x + box.width > view.left && box.x < view.right
                  // Without a span in sight the row is still drawn, with its side column, and the
                  // measures of the bar fall back to 0.
                  const span = isSeen ? dragging.spanOf(task.id) : undefined
                  return (
                    <Row
                      key={task.id}
                      task={task}
                      top={header_height + (firstRow + index) * row_height}
                      sideWidth={sideWidth}
                      side={side}
                      span={span}
                      reason={reasons.get(task.id)}
                      filled={box && span ? shareOf(box, progressEnd(span, dragging.progressOf(task), isIgnored)) : 0}
                      expected={box && span && show_expected_progress ? shareOf(box, now) : null}
                      left={isSeen ? offset + box.x : 0}
                      width={isSeen ? box.width : 0}
                      edge={offset}
                      dragging={dragging}
                      onPoint={setPointed}
                      onPress={onPress}
                      onDoublePress={onDoublePress}
                      onHover={onHover}
                    />
                  )
                })}
              </div>
              <svg
                aria-hidden="true"
                className="pointer-events-none absolute fill-none stroke-(--color-text-hint) stroke-[1.5]"
                style={{ left: offset + view.left, top: header_height + view.top }}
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

          <DayName scroller={scroller} scale={scale} offset={offset} />
          {spans.size === 0 && (
            <p
              className="pointer-events-none absolute top-1/2 z-10 text-balance px-6 text-center text-sm text-typo-secondary"
              style={{ [isSideLast ? 'left' : 'right']: 0, [isSideLast ? 'right' : 'left']: sideWidth }}
            >
              {ganttText('noDates', language)}
            </p>
          )}
          {away && spans.size > 0 && (
            <IconButton
              aria-label={ganttText('Dates', language)}
              color="primary"
              className="absolute bottom-5 z-30 border border-dividerBorder bg-background-backgroundPaper shadow-2"
              style={{ left: offset + 12 }}
              data-testid="gantt-back"
              onPress={() => show(away === 'before' ? Math.max(...[...spans.values()].map(({ start }) => start)) : range.start)}
            >
              <span dir="ltr" className={cx('flex', away === 'after' && 'rotate-180')}>
                <ArrowBackIcon className="rtl:scale-x-100" />
              </span>
            </IconButton>
          )}
        </div>
      </div>
    </SettingsContext>
  )
}
