/*
 * Draws landscapes and faces as PNG bytes with no image library. A painter is a function from a
 * place to a colour; png calls it once per pixel and packs the answers, so a picture can be drawn
 * at any size from the same painter. Shapes are given as distances that are negative inside, which
 * inside turns into a share and mix turns into a colour, layer over layer.
 */
import { crc32, deflateSync } from 'node:zlib'
import type { Picture } from './scene'

// Pictures for the demonstration, painted by arithmetic: nothing to download, nobody's rights.

type Colour = readonly [red: number, green: number, blue: number, alpha?: number]
/** The colour at a place; both sides go from 0 to 1. */
type Painter = (x: number, y: number) => Colour

/**
 * Each row takes one filter byte plus four bytes per pixel, so a 2 by 2 picture needs 2 × (1 + 8)
 * = 18 bytes before compression.
 */
function png(width: number, height: number, paint: Painter): Uint8Array {
  const rows = Buffer.alloc(height * (1 + width * 4))
  for (let y = 0, at = 0; y < height; y++) {
    // The byte is only stepped over: alloc has already filled the buffer with zeros, and zero
    // means no filter.
    at++ // every row begins with its filter: none
    for (let x = 0; x < width; x++) {
      // Samples the middle of each pixel: with a width of 2, x is 0.25 and then 0.75. A colour
      // without alpha is opaque.
      const [red, green, blue, alpha = 1] = paint((x + 0.5) / width, (y + 0.5) / height)
      // Values never leave 0 to 255: every colour is a mixture of such.
      rows[at] = red
      rows[at + 1] = green
      rows[at + 2] = blue
      // Alpha runs from 0 to 1 in colours but from 0 to 255 in the file. The buffer drops the
      // fraction, so 0.5 is stored as 127.
      rows[at + 3] = alpha * 255
      at += 4
    }
  }
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width, 0)
  head.writeUInt32BE(height, 4)
  // Eight bits per channel, colour with alpha, then the standard compression and filter methods
  // and no interlacing. This has to match the four bytes per pixel written above.
  head.set([8, 6, 0, 0, 0], 8)
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', head),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

/**
 * The length counts the data alone, while the checksum covers type and data together. An empty
 * IEND chunk is therefore 12 bytes long, with a length of 0.
 */
function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  check.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, check])
}

/**
 * A share of zero or less returns the first colour itself, alpha included; above that the result
 * has three parts and the alpha is gone. Shares over 1 count as 1, which keeps the result between
 * the two colours.
 */
const mix = (a: Colour, b: Colour, share: number): Colour => {
  if (share <= 0) return a
  const part = Math.min(1, share)
  return [a[0] + (b[0] - a[0]) * part, a[1] + (b[1] - a[1]) * part, a[2] + (b[2] - a[2]) * part]
}
/** 1 inside, 0 outside, soft between. */
const inside = (distance: number, soft = 0.006) => Math.max(0, Math.min(1, 0.5 - distance / soft))

const CLEAR: Colour = [0, 0, 0, 0]

export interface Mood {
  sky: Colour
  horizon: Colour
  hills: Colour
}

export const DUSK: Mood = { sky: [74, 122, 188], horizon: [250, 204, 160], hills: [38, 66, 84] }
export const MORNING: Mood = { sky: [120, 190, 220], horizon: [248, 240, 214], hills: [48, 110, 88] }
export const NIGHT: Mood = { sky: [24, 28, 62], horizon: [128, 92, 140], hills: [20, 22, 44] }

/**
 * Paints from back to front, sky, sun and then hills, with y growing downwards. Ratio is width
 * over height; without it the sun would be an ellipse in any picture that is not square.
 */
const landscapeAt =
  ({ sky, horizon, hills }: Mood, shift: number, ratio: number): Painter =>
  (x, y) => {
    // The horizon colour is reached at two thirds of the height, and mix holds it from there down.
    let colour = mix(sky, horizon, y * 1.5)
    colour = mix(colour, [255, 244, 214], inside(Math.hypot((x - 0.7) * ratio, y - 0.32) - 0.09, 0.02))
    // Three ridges, each lower and darker than the one before: base heights 0.52, 0.66 and 0.80,
    // with 0.45, 0.72 and 0.99 of the hill colour. Later ones must be drawn later, as they cover
    // the earlier.
    for (let row = 0; row < 3; row++) {
      // Two sine waves make the outline, and shift slides both, so one mood can give different
      // hills.
      const edge = 0.52 + row * 0.14 + 0.06 * Math.sin(x * (5 + row * 2) + shift + row * 1.7) + 0.02 * Math.sin(x * 17 + shift * 2 + row)
      colour = mix(colour, mix(horizon, hills, 0.45 + row * 0.27), inside(edge - y, 0.008))
    }
    return colour
  }

export function landscape(width: number, height: number, mood: Mood, shift = 0): Picture {
  const paint = landscapeAt(mood, shift, width / height)
  // The longer side of the small picture is 90: 960 by 640 becomes 90 by 60. It is painted anew
  // from the same painter, not shrunk from the large one.
  const scale = 90 / Math.max(width, height)
  const [w, h] = [Math.round(width * scale), Math.round(height * scale)]
  return { width, height, bytes: png(width, height, paint), small: { width: w, height: h, bytes: png(w, h, paint) } }
}

/** A round face. The mouth goes from -1, sad, to 1, happy. */
export function face(size: number, skin: Colour, mouth: number, eyes: 'open' | 'shut' | 'wink'): Uint8Array {
  return png(size, size, (x, y) => {
    const [dx, dy] = [x - 0.5, y - 0.5]
    // Cuts off at a radius of about 0.469, just past 0.463 where the soft rim below has already
    // faded to nothing, so the cut leaves no visible edge.
    if (dx * dx + dy * dy > 0.22) return CLEAR
    // Lightens the skin towards the upper left: 35 percent white in the middle, 75 percent at dy =
    // -0.4, and none where the sum falls to zero or below.
    let colour = mix(skin, [255, 255, 255], 0.35 - dy - dx * 0.3)
    const dark: Colour = [62, 44, 30]
    for (const side of [-1, 1]) {
      // Side 1 is the right half of the picture, the eye that closes in a wink.
      const isShut = eyes === 'shut' || (eyes === 'wink' && side === 1)
      const [ex, ey] = [dx - side * 0.16, dy + 0.1]
      // The larger of two distances is the overlap of two shapes: a thin curved band cut to 0.08
      // on either side, its ends 0.032 higher than its middle. An open eye is an oval, taller than
      // wide because ey is scaled down.
      const eye = isShut ? Math.max(Math.abs(ey + ex * ex * 5) - 0.013, Math.abs(ex) - 0.08) : Math.hypot(ex, ey * 0.75) - 0.05
      colour = mix(colour, dark, inside(eye))
    }
    // With mouth at 1 the middle lies at dy 0.21 and the corners at about 0.13, a smile; -1 turns
    // the curve over and 0 gives a straight line at 0.14.
    const lip = Math.max(Math.abs(dy - 0.14 - mouth * (0.07 - dx * dx * 2.2)) - 0.017, Math.abs(dx) - 0.19)
    colour = mix(colour, dark, inside(lip))
    // The alpha is set only here, since mixing has dropped any earlier one.
    return [colour[0], colour[1], colour[2], inside(Math.hypot(dx, dy) - 0.46)]
  })
}
