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

let last: { layer: Element; at: number; x: number; y: number } | null = null
let isSwallowing = false

/**
 * When the first press of a double one has closed the menu or dialog that it met, the second would reach what lies below, which nobody meant.
 * It reaches nothing.
 */
function takePress(event: MouseEvent): void {
  const { target, timeStamp: at, clientX: x, clientY: y } = event
  lastPress = performance.now()
  const isNear = last !== null && Math.abs(x - last.x) < NEAR && Math.abs(y - last.y) < NEAR
  // Whoever has filled in something since then means the press.
  isSwallowing = isNear && !isOpen(last!.layer) && at - last!.at < DOUBLE_PRESS && lastInput < last!.at
  if (isSwallowing) swallow(event)
  else {
    const layer = target instanceof Element ? target.closest(LAYERS) : null
    last = layer && { layer, at, x, y }
  }
}

function swallow(event: MouseEvent): void {
  // A click without a count was made by a key.
  if (!isSwallowing || (event.type === 'click' && event.detail === 0)) return
  event.preventDefault()
  event.stopImmediatePropagation()
  if (event.type === 'click') isSwallowing = false
}

let lastEnter: { layer: Element; at: number } | null = null

/** The same for Enter: the button that has opened a dialog gets the keyboard back, and would open the next one. */
function takeEnter(event: KeyboardEvent): void {
  const { target, timeStamp: at } = event
  if (lastEnter && !isOpen(lastEnter.layer) && at - lastEnter.at < DOUBLE_PRESS && lastInput < lastEnter.at) {
    event.preventDefault()
    event.stopImmediatePropagation()
    return
  }
  const layer = target instanceof Element ? target.closest(LAYERS) : null
  lastEnter = layer && { layer, at }
}

export function followPresses(signal: AbortSignal): void {
  const options = { capture: true, signal }
  window.addEventListener('input', () => (lastInput = performance.now()), options)
  const onKey = (event: KeyboardEvent) => {
    const { key, target } = event
    if (key === 'Enter' || (key === ' ' && !isWrittenIn(target as Element))) lastPress = performance.now()
    if (key === 'Enter') takeEnter(event)
  }
  window.addEventListener('keydown', onKey, options)
  window.addEventListener('pointerdown', takePress, options)
  for (const name of PRESS_EVENTS) window.addEventListener(name, swallow, options)
}
