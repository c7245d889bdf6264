import type { CSSProperties, ReactNode, Ref } from 'react'
import { Button as BaseButton, type ButtonProps as BaseProps } from 'react-aria-components/Button'
import { capital } from '../../../app/texts'
import { cssColor, type KitColor } from './colors'
import { cx } from './cx'
import { Tooltip } from './Tooltip'

const SIZES = { small: 'size-9', medium: 'size-10', large: 'size-12' } as const
const EDGES = { start: '-ms-3', end: '-me-3' } as const

/** The tooltip would be read out behind the name, which says the same. */
const SAID_ONCE = { 'aria-describedby': '' }

export interface IconButtonProps extends Omit<BaseProps, 'className' | 'style' | 'children'> {
  color?: KitColor
  size?: keyof typeof SIZES
  /** Pulls the button over the padding of the row it ends, so that its icon lines up with the text. */
  edge?: keyof typeof EDGES
  disabled?: boolean
  /** Without a tooltip the label is only read out. */
  tooltip?: boolean
  className?: string
  style?: CSSProperties
  children?: ReactNode
  ref?: Ref<HTMLButtonElement>
}

/** A round button that holds one icon. Its `aria-label` is also its tooltip. */
export function IconButton({ color, size, edge, disabled, tooltip = true, className, style, children, ...rest }: IconButtonProps) {
  const tint = cssColor(color)
  const button = (
    <BaseButton
      isDisabled={disabled}
      {...SAID_ONCE}
      {...rest}
      className={cx(
        'inline-flex shrink-0 select-none items-center justify-center rounded-full text-[var(--icon-color,var(--icon-fallback-color))] transition-[background-color,opacity] duration-150',
        // Laid over the background, so that a button with a colour of its own keeps it.
        'hover:bg-[linear-gradient(var(--touch),var(--touch))] [--touch:color-mix(in_oklab,var(--color-text-primary)_8%,transparent)] data-pressed:bg-[linear-gradient(var(--touch),var(--touch))] data-pressed:[--touch:color-mix(in_oklab,var(--color-text-primary)_14%,transparent)] disabled:cursor-default disabled:opacity-40',
        SIZES[size ?? 'medium'] ?? SIZES.medium,
        edge && EDGES[edge],
        className,
      )}
      style={{ ...(tint && { '--icon-color': tint }), ...style } as CSSProperties}
    >
      {children}
    </BaseButton>
  )
  const label = rest['aria-label']
  return tooltip && label ? <Tooltip text={capital(label)}>{button}</Tooltip> : button
}
