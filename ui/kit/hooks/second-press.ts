import { useRef } from 'react'
import { lastInputAt, WAIT } from '../page/hands'

/**
 * Tells the second press of a double one, for a button that goes on page by page and sends at the last: a habit must not send what nobody
 * has seen. Whoever has filled in something since then means the press.
 */
export function useSecondPress(): () => boolean {
  const last = useRef(Number.NEGATIVE_INFINITY)
  return () => {
    const now = performance.now()
    if (now - last.current < WAIT.doublePress && lastInputAt() < last.current) return true
    last.current = now
    return false
  }
}
