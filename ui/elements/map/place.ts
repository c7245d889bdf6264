import { getLanguage } from '../../../app/texts'

/** Latitude and longitude in degrees. */
export type Place = readonly [number, number]

export const DEFAULT_ZOOM = 12

/** Where a map begins that has nothing to show yet. */
export const defaultPlace = (): Place => (getLanguage() === 'fa' ? [35.688345, 51.3891546] : [51.5072, 0.1276])

/** Reads "35.68,51.38". Null for what names no place on earth. */
export function placeFromText(text: string | null | undefined): Place | null {
  const parts = (text ?? '').split(',')
  const [latitude, longitude] = parts.map((part) => (part.trim() === '' ? Number.NaN : Number(part)))
  if (parts.length !== 2 || latitude === undefined || longitude === undefined) return null
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 ? [latitude, longitude] : null
}

export const placeToText = ([latitude, longitude]: Place): string => `${latitude},${longitude}`

/** Where the map's pictures come from. "{s}" stands for one of the letters a, b and c. */
const TILES: string = import.meta.env?.VITE_MAP_TILES ?? 'https://{s}.tile.openstreetmap.org/{z}/{x}/{y}.png'

export const tileAddresses = (template = TILES): string[] =>
  template.includes('{s}') ? ['a', 'b', 'c'].map((letter) => template.replace('{s}', letter)) : [template]

/** Who made the pictures, where their licence asks for it. */
export const tileSource = (template = TILES): string | null => (template.includes('openstreetmap.org') ? '© OpenStreetMap' : null)
