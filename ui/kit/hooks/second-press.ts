import { useRef } from 'react'
import { lastDoneAt, lastInputAt, WAIT } from '../page/hands'

/**
 * Tells the second press of a double one, for a button that goes on page by page and sends at the last: a habit must not send what nobody
 * has seen. Whoever has filled in something since then means the press.
 */
export function useSecondPress(): () => boolean {
  const last = useRef(Number.NEGATIVE_INFINITY)
  return () => {
    const at = lastDoneAt()
    // Not every device that presses buttons tells of more than the click.
    if (at !== last.current && at - last.current < WAIT.doublePress && lastInputAt() < last.current) return true
    last.current = at
    return false
  }
}
