import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { UiContent } from '../../../app/messages/content'
import type { UiMessage } from '../../../app/messages/message'
import { tell } from '../../../app/notices'
import { localizeDigits } from '../../../app/texts'
import { MediaFrame } from './Frame'
import { PlayMark } from './Picture'
import { formatDuration } from './size'
import { useAddress } from './use-address'

interface VideoProps {
  content: Extract<UiContent, { content: 'video' }>
  message?: UiMessage
  isTile?: boolean
}

/** A video's preview. The player is made when somebody wants to see it, since browsers allow only so many; it fills the screen, and pauses when that ends. */
export function VideoMessage({ content, message, isTile }: VideoProps) {
  const intl = useIntl()
  const video = useRef<HTMLVideoElement>(null)
  const [isOpen, setOpen] = useState(false)
  const [isPlaying, setPlaying] = useState(false)
  const url = useAddress(content)

  const start = () => {
    const player = video.current
    if (!player) return setOpen(true)
    // Where a page may not fill the screen, the video plays in its place.
    player.requestFullscreen?.().catch((error) => console.info('The video plays in its place', error))
    player.play().catch((error) => {
      if (error.name === 'AbortError') return
      console.warn('A video could not be played', error)
      tell('common.simpleError')
    })
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the first press makes the player and starts it
  useEffect(() => {
    if (isOpen) start()
  }, [isOpen])
  useEffect(() => {
    if (!isOpen) return
    const pause = () => {
      if (!document.fullscreenElement) video.current?.pause()
    }
    document.addEventListener('fullscreenchange', pause)
    return () => document.removeEventListener('fullscreenchange', pause)
  }, [isOpen])

  const canPlay = Boolean(url) && !content.isUploading
  return (
    <MediaFrame
      media={content}
      rid={message?.rid}
      isTile={isTile}
      action={canPlay && !isPlaying ? { label: intl.formatMessage({ id: 'replySource.video' }), run: start } : undefined}
    >
      {isOpen && (
        // biome-ignore lint/a11y/useMediaCaption: what people send each other has none
        <video
          ref={video}
          src={url}
          controls={isPlaying}
          playsInline
          onPlay={() => setPlaying(true)}
          onPause={() => setPlaying(false)}
          className="absolute inset-0 size-full object-contain"
        />
      )}
      {!isPlaying && !content.isUploading && <PlayMark />}
      {!isPlaying && !isTile && content.duration > 0 && (
        <span className="absolute start-2 top-2 rounded-full bg-black/50 px-2 text-white text-xs leading-5">
          {localizeDigits(formatDuration(content.duration))}
        </span>
      )}
    </MediaFrame>
  )
}
