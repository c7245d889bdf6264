import { Skeleton } from '../../../ui/kit/components/Skeleton'

/** The shape of a form while its answers are read. */
export const FormSkeleton = () => (
  <div aria-hidden="true" className="mx-auto flex w-full max-w-2xl flex-col gap-7 p-6">
    <Skeleton className="h-5 w-1/3" />
    {[0, 1, 2, 3].map((row) => (
      <div key={row} className="flex flex-col gap-2">
        <Skeleton className="h-3.5 w-1/4" />
        <Skeleton className="h-11 w-full rounded-lg" />
      </div>
    ))}
    <Skeleton className="h-10 w-28 self-end rounded-lg" />
  </div>
)
