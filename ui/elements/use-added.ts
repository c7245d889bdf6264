import { useEffect, useRef } from 'react'
import type { VirtualListHandle } from '../kit/components/VirtualList'

/** For a list in which new entries stand anywhere: whoever adds one sees it there, and doesn't add it again. */
export function useAdded(items: readonly { rid: string; isNew: boolean }[] | undefined) {
  const list = useRef<VirtualListHandle>(null)
  const known = useRef<ReadonlySet<string> | null>(null)
  useEffect(() => {
    if (!items) return
    const place = known.current ? items.findIndex(({ rid, isNew }) => isNew && !known.current!.has(rid)) : -1
    known.current = new Set(items.flatMap(({ rid, isNew }) => (isNew ? [rid] : [])))
    if (place >= 0) list.current?.reveal(place)
  }, [items])
  return list
}
