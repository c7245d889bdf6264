/** Colour names that text-like parts of the kit share, as values for `--icon-color` and for buttons. */
const PRESETS = {
  primary: 'var(--color-primary)',
  secondary: 'var(--color-text-secondary)',
  error: 'var(--color-error)',
  info: 'var(--color-info)',
  success: 'var(--color-success)',
  warning: 'var(--color-warning)',
  disabled: 'var(--color-text-disabled)',
} as const

export type KitColor = keyof typeof PRESETS | 'inherit' | 'default' | (string & {})

/** The CSS colour behind a name; a colour text stands for itself, "inherit" and "default" set nothing. */
export function cssColor(color: KitColor | undefined): string | undefined {
  if (!color || color === 'inherit' || color === 'default') return undefined
  return PRESETS[color as keyof typeof PRESETS] ?? color
}

/** The text colour on a surface of that colour. */
export function cssContrast(color: KitColor | undefined): string {
  if (!color || color === 'inherit' || color === 'default' || color === 'primary') return 'var(--color-primary-contrast-text)'
  if (color === 'secondary' || color === 'disabled') return 'var(--color-background)'
  if (color in PRESETS) return `var(--color-${color}-contrast-text)`
  // Black above L* = 65.156, white below: the point where both contrast equally.
  return `lab(from ${color} clamp(0, (65.156 - l) * 1000, 100) 0 0)`
}
