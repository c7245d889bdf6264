import type { ComponentPropsWithRef } from 'react'
import { cx } from './cx'

/** A bare field of several lines; forms take `TextField` with `lines`. */
export function Textarea({ className, ...rest }: ComponentPropsWithRef<'textarea'>) {
  return (
    <textarea
      dir="auto"
      {...rest}
      className={cx(
        'min-h-20 w-full rounded-lg border border-field bg-transparent px-3 py-2 text-sm outline-none focus-visible:ring-2 focus-visible:ring-primary disabled:cursor-not-allowed disabled:opacity-50',
        className,
      )}
    />
  )
}
