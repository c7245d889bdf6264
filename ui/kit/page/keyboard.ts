import { peerFromPath } from '../../../app/peers/routes'
import { topLayer } from '../hooks/layers'
import { heightAboveKeyboard, isTouch } from '../hooks/layout'
import { fieldsIn, isPressed, isWrittenIn, WAIT, wasKey } from './hands'

const KEPT = 100

/** The letter that a shortcut means. German keyboards have Z and Y the other way round; Persian ones have neither, and there the place counts. */
export const letterOf = ({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string =>
  (/^[a-z]$/i.test(key) ? key : code.replace('Key', '')).toLowerCase()

/** The first one inside that somebody could fill in now. */
export const firstField = (inside: Element): HTMLElement | undefined =>
  fieldsIn(inside).find((field) => canFocus(field) && !field.matches('[readonly]'))

/** What had the keyboard, newest last. Much of it is gone again, such as the entries of a menu. */
const places: WeakRef<HTMLElement>[] = []

function note(target: EventTarget | null): void {
  if (!(target instanceof HTMLElement)) return
  places.push(new WeakRef(target))
  if (places.length > KEPT) places.shift()
}

/** The keyboard of a touch screen makes the page lower. Not every browser then brings back into sight what one writes in. */
function keepFieldInSight(viewport: VisualViewport, signal: AbortSignal): void {
  let last = heightAboveKeyboard()
  const lowered = new ResizeObserver(() => {
    const field = document.activeElement
    if (isWrittenIn(field)) field!.scrollIntoView({ block: 'nearest' })
  })
  const onResize = () => {
    const isLower = heightAboveKeyboard() < last
    last = heightAboveKeyboard()
    lowered.disconnect()
    if (!isLower) return
    // What scrolls takes its new height when it is drawn next: on a slow phone that is long after.
    for (let around = document.activeElement?.parentElement; around; around = around.parentElement)
      if (getComputedStyle(around).overflowY !== 'visible') lowered.observe(around)
  }
  viewport.addEventListener('resize', onResize, { signal })
}

const canFocus = (element: HTMLElement) => element.isConnected && !element.matches(':disabled') && element.getClientRects().length > 0

/** Gives the keyboard to what had it last in front, when nothing has it now. Keys, Escape among them, would otherwise reach nobody. */
export function giveBack(): void {
  const focused = document.activeElement
  if (focused && focused !== document.body && !focused.matches(':disabled')) return
  const front = topLayer()?.dialog?.current
  const here = places.flatMap((place) => {
    const element = place.deref()
    return element && canFocus(element) && (!front || front.contains(element)) ? [element] : []
  })
  // A button that was only pressed, such as the cross of a dialog, has it by chance: whoever types on means the field.
  const last = (front && here.findLast((element) => isWrittenIn(element) || !isPressed(element))) || here.at(-1)
  // A field would bring up the keyboard of a touch screen.
  if (last && !isTouch()) last.focus({ preventScroll: true })
  else front?.focus()
}

/** A page that was never opened before is fetched first. */
const LOOKS = 20
/** Nobody has chosen anything in the list that a login leads to. */
let isFirst = true

/**
 * To be called when the page of another address is drawn. What somebody pressed there by keyboard may be gone with the last page: the
 * keyboard goes to the name of the new place, which screen readers say, and Tab goes on from there. Without a page beside it, it goes to
 * the list that somebody is back at.
 */
export function enterPage(): () => void {
  const places = ['main [aria-current=page]', 'main h1']
  if (!isFirst && !isTouch() && !peerFromPath(location.hash.slice(1))) places.push('aside [role=listbox]')
  isFirst = false
  let looks = 0
  let timer: ReturnType<typeof setTimeout>
  const look = () => {
    if (document.activeElement !== document.body || !wasKey() || topLayer()) return
    const place = places.map((one) => document.querySelector<HTMLElement>(one)).find(Boolean)
    if (!place) {
      if (++looks < LOOKS) timer = setTimeout(look, WAIT.look)
      return
    }
    if (place.tabIndex < 0) place.tabIndex = -1
    place.focus({ preventScroll: true })
  }
  timer = setTimeout(look, WAIT.look)
  return () => clearTimeout(timer)
}

export function followKeyboard(signal: AbortSignal): void {
  note(document.activeElement)
  document.addEventListener('focusin', ({ target }) => note(target), { signal })
  if (window.visualViewport) keepFieldInSight(window.visualViewport, signal)
}
