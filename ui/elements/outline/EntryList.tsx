import type { ReactNode } from 'react'
import { VirtualList } from '../../kit/components/VirtualList'
import { CARD_HEIGHT } from './EntryCard'
import type { Entry } from './entries'

/** The cards of an outline, however many; only those in sight are drawn. */
export const EntryList = ({
  entries,
  header,
  children,
  testId,
}: {
  entries: readonly Entry[]
  header?: ReactNode
  children: (entry: Entry) => ReactNode
  testId?: string
}) => (
  <VirtualList
    items={entries}
    keyOf={(entry) => entry.rid}
    rowHeight={CARD_HEIGHT}
    header={header ?? <div className="h-4" />}
    // Room for the button that floats above the end.
    footer={<div className="h-20" />}
    className="h-full bg-background-backgroundLight"
    {...(testId && { testId })}
  >
    {(entry) => <div className="px-3 tablet:px-5">{children(entry)}</div>}
  </VirtualList>
)
