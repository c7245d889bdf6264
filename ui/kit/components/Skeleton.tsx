import { cx } from './cx'

/** A grey shape in place of something that is still loading. */
export const Skeleton = ({ className }: { className?: string }) => (
  <span
    aria-hidden="true"
    className={cx('block animate-pulse rounded-md bg-[color-mix(in_oklab,var(--color-text-primary)_9%,transparent)]', className)}
  />
)

/** Rows of an avatar and two lines, as lists of people and conversations show them. */
export const SkeletonRows = ({ count = 6 }: { count?: number }) => (
  <div aria-hidden="true">
    {Array.from({ length: count }, (_, index) => (
      <div key={index} className="flex items-center gap-3 px-3 py-2.5">
        <Skeleton className="size-12 rounded-full" />
        <div className="flex flex-1 flex-col gap-2">
          <Skeleton className="h-3.5 w-2/5" />
          <Skeleton className="h-3 w-4/5" />
        </div>
      </div>
    ))}
  </div>
)
