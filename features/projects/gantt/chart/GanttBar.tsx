import type { ComponentProps } from 'react'
import { Focusable } from 'react-aria-components/Focusable'
import { formatDateByLocale, localizeDigits } from '../../../../app/texts'
import { cx } from '../../../../ui/kit/components/cx'
import { Tooltip } from '../../../../ui/kit/components/Tooltip'
import { EmojiText } from '../../../../ui/kit/text/EmojiText'
import { daysBetween } from '../../days'
import type { ChartTask, Span } from './tasks'
import { countDays, ganttText } from './texts'

interface BarProps extends ComponentProps<'button'> {
  task: ChartTask
  span: Span
  progress: number
  /** In px, within its row. */
  place: { left: number; width: number; top: number; height: number }
  /** Where the view begins: a name stays behind it while its bar is in sight. */
  edge: number
  canDrag: { dates: boolean; progress: boolean }
}

const dayAndMonth = (time: number) => formatDateByLocale(time, 'MMM D', 'jD jMMMM')

export const describeSpan = ({ start, end }: Span): string =>
  `${dayAndMonth(start)} - ${dayAndMonth(end - 1)} (${countDays(daysBetween(start, end))})`

const percent = (progress: number) => localizeDigits(`${Math.floor(progress * 100) / 100}%`)

let pen: CanvasRenderingContext2D | null | undefined
/** How wide a name is drawn. */
function widthOf(name: string): number {
  pen ??= document.createElement('canvas').getContext('2d')
  if (!pen) return name.length * 7
  pen.font = `500 12px ${getComputedStyle(document.body).fontFamily}`
  return pen.measureText(name).width
}

const GRIP = 'absolute z-10 opacity-0 transition-opacity group-hover:opacity-100'

/** A task from its first to its last day, filled as far as it has come. */
export function GanttBar({ task, span, progress, place, edge, canDrag, ...listeners }: BarProps) {
  const done = Math.min(100, Math.max(0, progress))
  const isInside = widthOf(task.name) + 24 < place.width
  const name = (
    <span dir="auto" className="sticky whitespace-nowrap px-2.5 font-medium text-typo-primary text-xs" style={{ left: edge }}>
      <EmojiText text={task.name} />
    </span>
  )
  return (
    <>
      <Tooltip
        delay={200}
        text={
          <span className="flex flex-col items-start py-0.5">
            <bdi className="line-clamp-3 font-medium">{task.name}</bdi>
            {task.description && <bdi className="line-clamp-3 opacity-80">{task.description}</bdi>}
            <span>
              {ganttText('Dates')}: {describeSpan(span)}
            </span>
            <span>
              {ganttText('Progress')}: {percent(done)}
            </span>
          </span>
        }
      >
        <Focusable>
          <button
            type="button"
            // The row beside it opens the same task.
            tabIndex={-1}
            aria-label={task.name}
            data-testid={`gantt-bar-${task.name}`}
            {...listeners}
            className={cx(
              'group absolute z-10 flex items-center justify-center overflow-clip rounded-lg border border-[color-mix(in_oklab,var(--color-primary)_45%,transparent)] bg-[color-mix(in_oklab,var(--color-primary)_12%,var(--color-background-paper))] transition-shadow hover:shadow-3',
              canDrag.dates && 'cursor-grab touch-none',
            )}
            style={place}
          >
            <span
              className="absolute inset-y-0 left-0 bg-[color-mix(in_oklab,var(--color-primary)_32%,var(--color-background-paper))]"
              style={{ width: `${done}%` }}
            />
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
                style={{ left: `${done}%` }}
              />
            )}
          </button>
        </Focusable>
      </Tooltip>
      {!isInside && (
        <span
          className="pointer-events-none absolute z-10 flex h-full items-center"
          // Beside its bar, where there is room for it.
          style={{ left: place.left + place.width - 4 }}
        >
          {name}
        </span>
      )}
    </>
  )
}
