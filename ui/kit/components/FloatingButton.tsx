import type { ReactNode } from 'react'
import { cx } from './cx'
import { IconButton, type IconButtonProps } from './IconButton'

/** The round button that floats above the lower end of a list. Its place is its caller's. */
export const FloatingButton = ({ className, children, ...rest }: IconButtonProps & { children: ReactNode }) => (
  <IconButton
    {...rest}
    className={cx(
      'size-14 bg-primary text-primary-contrastText shadow-6 [--icon-color:var(--color-primary-contrast-text)] hover:bg-[color-mix(in_oklab,var(--color-primary)_90%,black)] hover:shadow-8',
      className,
    )}
  >
    {children}
  </IconButton>
)
