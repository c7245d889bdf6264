// What somebody reads stays where it is when something comes or goes above it. Safari leaves that to the page.

/** So long an element has rested before it counts as read, in ms. */
const REST = 100

/** Rows at places of their own are sorted anew: whoever reads on would go along with one of them. */
const UNFIT = new Set(['sticky', 'fixed', 'absolute'])

interface Place {
  /** The first thing in sight, and how far below the upper edge it begins. */
  row: Element
  top: number
  scrolled: number
}

const topIn = (box: Element, row: Element) => row.getBoundingClientRect().top - box.getBoundingClientRect().top

function placeIn(box: Element): Place | null {
  const isInSight = (row: Element) => {
    const { bottom, height } = row.getBoundingClientRect()
    return height > 0 && bottom > box.getBoundingClientRect().top && !UNFIT.has(getComputedStyle(row).position)
  }
  let row = box
  do {
    const next = [...row.children].find(isInSight)
    if (!next) break
    row = next
  } while (topIn(box, row) < 0)
  return row === box || box.scrollTop <= 0 ? null : { row, top: topIn(box, row), scrolled: box.scrollTop }
}

export function keepReadingPlace(signal: AbortSignal): void {
  if (globalThis.CSS?.supports?.('overflow-anchor', 'auto') !== false) return
  const places = new Map<Element, Place>()
  const timers = new Map<Element, ReturnType<typeof setTimeout>>()
  const note = (box: Element) => {
    timers.delete(box)
    const place = box.isConnected && placeIn(box)
    if (place) places.set(box, place)
    else places.delete(box)
  }
  window.addEventListener(
    'scroll',
    ({ target }) => {
      // A conversation knows its place by itself.
      if (!(target instanceof Element) || target.matches('[class*="overflow-anchor:none"]')) return
      clearTimeout(timers.get(target))
      timers.set(target, setTimeout(note, REST, target))
    },
    { capture: true, passive: true, signal },
  )
  const observer = new MutationObserver((changes) => {
    for (const [box, place] of places) {
      const isMoved = changes.some(({ removedNodes }) => [...removedNodes].some((node) => node.contains(place.row)))
      if (isMoved || !box.isConnected) note(box)
      // Otherwise somebody has just scrolled, or the program has.
      else if (box.scrollTop === place.scrolled) {
        box.scrollTop += topIn(box, place.row) - place.top
        place.scrolled = box.scrollTop
      }
    }
  })
  observer.observe(document.body, { childList: true, subtree: true })
  signal.addEventListener('abort', () => observer.disconnect())
}
