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
  layer: Element
  at: number
}
const layerOf = (target: EventTarget | null) => (target instanceof Element ? target.closest(LAYERS) : null)
/** Whether a press that comes now is the second of a double one, whose first has closed what it met. Whoever has filled in something since then means it. */
const hasClosed = (first: Press, now: number) => !isOpen(first.layer) && now - first.at < DOUBLE_PRESS && lastInput < first.at

let last: (Press & { x: number; y: number }) | null = null
let isSwallowing = false

/** The second press would reach what lies below the menu or dialog that the first has closed, which nobody meant. It reaches nothing. */
function takePress(event: MouseEvent): void {
  const { target, timeStamp: at, clientX: x, clientY: y } = event
  lastPress = performance.now()
  lastEnter = null
  const isNear = last !== null && Math.abs(x - last.x) < NEAR && Math.abs(y - last.y) < NEAR
  isSwallowing = isNear && hasClosed(last!, at)
  if (isSwallowing) swallow(event)
  else {
    const layer = layerOf(target)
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

let lastEnter: Press | null = null

/** The same for Enter: the button that has opened a dialog gets the keyboard back, and would open the next one. */
function takeEnter(event: KeyboardEvent): void {
  const { target, timeStamp: at } = event
  if (lastEnter && hasClosed(lastEnter, at)) {
    event.preventDefault()
    event.stopImmediatePropagation()
  } else {
    const layer = layerOf(target)
    lastEnter = layer && { layer, at }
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
