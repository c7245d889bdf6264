import type { ReactNode } from 'react'
import { capital } from '../../../app/texts'
import { useKitTexts } from '../texts'
import { cx } from './cx'
import { Spinner } from './Spinner'
import { Typography } from './Typography'

/** What an empty, loading or failed place shows: a picture, a line or two, and what can be done about it. */
export function EmptyScreen({
  picture,
  title,
  text,
  isBusy,
  progress,
  action,
  className,
}: {
  picture?: ReactNode
  title?: ReactNode
  text?: ReactNode
  isBusy?: boolean
  /** 0 to 100. */
  progress?: number
  action?: ReactNode
  className?: string
}) {
  return (
    <div className={cx('flex min-h-40 flex-1 flex-col items-center justify-center gap-3 px-6 py-8 text-center', className)}>
      {picture && <div className="mb-1 text-primary [--icon-color:var(--color-primary)]">{picture}</div>}
      {isBusy && progress === undefined && <Spinner className="size-8 border-3 text-primary" />}
      {title && (
        <Typography variant="subtitle1" component="p" fontWeight="medium">
          {capital(title)}
        </Typography>
      )}
      {text && (
        <Typography variant="body2" color="textSecondary" className="max-w-sm text-balance">
          {capital(text)}
        </Typography>
      )}
      {progress !== undefined && <ProgressLine value={progress} className="mt-1 w-48" />}
      {action && <div className="mt-2">{action}</div>}
    </div>
  )
}

/** A thin bar, 0 to 100. */
export function ProgressLine({ value, className }: { value: number; className?: string }) {
  const text = useKitTexts()
  const done = Math.min(100, Math.max(0, value))
  return (
    <div
      role="progressbar"
      aria-label={text('progress')}
      aria-valuenow={Math.round(done)}
      aria-valuemin={0}
      aria-valuemax={100}
      className={cx('h-1 overflow-hidden rounded-full bg-background-backgroundDark forced-colors:border', className)}
    >
      {/* Another width would have the page laid out anew for each picture of its way there. */}
      <div
        className="h-full origin-left forced-color-adjust-none bg-primary transition-transform duration-300 rtl:origin-right"
        style={{ transform: `scaleX(${done / 100})` }}
      />
    </div>
  )
}
