import { type CSSProperties, type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react'
import { useLocale } from 'react-aria-components/I18nProvider'
import { useKitTexts } from '../texts'
import { cx } from './cx'

export interface SplitPanelProps {
  /** First width of the starting pane in px. */
  position?: number
  min?: number
  max?: number
  /** Told when the person lets go of the divider. */
  onResize?: (position: number) => void
  disabled?: boolean
  /** With room for one pane only, the other is hidden but stays as it is. */
  shown?: 'both' | 'first' | 'second'
  className?: string
  style?: CSSProperties
  'aria-label'?: string
  /** The pane that keeps its width, and the one that takes the rest. */
  children: [ReactNode, ReactNode]
}

/** Two panes side by side with a divider that mouse, finger and arrow keys move. */
export function SplitPanel({
  position = 340,
  min = 200,
  max = 500,
  onResize,
  disabled,
  shown = 'both',
  className,
  style,
  children,
  ...rest
}: SplitPanelProps) {
  const { direction } = useLocale()
  const text = useKitTexts()
  const [width, setWidth] = useState(position)
  const root = useRef<HTMLDivElement>(null)
  const current = useRef(width)
  const move = (next: number) => {
    current.current = Math.min(max, Math.max(min, Math.round(next)))
    setWidth(current.current)
  }
  const drag = (event: PointerEvent) => {
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return
    const box = root.current!.getBoundingClientRect()
    move(direction === 'rtl' ? box.right - event.clientX : event.clientX - box.left)
  }
  const press = (event: KeyboardEvent) => {
    const way = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!way) return
    event.preventDefault()
    move(current.current + way * (direction === 'rtl' ? -16 : 16))
    onResize?.(current.current)
  }
  return (
    <div ref={root} className={cx('relative flex h-full min-w-0', className)} style={style}>
      <div
        className={cx('min-w-0', shown === 'both' ? 'shrink-0' : 'flex-1', shown === 'second' && 'hidden')}
        style={{ width: shown === 'both' ? width : undefined }}
      >
        {children[0]}
      </div>
      <div
        role="separator"
        aria-orientation="vertical"
        aria-label={rest['aria-label'] ?? text('panelWidth')}
        aria-valuenow={width}
        aria-valuemin={min}
        aria-valuemax={max}
        tabIndex={disabled ? -1 : 0}
        onPointerDown={(event) => {
          if (disabled) return
          event.preventDefault()
          event.currentTarget.setPointerCapture(event.pointerId)
        }}
        onPointerMove={drag}
        onPointerUp={() => onResize?.(current.current)}
        onKeyDown={disabled ? undefined : press}
        className={cx(
          // Wider under the pointer than it looks.
          'relative z-10 w-px shrink-0 touch-none bg-dividerBorder transition-colors before:absolute before:inset-y-0 before:-inset-x-1.5 before:content-[""]',
          !disabled && 'cursor-col-resize hover:bg-primary active:bg-primary',
          shown !== 'both' && 'hidden',
        )}
      />
      <div className={cx('min-w-0 flex-1', shown === 'first' && 'hidden')}>{children[1]}</div>
    </div>
  )
}
