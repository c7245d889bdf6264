import { useEffect, useRef } from 'react'
import { isCovered } from './layers'

/** Escape ends what the caller shows on the page itself; a dialog or menu above it closes first. */
export function useEscape(end: () => void): void {
  const latest = useRef(end)
  latest.current = end
  useEffect(() => {
    // On the way down, since focused buttons keep their keys.
    const onKey = ({ key }: KeyboardEvent) => {
      if (key === 'Escape' && !isCovered()) latest.current()
    }
    addEventListener('keydown', onKey, true)
    return () => removeEventListener('keydown', onKey, true)
  }, [])
}
