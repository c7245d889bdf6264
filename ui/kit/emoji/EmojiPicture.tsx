import { useState } from 'react'
import { cx } from '../components/cx'
import { emojiPath, isEmojiSupported } from './pictures'

/** Pictures seen in this session appear at once, others fade in. */
const seen = new Set<string>()

/** One emoji, as wide and high as `--emoji-width` and `--emoji-height` say. Without a picture it stays a character. */
export function EmojiPicture({ native, className }: { native: string; className?: string }) {
  const path = emojiPath(native)
  const [wasSeen] = useState(() => seen.has(path))
  const [hasFailed, setFailed] = useState(false)
  if (hasFailed || isEmojiSupported()) return <span className={className}>{native}</span>
  return (
    <img
      src={path}
      alt={native}
      draggable={false}
      loading="lazy"
      decoding="async"
      onLoad={(event) => {
        seen.add(path)
        event.currentTarget.style.opacity = '1'
      }}
      onError={() => setFailed(true)}
      className={cx(
        'inline-block h-(--emoji-height) w-(--emoji-width) align-[calc((1em-var(--emoji-height))/2-0.15em)] transition-opacity duration-150',
        className,
      )}
      style={wasSeen ? undefined : { opacity: 0 }}
    />
  )
}
