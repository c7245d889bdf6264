/*
 * Draws grey outlines in place of a group's content until that can be shown. `FeatureSkeleton`
 * looks up the group's type in `SKELETONS` and renders the entry as a component; a type without
 * one gets a plain busy screen. Forms, meetings and boards imitate their layout with repeated
 * blocks, while other types show a picture, a text or the message list's skeleton. Nothing here
 * reads data: the type and the breakpoint decide what is drawn.
 */
import { FormattedMessage } from 'react-intl'
import { cx } from '../../kit/components/cx'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { Skeleton } from '../../kit/components/Skeleton'
import { useBreakpoint } from '../../kit/hooks/layout'
import { CheckboxIcon, ForumIcon, GraduationCapIcon } from '../../kit/icons'
import { MessageListSkeleton } from '../list/MessageListSkeleton'

// What a group's type shows while its code is fetched, and then goes on showing while its items are read.

const times = (count: number, draw: (index: number) => React.ReactNode) => Array.from({ length: count }, (_, index) => draw(index))

/** A card of which only the lines are known. */
const CardSkeleton = ({ className }: { className?: string }) => (
  <div
    className={cx(
      'flex animate-pulse flex-col gap-2.5 rounded-xl bg-background-backgroundPaper p-4 *:h-2.5 *:rounded-full *:bg-background-backgroundDark',
      className,
    )}
  >
    <span className="mb-1 w-2/3" />
    <span />
    <span />
    <span className="w-1/2" />
  </div>
)

/**
 * Stays invisible for 200 ms and then fades in over 120 ms; `both` holds the first frame during
 * the delay. It brings this animation itself, so it behaves the same outside `FeatureSkeleton`.
 */
export const FormSkeleton = () => (
  <div aria-hidden="true" className="mx-auto flex w-full max-w-2xl animate-[fade-in_120ms_200ms_both] flex-col gap-7 p-6">
    <Skeleton className="h-5 w-1/3" />
    {times(4, (row) => (
      <div key={row} className="flex flex-col gap-2">
        <Skeleton className="h-3.5 w-1/4" />
        <Skeleton className="h-11 w-full rounded-lg" />
      </div>
    ))}
    <Skeleton className="h-10 w-28 self-end rounded-lg" />
  </div>
)

/**
 * Nine cards may be taller than the window; the overflow is cut off, so no scrollbar appears.
 */
export const MeetingsSkeleton = () => (
  <div aria-hidden="true" className="h-full overflow-hidden bg-background-backgroundLight px-3 pt-4 tablet:px-6">
    <div className="mx-auto flex max-w-3xl flex-col gap-3">
      {times(9, (index) => (
        <CardSkeleton key={index} className="h-28 rounded-2xl" />
      ))}
    </div>
  </div>
)

/**
 * Needs an entry for each value of `useBreakpoint`, as the result is used directly as a count.
 * Columns don't shrink, so those that find no room are clipped.
 */
const COLUMNS = { mobile: 1, tablet: 2, laptop: 6, desktop: 6, 'large-desktop': 6 } as const

export function BoardSkeleton() {
  const columns = COLUMNS[useBreakpoint()]
  return (
    <div className="flex min-h-0 flex-1 gap-3 overflow-hidden px-4 pt-1" aria-hidden="true">
      {times(columns, (column) => (
        <div
          key={column}
          className="flex w-[min(350px,calc(100vw-3rem))] shrink-0 flex-col gap-2 rounded-2xl bg-background-backgroundLight p-2"
        >
          {times(4, (card) => (
            <CardSkeleton key={card} />
          ))}
        </div>
      ))}
    </div>
  )
}

const Picture = ({ of: Icon }: { of: typeof ForumIcon }) => (
  <EmptyScreen picture={<Icon className="w-20 opacity-80" />} progress={0} className="h-full" />
)

const SKELETONS: Record<string, () => React.ReactNode> = {
  education: () => <Picture of={GraduationCapIcon} />,
  exam: () => <Picture of={CheckboxIcon} />,
  finance: () => <EmptyScreen isBusy text={<FormattedMessage id="entities.project.loading" />} className="h-full" />,
  form: FormSkeleton,
  forum: () => <Picture of={ForumIcon} />,
  meeting: MeetingsSkeleton,
  // `BoardSkeleton` grows by `flex-1`, which works only inside a flex container; the outer element
  // of `FeatureSkeleton` is none, so this wrapper provides it.
  project: () => (
    <div className="flex h-full flex-col pt-16">
      <BoardSkeleton />
    </div>
  ),
  workgroup: () => <MessageListSkeleton isGroup />,
}

export function FeatureSkeleton({ type }: { type: string }) {
  // Undefined for an unlisted type, though the record's type doesn't say so; the check below
  // relies on that.
  const Outline = SKELETONS[type]
  return (
    // What comes at once needs no placeholder.
    <div aria-hidden="true" data-testid="feature-skeleton" className="min-h-0 flex-1 animate-[fade-in_120ms_200ms_both]">
      {Outline ? <Outline /> : <EmptyScreen isBusy className="h-full" />}
    </div>
  )
}
