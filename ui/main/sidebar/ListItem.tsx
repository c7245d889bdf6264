import type { ReactNode } from 'react'
import { cx } from '../../kit/components/cx'

/** One row of the side bar: a picture and two lines, with something at the end of each. */
export const ListItem = ({
  avatar,
  title,
  titleEnd,
  line,
  lineEnd,
  end,
  isCurrent,
  isActive,
  isSelected,
}: {
  avatar: ReactNode
  title: ReactNode
  titleEnd?: ReactNode
  line?: ReactNode
  lineEnd?: ReactNode
  /** Beside both lines. */
  end?: ReactNode
  /** Its conversation is open. */
  isCurrent?: boolean
  /** The keyboard is here. */
  isActive?: boolean
  isSelected?: boolean
}) => (
  <div
    className={cx(
      'ms-2 flex h-full items-center gap-3 rounded-xl px-2.5 transition-colors duration-100 pointer-coarse:me-2',
      isSelected
        ? // On the stronger background the small print needs a stronger colour.
          'bg-[color-mix(in_oklab,var(--color-primary)_22%,transparent)] [--color-text-secondary:var(--color-text-primary)]'
        : isCurrent
          ? 'bg-[color-mix(in_oklab,var(--color-primary)_12%,transparent)]'
          : 'hover:bg-[color-mix(in_oklab,var(--color-text-primary)_5%,transparent)]',
      isActive && 'outline-2 outline-primary -outline-offset-2',
    )}
  >
    {avatar}
    <div className="flex min-w-0 flex-1 flex-col gap-0.5">
      <div className="flex h-6 items-center gap-1.5">
        {title}
        {titleEnd && <span className="ms-auto flex shrink-0 items-center gap-1 ps-1 text-typo-secondary text-xs">{titleEnd}</span>}
      </div>
      <div className="flex h-5.5 items-center gap-2 text-sm text-typo-secondary">
        <span className="flex min-w-0 flex-1 items-center gap-1">{line}</span>
        {lineEnd}
      </div>
    </div>
    {end}
  </div>
)
