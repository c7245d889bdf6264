import { type MouseEvent, memo, type ReactNode } from 'react'
import type { Emoji } from '../../../emoji-data/expand'
import { cx } from '../components/cx'
import { EmojiPicture } from './EmojiPicture'

/**
 * A press that acts as the mouse button goes down and leaves the focus, and with it the caret, where it was.
 * A click without a mouse comes from the keyboard.
 */
export const pressInPlace = (run: () => void) => ({
  onMouseDown: (event: MouseEvent) => {
    event.preventDefault()
    if (event.button === 0) run()
  },
  onClick: (event: MouseEvent) => {
    if (event.detail === 0) run()
  },
})

export const CELL =
  'EmojiButton flex size-9 shrink-0 items-center justify-center rounded-lg -outline-offset-2 [--emoji-height:1.625rem] [--emoji-width:1.625rem] hover:bg-background-backgroundDark focus-visible:bg-background-backgroundDark'

/** One cell of an emoji grid. */
export const EmojiButton = memo(function EmojiButton({
  emoji,
  onClick,
  className,
  tabIndex,
  isPressed,
  children,
}: {
  emoji: Pick<Emoji, 'id' | 'names' | 'native'>
  onClick: (native: string, id: string) => void
  className?: string
  tabIndex?: number
  /** Given for what is chosen or not, such as a reaction. */
  isPressed?: boolean
  children?: ReactNode
}) {
  return (
    <button
      type="button"
      tabIndex={tabIndex}
      aria-pressed={isPressed}
      title={`:${emoji.names[0]}:`}
      data-testid="emoji-button"
      className={cx(CELL, className)}
      {...pressInPlace(() => onClick(emoji.native, emoji.id))}
    >
      {children ?? <EmojiPicture native={emoji.native} hasStandIn className="text-2xl leading-none" />}
    </button>
  )
})
