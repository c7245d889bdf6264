import { Skeleton } from '../kit/components/Skeleton'

/** Holds the login page's place while its code is on the way. */
export const AppSkeleton = () => (
  <div className="flex h-screen bg-background-backgroundPaper">
    <div className="flex flex-1 flex-col items-center justify-center gap-4 px-6">
      <Skeleton className="size-28 rounded-full" />
      <Skeleton className="h-10 w-full max-w-[300px]" />
      <Skeleton className="h-8 w-full max-w-[300px]" />
      <Skeleton className="h-8 w-full max-w-[300px]" />
    </div>
    <div className="hidden w-[58%] bg-background-backgroundLight laptop:block" />
  </div>
)
