import { type RefObject, useEffect, useRef } from 'react'
import { isCovered } from './layers'

/**
 * Escape ends what the caller shows on the page itself; a dialog or menu above it closes first. `place`: what is shown stands in a dialog,
 * which stays open then.
 */
export function useEscape(end: () => void, place?: RefObject<HTMLElement | null>): void {
  const latest = useRef(end)
  latest.current = end
  useEffect(() => {
    // On the way down, since focused buttons keep their keys.
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || isCovered(place?.current ?? undefined)) return
      if (place) event.stopPropagation()
      latest.current()
    }
    addEventListener('keydown', onKey, true)
    return () => removeEventListener('keydown', onKey, true)
  }, [place])
}
