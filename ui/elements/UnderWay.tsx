import type { ReactNode } from 'react'
import { useIsPending } from '../../app/bridge/pending'
import { cx } from '../kit/components/cx'
import { Spinner } from '../kit/components/Spinner'

/** A ring at an item until the service has it, or has what was changed in it; otherwise what else stands there. */
export function UnderWay({
  item,
  className,
  children,
}: {
  item: { rid: string; isNew: boolean }
  className?: string
  children?: ReactNode
}) {
  const isPending = useIsPending(item.rid) || item.isNew
  if (!isPending) return children
  return (
    <span aria-busy="true" className="inline-flex" data-testid="under-way">
      <Spinner className={cx('size-4', className)} />
    </span>
  )
}
