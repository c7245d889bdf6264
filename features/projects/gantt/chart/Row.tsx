import { type CSSProperties, memo, type ReactNode } from 'react'
import { isRtl } from '../../../../app/texts'
import { cx } from '../../../../ui/kit/components/cx'
import { GanttBar } from './GanttBar'
import { useSettings } from './options'
import type { ChartTask, Span } from './tasks'
import type { Dragging, Presses } from './use-dragging'

/** What stays in sight beside the bars. It stands where the page's language begins. */
export function Aside({ width, className, children }: { width: number; className?: string; children?: ReactNode }) {
  const isLast = isRtl()
  return (
    <div
      dir={isLast ? 'rtl' : 'ltr'}
      className={cx('sticky shrink-0 border-dividerBorder border-e bg-background-backgroundPaper', className)}
      style={{ width, [isLast ? 'right' : 'left']: 0 } as CSSProperties}
    >
      {children}
    </div>
  )
}

interface RowProps extends Presses {
  task: ChartTask
  top: number
  sideWidth: number
  side: (id: string) => ReactNode
  /** None when the task has no bar, or when it is out of sight. */
  span: Span | undefined
  /** Why there can't be a bar. */
  reason: string | undefined
  left: number
  width: number
  filled: number
  expected: number | null
  edge: number
  dragging: Dragging
  /** Told when the pointer comes onto the bar, and with null when it leaves. */
  onPoint: (id: string | null) => void
  onHover?: (id: string, x: number, y: number) => void
}

/** One task: its name and its bar. */
export const Row = memo(function Row({
  task,
  top,
  sideWidth,
  side,
  span,
  reason,
  left,
  width,
  edge,
  dragging,
  onPoint,
  onHover,
  ...bar
}: RowProps) {
  const { row_height, bar_height, lines } = useSettings()
  const { onPress, onDoublePress, filled, expected } = bar
  return (
    <div
      className={cx(
        'absolute inset-x-0 flex border-dividerBorder hover:bg-[color-mix(in_oklab,var(--color-text-primary)_4%,transparent)]',
        (lines === 'both' || lines === 'horizontal') && 'border-b',
        isRtl() && 'justify-end',
      )}
      style={{ top, height: row_height }}
    >
      <Aside width={sideWidth} className="z-20">
        {side(task.id)}
      </Aside>
      {reason && (
        <span
          dir="auto"
          className="pointer-events-none sticky z-10 h-fit w-fit max-w-[min(24rem,50vw)] self-center truncate px-3 text-error text-xs"
          style={isRtl() ? { right: sideWidth } : { left: sideWidth }}
        >
          {reason}
        </span>
      )}
      {span && (
        // All that it shows is said by the name beside it, which opens the same task.
        <div aria-hidden="true" className="contents">
          <GanttBar
            task={task}
            span={span}
            filled={filled}
            expected={expected}
            place={{ left, width, height: bar_height, top: (row_height - bar_height) / 2 }}
            edge={edge}
            canDrag={dragging.canDrag}
            onPointerEnter={({ clientX, clientY }) => {
              onPoint(task.id)
              onHover?.(task.id, clientX, clientY)
            }}
            onPointerLeave={() => onPoint(null)}
            {...dragging.listen(task, { onPress, onDoublePress })}
          />
        </div>
      )}
    </div>
  )
})
