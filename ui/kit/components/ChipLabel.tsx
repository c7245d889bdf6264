import type { ComponentPropsWithRef } from 'react'
import { asRead } from '../../../api/direction'
import { readableText } from '../theme/color'
import { cx } from './cx'

export interface ChipLabelProps extends ComponentPropsWithRef<'span'> {
  text: string
  backgroundColor?: string
  /** Black or white by the background, when it isn't given. */
  textColor?: string
}

/** A small coloured label. */
export function ChipLabel({ text, backgroundColor, textColor, className, style, ...rest }: ChipLabelProps) {
  return (
    <span
      title={text}
      {...rest}
      className={cx(
        'inline-flex h-6 max-w-31 items-center rounded-md bg-background-backgroundDark px-2 text-typo-primary text-xs',
        className,
      )}
      style={{ backgroundColor, color: textColor ?? (backgroundColor && readable(backgroundColor)), ...style }}
    >
      <span dir="auto" className="truncate">
        {asRead(text)}
      </span>
    </span>
  )
}

function readable(color: string): string | undefined {
  try {
    return readableText(color)
  } catch {
    return undefined // a token or a name that only the stylesheet knows
  }
}
