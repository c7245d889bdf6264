import { type RefObject, useEffect, useId, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { checkOnline } from '../../../app/failures'
import type { UiContent } from '../../../app/messages/content'
import type { UiMessage } from '../../../app/messages/message'
import { tell } from '../../../app/notices'
import { createValue, useSelected } from '../../../app/state'
import { localizeDigits } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { download } from './downloads'
import { MediaFrame } from './Frame'
import { PlayMark } from './Picture'
import { formatDuration } from './size'
import { useAddress } from './use-address'

interface VideoProps {
  content: Extract<UiContent, { content: 'video' }>
  message?: UiMessage
  isTile?: boolean
}

/** Browsers allow only so many. */
const MOST_PLAYERS = 10

const VideosInView = createValue<readonly string[]>([])

/** Whether a video is in view and among those that may have a player. */
function useTurn(place: RefObject<Element | null>): boolean {
  const id = useId()
  useEffect(() => {
    const leave = () => VideosInView.change((ids) => ids.filter((one) => one !== id))
    const enter = () => VideosInView.change((ids) => (ids.includes(id) ? ids : [...ids, id]))
    const observer = new IntersectionObserver((entries) => (entries.at(-1)!.isIntersecting ? enter() : leave()))
    observer.observe(place.current!)
    return () => {
      observer.disconnect()
      leave()
    }
  }, [id, place])
  return useSelected(VideosInView, (ids) => ids.slice(0, MOST_PLAYERS).includes(id))
}

/** A video: its first picture, and over the whole screen the rest. It pauses when that ends. */
export function VideoMessage({ content, message, isTile }: VideoProps) {
  const intl = useIntl()
  const video = useRef<HTMLVideoElement>(null)
  const place = useRef<HTMLSpanElement>(null)
  const hasTurn = useTurn(place)
  const [isLoaded, setLoaded] = useState(false)
  const [isOpen, setOpen] = useState(false)
  const [isPlaying, setPlaying] = useState(false)
  const { url, turn, renew } = useAddress(content)

  const start = () => {
    const player = video.current
    if (!player) return setOpen(true)
    // Where a page may not fill the screen, the video plays in its place.
    const filling = player.requestFullscreen?.().catch((error) => console.info('The video plays in its place', error))
    const look = () => {
      // A browser that knows only the form of the sound plays that, over a black picture.
      if (player.videoWidth === 0) throw new Error('Only the sound can be played')
    }
    const end = async (error: Error) => {
      if (error.name === 'AbortError') return
      console.warn('A video could not be played', error)
      // Those of many phones are in a form that not every browser knows.
      player.pause()
      if (checkOnline()) {
        tell('video.downloaded')
        download(content)
      }
      await filling
      if (document.fullscreenElement) void document.exitFullscreen()
    }
    player.play().then(look).catch(end)
  }
  useEffect(() => {
    if (!hasTurn && !isOpen) setLoaded(false)
  }, [hasTurn, isOpen])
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
      <span ref={place} className="absolute inset-0" />
      {canPlay && (isOpen || hasTurn) && (
        // biome-ignore lint/a11y/useMediaCaption: what people send each other has none
        <video
          ref={video}
          // Some browsers draw nothing before they are sent to a place. Another place makes them fetch anew.
          src={`${url}#t=${(1 + turn) / 1000}`}
          preload="metadata"
          onLoadedData={() => setLoaded(true)}
          onEmptied={() => setLoaded(false)}
          onError={renew}
          controls={isPlaying}
          playsInline
          onPlay={() => setPlaying(true)}
          onPause={() => setPlaying(false)}
          className={cx('absolute inset-0 size-full', isPlaying ? 'object-contain' : 'object-cover', !isLoaded && 'opacity-0')}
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
