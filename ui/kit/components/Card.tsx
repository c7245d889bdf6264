/*
 * Stacks an optional picture, title, description and actions in a bordered box, leaving out what
 * isn't given.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from './cx'
import { Typography } from './Typography'

/**
 * The div's own `title` is taken out: here it is the heading, and never reaches the div as a
 * tooltip.
 */
export interface CardProps extends Omit<ComponentPropsWithRef<'div'>, 'title'> {
  imageSrc?: string
  /**
   * Also the picture's alternative text; without it that is empty, which marks the picture as
   * decoration.
   */
  title?: string
  description?: ReactNode
  actions?: ReactNode
}

export function Card({ imageSrc, title, description, actions, className, ...rest }: CardProps) {
  return (
    <div
      {...rest}
      className={cx('max-w-sm overflow-hidden rounded-xl border border-dividerBorder bg-background-backgroundPaper shadow-1', className)}
    >
      {imageSrc && <img src={imageSrc} alt={title ?? ''} className="h-64 w-full object-cover" />}
      <div className="flex flex-col gap-2 p-5">
        {title && (
          <Typography variant="h5" fontWeight="bold">
            {title}
          </Typography>
        )}
        {description && (
          <Typography variant="body2" color="textSecondary">
            {description}
          </Typography>
        )}
        {actions}
      </div>
    </div>
  )
}
