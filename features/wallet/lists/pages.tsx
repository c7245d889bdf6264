/*
 * Reads a list by offset and limit, joins its pages, drops repeated rows and draws what remains in
 * a virtual list. Reaching the end asks for the next page. While there are no rows, a screen tells
 * loading, offline, failed and empty apart.
 */
import { useInfiniteQuery } from '@tanstack/react-query'
import { type ReactNode, useMemo } from 'react'
import { useIntl } from 'react-intl'
import { useOnline } from '../../../app/account/online'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { Spinner } from '../../../ui/kit/components/Spinner'
import { VirtualList } from '../../../ui/kit/components/VirtualList'

/** A list of the service's, read page by page while it is scrolled. */
export function PagedList<Row>({
  queryKey,
  load,
  pageSize,
  keyOf,
  rowHeight,
  emptyText,
  failedTextId,
  children,
}: {
  /**
   * Must hold whatever `load` depends on, such as account and filter, or one list would show the
   * cached rows of another.
   */
  queryKey: readonly unknown[]
  load: (offset: number, limit: number) => Promise<readonly Row[]>
  pageSize: number
  /**
   * Of two rows with one key, the later content is shown in the earlier place.
   */
  keyOf: (row: Row) => string
  rowHeight: number
  emptyText: string
  failedTextId: string
  children: (row: Row) => ReactNode
}) {
  const intl = useIntl()
  const isOnline = useOnline()
  const { data, isPending, isError, isFetching, hasNextPage, fetchNextPage, refetch } = useInfiniteQuery({
    queryKey,
    queryFn: ({ pageParam }) => load(pageParam, pageSize),
    initialPageParam: 0,
    // With a page size of 20, two full pages lead to offset 40, and a page of 13 ends the list.
    // The offset counts rows as delivered, before repeats are dropped.
    getNextPageParam: (last, pages) => (last.length < pageSize ? undefined : pages.length * pageSize),
    staleTime: 0,
  })
  // A new row at the top moves the others into the next page: each is shown once.
  const rows = useMemo(() => [...new Map(data?.pages.flat().map((row) => [keyOf(row), row])).values()], [data, keyOf])
  if (rows.length === 0) {
    const isAway = isPending && !isOnline
    return (
      <EmptyScreen
        isBusy={isPending && isOnline}
        text={
          isAway
            ? intl.formatMessage({ id: 'common.offline' })
            : isPending
              ? undefined
              : isError
                ? intl.formatMessage({ id: failedTextId })
                : emptyText
        }
        action={isError && <Button onPress={() => void refetch()}>{intl.formatMessage({ id: 'button.retry' })}</Button>}
      />
    )
  }
  return (
    <VirtualList
      items={rows}
      keyOf={keyOf}
      rowHeight={rowHeight}
      onEndReached={() => {
        // The end can be reached again while a page is still being read; that must not start
        // another fetch.
        if (hasNextPage && !isFetching) void fetchNextPage()
      }}
      footer={
        hasNextPage && (
          <div className="flex h-14 items-center justify-center">
            <Spinner className="size-5 text-typo-secondary" />
          </div>
        )
      }
    >
      {children}
    </VirtualList>
  )
}
