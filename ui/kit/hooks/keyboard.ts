import { useEffect } from 'react'
import { matchesMedia } from './layout'

const KEPT = 100
const SETTLED = 60
const WRITTEN_IN = 'textarea, [contenteditable=true], input:not([type=checkbox], [type=radio], [type=range], [type=file])'

/** What had the keyboard, newest last. Much of it is gone again, such as the entries of a menu. */
const places: WeakRef<HTMLElement>[] = []

globalThis.document?.addEventListener('focusin', ({ target }) => {
  if (!(target instanceof HTMLElement)) return
  places.push(new WeakRef(target))
  if (places.length > KEPT) places.shift()
})

/** The height of the window above an on-screen keyboard; enlarging the page by two fingers doesn't change it. */
const heightOf = ({ height, scale }: VisualViewport) => Math.round(height * scale)
const viewport = globalThis.visualViewport
let lastHeight = viewport ? heightOf(viewport) : 0

// The keyboard of a touch screen makes the page lower. Not every browser then brings back into sight what one writes in.
viewport?.addEventListener('resize', () => {
  const isLower = heightOf(viewport) < lastHeight
  lastHeight = heightOf(viewport)
  if (!isLower) return
  // Dialogs take their new height a little later.
  setTimeout(() => {
    const field = document.activeElement
    if (field?.matches(WRITTEN_IN)) field.scrollIntoView({ block: 'nearest' })
  }, SETTLED)
})

const canFocus = (element: HTMLElement) => element.isConnected && !element.matches(':disabled') && element.getClientRects().length > 0

/** Gives the keyboard to what had it last in front, when nothing has it now. Keys, Escape among them, would otherwise reach nobody. */
function giveBack(): void {
  const focused = document.activeElement
  if (focused && focused !== document.body && !focused.matches(':disabled')) return
  const front = [...document.querySelectorAll('.modal-layer')].at(-1)
  const last = places.findLast((place) => {
    const element = place.deref()
    return element && canFocus(element) && (!front || front.contains(element))
  })
  // A field would bring up the keyboard of a touch screen.
  if (last && !matchesMedia('(pointer: coarse)')) last.deref()?.focus({ preventScroll: true })
  else front?.querySelector<HTMLElement>('[role=dialog]')?.focus()
}

/**
 * Once the caller is gone, the keyboard goes back to where it was, also when the button that opened it has vanished. At once, for
 * somebody who types on; and again when everything has settled, since a menu that closes may take it away once more.
 */
export function useKeyboardReturn(): void {
  useEffect(
    () => () => {
      queueMicrotask(giveBack)
      setTimeout(giveBack, SETTLED)
    },
    [],
  )
}
