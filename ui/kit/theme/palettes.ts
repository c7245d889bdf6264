/** What tags and notes are coloured with. */
const COLORS = {
  amber: ['#ffb300', '#ffecb3'],
  blue: ['#1e88e5', '#bbdefb'],
  blue_grey: ['#546e7a', '#cfd8dc'],
  brown: ['#6d4c41', '#d7ccc8'],
  cyan: ['#00acc1', '#b2ebf2'],
  deep_orange: ['#f4511e', '#ffccbc'],
  deep_purple: ['#5e35b1', '#d1c4e9'],
  green: ['#43a047', '#c8e6c9'],
  grey: ['#757575', '#f5f5f5'],
  indigo: ['#3949ab', '#c5cae9'],
  light_blue: ['#039be5', '#b3e5fc'],
  light_green: ['#7cb342', '#dcedc8'],
  lime: ['#c0ca33', '#f0f4c3'],
  orange: ['#fb8c00', '#ffe0b2'],
  pink: ['#d81b60', '#f8bbd0'],
  purple: ['#8e24aa', '#e1bee7'],
  red: ['#e53935', '#ffcdd2'],
  teal: ['#00897b', '#b2dfdb'],
  yellow: ['#fdd835', '#fff9c4'],
} as const

/** Colour choices of the tag editor. */
export const MATERIAL_600_COLORS: readonly string[] = Object.values(COLORS).map(([full]) => full)
/** The same, pale, behind the notes of a form. */
export const NOTE_COLORS: readonly string[] = Object.values(COLORS).map(([, pale]) => pale)

/** Colours of a network, stored by name in its setting "meta-network-color". */
const NETWORK_COLORS = {
  brown: '#795548',
  cyan: '#00bcd4',
  deep_purple: '#7b1fa2',
  indigo: '#3f51b5',
  blue: '#2196f3',
  blue_grey: '#607d8b',
  green: '#4caf50',
  orange: '#ff9800',
  pink: '#e91e63',
  purple: '#9c27b0',
  red: '#f44336',
  teal: '#009688',
} as const

export const AVATAR_PLACEHOLDER_COLORS = Object.values(NETWORK_COLORS)

export function nameToColor(name: string): string | undefined {
  return Object.hasOwn(NETWORK_COLORS, name) ? NETWORK_COLORS[name as keyof typeof NETWORK_COLORS] : undefined
}

export function colorToName(hex: string): string | undefined {
  return Object.entries(NETWORK_COLORS).find(([, color]) => color === hex)?.[0]
}

/** The message id of a colour's name, for those who don't see it. */
export function colorNameId(hex: string): string | undefined {
  const color = hex.toLowerCase()
  const name = colorToName(color) ?? Object.entries(COLORS).find(([, shades]) => shades.some((shade) => shade === color))?.[0]
  return name && `color.${name}`
}
