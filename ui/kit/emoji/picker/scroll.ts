/** Farther than this it jumps; only the rest of the way is shown. */
const SHOWN_WAY = 100

let running = 0

/** Brings a place of a scroll area into view. A new call takes over from a running one. */
export function scrollToPlace(area: HTMLElement, place: number): void {
  cancelAnimationFrame(running)
  const end = Math.min(Math.max(0, place), area.scrollHeight - area.clientHeight)
  if (Math.abs(end - area.scrollTop) > SHOWN_WAY) area.scrollTop = end + (area.scrollTop < end ? -SHOWN_WAY : SHOWN_WAY)
  const start = area.scrollTop
  const way = end - start
  if (Math.abs(way) < 1 || matchMedia('(prefers-reduced-motion: reduce)').matches) {
    area.scrollTop = end
    return
  }
  const duration = 300 + (Math.abs(way) / 750) * 300
  const begun = performance.now()
  const step = () => {
    const part = Math.min(1, (performance.now() - begun) / duration)
    area.scrollTop = Math.round(start + way * (1 - (1 - part) ** 3.5))
    if (part < 1) running = requestAnimationFrame(step)
  }
  running = requestAnimationFrame(step)
}
