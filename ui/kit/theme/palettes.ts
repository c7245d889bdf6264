/** Colour choices of the tag editor. */
export const MATERIAL_600_COLORS = [
  '#ffb300',
  '#1e88e5',
  '#546e7a',
  '#6d4c41',
  '#00acc1',
  '#f4511e',
  '#5e35b1',
  '#43a047',
  '#757575',
  '#3949ab',
  '#039be5',
  '#7cb342',
  '#c0ca33',
  '#fb8c00',
  '#d81b60',
  '#8e24aa',
  '#e53935',
  '#00897b',
  '#fdd835',
] as const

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
