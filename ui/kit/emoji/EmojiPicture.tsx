import { useState } from 'react'
import { cx } from '../components/cx'
import { emojiPath, isEmojiSupported } from './pictures'

/** Pictures seen in this session appear at once, others fade in. */
const seen = new Set<string>()

/** One emoji, as wide and high as `--emoji-width` and `--emoji-height` say. Without a picture it stays a character. */
export function EmojiPicture({
  native,
  className,
  hasStandIn,
}: {
  native: string
  className?: string
  /** Where many come at once: the system's own emoji stands there until the picture has come. */
  hasStandIn?: boolean
}) {
  const path = emojiPath(native)
  const [wasSeen] = useState(() => seen.has(path))
  const [isWaiting, setWaiting] = useState(hasStandIn && !wasSeen)
  const [hasFailed, setFailed] = useState(false)
  if (hasFailed || isEmojiSupported()) return <span className={className}>{native}</span>
  const picture = (
    <img
      src={path}
      alt={native}
      draggable={false}
      loading="lazy"
      decoding="async"
      onLoad={(event) => {
        seen.add(path)
        event.currentTarget.style.opacity = '1'
        setWaiting(false)
      }}
      onError={() => setFailed(true)}
      className={cx(
        'inline-block h-(--emoji-height) w-(--emoji-width) align-[calc((1em-var(--emoji-height))/2-0.15em)] transition-opacity duration-150',
        className,
      )}
      style={wasSeen ? undefined : { opacity: 0 }}
    />
  )
  if (!hasStandIn) return picture
  return (
    <span className="relative flex items-center justify-center">
      {isWaiting && <span className={cx('absolute', className)}>{native}</span>}
      {picture}
    </span>
  )
}
