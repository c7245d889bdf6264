/** Runs in the page: the texts whose contrast with what is behind them is below 4.5 to 1 (3 to 1 for large ones). */
export function weakTexts(): string[] {
  // All helpers live inside the function, because it is sent to the page as text and can reach
  // nothing outside itself.
  const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
  canvas.canvas.width = canvas.canvas.height = 1
  type Color = [number, number, number, number]
  // Painting one pixel lets the browser turn any notation of a colour into four bytes. The pixel
  // is cleared first, or a translucent colour would mix with the one before.
  const read = (text: string): Color => {
    canvas.clearRect(0, 0, 1, 1)
    canvas.fillStyle = text
    canvas.fillRect(0, 0, 1, 1)
    const [r = 0, g = 0, b = 0, a = 0] = canvas.getImageData(0, 0, 1, 1).data
    return [r, g, b, a / 255]
  }
  // Expects an opaque colour below and returns an opaque one. Half-transparent black over white
  // gives 0 * 0.5 + 255 * 0.5 = 127.5.
  const over = (top: Color, below: Color): Color => {
    const mix = (index: 0 | 1 | 2) => top[index] * top[3] + below[index] * (1 - top[3])
    return [mix(0), mix(1), mix(2), 1]
  }
  const behind = (element: Element): Color => {
    const layers: Color[] = []
    for (let one: Element | null = element; one; one = one.parentElement) {
      const layer = read(getComputedStyle(one).backgroundColor)
      if (layer[3] > 0) layers.push(layer)
      if (layer[3] === 1) break
    }
    // Layers were gathered from the element outwards, so they are laid on from the last to the
    // first, starting from a white page.
    return layers.reduceRight<Color>((below, layer) => over(layer, below), [255, 255, 255, 1])
  }
  const luminance = ([r, g, b]: Color) => {
    const linear = (value: number) => (value / 255 <= 0.04045 ? value / 255 / 12.92 : ((value / 255 + 0.055) / 1.055) ** 2.4)
    return 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b)
  }

  const weak = new Map<string, string>()
  for (const element of document.querySelectorAll<HTMLElement>('body *')) {
    // Only the element's own text counts; otherwise each ancestor would report it again.
    const text = [...element.childNodes].map((node) => (node.nodeType === Node.TEXT_NODE ? node.textContent!.trim() : '')).join('')
    const isPlaceholder = element instanceof HTMLInputElement && !element.value && !!element.placeholder
    if ((!text && !isPlaceholder) || !element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue
    // Letters in place of pictures repeat the name beside them; colours that people chose are theirs; what is off may be faint.
    if (element.closest('[aria-hidden=true], [style*="background-color"], [style*="--tint: #"], :disabled')) continue
    let isFaint = false
    // Opacity fades the whole subtree, which the blending above does not reckon with, so such
    // texts are left out.
    for (let one: Element | null = element; one; one = one.parentElement) isFaint ||= Number(getComputedStyle(one).opacity) < 1
    if (isFaint) continue
    const style = getComputedStyle(element)
    const color = isPlaceholder ? getComputedStyle(element, '::placeholder').color : style.color
    const below = behind(element)
    const [one, other] = [luminance(over(read(color), below)), luminance(below)]
    // Lighter over darker, whichever is the text: black on white gives 1.05 / 0.05 = 21.
    const contrast = (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05)
    const size = Number.parseFloat(style.fontSize)
    const isLarge = size >= 24 || (size >= 18.66 && Number(style.fontWeight) >= 700)
    if (contrast < (isLarge ? 3 : 4.5))
      weak.set(`${color} on ${below.slice(0, 3).map(Math.round)}`, `${contrast.toFixed(2)} ${text.slice(0, 20)}`)
  }
  return [...weak].map(([colors, example]) => `${colors}: ${example}`)
}
