/*
 * Tells a swipe, a long press and a scroll apart for the row inside. The start of a touch notes
 * its origin and starts the hold timer, moves decide once which gesture it is, and the end answers
 * or springs back. The offset lives in a ref and goes straight to the element's style, so the
 * component renders again only when isFar flips.
 */
import { type ReactNode, type TouchEvent, useRef, useState } from 'react'
import { ReplyIcon } from '../../kit/icons'

const FURTHEST = -60
const FAR_ENOUGH = -35
const HOLD = 500

/** A swipe to the left answers, a long press selects. What moves up or down is a scroll and stays one. */
export function Swipe({ onReply, onHold, children }: { onReply: () => void; onHold: () => void; children: ReactNode }) {
  const element = useRef<HTMLDivElement>(null)
  const start = useRef<{ x: number; y: number; isSwipe: boolean } | null>(null)
  const hold = useRef<ReturnType<typeof setTimeout>>(undefined)
  const began = useRef(0)
  const at = useRef(0)
  const wasHeld = useRef(false)
  const [isFar, setFar] = useState(false)

  const move = (x: number, transition = '') => {
    at.current = x
    setFar(x <= FAR_ENOUGH)
    if (!element.current) return
    element.current.style.transition = transition
    element.current.style.transform = x === 0 ? '' : `translateX(${x}px)`
  }
  const begin = ({ touches, timeStamp }: TouchEvent) => {
    const touch = touches[0]
    began.current = timeStamp
    // A second finger ends the gesture: without a start, no timer is set and moves are ignored.
    start.current = touch && touches.length === 1 ? { x: touch.clientX, y: touch.clientY, isSwipe: false } : null
    wasHeld.current = false
    clearTimeout(hold.current)
    if (start.current)
      hold.current = setTimeout(() => {
        // After a hold, further moves must not drag the row.
        start.current = null
        wasHeld.current = true
        onHold()
      }, HOLD)
  }
  const follow = ({ touches }: TouchEvent) => {
    const touch = touches[0]
    if (!touch || !start.current) return
    const x = touch.clientX - start.current.x
    const y = touch.clientY - start.current.y
    if (Math.hypot(x, y) > 8) clearTimeout(hold.current)
    if (!start.current.isSwipe) {
      // Height is checked first: 12 px left and 11 down is a scroll, 12 left and 4 down a swipe.
      // Until either limit is passed, the next move decides.
      if (Math.abs(y) > 10) start.current = null
      else if (x < -10) start.current.isSwipe = true
      return
    }
    // Kept between -60 and 0: 80 px to the left gives -60, and going right of the origin gives 0.
    move(Math.max(FURTHEST, Math.min(0, x)))
  }
  const end = (event: TouchEvent) => {
    // A busy page may hear only after that time that the finger went up at once.
    if (wasHeld.current && event.timeStamp - began.current < HOLD) {
      // The second onHold takes back the first, so it has to be a toggle. With the flag cleared,
      // the tap still becomes a click.
      wasHeld.current = false
      onHold()
    }
    // The finger that goes up after a long press is no click.
    if (wasHeld.current && event.cancelable) event.preventDefault()
    clearTimeout(hold.current)
    start.current = null
    // Read before move(0) resets the offset, or no swipe would answer.
    const isReply = at.current <= FAR_ENOUGH
    if (at.current !== 0) move(0, 'transform 200ms cubic-bezier(0.2, 0, 0, 1)')
    if (isReply) onReply()
  }
  return (
    <div className="relative touch-pan-y" onTouchStart={begin} onTouchMove={follow} onTouchEnd={end} onTouchCancel={end}>
      <span
        aria-hidden="true"
        className={`absolute right-3 top-1/2 flex size-8 -translate-y-1/2 items-center justify-center rounded-full bg-black/30 transition-transform duration-150 [--icon-color:#fff] ${isFar ? 'scale-100' : 'scale-0'}`}
      >
        <ReplyIcon className="w-5" />
      </span>
      <div ref={element}>{children}</div>
    </div>
  )
}
