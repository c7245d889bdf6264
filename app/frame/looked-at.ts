/** The person has gone to another window. This one may stay in view beside it: what arrives here then is announced, and not yet read. */
let isLeft = false

// Without a page, as in tests, nobody leaves.
globalThis.addEventListener?.('blur', () => (isLeft = true))
globalThis.addEventListener?.('focus', () => (isLeft = false))
// Some phones don't tell that a page has the keyboard again.
globalThis.addEventListener?.('pointerdown', () => (isLeft = false), true)

export const isLookedAt = (): boolean => document.visibilityState !== 'hidden' && !(isLeft && !document.hasFocus())

/** Runs each time somebody may have come back to the page, or left it. */
export function onLook(run: () => void): () => void {
  document.addEventListener('visibilitychange', run)
  window.addEventListener('focus', run)
  return () => {
    document.removeEventListener('visibilitychange', run)
    window.removeEventListener('focus', run)
  }
}
