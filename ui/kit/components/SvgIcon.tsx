import type { ComponentPropsWithRef, CSSProperties } from 'react'
import { cssColor, type KitColor } from './colors'
import { cx } from './cx'

const SIZES = { small: '1.25rem', medium: '1.5rem', large: '2.1875rem' } as const

export interface SvgIconProps extends Omit<ComponentPropsWithRef<'svg'>, 'color' | 'fontSize'> {
  color?: KitColor
  /** A size name or any CSS length: the width; the height follows the view box. */
  fontSize?: keyof typeof SIZES | (string & {})
}

/** One drawing in the interface's icon colour and size. Its shapes carry no colour of their own. */
export function SvgIcon({ color, fontSize, className, style, viewBox = '0 0 24 24', children, ...rest }: SvgIconProps) {
  if (!children) return null
  const tint = cssColor(color)
  const size = fontSize && fontSize !== 'inherit' ? (SIZES[fontSize as keyof typeof SIZES] ?? fontSize) : undefined
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: an icon only repeats what its button or the text beside it says
    <svg
      {...(rest['aria-label'] ? { role: 'img' } : { 'aria-hidden': true })}
      focusable="false"
      viewBox={viewBox}
      {...rest}
      className={cx('inline-block w-6 shrink-0 fill-[var(--icon-color,var(--icon-fallback-color))]', className)}
      style={{ ...(tint && { '--icon-color': tint }), ...(size && { width: size }), ...style } as CSSProperties}
    >
      {children}
    </svg>
  )
}
