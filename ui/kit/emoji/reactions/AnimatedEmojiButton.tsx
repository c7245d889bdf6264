import { type SyntheticEvent, useEffect, useRef, useState } from 'react'
import type { ReactionEmoji } from '../../../../emoji-data/reactions'
import { cx } from '../../components/cx'
import { CELL, pressInPlace } from '../EmojiButton'

const PLAYED = 3000

/** First frames of the animations, as addresses in memory: what a reaction rests on when it has moved long enough. */
const stills = new Map<string, string>()

function takeStill(name: string, image: HTMLImageElement): void {
  if (stills.has(name)) return
  const canvas = document.createElement('canvas')
  canvas.width = image.naturalWidth
  canvas.height = image.naturalHeight
  canvas.getContext('2d')?.drawImage(image, 0, 0)
  canvas.toBlob((blob) => blob && stills.set(name, URL.createObjectURL(blob)))
}

/** A reaction that moves when it appears and when the pointer comes over it. */
export function AnimatedEmojiButton({
  reaction,
  onClick,
  isPressed,
  className,
}: {
  reaction: ReactionEmoji & { animationName: string }
  onClick: (native: string) => void
  isPressed?: boolean
  className?: string
}) {
  const { animationName: name, native } = reaction
  const [isMoving, setMoving] = useState(true)
  const animation = `./emoji-data/animated/${encodeURIComponent(name)}.webp`
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const play = () => {
    clearTimeout(timer.current)
    setMoving(true)
    timer.current = setTimeout(() => setMoving(false), PLAYED)
  }
  useEffect(() => () => clearTimeout(timer.current), [])
  const loaded = (event: SyntheticEvent<HTMLImageElement>) => {
    if (!isMoving) return
    takeStill(name, event.currentTarget)
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setMoving(false), PLAYED)
  }
  return (
    <button
      type="button"
      title={name}
      aria-label={native}
      aria-pressed={isPressed}
      data-testid={`emoji-button-${name}`}
      onPointerEnter={play}
      className={cx(CELL, className)}
      {...pressInPlace(() => onClick(native))}
    >
      <img src={isMoving ? animation : (stills.get(name) ?? animation)} alt="" draggable={false} onLoad={loaded} className="size-7" />
    </button>
  )
}
