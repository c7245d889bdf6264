import { useEffect } from 'react'
import { matchesMedia } from './layout'

const KEPT = 100
/** A closing dialog or menu first tries to give the focus back by itself. */
const SETTLED = 60

/** What had the keyboard, newest last. Much of it is gone again, such as the entries of a menu. */
const places: WeakRef<HTMLElement>[] = []

globalThis.document?.addEventListener('focusin', ({ target }) => {
  if (!(target instanceof HTMLElement)) return
  places.push(new WeakRef(target))
  if (places.length > KEPT) places.shift()
})

const canFocus = (element: HTMLElement) => element.isConnected && !element.matches(':disabled') && element.getClientRects().length > 0

/**
 * Once the caller is gone, the keyboard goes back to where it was, also when the button that opened it has vanished: keys,
 * Escape among them, would otherwise reach nobody.
 */
export function useKeyboardReturn(): void {
  useEffect(
    () => () => {
      setTimeout(() => {
        const focused = document.activeElement
        if (focused !== document.body && !focused?.matches(':disabled')) return
        const front = [...document.querySelectorAll('.modal-layer')].at(-1)
        const last = places.findLast((place) => {
          const element = place.deref()
          return element && canFocus(element) && (!front || front.contains(element))
        })
        // A field would bring up the keyboard of a touch screen.
        if (last && !matchesMedia('(pointer: coarse)')) last.deref()?.focus({ preventScroll: true })
        else front?.querySelector<HTMLElement>('[role=dialog]')?.focus()
      }, SETTLED)
    },
    [],
  )
}
