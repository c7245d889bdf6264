/*
 * Shows a reaction as an animation that comes to rest on its first frame, or as a plain picture
 * where no animation is known or its image failed to load. Loading and a pointer that enters both
 * start the same timer; once it runs out, the image's source changes from the animation to the
 * still. Pictures of the same name share that still through one map.
 */
import { type SyntheticEvent, useEffect, useRef, useState } from 'react'
import { EmojiPicture } from '../EmojiPicture'
import { knownReaction } from './reactions'

const PLAYED = 3000

/** First frames of the animations, as addresses in memory: what a reaction rests on when it has moved long enough. */
const stills = new Map<string, string>()

function takeStill(name: string, image: HTMLImageElement): void {
  if (stills.has(name)) return
  const canvas = document.createElement('canvas')
  canvas.width = image.naturalWidth
  canvas.height = image.naturalHeight
  canvas.getContext('2d')?.drawImage(image, 0, 0)
  // The blob arrives later; a picture that comes to rest before then finds no still and keeps the
  // animation as its source.
  canvas.toBlob((blob) => blob && stills.set(name, URL.createObjectURL(blob)))
}

/** A reaction that somebody gave or may give. It moves when it appears and when the pointer comes over it. */
export function ReactionPicture({ native, className }: { native: string; className?: string }) {
  const reaction = knownReaction(native)
  const name = reaction?.animationName
  const [hasFailed, setFailed] = useState(false)
  return name && !hasFailed ? (
    <Moving name={name} className={className} onError={() => setFailed(true)} />
  ) : (
    <EmojiPicture native={reaction?.native ?? native} className={className} />
  )
}

function Moving({
  name,
  className = 'h-(--emoji-height) w-(--emoji-width)',
  onError,
}: {
  name: string
  className?: string | undefined
  onError: () => void
}) {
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
    // The still loads through the same element and ends up here, too; without this check it would
    // start the timer again.
    if (!isMoving) return
    takeStill(name, event.currentTarget)
    // Counts the time from the loaded image, so that a slow fetch doesn't use up the three seconds
    // that `play` began.
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setMoving(false), PLAYED)
  }
  return (
    <img
      src={isMoving ? animation : (stills.get(name) ?? animation)}
      alt=""
      draggable={false}
      onLoad={loaded}
      onError={onError}
      onPointerEnter={play}
      className={className}
    />
  )
}
