import { type ComponentPropsWithRef, type CSSProperties, type ReactNode, useEffect, useState } from 'react'
import { type AvatarColor, type AvatarSize, AvatarStyles } from './avatar-styles'
import { cx } from './cx'

export interface AvatarProps extends Omit<ComponentPropsWithRef<'span'>, 'color'> {
  /** Address of the picture. */
  src?: string | null
  name?: string | null
  placeholder?: AvatarColor | (string & {})
  size?: AvatarSize
  /** Drawn in place of the letter when there is no picture. */
  icon?: ReactNode
}

/** First character of a name as a placeholder shows it; "#" where that is no letter. */
export function getFirstChar(name: string | null | undefined): string {
  const first = name?.trim() ? String.fromCodePoint(name.trim().codePointAt(0)!) : ''
  return !first || /^[\p{Extended_Pictographic}\p{Regional_Indicator}\p{Co}\p{Cs}]/u.test(first) ? '#' : first
}

/**
 * A round picture, or a coloured circle with a letter or icon, also where the picture can't be fetched. It only repeats the name beside it;
 * with a `title` it stands alone, and screen readers say that.
 */
export function Avatar({ src, name, placeholder = 'empty', size = 'sm', icon, className, style, ...given }: AvatarProps) {
  const rest = given.title ? ({ role: 'img', ...given } as const) : given
  const { px, letter } = AvatarStyles.sizes[size] ?? AvatarStyles.sizes.sm
  const shape = cx('inline-flex shrink-0 select-none items-center justify-center overflow-hidden rounded-full', className)
  const measure: CSSProperties = { width: px, height: px, ...style }
  const [failed, setFailed] = useState<string | null>(null)
  useEffect(() => {
    if (!failed) return
    const retry = () => setFailed(null)
    window.addEventListener('online', retry)
    return () => window.removeEventListener('online', retry)
  }, [failed])
  if (src && src !== failed)
    return (
      <span {...rest} className={shape} style={measure}>
        <img src={src} alt="" draggable={false} onError={() => setFailed(src)} className="size-full object-cover" />
      </span>
    )
  return (
    <span
      {...rest}
      className={cx(shape, 'font-medium text-white uppercase leading-none [--icon-color:#fff]')}
      style={{
        backgroundColor: AvatarStyles.colors[placeholder as AvatarColor] ?? AvatarStyles.colors.empty,
        fontSize: letter,
        ...measure,
      }}
    >
      {icon ?? <span aria-hidden="true">{getFirstChar(name)}</span>}
    </span>
  )
}
