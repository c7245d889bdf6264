/*
 * Fills the space of the board with pulsing lanes of four blank cards each, as many lanes as the
 * current breakpoint asks for, and keeps them from screen readers because they say nothing.
 */
import { useBreakpoint } from '../../../ui/kit/hooks/layout'

/**
 * Lanes keep their width and the row hides what overflows, so six of them on a narrow laptop are
 * cut off at the edge and never wrap.
 */
const COLUMNS = { mobile: 1, tablet: 2, laptop: 6, desktop: 6, 'large-desktop': 6 } as const

/** Stands in the board's place until the project was read. */
export function ProjectBoardSkeleton() {
  const columns = COLUMNS[useBreakpoint()]
  return (
    <div className="flex min-h-0 flex-1 gap-3 overflow-hidden px-4 pt-1" aria-hidden="true">
      {Array.from({ length: columns }, (_, column) => (
        <div
          key={column}
          className="flex w-[min(350px,calc(100vw-3rem))] shrink-0 flex-col gap-2 rounded-2xl bg-background-backgroundLight p-2"
        >
          {Array.from({ length: 4 }, (_, card) => (
            <div
              key={card}
              className="flex animate-pulse flex-col gap-2.5 rounded-xl bg-background-backgroundPaper p-4 *:h-2.5 *:rounded-full *:bg-background-backgroundDark"
            >
              <span className="mb-1 w-2/3" />
              <span />
              <span />
              <span className="w-1/2" />
            </div>
          ))}
        </div>
      ))}
    </div>
  )
}
