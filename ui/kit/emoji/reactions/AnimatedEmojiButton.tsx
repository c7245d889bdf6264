/*
 * Draws the cell of a reaction whose row names an animation: the moving picture stands inside, and
 * a press hands the emoji itself, not the animation's name, to the caller.
 */
import type { ReactionEmoji } from '../../../../emoji-data/reactions'
import { cx } from '../../components/cx'
import { CELL, pressInPlace } from '../EmojiButton'
import { ReactionPicture } from './ReactionPicture'

/** A reaction to choose that moves. */
export const AnimatedEmojiButton = ({
  reaction: { animationName, native },
  onClick,
  isPressed,
  className,
}: {
  /**
   * The name is required here, so whoever draws this has to rule out rows without one first.
   */
  reaction: ReactionEmoji & { animationName: string }
  onClick: (native: string) => void
  isPressed?: boolean
  className?: string
}) => (
  <button
    type="button"
    title={animationName}
    aria-label={native}
    aria-pressed={isPressed}
    data-testid={`emoji-button-${animationName}`}
    className={cx(CELL, className)}
    {...pressInPlace(() => onClick(native))}
  >
    <ReactionPicture native={native} className="size-7" />
  </button>
)
