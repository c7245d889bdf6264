import { topLayer } from '../hooks/layers'
import { isWrittenIn } from './keyboard'

/** As long as a double press takes. */
export const DOUBLE_PRESS = 400

let lastInput = 0
/** When somebody filled in something last, by the page's clock. */
export const lastInputAt = (): number => lastInput

/** Between two words. */
const PAUSE = 1000
let lastPress = 0
/** Whether somebody is in the middle of writing. Enter ends that, as a press does. */
export const isTyping = (): boolean => lastInput > lastPress && performance.now() - lastInput < PAUSE
/** Whether what happens now may well follow from a press. */
export const hasJustPressed = (): boolean => performance.now() - lastPress < PAUSE

const LAYERS = '[role=menu],[role=dialog],[role=listbox]'
const PRESS_EVENTS = ['mousedown', 'pointerup', 'mouseup', 'click'] as const
/** Pixels by which a hand moves between two presses. */
const NEAR = 10

const isOpen = (layer: Element): boolean => layer.isConnected && !layer.closest('[data-exiting]')

interface Press {
  /** Null on the page itself. */
  layer: Element | null
  at: number
}
const layerOf = (target: EventTarget | null) => (target instanceof Element ? target.closest(LAYERS) : null)
/** Whether a press that comes now is the second of a double one. Whoever has filled in something since then means it. */
const isSecond = (first: Press, now: number) => now - first.at < DOUBLE_PRESS && lastInput < first.at

let last: (Press & Pick<MouseEvent, 'clientX' | 'clientY' | 'button' | 'target'> & { front: unknown; address: string }) | null = null
let isSwallowing = false

/**
 * When the first press of a double one has closed the menu or dialog that it met, or opened another, the second would reach what lies there
 * then, such as the answer to a question that nobody has read, or close it again. The same where it has led to another page, as from the
 * list of a phone to a conversation. It reaches nothing.
 */
function takePress(event: MouseEvent): void {
  const { target, timeStamp: at, clientX, clientY, button } = event
  lastPress = performance.now()
  lastEnter = null
  const layer = layerOf(target)
  const isNear =
    last?.button === button && Math.abs(clientX - last.clientX) < NEAR && Math.abs(clientY - last.clientY) < NEAR && isSecond(last, at)
  const hasClosed = last?.layer && !isOpen(last.layer)
  const front = topLayer()
  const hasOpened = (layer && layer !== last?.layer) || front !== last?.front
  // A list that was filtered says so behind its path.
  const address = location.hash.split('?')[0]!
  // The way back is another matter: what is pressed in the same place after it is often meant.
  const hasEntered =
    last && address !== last.address && address.startsWith(last.address) && (last.target as Element).getClientRects().length === 0
  isSwallowing = isNear && Boolean(hasClosed || hasOpened || hasEntered)
  if (isSwallowing) swallow(event)
  else last = { layer, at, clientX, clientY, button, target, front, address }
}

function swallow(event: MouseEvent): void {
  // A click without a count was made by a key.
  if (!isSwallowing || (event.type === 'click' && event.detail === 0)) return
  event.preventDefault()
  event.stopImmediatePropagation()
  if (event.type === 'click') isSwallowing = false
}

let lastEnter: Press | null = null

/** The same for Enter: the button that has opened a dialog gets the keyboard back, and would open the next one. */
function takeEnter(event: KeyboardEvent): void {
  const { target, timeStamp: at } = event
  if (lastEnter?.layer && !isOpen(lastEnter.layer) && isSecond(lastEnter, at)) {
    event.preventDefault()
    event.stopImmediatePropagation()
  } else {
    lastEnter = { layer: layerOf(target), at }
  }
}

export function followPresses(signal: AbortSignal): void {
  const options = { capture: true, signal }
  window.addEventListener('input', () => (lastInput = performance.now()), options)
  const onKey = (event: KeyboardEvent) => {
    const { key, target } = event
    if (key === 'Enter' || (key === ' ' && !isWrittenIn(target as Element))) lastPress = performance.now()
    if (key === 'Enter') takeEnter(event)
    // Whoever has done something else since then means the next one.
    else lastEnter = null
  }
  window.addEventListener('keydown', onKey, options)
  window.addEventListener('pointerdown', takePress, options)
  for (const name of PRESS_EVENTS) window.addEventListener(name, swallow, options)
}
