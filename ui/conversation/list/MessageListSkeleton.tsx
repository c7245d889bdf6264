import { cx } from '../../kit/components/cx'
import { Skeleton } from '../../kit/components/Skeleton'
import { Wallpaper } from './Wallpaper'

const WIDTHS = ['w-3/5', 'w-2/5', 'w-1/2', 'w-2/3', 'w-1/3', 'w-1/2']

/** Holds the place of messages that are on their way, where they will stand. Only a group shows faces, those of the others. */
export const MessageListSkeleton = ({ isGroup }: { isGroup?: boolean }) => (
  <Wallpaper>
    <div
      aria-hidden="true"
      data-testid="list-skeleton"
      // What comes at once needs no placeholder.
      className="flex h-full animate-[fade-in_120ms_200ms_both] flex-col justify-end gap-3 overflow-hidden p-3"
    >
      {WIDTHS.map((width, index) => (
        <div key={index} className={cx('flex items-end gap-2', index % 2 === 1 && 'flex-row-reverse @3xl:flex-row')}>
          {isGroup && index % 2 === 1 && <Skeleton className="size-9 rounded-full" />}
          <div className={cx('flex max-w-96 flex-col gap-2 rounded-2xl bg-background-message p-3', width)}>
            <Skeleton className="h-3 w-2/5" />
            <Skeleton className="h-3" />
            <Skeleton className="h-3 w-3/4" />
          </div>
        </div>
      ))}
    </div>
  </Wallpaper>
)
