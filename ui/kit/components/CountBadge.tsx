import { localizeDigits } from '../../../app/texts'
import { cx } from './cx'

/** A small number that asks for attention; beyond `max` it says "999+", in lists "+999". Nothing for 0. */
export function CountBadge({
  count,
  max = 999,
  isMuted,
  isInList,
  label,
  className,
}: {
  count: number
  max?: number
  isMuted?: boolean
  isInList?: boolean
  /** Number and what is counted, for those who only hear it. */
  label?: string
  className?: string
}) {
  if (count <= 0) return null
  return (
    <span
      {...(label && { role: 'img', 'aria-label': label })}
      className={cx(
        'inline-flex h-5 min-w-5 shrink-0 select-none items-center justify-center rounded-full px-1.5 font-medium text-xs leading-none forced-colors:border',
        isMuted ? 'bg-background-backgroundDark text-typo-secondary' : 'bg-primary text-primary-contrastText',
        className,
      )}
    >
      {count > max && isInList && '+'}
      {localizeDigits(Math.min(count, max))}
      {count > max && !isInList && '+'}
    </span>
  )
}
