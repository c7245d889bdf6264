import { type CSSProperties, memo, type ReactNode } from 'react'
import { isRtl } from '../../../../app/texts'
import { cx } from '../../../../ui/kit/components/cx'
import { GanttBar } from './GanttBar'
import type { ChartTask, Span } from './tasks'
import type { Dragging } from './use-dragging'

export const ROW_HEIGHT = 59
export const BAR_HEIGHT = 34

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

/** One task: its name and its bar. */
export const Row = memo(function Row({
  task,
  top,
  sideWidth,
  side,
  span,
  left,
  width,
  edge,
  dragging,
  onPoint,
  onPress,
}: {
  task: ChartTask
  top: number
  sideWidth: number
  side: (id: string) => ReactNode
  /** None when the task has no bar, or when it is out of sight. */
  span: Span | undefined
  left: number
  width: number
  edge: number
  dragging: Dragging
  /** Told when the pointer comes onto the bar, and with null when it leaves. */
  onPoint: (id: string | null) => void
  onPress: (id: string) => void
}) {
  return (
    <div
      className={cx(
        'absolute inset-x-0 flex border-dividerBorder border-b hover:bg-[color-mix(in_oklab,var(--color-text-primary)_4%,transparent)]',
        isRtl() && 'justify-end',
      )}
      style={{ top, height: ROW_HEIGHT }}
    >
      <Aside width={sideWidth} className="z-20">
        {side(task.id)}
      </Aside>
      {span && (
        <GanttBar
          task={task}
          span={span}
          progress={dragging.progressOf(task, width)}
          place={{ left, width, height: BAR_HEIGHT, top: (ROW_HEIGHT - BAR_HEIGHT) / 2 }}
          edge={edge}
          canDrag={dragging.canDrag}
          onPointerEnter={() => onPoint(task.id)}
          onPointerLeave={() => onPoint(null)}
          {...dragging.listen(task, width, () => onPress(task.id))}
        />
      )}
    </div>
  )
})
