import { useEffect } from 'react'

/** Until somebody has typed or pressed on: only the last of several is news. */
const SETTLED = 500
const GONE = 5000

let region: HTMLElement | undefined
let timer: ReturnType<typeof setTimeout> | undefined

/** Has a screen reader say what only eyes would notice. One region for all: one that comes with its text is often not spoken. */
function say(text: string): void {
  if (!region) {
    region = document.createElement('div')
    region.role = 'status'
    region.className = 'sr-only'
    // An open dialog hides all other things around it.
    region.dataset.liveAnnouncer = 'true'
    document.body.append(region)
  }
  clearTimeout(timer)
  region.textContent = ''
  timer = setTimeout(() => {
    region!.textContent = text
    // Who reads on through the page later would find it there, as if it still held.
    timer = setTimeout(() => (region!.textContent = ''), GONE)
  }, SETTLED)
}

/** Says a text whenever it changes. */
export function useHeard(text: string | null | undefined | false): void {
  useEffect(() => {
    if (text) say(text)
  }, [text])
}

/** A line that is also said when it appears, such as that nothing was found. */
export function Heard({ children }: { children: string }) {
  useHeard(children)
  return children
}
