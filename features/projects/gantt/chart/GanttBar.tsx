/*
 * Draws the bar of one task, with its name, progress, grips and popup. The name is measured first,
 * since it goes inside the bar if it fits and beside it if not. An invalid task gets a plain
 * dashed shape, any other a button that carries the listeners handed in. What the popup says comes
 * from the settings, which also choose between a tooltip on hover and a popover on click.
 */
import { type ComponentProps, type MouseEvent, useRef, useState } from 'react'
import { Dialog } from 'react-aria-components/Dialog'
import { Focusable } from 'react-aria-components/Focusable'
import { Popover } from 'react-aria-components/Popover'
import { cx } from '../../../../ui/kit/components/cx'
import { Tooltip } from '../../../../ui/kit/components/Tooltip'
import { textScale } from '../../../../ui/kit/hooks/layout'
import { EmojiText } from '../../../../ui/kit/text/EmojiText'
import { countSpan } from './ignored'
import { useSettings } from './options'
import { popupOf } from './popup'
import type { ChartTask, Span } from './tasks'

interface BarProps extends ComponentProps<'button'> {
  task: ChartTask
  span: Span
  /** In px, within its row. */
  place: { left: number; width: number; top: number; height: number }
  /** Per cent of its width: what is done, and what should be by now. */
  filled: number
  /**
   * Null leaves the mark out, while 0 draws it without width.
   */
  expected: number | null
  /** Where the view begins: a name stays behind it while its bar is in sight. */
  edge: number
  /**
   * Decides which grips are drawn: one at each end for dates, one at the filled edge for progress.
   */
  canDrag: { dates: boolean; progress: boolean }
}

/**
 * One canvas context shared by all bars, made when the first name is measured. It is null where
 * the browser gives none.
 */
let pen: CanvasRenderingContext2D | null | undefined
/** How wide a name is drawn. */
function widthOf(name: string): number {
  pen ??= document.createElement('canvas').getContext('2d')
  // A rough guess without a canvas: ten characters count as 70 px.
  if (!pen) return name.length * 7
  // Weight and size have to agree with the classes of the name below, or the choice between inside
  // and beside would be made for another font.
  pen.font = `500 ${12 * textScale()}px ${getComputedStyle(document.body).fontFamily}`
  return pen.measureText(name).width
}

/**
 * Shows up through `group-hover`, so it needs an ancestor with the `group` class that `BAR`
 * brings.
 */
const GRIP = 'absolute z-10 opacity-0 transition-opacity group-hover:opacity-100'
const BAR = 'group absolute z-10 flex items-center justify-center overflow-clip border'
const COLORS =
  'border-[color-mix(in_oklab,var(--bar)_45%,transparent)] bg-[color-mix(in_oklab,var(--bar)_12%,var(--color-background-paper))] transition-shadow hover:shadow-3'

