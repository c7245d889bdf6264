// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { refuseEndlessPictures } from './endless-pictures'

test('a small picture of endless pixels counts as one that can not be had; one that somebody opens is shown', () => {
  refuseEndlessPictures()
  const load = (pixels: number, shown: number) => {
    const image = document.body.appendChild(new Image())
    image.src = 'https://example.com/a.png'
    // jsdom neither decodes nor lays out images, so the sizes are set on the element itself.
    for (const [name, value] of Object.entries({ naturalWidth: pixels, naturalHeight: pixels, clientWidth: shown, clientHeight: shown }))
      Object.defineProperty(image, name, { value })
    const failed = vi.fn()
    image.addEventListener('error', failed)
    image.dispatchEvent(new Event('load'))
    expect(failed).toHaveBeenCalledTimes(image.hasAttribute('src') ? 0 : 1)
    return image.hasAttribute('src')
  }
  // 4000 × 4000 is 16 million pixels, below the limit of 50 million; 12,000 × 12,000 is 144
  // million. Shown at 700 × 700, four times the area is 1.96 million, more than jsdom's window of
  // 1024 × 768.
  expect([load(4000, 40), load(12_000, 40), load(12_000, 700)]).toEqual([true, false, true])
})
