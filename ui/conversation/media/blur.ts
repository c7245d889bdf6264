/**
 * Blurs canvas pixels with running sums, so a wider radius costs no more per pixel. `_blurRect`
 * shrinks the canvas into a work canvas, lets `blurPixels` change its bytes in place, and draws
 * the rectangle back enlarged. `blurPixels` sends rows and columns through `pass`, once in each
 * direction.
 */
declare global {
  interface CanvasRenderingContext2D {
    /** Blurs a rectangle of what is drawn. `saturation` 1 keeps the colours, 0 makes them grey. */
    _blurRect(x: number, y: number, width: number, height: number, radius: number, saturation?: number): this
  }
}

/** One pass over lines of pixels: each becomes the average of those before it, at the beginning of as many as there are. */
function pass(from: Uint8ClampedArray, to: Uint8ClampedArray, start: number, step: number, length: number, radius: number) {
  // With radius 2 the values 10, 20, 30, 40 become 10, 15, 15, 25. `from` and `to` must be
  // different arrays, because the value that leaves the sum is read after its place was passed.
  for (let channel = 0; channel < 4; channel++) {
    const at = (index: number) => start + index * step + channel
    let sum = 0
    for (let index = 0; index < length; index++) {
      if (index < radius) {
        sum += from[at(index)]!
        to[at(index)] = Math.floor(sum / (index + 1))
        continue
      }
      to[at(index)] = Math.floor(sum / radius)
      sum += from[at(index)]! - from[at(index - radius)]!
    }
  }
}

export function blurPixels(pixels: Uint8ClampedArray, width: number, height: number, radius: number, saturation = 1): void {
  const other = new Uint8ClampedArray(pixels.length)
  const line = 4 * width
  // Averages that look only backwards drag the picture along; the second round starts at the last
  // pixel and drags it back. Columns return into `pixels`, so the result ends in the caller's
  // array.
  for (const isBack of [false, true]) {
    const [column, row] = isBack ? [line - 4, pixels.length - line] : [0, 0]
    for (let y = 0; y < height; y++) pass(pixels, other, y * line + column, isBack ? -4 : 4, width, radius)
    for (let x = 0; x < width; x++) pass(other, pixels, 4 * x + row, isBack ? -line : line, height, radius)
  }
  if (saturation === 1) return
  // The weights add up to 1, so grey pixels keep their value. At saturation 0, pure red 255, 0, 0
  // becomes 79 in all three channels.
  const [red, green, blue] = [0.3086, 0.6094, 0.082].map((weight) => weight * (1 - saturation)) as [number, number, number]
  for (let at = 0; at < pixels.length; at += 4) {
    const [r, g, b] = [pixels[at]!, pixels[at + 1]!, pixels[at + 2]!]
    const grey = red * r + green * g + blue * b
    pixels[at] = Math.round(grey + saturation * r)
    pixels[at + 1] = Math.round(grey + saturation * g)
    pixels[at + 2] = Math.round(grey + saturation * b)
  }
}

if (globalThis.CanvasRenderingContext2D)
  CanvasRenderingContext2D.prototype._blurRect = function (x, y, width, height, radius, saturation) {
    const { canvas } = this
    // A wide blur is the same on a smaller picture, and much quicker.
    const shift = Math.max(0, Math.trunc(Math.log2(radius) - 3))
    // Radius 40 gives shift 2: a canvas 800 wide is worked on at 200, with radius 10.
    const work = new OffscreenCanvas(Math.max(1, canvas.width >> shift), Math.max(1, canvas.height >> shift))
    const small = work.getContext('2d')!
    small.drawImage(canvas, 0, 0, work.width, work.height)
    const image = small.getImageData(0, 0, work.width, work.height)
    // A radius of 0 would divide by zero in `pass`, hence at least 1.
    blurPixels(image.data, work.width, work.height, Math.max(1, Math.min(radius >> shift, work.width, work.height)), saturation)
    small.putImageData(image, 0, 0)
    const [left, top, across, down] = [x, y, width, height].map(Math.trunc) as [number, number, number, number]
    const [scaleX, scaleY] = [work.width / canvas.width, work.height / canvas.height]
    this.drawImage(work, left * scaleX, top * scaleY, across * scaleX, down * scaleY, left, top, across, down)
    return this
  }
