/*
 * Plays a recording and draws its button, its progress and a slider to move within it. The first
 * press gets the source, builds an audio element and keeps it in a ref for later presses. What is
 * drawn follows the events of that element rather than the presses. A variable shared by all
 * players holds the element started last, so that starting one recording pauses the other. During
 * an upload the button that stops it takes the place of the play button.
 */
import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { UiContent } from '../../../app/messages/content'
import type { UiMessage } from '../../../app/messages/message'
import { tell } from '../../../app/notices'
import { localizeDigits } from '../../../app/texts'
import { Spinner } from '../../kit/components/Spinner'
import { PauseIcon, PlayIcon } from '../../kit/icons'
import { UploadButton } from './Ring'
import { formatDuration } from './size'
import { addressNow } from './use-address'
import { voiceSource } from './voice-source'

/** The one recording that is heard. */
let playing: HTMLAudioElement | null = null

const DISC =
  'relative flex size-11 shrink-0 items-center justify-center rounded-full bg-primary text-primary-contrastText disabled:opacity-60 [--icon-color:var(--color-primary-contrast-text)]'

/** A recording. Its player is made at the first press. */
export function VoicePlayer({ content, message }: { content: Extract<UiContent, { content: 'voice' }>; message?: UiMessage }) {
  const intl = useIntl()
  const audio = useRef<HTMLAudioElement | null>(null)
  const [isPlaying, setPlaying] = useState(false)
  const [isLoading, setLoading] = useState(false)
  const [at, setAt] = useState(0)
  // The message counts in milliseconds, an audio element in seconds: 90000 becomes 90. Without a
  // duration this is 0 until the element reports a finite one.
  const [length, setLength] = useState((content.duration || 0) / 1000)

  useEffect(
    () => () => {
      // Read when the cleanup runs, because the element is made by a press long after the effect
      // was set up.
      const own = audio.current
      own?.pause()
      // A blob address made for this player is released here, or its data would stay in memory as
      // long as the page. The address that belongs to the message itself is left alone.
      if (own?.src.startsWith('blob:') && own.src !== content.fileUrl) URL.revokeObjectURL(own.src)
    },
    [content.fileUrl],
  )

  const player = async () => {
    if (audio.current) return audio.current
    // The button is disabled while this is set, so a second press can't build a second element. It
    // is cleared on failure too; the ref is then still empty, and the next press tries again.
    setLoading(true)
    try {
      const made = new Audio(await voiceSource(await addressNow(content), content.fileName))
      made.onplay = () => setPlaying(true)
      made.onpause = () => setPlaying(false)
      made.onended = () => setAt(0)
      made.onerror = () => {
        // One that the line broke off never plays again. The next press makes another, which goes on from there.
        if (audio.current === made) audio.current = null
        setPlaying(false)
      }
      made.ontimeupdate = () => setAt(made.currentTime)
      // Some recordings don't say how long they are; the message does.
      made.ondurationchange = () => Number.isFinite(made.duration) && setLength(made.duration)
      // Takes up the place of the slider, which may have been moved before there was an element,
      // or left behind by one that failed.
      made.currentTime = at
      audio.current = made
      return made
    } finally {
      setLoading(false)
    }
  }
  const toggle = async () => {
    try {
      const own = await player()
      if (!own.paused) return own.pause()
      // Pausing the other element fires its onpause, which sets the button of its own player back.
      if (playing !== own) playing?.pause()
      playing = own
      await own.play()
    } catch (error) {
      // A pause that comes before playing has begun rejects play() with an AbortError. That is no
      // failure, so nothing is told.
      if ((error as Error).name === 'AbortError') return
      console.warn('The recording can not be played', error)
      tell('common.simpleError')
    }
  }
  const seek = (to: number) => {
    // Before the first press only the state moves, and the new element starts from it.
    if (audio.current) audio.current.currentTime = to
    setAt(to)
  }
  const name = intl.formatMessage({ id: 'contentTypes.voice' })
  // A length of 0 leaves the bar empty instead of dividing by zero. The cap holds when the
  // position runs past the stated length: 31 of 30 seconds would be 103%.
  const done = length ? Math.min(100, (100 * at) / length) : 0
  return (
    <div dir="ltr" className="flex w-56 max-w-full items-center gap-3 py-1">
      {content.isUploading && message ? (
        <UploadButton rid={message.rid} className={DISC} />
      ) : (
        <button
          type="button"
          aria-label={name}
          aria-pressed={isPlaying}
          data-testid="play-voice"
          disabled={!content.fileUrl || isLoading}
          onClick={toggle}
          className={DISC}
        >
          {isLoading ? <Spinner /> : isPlaying ? <PauseIcon /> : <PlayIcon />}
        </button>
      )}
      <span className="min-w-0 flex-1 pt-1.5">
        <span className="relative flex h-3 items-center rounded-full has-focus-visible:outline-2 has-focus-visible:outline-primary has-focus-visible:outline-offset-2">
          <span className="h-1 w-full overflow-hidden rounded-full bg-current/20">
            <span className="block h-full rounded-full bg-primary" style={{ width: `${done}%` }} />
          </span>
          <span className="absolute size-3 -translate-x-1/2 rounded-full bg-primary" style={{ left: `clamp(6px, ${done}%, 100% - 6px)` }} />
          <input
            type="range"
            aria-label={name}
            aria-valuetext={formatDuration(at)}
            min={0}
            max={length || 1}
            step="any"
            value={at}
            onChange={(event) => seek(Number(event.target.value))}
            className="absolute inset-x-0 -inset-y-2 cursor-pointer opacity-0"
          />
        </span>
        <span className="flex justify-between text-(--quiet) text-xs leading-5">
          <span>{localizeDigits(formatDuration(at))}</span>
          <span>{localizeDigits(formatDuration(length))}</span>
        </span>
      </span>
    </div>
  )
}
