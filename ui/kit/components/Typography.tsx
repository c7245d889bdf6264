/*
 * Turns named properties into an element and a list of classes by looking them up in constant
 * tables. The prop types are derived from the keys of those tables, so a new name is added there
 * and nowhere else. The tables spell class names out whole, because Tailwind finds them by
 * scanning the source.
 */
import type { ComponentPropsWithRef, ElementType } from 'react'
import { cx } from './cx'

/**
 * Both subtitles are real headings to a screen reader; `component` overrides that where it doesn't
 * fit.
 */
const ELEMENTS = {
  h1: 'h1',
  h2: 'h2',
  h3: 'h3',
  h4: 'h4',
  h5: 'h5',
  h6: 'h6',
  subtitle1: 'h6',
  subtitle2: 'h6',
  body1: 'p',
  body2: 'p',
  body3: 'p',
  body4: 'p',
  button: 'p',
  caption: 'p',
  overline: 'p',
  tiny: 'p',
  inherit: 'p',
} as const

const COLORS = {
  primary: 'text-primary',
  textPrimary: 'text-typo-primary',
  textSecondary: 'text-typo-secondary',
  info: 'text-info',
  error: 'text-error',
  warning: 'text-warning',
} as const

const ALIGNMENTS = {
  center: 'text-center',
  inherit: 'text-inherit',
  justify: 'text-justify',
  left: 'text-left',
  right: 'text-right',
  start: 'text-start',
  end: 'text-end',
} as const

const WEIGHTS = {
  thin: 'font-thin',
  extralight: 'font-extralight',
  light: 'font-light',
  normal: 'font-normal',
  medium: 'font-medium',
  semibold: 'font-semibold',
  bold: 'font-bold',
  extrabold: 'font-extrabold',
} as const

export type TypographyVariant = keyof typeof ELEMENTS

export interface TypographyProps extends Omit<ComponentPropsWithRef<'p'>, 'color'> {
  variant?: TypographyVariant
  /**
   * Any string is accepted, while editors still suggest the named ones. A string that isn't in
   * `COLORS` adds no class and also switches off the default one, so the text takes the colour
   * around it.
   */
  color?: keyof typeof COLORS | (string & {})
  align?: keyof typeof ALIGNMENTS
  fontWeight?: keyof typeof WEIGHTS
  /** One line, cut with an ellipsis. */
  noWrap?: boolean
  paragraph?: boolean
  component?: ElementType
}

/** The text component of the interface: named properties become the theme's classes. */
export function Typography({ variant, color, align, fontWeight, noWrap, paragraph, component, className, ...rest }: TypographyProps) {
  // Without a variant `body1` picks the tag only; no `typography-` class is added then.
  const Element: ElementType = component ?? ELEMENTS[variant ?? 'body1']
  return (
    <Element
      {...rest}
      className={cx(
        noWrap && 'truncate',
        !color && 'text-typo-primary',
        paragraph && 'mb-2',
        color && COLORS[color as keyof typeof COLORS],
        fontWeight && WEIGHTS[fontWeight],
        align && ALIGNMENTS[align],
        variant && variant !== 'inherit' && `typography-${variant}`,
        className,
      )}
    />
  )
}
