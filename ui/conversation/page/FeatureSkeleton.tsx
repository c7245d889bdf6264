import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { Skeleton } from '../../kit/components/Skeleton'
import { CheckboxIcon, ForumIcon } from '../../kit/icons'

const times = (count: number, className: string) =>
  Array.from({ length: count }, (_, index) => <Skeleton key={index} className={className} />)

/** The outlines of what a group is about to show, by its type. */
const OUTLINES: Record<string, () => React.ReactNode> = {
  // These two go on like that while their items are loaded.
  exam: () => <EmptyScreen picture={<CheckboxIcon className="w-20 opacity-80" />} progress={0} className="h-full" />,
  finance: () => (
    <div className="flex h-full flex-col items-center gap-8 overflow-hidden desktop:flex-row desktop:justify-center">
      <Skeleton className="size-[200px] shrink-0 rounded-full" />
      <div className="flex flex-col gap-4">
        {[0, 1, 2].map((row) => (
          <div key={row} className="flex gap-4">
            <Skeleton className="h-5 w-[70px]" />
            <Skeleton className="h-5 w-[100px] rounded-full" />
          </div>
        ))}
      </div>
      <Skeleton className="h-[300px] w-full max-w-[800px] desktop:h-[200px] desktop:w-[400px]" />
    </div>
  ),
  forum: () => <EmptyScreen picture={<ForumIcon className="w-20 opacity-80" />} progress={0} className="h-full" />,
  form: () => (
    <div className="flex h-full flex-col gap-4 overflow-hidden">
      {times(5, 'h-[100px] w-4/5 shrink-0')}
      <div className="flex shrink-0 justify-end gap-2">{times(2, 'h-[30px] w-[100px]')}</div>
    </div>
  ),
  project: () => (
    <div className="flex h-full items-start gap-4 overflow-hidden">
      <Skeleton className="h-[700px] w-[280px] shrink-0 laptop:h-[600px]" />
      <Skeleton className="h-[500px] w-[280px] shrink-0" />
      <Skeleton className="h-[300px] w-[280px] shrink-0 laptop:hidden" />
    </div>
  ),
}

const List = () => (
  <div className="grid h-full auto-rows-fr justify-items-center gap-3">{times(5, 'h-full w-[95%] rounded-none desktop:rounded-xl')}</div>
)

/** Holds the place of what a group's type shows while that is fetched. */
export function FeatureSkeleton({ type }: { type: string }) {
  const Outline = OUTLINES[type] ?? List
  return (
    // What comes at once needs no placeholder.
    <div aria-hidden="true" data-testid="feature-skeleton" className="min-h-0 flex-1 animate-[fade-in_120ms_200ms_both] p-4">
      <Outline />
    </div>
  )
}
