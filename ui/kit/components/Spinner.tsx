import { cx } from './cx'

/** The edge of a card that the service doesn't have yet. Without a network that may last for hours, so the text isn't faded. */
export const UNDER_WAY = 'border-dashed border-field'

/** The turning ring of something that is under way. It takes the text colour of its place. */
export function Spinner({ className, label }: { className?: string; label?: string }) {
  const ring = (
    <span
      aria-hidden="true"
      className={cx('inline-block size-5 animate-spin rounded-full border-2 border-current border-e-transparent', className)}
    />
  )
  if (!label) return ring
  return (
    <span role="status" className="inline-flex">
      {ring}
      <span className="sr-only">{label}</span>
    </span>
  )
}
