/*
 * Offers reactions as a short bar or as a scrolling grid, both made of the same cell. The cell
 * takes the animated or the plain button, depending on whether the row names an animation, and is
 * marked where the emoji is among the person's own. Nothing is stored here: a press goes up to
 * `onToggle`, and the mark changes once the caller passes another `own`.
 */
import type { ReactionEmoji } from '../../../../emoji-data/reactions'
import { cx } from '../../components/cx'
import { ChevronDownIcon } from '../../icons'
import { useKitTexts } from '../../texts'
import { EmojiButton, pressInPlace } from '../EmojiButton'
import { AnimatedEmojiButton } from './AnimatedEmojiButton'

/**
 * With exactly 6 reactions the bar shows them all and no arrow; with 7 it shows the first six, and
 * the arrow leads to the full list.
 */
const QUICK = 6

interface ReactionsProps {
  /** From `allowedReactions`. */
  reactions: readonly ReactionEmoji[]
  /** The emoji of the person's own reactions to the message. */
  own?: readonly string[]
  /**
   * Called alike for a reaction that is pressed and one that isn't; telling giving from taking
   * back is up to the caller.
   */
  onToggle: (native: string) => void
  className?: string
}

/** The quick reactions above a message's menu, and the way to all others. Nothing where none is allowed. */
export function ReactionsBar({ onOpenPicker, className, reactions, ...rest }: ReactionsProps & { onOpenPicker: () => void }) {
  const text = useKitTexts()
  if (reactions.length === 0) return null
  return (
    <div className={cx('flex h-12 w-max items-center gap-0.5 rounded-full bg-background-backgroundPaper px-1.5 shadow-6', className)}>
      {reactions.slice(0, QUICK).map((reaction) => (
        <Reaction key={reaction.native} reaction={reaction} {...rest} />
      ))}
      {reactions.length > QUICK && (
        <button
          type="button"
          aria-label={text('allReactions')}
          title={text('allReactions')}
          className="flex size-9 items-center justify-center rounded-full hover:bg-background-backgroundLight"
          {...pressInPlace(onOpenPicker)}
        >
          <ChevronDownIcon color="secondary" />
        </button>
      )}
    </div>
  )
}

/** All reactions that may be given. */
export function ReactionEmojiPicker({ reactions, className, ...rest }: ReactionsProps) {
  return (
    <div className={cx('max-h-66 w-75 overflow-y-auto rounded-2xl bg-background-backgroundPaper p-2 shadow-8 tablet:w-109', className)}>
      <div className="grid grid-cols-[repeat(auto-fill,2.25rem)] justify-between gap-y-1">
        {reactions.map((reaction) => (
          <Reaction key={reaction.native} reaction={reaction} {...rest} />
        ))}
      </div>
    </div>
  )
}

function Reaction({ reaction, own, onToggle }: { reaction: ReactionEmoji } & Pick<ReactionsProps, 'own' | 'onToggle'>) {
  // Held in a constant of its own so that the check below narrows it; put back into the row, it
  // meets the animated button's stricter type.
  const { animationName } = reaction
  // Compared as exact text, so `own` must spell an emoji as the table does.
  const isPressed = own?.includes(reaction.native) ?? false
  const shared = { onClick: onToggle, isPressed, className: isPressed ? 'bg-primary/20' : undefined }
  return animationName ? (
    <AnimatedEmojiButton reaction={{ ...reaction, animationName }} {...shared} />
  ) : (
    <EmojiButton emoji={reaction} {...shared} />
  )
}
