import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { UiContent } from '../../../app/messages/content'
import { localizeDigits } from '../../../app/texts'
import { MediaFrame } from './Frame'
import { PlayMark } from './Picture'
import { formatDuration } from './size'

/** A video's preview; the player is made when somebody wants to see it, since browsers allow only so many. */
export function VideoView({ content }: { content: Extract<UiContent, { content: 'video' }> }) {
  const intl = useIntl()
  const [isOpen, setOpen] = useState(false)
  if (isOpen)
    return (
      <MediaFrame media={content}>
        {/* biome-ignore lint/a11y/useMediaCaption: what people send each other has none */}
        <video src={content.fileUrl} controls autoPlay playsInline className="absolute inset-0 size-full bg-black object-contain" />
      </MediaFrame>
    )
  return (
    <button
      type="button"
      aria-label={intl.formatMessage({ id: 'replySource.video' })}
      disabled={!content.fileUrl}
      onClick={() => setOpen(true)}
      className="block max-w-full rounded-[inherit]"
    >
      <MediaFrame media={content}>
        {!content.isUploading && <PlayMark />}
        {content.duration > 0 && (
          <span className="absolute start-2 top-2 rounded-full bg-black/50 px-2 text-white text-xs leading-5">
            {localizeDigits(formatDuration(content.duration))}
          </span>
        )}
      </MediaFrame>
    </button>
  )
}
