import { ACTIVITY, IDLE_AFTER } from '../../api/idle'

/** The person has gone to another window. This one may stay in view beside it: what arrives here then is announced, and not yet read. */
let isLeft = false

// Without a page, as in tests, nobody leaves.
globalThis.addEventListener?.('blur', () => (isLeft = true))
globalThis.addEventListener?.('focus', () => (isLeft = false))
// Some phones don't tell that a page has the keyboard again.
globalThis.addEventListener?.('pointerdown', () => (isLeft = false), true)

let touchedAt = performance.now()
const waiting = new Set<() => void>()

/**
 * Whether anybody is at this device. A computer that was left on must not read for him what comes: on his phone it would be neither new nor
 * announced.
 */
export const isAttended = (): boolean => performance.now() - touchedAt < IDLE_AFTER

function noteActivity(): void {
  const wasAttended = isAttended()
  touchedAt = performance.now()
  if (!wasAttended) for (const run of [...waiting]) run()
}
for (const name of ['focus', ...ACTIVITY]) globalThis.addEventListener?.(name, noteActivity, { passive: true })
globalThis.document?.addEventListener('visibilitychange', noteActivity)

export const isLookedAt = (): boolean => document.visibilityState !== 'hidden' && isAttended() && !(isLeft && !document.hasFocus())

let isCovered: (part?: Element) => boolean = () => false

/** Registers what tells whether a dialog lies over a part of the page, or over the page of the open group. */
export const coverWith = (check: typeof isCovered): void => {
  isCovered = check
}

/** Whether somebody can read what stands there: behind a dialog nobody does. */
export const isInSight = (part?: Element): boolean => isLookedAt() && !isCovered(part)

/** The same for those who wait until something is in sight. When a dialog closes, the keyboard comes back to the page. */
export function onSight(run: () => void): () => void {
  const end = onLook(run)
  for (const name of ['focusin', 'click']) document.addEventListener(name, run)
  return () => {
    end()
    for (const name of ['focusin', 'click']) document.removeEventListener(name, run)
  }
}

/** Runs each time somebody may have come back to the page, or left it. */
export function onLook(run: () => void): () => void {
  document.addEventListener('visibilitychange', run)
  window.addEventListener('focus', run)
  waiting.add(run)
  return () => {
    waiting.delete(run)
    document.removeEventListener('visibilitychange', run)
    window.removeEventListener('focus', run)
  }
}
