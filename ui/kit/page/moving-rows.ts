// Rows move by themselves, as when a message comes. Whoever presses before anybody can have seen that means the row that was there.

import { layerOf, WAIT, whenSeen } from './hands'

interface Move {
  /** What holds the rows. */
  list: Element
  /** Where each of them was. */
  places: ReadonlyMap<Element, DOMRect>
  /** When the rows could first be seen at their new places. */
  seenAt: number
}
let moves: Move[] = []

/** The side bar or the page; null for menus and dialogs, where something may be chosen for both. */
const partOf = (target: EventTarget | null): Element | null => (target instanceof Element ? target.closest('aside, main') : null)

/** What somebody did last, until its effects can be seen. The rows that he moves himself can be pressed at once. */
let deed: { part: Element | null } | null = null
function noteDeed({ type, target }: Event): void {
  const last = { part: partOf(target) }
  deed = last
  // A search and what is dropped take a moment. Messages are written in other fields.
  const isSlow = type === 'drop' || (type === 'input' && (target as Element).matches('input'))
  whenSeen(() => deed === last && (deed = null), isSlow ? WAIT.word : 0)
}

/** Whether a dialog is still coming in, and all that it holds with it. */
const isComing = (list: Element): boolean =>
  document.getAnimations?.().some(({ playState, effect }) => playState === 'running' && (effect as KeyframeEffect).target?.contains(list))

/** To be called right before the rows of a list are drawn anew. */
export function noteRows(list: Element): void {
  if (deed && (!deed.part || deed.part.contains(list))) return
  const now = performance.now()
  moves = moves.filter(({ seenAt }) => now - seenAt < WAIT.look)
  // What wasn't drawn yet, nobody has seen.
  if (moves.some((move) => move.list === list && move.seenAt > now) || isComing(list)) return
  const places = new Map([...list.children].map((row) => [row, row.getBoundingClientRect()]))
  // As behind a conversation on a phone: whoever comes back to the list presses what is there.
  if (places.size > 0 && [...places.values()].every(({ width }) => width === 0)) return
  const move: Move = { list, places, seenAt: Number.POSITIVE_INFINITY }
  moves.push(move)
  whenSeen(() => (move.seenAt = performance.now()))
}

const holds = ({ left, right, top, bottom }: DOMRect, x: number, y: number) => x >= left && x < right && y >= top && y < bottom

/** What somebody saw where he presses: null where it is gone, undefined where he sees what is there. */
function meantBy({ target, timeStamp, clientX, clientY }: MouseEvent): Element | null | undefined {
  // Of several moves he has seen none: the first one counts.
  const move = moves.find(({ list, seenAt }) => timeStamp - seenAt < WAIT.look && list.contains(target as Element))
  if (!move) return undefined
  const [row, before] = [...move.places].find(([, place]) => holds(place, clientX, clientY)) ?? []
  if (!row || !before) return target === move.list ? undefined : null
  if (!row.isConnected) return null
  const { left, top } = row.getBoundingClientRect()
  if (left === before.left && top === before.top) return undefined
  const [x, y] = [clientX - before.left + left, clientY - before.top + top]
  const inSight = document.elementFromPoint?.(x, y)
  if (inSight && row.contains(inSight)) return inSight
  return [...row.querySelectorAll('*')].findLast((inner) => holds(inner.getBoundingClientRect(), x, y)) ?? row
}

let uncover: (() => void) | null = null

/** For a dialog that has come by itself: a press beside it, before anybody can have seen it, is for what it covers. `leave` takes it away. */
export function giveWay(leave: () => void): void {
  uncover = leave
  whenSeen(() => uncover === leave && (uncover = null), WAIT.doublePress)
}

function coveredAt({ target, clientX, clientY }: MouseEvent): Element | undefined {
  if (!uncover || layerOf(target)) return undefined
  uncover()
  uncover = null
  return document.elementsFromPoint(clientX, clientY).find((element) => !element.closest('.modal-layer'))
}

/** All that belongs to one press. */
const PRESS = [
  'pointerdown',
  'mousedown',
  'pointerup',
  'pointercancel',
  'mouseup',
  'click',
  'auxclick',
  'dblclick',
  'contextmenu',
  'dragstart',
] as const

/** Pixels by which a hand moves while it presses. Whoever goes further drags, or marks words. */
const NEAR = 10
/** Besides these nothing of a press is kept from the browser: words can be marked. */
const ACTS = ['click', 'auxclick', 'contextmenu', 'dragstart']

/** A press that comes too soon goes to what was there before, with all that follows from it: opening, holding, menus. */
export function followMovingRows(signal: AbortSignal): void {
  let began: MouseEvent
  let meant: Element | null | undefined
  let isLed = false
  const lead = (event: MouseEvent) => {
    // A click without a count was made by a key, or by the page itself.
    if (isLed || (event.type === 'click' && event.detail === 0)) return
    if (event.type === 'pointerdown') {
      began = event
      meant = coveredAt(event) ?? meantBy(event)
    }
    if (meant === undefined) return
    const isDrag = Math.hypot(event.clientX - began.clientX, event.clientY - began.clientY) > NEAR
    if (event.type === 'click' && isDrag) return
    event.stopImmediatePropagation()
    if (ACTS.includes(event.type)) event.preventDefault()
    if (event.type === 'click') meant?.closest<HTMLElement>('a, button, input, textarea, [tabindex]')?.focus({ preventScroll: true })
    isLed = true
    if (event.type !== 'dragstart') meant?.dispatchEvent(new (event.constructor as typeof MouseEvent)(event.type, event))
    isLed = false
  }
  for (const name of PRESS) window.addEventListener(name, lead, { capture: true, signal })
  // By keyboard there is no place to be mistaken.
  window.addEventListener('keydown', () => (meant = undefined), { capture: true, signal })
  // A finger that goes on to hold or swipe begins nothing.
  window.addEventListener('touchstart', (event) => meant !== undefined && event.stopImmediatePropagation(), {
    capture: true,
    passive: true,
    signal,
  })
  for (const name of ['input', 'drop', 'click', 'keydown', 'wheel', 'touchmove'])
    window.addEventListener(name, noteDeed, { capture: true, passive: true, signal })
  const forget = ({ target }: Event) => {
    moves = moves.filter(({ list, seenAt }) => seenAt === Number.POSITIVE_INFINITY || !(target as Node).contains(list))
  }
  // Whoever scrolls moves the rows himself. A list that keeps its place does so before that is seen.
  window.addEventListener('scroll', forget, { capture: true, passive: true, signal })
}
