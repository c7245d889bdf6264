import { useEffect, useRef } from 'react'
import type { VirtualListHandle } from '../kit/components/VirtualList'

/** For a list whose new entries come last: whoever adds one sees it, and doesn't add it again. */
export function useAdded(items: readonly { rid: string; isNew: boolean }[] | undefined) {
  const list = useRef<VirtualListHandle>(null)
  const place = items?.findLastIndex(({ isNew }) => isNew) ?? -1
  const added = items?.[place]?.rid
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each, wherever it stands later
  useEffect(() => {
    if (added) list.current?.reveal(place)
  }, [added])
  return list
}
