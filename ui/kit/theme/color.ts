/** Colour maths of the interface: sRGB, OKLCH and CIE lightness, and the brand colour at run time. */

interface Rgb {
  r: number
  g: number
  b: number
}

interface Oklch {
  /** 0 to 1 */
  lightness: number
  chroma: number
  /** degrees; 0 for a grey, which has none */
  hue: number
}

/** Reads "#rgb", "#rrggbb" (an alpha part is ignored) and "rgb(r, g, b)"; anything else is an error. */
export function parseColor(text: string): Rgb {
  const short = /^#([\da-f])([\da-f])([\da-f])[\da-f]?$/i.exec(text.trim())
  const long = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})(?:[\da-f]{2})?$/i.exec(text.trim())
  const hex = short ? short.slice(1).map((digit) => digit + digit) : long?.slice(1)
  if (hex) return { r: Number.parseInt(hex[0]!, 16) / 255, g: Number.parseInt(hex[1]!, 16) / 255, b: Number.parseInt(hex[2]!, 16) / 255 }
  const rgb = /^rgba?\(\s*(\d+(?:\.\d+)?)[\s,]+(\d+(?:\.\d+)?)[\s,]+(\d+(?:\.\d+)?)/i.exec(text.trim())
  if (rgb) return { r: Number(rgb[1]) / 255, g: Number(rgb[2]) / 255, b: Number(rgb[3]) / 255 }
  const named = { white: '#ffffff', black: '#000000' }[text.trim().toLowerCase()]
  if (named) return parseColor(named)
  throw new Error(`Not a colour: ${text}`)
}

const linear = (channel: number) => (channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4)

export function toOklch(text: string): Oklch {
  const color = parseColor(text)
  const [r, g, b] = [linear(color.r), linear(color.g), linear(color.b)]
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b)
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b)
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b)
  const lightness = 0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s
  const a = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s
  const c = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s
  const chroma = Math.hypot(a, c)
  if (chroma < 0.0005) return { lightness, chroma: 0, hue: 0 }
  return { lightness, chroma, hue: ((Math.atan2(c, a) * 180) / Math.PI + 360) % 360 }
}

/** Relative luminance as WCAG defines it, 0 (black) to 1 (white). */
export function luminance(text: string): number {
  const { r, g, b } = parseColor(text)
  return 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b)
}

const round = (value: number) => Math.round(value * 1000) / 1000

/** The brand colour as variables of the page; every swatch and token follows from them by plain CSS. */
export function brandColors(color: string): Record<string, string> {
  const { lightness, chroma, hue } = toOklch(color)
  return {
    '--brand-color': color,
    '--brand-lch-lightness': `${round(round(lightness) * 100)}%`,
    '--brand-lch-chroma': String(round(chroma)),
    '--brand-lch-hue': String(round(hue)),
  }
}

export function setBrandColor(color: string): void {
  for (const [name, value] of Object.entries(brandColors(color))) document.documentElement.style.setProperty(name, value)
}

/**
 * The text colour that reads better on a background. Lightness contrast against black overtakes
 * the one against white at L* = 65.156, so one comparison of lightness answers the question.
 */
export function blackOrWhiteText(color: string): 'black' | 'white' {
  const y = luminance(color)
  const lightness = y > 216 / 24389 ? 116 * Math.cbrt(y) - 16 : (y * 24389) / 27
  return lightness > 65.156 ? 'black' : 'white'
}

/** The same for small texts, which need more: by WCAG's contrast, of which this gives at least 4.5 to 1. */
export const readableText = (color: string): 'black' | 'white' => (luminance(color) > 0.179 ? 'black' : 'white')

/** Text class for a label chip on a coloured background. */
export function readableTextClass(color: string): 'text-gray-100' | 'text-gray-900' {
  const { r, g, b } = parseColor(color)
  return (r * 299 + g * 587 + b * 114) / 1000 < 0.55 ? 'text-gray-100' : 'text-gray-900'
}

/** "#AARRGGBB" as peers send it becomes "#RRGGBB". */
export function stripAlpha(text: string): string {
  return text.length === 9 ? `#${text.slice(-6)}` : text
}
