import { type Layer, topLayer } from '../hooks/layers'
import { isWriting, lastInputAt, lastKey, lastPress, layerOf, WAIT } from './hands'

/** They take no letters. On a closed list they choose something. */
const BUTTONS = 'button:not([aria-haspopup=listbox]), a, [role=button], [type=checkbox], [type=radio]'
const isButton = (target: EventTarget | null) => target instanceof Element && target.matches(BUTTONS)

/** Letters at a button were meant for a field that somebody takes for open: the space or Enter behind them presses nothing. */
export function isEndOfWord({ key, target, timeStamp }: KeyboardEvent): boolean {
  const last = lastKey()?.event
  if (!last || (key !== ' ' && key !== 'Enter') || !isButton(target)) return false
  return last.key !== ' ' && isWriting(last) && isButton(last.target) && timeStamp - last.timeStamp < WAIT.word
}

const isOpen = (layer: Element): boolean => layer.isConnected && !layer.closest('[data-exiting]')

/** Whether what comes now is the second of a double one. Whoever has filled in something since then means it. */
const isSecond = (first: Event, { timeStamp }: Event) => timeStamp - first.timeStamp < WAIT.doublePress && lastInputAt() < first.timeStamp

/** The button that has opened a dialog gets the keyboard back when Enter closes that, and a second Enter would open the next one. */
export function isSecondEnter(event: KeyboardEvent): boolean {
  const last = lastKey()
  if (event.key !== 'Enter' || last?.event.key !== 'Enter') return false
  return last.layer !== null && !isOpen(last.layer) && isSecond(last.event, event)
}

/** Pixels by which a hand moves between two presses. */
const NEAR = 10

/** What somebody saw when he pressed last. */
let seen: { front: Layer | undefined; address: string } | null = null
let isSwallowing = false
let isRepeated = false
/** The first press of a double one met a button. */
let isOfButton = false

/** Whether the last press was the second of a double one, which leads nowhere else than the first. */
export const isPressRepeated = (): boolean => isRepeated

/**
 * When the first press of a double one has closed the menu or dialog that it met, or opened another, the second would reach what lies there
 * then, such as the answer to a question that nobody has read, or close it again. The same where it has led to another page, as from the
 * list of a phone to a conversation. It reaches nothing.
 */
export function isSecondPress(event: MouseEvent): boolean {
  const last = lastPress()
  const front = topLayer()
  // A list that was filtered says so behind its path.
  const address = location.hash.split('?')[0]!
  const before = seen
  isSwallowing = false
  isRepeated = last !== null && isNear(last.event, event) && isSecond(last.event, event)
  isOfButton = isRepeated && (isOfButton || (last!.event.target as Element).closest('button, [role=button]') !== null)
  if (last && before && isRepeated) {
    const layer = layerOf(event.target)
    const hasClosed = last.layer && !isOpen(last.layer)
    const hasOpened = (layer && layer !== last.layer) || front !== before.front
    // The way back is another matter: what is pressed in the same place after it is often meant.
    const hasEntered =
      address !== before.address && address.startsWith(before.address) && (last.event.target as Element).getClientRects().length === 0
    isSwallowing = Boolean(hasClosed || hasOpened || hasEntered)
  }
  if (!isSwallowing) seen = { front, address }
  return isSwallowing
}

const isNear = (one: MouseEvent, other: MouseEvent): boolean =>
  one.button === other.button && Math.abs(one.clientX - other.clientX) < NEAR && Math.abs(one.clientY - other.clientY) < NEAR

/** Firefox lets people mark words on a button: whoever ends that there doesn't press it. */
function isEndOfMarking(event: MouseEvent): boolean {
  const last = lastPress()
  const button = event.type === 'click' && (event.target as Element).closest(BUTTONS)
  const selection = getSelection()
  if (!button || !last || isNear(last.event, event) || !selection || selection.isCollapsed) return false
  return selection.containsNode(button, true)
}

/** What follows from such a press reaches nothing, either. */
export function followPresses(signal: AbortSignal): void {
  const swallow = (event: MouseEvent) => {
    // A click without a count was made by a key.
    if ((!isSwallowing && !isEndOfMarking(event)) || (event.type === 'click' && event.detail === 0)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (event.type === 'click') isSwallowing = false
  }
  for (const name of ['mousedown', 'pointerup', 'mouseup', 'click'] as const)
    window.addEventListener(name, swallow, { capture: true, signal })
  // Browsers would mark the word that stands beside the button, or in its place.
  window.addEventListener('mousedown', (event) => isOfButton && event.preventDefault(), { capture: true, signal })
}
