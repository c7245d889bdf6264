import { cx } from './cx'

/** Fades a row that holds a busy mark. */
export const FADED_WHILE_BUSY = 'has-[[aria-busy=true]]:opacity-60'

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