/** A task from its first to its last day, filled as far as it has come. */
export function GanttBar({ task, span, place, filled, expected, edge, canDrag, onClick, ...listeners }: BarProps) {
  const { bar_corner_radius, bar_height, popup, popup_on, language, isIgnored } = useSettings()
  const bar = useRef<HTMLButtonElement>(null)
  const [isTold, setTold] = useState(false)
  // The side of the round picture in px, a little less than the bar's height, and 0 without one,
  // so that the sum below holds for both.
  const picture = task.thumbnail ? bar_height - 5 : 0
  // The 24 px leave room around the text. A name 80 px wide with a picture of 25 needs more than
  // 129 px of bar.
  const isInside = widthOf(task.name) + 24 + picture < place.width
  const name = (
    <span
      dir="auto"
      // Beside its bar a long one would run out of sight, and in Persian only its end would be left.
      className={cx('sticky whitespace-nowrap px-2.5 font-medium text-typo-primary text-xs', !isInside && 'max-w-60 truncate')}
      style={{ left: edge }}
    >
      <EmojiText text={task.name} />
    </span>
  )
  const thumbnail = task.thumbnail && (
    <img src={task.thumbnail} alt="" className="absolute left-0.5 rounded-full object-cover" style={{ width: picture, height: picture }} />
  )
  // `--bar` feeds the colour mixes in `COLORS`, so border, background and filling all follow the
  // colour of the task.
  const style = { ...place, borderRadius: bar_corner_radius, '--bar': task.color ?? 'var(--color-primary)' }
  // Lets the pointer through, so the name doesn't block what lies below it. It starts 4 px before
  // the bar's end, as the name has padding of its own.
  const beside = !isInside && (
    // Where there is room for it.
    <span className="pointer-events-none absolute z-10 flex h-full items-center" style={{ left: place.left + place.width - 4 }}>
      {name}
    </span>
  )
  // Stands after the hooks, which must run in the same order on each render. No listeners are
  // attached to this shape, so it can't be pressed or dragged.
  if (task.invalid)
    return (
      <>
        <span className={cx(BAR, 'border-typo-secondary border-dashed', task.custom_class)} style={style}>
          {isInside && name}
        </span>
        {beside}
      </>
    )

  const { counted, ignored } = countSpan(span, isIgnored)
  // A copy with real dates and the counted days for whoever writes the popup. The task itself
  // stays as it is.
  const drawn = { ...task, _start: new Date(span.start), _end: new Date(span.end), actual_duration: counted, ignored_duration: ignored }
  // Null means no popup, on hover as well as on click.
  const told = popupOf(popup, drawn, language)
  const button = (
    <button
      ref={bar}
      type="button"
      // The row beside it opens the same task.
      tabIndex={-1}
      aria-label={task.name}
      data-testid={`gantt-bar-${task.name}`}
      {...listeners}
      onClick={(event: MouseEvent<HTMLButtonElement>) => {
        // Opens only. A second press on the bar leaves the popover open, as the bar is exempt from
        // what closes it from outside.
        if (popup_on === 'click') setTold(true)
        onClick?.(event)
      }}
      className={cx(BAR, COLORS, canDrag.dates && 'cursor-grab touch-none', task.custom_class)}
      style={style}
    >
      <span
        className="absolute inset-y-0 left-0 bg-[color-mix(in_oklab,var(--bar)_32%,var(--color-background-paper))] forced-colors:border-e-4"
        style={{ width: `${filled}%`, ...(task.color_progress && { backgroundColor: task.color_progress }) }}
      />
      {expected !== null && (
        <span
          data-testid="gantt-expected"
          className="absolute inset-y-0 left-0 border-typo-secondary border-e border-dashed bg-[color-mix(in_oklab,var(--color-text-primary)_8%,transparent)]"
          style={{ width: `${expected}%` }}
        />
      )}
      {thumbnail}
      {isInside && name}
      {canDrag.dates &&
        (['start', 'end'] as const).map((grip) => (
          <span
            key={grip}
            data-grip={grip}
            className={cx(GRIP, 'inset-y-0 w-2 cursor-ew-resize bg-primary', grip === 'start' ? 'left-0' : 'right-0')}
          />
        ))}
      {canDrag.progress && (
        <span
          data-grip="progress"
          className={cx(
            GRIP,
            'size-3 -translate-x-1/2 cursor-ew-resize rounded-full border-2 border-primary bg-background-backgroundPaper',
          )}
          style={{ left: `${filled}%` }}
        />
      )}
    </button>
  )
  return (
    <>
      {popup_on === 'hover' && told !== null ? (
        <Tooltip delay={200} text={told} canPress>
          <Focusable>{button}</Focusable>
        </Tooltip>
      ) : (
        button
      )}
      {popup_on === 'click' && told !== null && (
        <Popover
          triggerRef={bar}
          isOpen={isTold}
          onOpenChange={setTold}
          isNonModal
          placement="top"
          shouldCloseOnInteractOutside={(place) => !bar.current?.contains(place)}
        >
          <Dialog
            aria-label={task.name}
            className="max-w-72 rounded-md bg-background-backgroundPaper px-3 py-2 text-typo-primary text-xs leading-5 shadow-4 outline-none"
          >
            {told}
          </Dialog>
        </Popover>
      )}
      {beside}
    </>
  )
}
