import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { UiContent } from '../../../app/messages/content'
import { localizeDigits } from '../../../app/texts'
import { Spinner } from '../../kit/components/Spinner'
import { PauseIcon, PlayIcon } from '../../kit/icons'
import { formatDuration } from './size'

/** The one recording that is heard. */
let playing: HTMLAudioElement | null = null

export function VoiceView({ content }: { content: Extract<UiContent, { content: 'voice' }> }) {
  const intl = useIntl()
  const audio = useRef<HTMLAudioElement | null>(null)
  const [isPlaying, setPlaying] = useState(false)
  const [at, setAt] = useState(0)
  const length = content.duration || 0

  useEffect(() => () => audio.current?.pause(), [])

  const player = () => {
    if (audio.current) return audio.current
    const made = new Audio(content.fileUrl)
    made.onplay = () => setPlaying(true)
    made.onpause = () => setPlaying(false)
    made.onended = () => setAt(0)
    made.ontimeupdate = () => setAt(made.currentTime)
    audio.current = made
    return made
  }
  const toggle = () => {
    const own = player()
    if (!own.paused) return own.pause()
    if (playing !== own) playing?.pause()
    playing = own
    own.play().catch((error) => console.warn('The recording can not be played', error))
  }
  return (
    <div className="flex w-64 max-w-full items-center gap-3 py-1">
      <button
        type="button"
        aria-label={intl.formatMessage({ id: 'contentTypes.voice' })}
        disabled={!content.fileUrl}
        onClick={toggle}
        className="flex size-11 shrink-0 items-center justify-center rounded-full bg-primary text-primary-contrastText [--icon-color:var(--color-primary-contrast-text)]"
      >
        {content.isUploading ? <Spinner /> : isPlaying ? <PauseIcon /> : <PlayIcon />}
      </button>
      <span className="min-w-0 flex-1">
        <input
          type="range"
          aria-label={intl.formatMessage({ id: 'contentTypes.voice' })}
          dir="ltr"
          min={0}
          max={length || 1}
          step="any"
          value={at}
          onChange={(event) => {
            player().currentTime = Number(event.target.value)
            setAt(Number(event.target.value))
          }}
          className="block h-4 w-full accent-(--color-primary)"
        />
        <span className="block text-(--quiet) text-xs leading-4">{localizeDigits(formatDuration(isPlaying || at > 0 ? at : length))}</span>
      </span>
    </div>
  )
}
