import { topLayer } from '../hooks/layers'

const LINE = 40
const END = 1e7
/** How far a key scrolls something so high. */
const STEPS: Record<string, (height: number) => number> = {
  ArrowDown: () => LINE,
  ArrowUp: () => -LINE,
  PageDown: (height) => height * 0.9,
  PageUp: (height) => height * -0.9,
  End: () => END,
  Home: () => -END,
}

/** They have no use for these keys: fields, players and sliders do. */
const LEAVE_KEYS = 'body, [role=dialog], [role=alertdialog], [role=button], button, a, [tabindex="-1"]'

const canScroll = (element: Element): boolean =>
  element.scrollHeight > element.clientHeight + 1 && /auto|scroll/.test(getComputedStyle(element).overflowY)

function isInScroller(element: Element | null, front: Element): boolean {
  for (let one = element; one && one !== front.parentElement; one = one.parentElement) if (canScroll(one)) return true
  return false
}

/** What one reads there: the largest thing that scrolls. */
function scrollerIn(front: Element): Element | undefined {
  const area = (element: Element) => element.clientWidth * element.clientHeight
  return [...front.querySelectorAll('*')].filter(canScroll).sort((one, other) => area(other) - area(one))[0]
}

/**
 * Browsers scroll what is around the focus. Text alone takes none: in a long post it is on the dialog or on a button below, and no key would
 * move anything.
 */
export function followScrolling(signal: AbortSignal): void {
  const scroll = (event: KeyboardEvent) => {
    const { key, target, shiftKey } = event
    if (event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return
    if (!(target instanceof Element) || !target.matches(LEAVE_KEYS)) return
    const isButton = target.matches('button, [role=button]')
    const step = STEPS[key === ' ' && !isButton ? (shiftKey ? 'PageUp' : 'PageDown') : key]
    if (!step) return
    const front = topLayer()?.dialog?.current ?? document.body
    if (isInScroller(target, front)) return
    const scroller = scrollerIn(front)
    if (!scroller) return
    scroller.scrollBy({ top: step(scroller.clientHeight) })
    event.preventDefault()
  }
  // After all others, who may have a use for the key.
  window.addEventListener('keydown', scroll, { signal })
}
