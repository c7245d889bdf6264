import { type CSSProperties, type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react'
import { useLocale } from 'react-aria-components/I18nProvider'
import { useKitTexts } from '../texts'
import { cx } from './cx'

export interface SplitPanelProps {
  /** The pane that keeps its width; the other takes the rest. */
  primary?: 'first' | 'second'
  /** That pane's width in px at first. */
  position?: number
  min?: number
  max?: number
  /** Widths that the divider comes to rest at when it is near, such as "200px 500px". */
  snap?: string
  /** Told when the person lets go of the divider. */
  onResize?: (position: number) => void
  disabled?: boolean
  /** With room for one pane only, the other is hidden but stays as it is. */
  shown?: 'both' | 'first' | 'second'
  className?: string
  style?: CSSProperties
  'aria-label'?: string
  children: [ReactNode, ReactNode]
}

const SNAPS_WITHIN = 12

/** Two panes side by side with a divider that mouse, finger and arrow keys move. */
export function SplitPanel({
  primary = 'first',
  position = 340,
  min = 200,
  max = 500,
  snap = '',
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
  const isFirst = primary === 'first'
  // Where the pane grows to the right.
  const way = (direction === 'rtl') === isFirst ? -1 : 1
  const move = (next: number) => {
    current.current = Math.min(max, Math.max(min, Math.round(next)))
    setWidth(current.current)
  }
  const drag = (event: PointerEvent) => {
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return
    const box = root.current!.getBoundingClientRect()
    const wanted = way > 0 ? event.clientX - box.left : box.right - event.clientX
    const rest = snap.split(' ').map(Number.parseFloat)
    move(rest.find((width) => Math.abs(width - wanted) <= SNAPS_WITHIN) ?? wanted)
  }
  const press = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -16, ArrowRight: 16 }[event.key]
    if (!step) return
    event.preventDefault()
    move(current.current + way * step)
    onResize?.(current.current)
  }
  const pane = (place: 'first' | 'second', content: ReactNode) => {
    const keepsWidth = shown === 'both' && place === primary
    return (
      <div
        className={cx('min-w-0', keepsWidth ? 'shrink-0' : 'flex-1', shown !== 'both' && shown !== place && 'hidden')}
        style={{ width: keepsWidth ? width : undefined }}
      >
        {content}
      </div>
    )
  }
  return (
    <div ref={root} className={cx('relative flex h-full min-w-0', className)} style={style}>
      {pane('first', children[0])}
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
      {pane('second', children[1])}
    </div>
  )
}
