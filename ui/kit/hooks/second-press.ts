import { useRef } from 'react'

/** As long as a double press takes. */
const DOUBLE_PRESS = 400

let lastInput = 0
globalThis.window?.addEventListener('input', () => (lastInput = performance.now()), true)

/**
 * Tells the second press of a double one, for a button that goes on page by page and sends at the last: a habit must not send what nobody
 * has seen. Whoever has filled in something since then means the press.
 */
export function useSecondPress(): () => boolean {
  const last = useRef(Number.NEGATIVE_INFINITY)
  return () => {
    const now = performance.now()
    if (now - last.current < DOUBLE_PRESS && lastInput < last.current) return true
    last.current = now
    return false
  }
}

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

globalThis.window?.addEventListener('pointerdown', takePress, true)
for (const name of PRESS_EVENTS) globalThis.window?.addEventListener(name, swallow, true)
