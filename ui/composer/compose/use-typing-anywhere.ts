import { type RefObject, useEffect } from 'react'
import type { UiPeer } from '../../../app/peers/peer'
import { peerFromPath } from '../../../app/peers/routes'
import { isCovered } from '../../kit/hooks/layers'
import { isDialogExpected, takers } from '../../kit/page/early-keys'
import { isPressed, isWriting, WAIT } from '../../kit/page/hands'
import { letterOf } from '../../kit/page/keyboard'

/** Keys mean something there, and letters to the first of them only. */
const HAS_KEYS = 'textarea, input, select, [contenteditable=true], [aria-haspopup=listbox], video, audio'
const NOT_WRITTEN_IN = 'video, audio, [type=checkbox], [type=radio], [type=range]'

const isPasting = (event: KeyboardEvent): boolean => letterOf(event) === 'v' && (event.ctrlKey || event.metaKey)

/**
 * Whatever was pressed or closed before, what is typed goes to the field, and so does Enter behind it. On a computer the field takes the
 * keyboard back by itself, since letters that are put together from several keys come whole only to who has it from the first on.
 */
export function useTypingAnywhere(field: RefObject<HTMLTextAreaElement | null>, { key }: UiPeer, isTouch: boolean): void {
  useEffect(() => {
    const end = new AbortController()
    const listen = <Name extends keyof DocumentEventMap>(name: Name, run: (event: DocumentEventMap[Name]) => void) =>
      document.addEventListener(name, run, { capture: true, signal: end.signal })
    const isFree = () => {
      const element = field.current
      if (!element || element.getClientRects().length === 0 || isCovered(element) || isDialogExpected()) return false
      // The next conversation may be in the address already, and on the screen a moment later.
      const next = peerFromPath(location.hash.slice(1))
      return !next || next.key === key || element.closest('[role=dialog]') !== null
    }
    const take = () => (isFree() ? field.current : null)
    takers.add(take)
    end.signal.addEventListener('abort', () => takers.delete(take))

    listen('keydown', (event) => {
      const { target, repeat } = event
      const element = field.current
      if (!element || target === element || !(target instanceof Element)) return
      const isEnter = event.key === 'Enter'
      if (!isEnter && !isWriting(event) && !isPasting(event)) return
      // Held down, it was for what has just closed.
      if (repeat || !isFree()) return
      const acts = isEnter || event.key === ' '
      if (acts && target !== document.body && !isPressed(target)) return
      const own = target.closest(HAS_KEYS)
      if (own && !own.closest('[data-exiting]') && (acts || !own.matches(NOT_WRITTEN_IN))) return
      element.focus({ preventScroll: true })
      event.stopPropagation()
      if (!element.dispatchEvent(new KeyboardEvent('keydown', event))) event.preventDefault()
    })
    if (isTouch) return () => end.abort()

    let isHeld = false
    let due: ReturnType<typeof setTimeout>
    /** What had the keyboard last. A menu gives it back a moment after it has closed. */
    let last: Element | null = null
    const settle = (hasCopied: boolean) => {
      const element = field.current
      if (isHeld || !element || document.activeElement === element || !document.hasFocus() || !isFree()) return
      const now = document.activeElement === document.body ? last : document.activeElement
      // In a dialog other things are worked with, too.
      const around = element.closest('[role=dialog]') && element.closest('footer')?.parentElement
      if (now?.isConnected && now !== element && (!isPressed(now) || now.closest(HAS_KEYS) || (around && !around.contains(now)))) return
      // What is marked stays marked until it is copied.
      if (!hasCopied && getSelection()?.isCollapsed === false) return
      element.focus({ preventScroll: true })
    }
    const settleSoon = ({ type, target }: Event) => {
      if (type === 'focusin' && target instanceof Element && isFree()) last = target
      clearTimeout(due)
      due = setTimeout(settle, WAIT.settled, type === 'copy')
    }
    listen('pointerdown', () => (isHeld = true))
    for (const name of ['pointerup', 'pointercancel', 'dragend'] as const)
      listen(name, (event) => {
        isHeld = false
        settleSoon(event)
      })
    for (const name of ['focusin', 'focusout', 'copy'] as const) listen(name, settleSoon)
    return () => {
      end.abort()
      clearTimeout(due)
    }
  }, [field, key, isTouch])
}
