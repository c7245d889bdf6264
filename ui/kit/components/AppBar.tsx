/*
 * Renders a header element whose look is chosen by name: color and position are looked up in
 * tables of classes, and elevation is the index into a list of shadows. The caller's className is
 * joined to these, and other attributes go to the element as they are.
 */
import type { ComponentPropsWithRef } from 'react'
import { cx } from './cx'

/**
 * Filled colours also set --icon-color to match their text; default, inherit and transparent leave
 * it as it is inherited.
 */
const COLORS = {
  default: 'bg-background-background',
  inherit: 'bg-inherit',
  primary: 'bg-primary text-primary-contrastText [--icon-color:var(--color-primary-contrast-text)]',
  secondary: 'bg-typo-secondary text-background [--icon-color:var(--color-background)]',
  transparent: 'bg-transparent',
  error: 'bg-error text-error-contrastText [--icon-color:var(--color-error-contrast-text)]',
  info: 'bg-info text-info-contrastText [--icon-color:var(--color-info-contrast-text)]',
  success: 'bg-success text-success-contrastText [--icon-color:var(--color-success-contrast-text)]',
  warning: 'bg-warning text-warning-contrastText [--icon-color:var(--color-warning-contrast-text)]',
} as const

const POSITIONS = { absolute: 'absolute', fixed: 'fixed', relative: 'relative', static: 'static', sticky: 'sticky' } as const

// Written out, so that the stylesheet is built with them.
const SHADOWS =
  'shadow-0 shadow-1 shadow-2 shadow-3 shadow-4 shadow-5 shadow-6 shadow-7 shadow-8 shadow-9 shadow-10 shadow-11 shadow-12 shadow-13 shadow-14 shadow-15 shadow-16 shadow-17 shadow-18 shadow-19 shadow-20 shadow-21 shadow-22 shadow-23 shadow-24'.split(
    ' ',
  )

export interface AppBarProps extends Omit<ComponentPropsWithRef<'header'>, 'color'> {
  color?: keyof typeof COLORS
  position?: keyof typeof POSITIONS
  /** 0 (flat) to 24. */
  elevation?: number
  /**
   * Corners are rounded only when this is false.
   */
  square?: boolean
}

/** The bar at the top of a screen or panel. */
export function AppBar({ color = 'default', position = 'fixed', elevation = 4, square = true, className, ...rest }: AppBarProps) {
  // A name outside the tables falls back to fixed or default. Elevation 4 picks shadow-4, 30 is
  // held at shadow-24, the last entry, and 0 or less adds no shadow class.
  return (
    <header
      {...rest}
      className={cx(
        'inset-x-0 top-0 z-50 flex items-center',
        POSITIONS[position] ?? POSITIONS.fixed,
        COLORS[color] ?? COLORS.default,
        elevation > 0 && SHADOWS[Math.min(elevation, 24)],
        !square && 'rounded-lg',
        className,
      )}
    />
  )
}
