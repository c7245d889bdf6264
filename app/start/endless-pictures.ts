/** More than any camera's photo has that is sent to be looked at in a conversation. */
const MOST_PIXELS = 50_000_000

/**
 * A few kilobytes can hold any number of pixels, and each takes four bytes once it is drawn: a dozen such faces in the list fill the
 * memory. So a small picture of that kind counts as one that can't be had. Whoever opens it large has asked for it.
 */
export function refuseEndlessPictures(): void {
  // What is loaded is drawn only after this was asked.
  const check = ({ target: image }: Event) => {
    if (!(image instanceof HTMLImageElement) || image.src.startsWith('blob:')) return
    const isLarge = 4 * image.clientWidth * image.clientHeight > window.innerWidth * window.innerHeight
    if (isLarge || image.naturalWidth * image.naturalHeight <= MOST_PIXELS) return
    image.removeAttribute('src')
    image.dispatchEvent(new Event('error'))
  }
  document.addEventListener('load', check, true)
}
