import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { tell } from '../../../app/notices'
import { IconButton } from '../../kit/components/IconButton'
import { Spinner } from '../../kit/components/Spinner'
import { VoiceIcon } from '../../kit/icons'
import { WAIT } from '../../kit/page/hands'
import { isPressRepeated } from '../../kit/page/presses'
import { canRecord, hasMicrophone, type Recording, startRecording, type Voice } from './recording'

/** One holding of the button; a later one never meets what an earlier one left. */
interface Hold {
  recording?: Recording
  /** Removes the listeners that would end it. */
  forget: () => void
}

/** Milliseconds. */
const HINT_LASTS = 4000

const ENDS = ['pointerup', 'pointercancel', 'keyup', 'blur'] as const

/**
 * Records for as long as it is held down, by finger, mouse or key. Whatever ends the holding ends the recording: a release anywhere,
 * or the window losing the focus. A release before the microphone is there means that nothing is recorded.
 */
export function VoiceRecorder({
  isRecording,
  onSeconds,
  onFinish,
}: {
  isRecording: boolean
  /** Hears how long it has been recording, and null when that ends. */
  onSeconds: (seconds: number | null) => void
  /** It takes a moment to be packed; null where nothing was recorded. */
  onFinish: (voice: Promise<Voice | null>) => void
}) {
  const intl = useIntl()
  const [isAvailable, setAvailable] = useState(canRecord)
  const [isPacking, setPacking] = useState(false)
  /** How it works stands beside the button: whoever taps it looks there. */
  const [hasHint, setHint] = useState(false)
  const hold = useRef<Hold>(undefined)
  const shownAt = useRef(0)

  useEffect(() => {
    shownAt.current = performance.now()
    const look = () => void hasMicrophone().then((isThere) => setAvailable(canRecord() && isThere), console.warn)
    look()
    navigator.mediaDevices?.addEventListener?.('devicechange', look)
    return () => {
      navigator.mediaDevices?.removeEventListener?.('devicechange', look)
      // What was said is kept, whatever took the button away.
      if (hold.current?.recording) return void latest.current(hold.current)
      hold.current?.forget()
      hold.current = undefined
    }
  }, [])

  useEffect(() => {
    if (!hasHint) return
    const timer = setTimeout(setHint, HINT_LASTS, false)
    return () => clearTimeout(timer)
  }, [hasHint])

  const start = async () => {
    if (hold.current || isPacking || !isAvailable) return
    // Whoever presses "Send" twice meets this button in its place, and has nothing to say.
    if (isPressRepeated() && performance.now() - shownAt.current < WAIT.doublePress) return
    let timer: ReturnType<typeof setInterval> | undefined
    const end = () => void finish(mine)
    const mine: Hold = {
      forget() {
        clearInterval(timer)
        for (const event of ENDS) window.removeEventListener(event, end)
      },
    }
    hold.current = mine
    for (const event of ENDS) window.addEventListener(event, end)
    try {
      const recording = await startRecording()
      if (hold.current !== mine) return recording.cancel()
      mine.recording = recording
      setHint(false)
      const startedAt = performance.now()
      onSeconds(0)
      timer = setInterval(() => onSeconds(Math.floor((performance.now() - startedAt) / 1000)), 250)
    } catch (error) {
      console.warn('The microphone can not be used', error)
      tell('voice.noMicrophone')
      mine.forget()
      if (hold.current === mine) hold.current = undefined
    }
  }

  const finish = async ({ forget, recording }: Hold) => {
    forget()
    hold.current = undefined
    // Pressed only for a moment, or to allow the microphone: say how it works.
    if (!recording) return setHint(true)
    onSeconds(null)
    setPacking(true)
    const packing = recording.finish()
    onFinish(packing)
    const voice = await packing
    setPacking(false)
    if (!voice) setHint(true)
  }
  const latest = useRef(finish)
  latest.current = finish

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears what the button in it hears
    <span
      className="relative flex touch-none"
      onPointerDownCapture={({ button }) => button === 0 && void start()}
      onKeyDownCapture={({ key, repeat }) => !repeat && (key === ' ' || key === 'Enter') && void start()}
      onContextMenu={(event) => {
        // A long press on a touch screen would open a menu.
        event.preventDefault()
        event.stopPropagation()
      }}
    >
      <IconButton
        size="large"
        color={isRecording ? 'primary' : 'secondary'}
        aria-label={intl.formatMessage({ id: isAvailable ? 'voice.hold' : 'voice.noMicrophone' })}
        disabled={!isAvailable}
        preventFocusOnPress
        data-testid="voice-recorder"
        className={isRecording ? 'scale-125 bg-primary/15' : undefined}
      >
        {isPacking ? <Spinner className="size-5" /> : <VoiceIcon />}
      </IconButton>
      <span role="status" data-testid="voice-hint" className="pointer-events-none absolute end-0 bottom-full z-10 mb-2">
        {hasHint && (
          <span className="block whitespace-nowrap rounded-lg bg-[#24333f] px-3 py-2 text-white text-xs shadow-4">
            {intl.formatMessage({ id: 'voice.hold' })}
          </span>
        )}
      </span>
    </span>
  )
}
