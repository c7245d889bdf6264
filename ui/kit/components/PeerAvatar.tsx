/*
 * Draws a round picture in one of three ways: the saved messages icon for the own user, a plain
 * avatar, or an avatar with a small badge in a corner. A wanted badge rules out the first, so the
 * own user with a badge keeps the normal picture. Groups take the icon of their type, which is
 * looked up from the group's id while rendering.
 */
import type { ReactNode } from 'react'
import { Api, type GroupTypeName } from '../../../api'
import { groupTypes } from '../../../app/features/registry'
import { SavedMessagesIcon } from '../icons'
import { Icon } from '../icons/Icon'
import { Avatar, type AvatarProps } from './Avatar'
import { cx } from './cx'

/** The icon of a kind of group; it fills 55 % of its circle. */
export function GroupTypeIcon({ type, className }: { type: GroupTypeName | undefined; className?: string }) {
  // A type that is undefined, or that the registry has no icon for, draws nothing.
  const icon = type && groupTypes.get(type)?.icon
  return icon ? <Icon name={icon} className={cx('w-[55%]', className)} /> : null
}

const CORNERS = {
  'top-left': 'top-0 left-0',
  'top-right': 'top-0 right-0',
  'bottom-right': 'right-0 bottom-0',
  'bottom-left': 'bottom-0 left-0',
} as const

export interface AvatarBadge {
  position?: keyof typeof CORNERS
  /** Tool tip. */
  name?: string
  src?: string | null
  placeholder?: string
  /** The group whose type it shows when there is no picture. */
  gid?: number
  icon?: ReactNode
  backgroundColor?: string
}

export interface PeerAvatarProps extends Omit<AvatarProps, 'icon'> {
  hasMargin?: boolean
  /** Draws the icon of the type of group `gid` in place of a letter. */
  isGroup?: boolean
  gid?: number
  /** The own user is drawn as the saved messages. */
  uid?: number
  badgeProps?: AvatarBadge
  shouldShowMiniAvatar?: boolean
  border?: { width: number; color?: string }
}

/** The round picture of a user or group. */
export function PeerAvatar({
  isGroup,
  gid,
  uid,
  badgeProps,
  shouldShowMiniAvatar,
  border,
  hasMargin,
  onClick,
  className,
  style,
  ...rest
}: PeerAvatarProps) {
  const hasBadge = Boolean(shouldShowMiniAvatar && badgeProps)
  // Without the check for `undefined`, a caller that gives no `uid` would match whenever
  // `Api.getUid()` had none to return either.
  const isOwn = !hasBadge && uid !== undefined && uid === Api.getUid()
  // Goes to whichever element is outermost, the avatar or the span around avatar and badge, so
  // that margin and the caller's classes apply once.
  const shape = cx(hasMargin && 'm-4', onClick && !isOwn && 'cursor-pointer', className)
  // A width of 2 without a colour gives "2px solid transparent": the room is kept, but no line is
  // seen.
  const borderStyle = border && { border: `${border.width}px solid ${border.color ?? 'transparent'}` }
  if (isOwn) {
    // `src` is cleared after the spread, or a picture in `rest` would come through. `onClick`
    // isn't in `rest` and isn't handed on here, which is why `shape` leaves out the pointer cursor
    // for the own user.
    const own = { ...rest, src: undefined, placeholder: 'blue' }
    return <Avatar {...own} icon={<SavedMessagesIcon className="w-[55%]" />} className={shape} style={{ ...borderStyle, ...style }} />
  }
  const avatar = (
    <Avatar
      data-testid="avatar"
      {...rest}
      icon={isGroup ? <GroupTypeIcon type={gid === undefined ? undefined : Api.getGroup(gid)?.type} /> : undefined}
      onClick={onClick}
      className={hasBadge ? (onClick ? 'cursor-pointer' : undefined) : shape}
      style={{ ...borderStyle, ...style }}
    />
  )
  if (!hasBadge) return avatar
  // `hasBadge` is true only with `badgeProps`, but the compiler can't follow that through
  // `Boolean`.
  const badge = badgeProps!
  return (
    <span className={cx('relative inline-flex shrink-0', shape)}>
      {avatar}
      <span className={cx('absolute flex rounded-full ring-2 ring-background-backgroundPaper', CORNERS[badge.position ?? 'bottom-left'])}>
        <Avatar
          size="xxxs"
          title={badge.name}
          aria-hidden="true"
          src={badge.src}
          placeholder={badge.placeholder}
          icon={badge.icon ?? <GroupTypeIcon type={badge.gid === undefined ? undefined : Api.getGroup(badge.gid)?.type} className="w-3" />}
          style={badge.icon ? { backgroundColor: badge.backgroundColor ?? '#fff' } : undefined}
        />
      </span>
    </span>
  )
}
