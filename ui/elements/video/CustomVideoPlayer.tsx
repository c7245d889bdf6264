/*
 * Shows a video element and feeds it through a Shaka player, whose library is imported only once
 * the component is mounted. The effect builds one player for each attempt, attaches it to the
 * element, loads the first source and then hands the player to onReady. The state decides what
 * lies over the picture: a play button, nothing, or a failure with a button to try again. Trying
 * again raises the attempt, and so the effect destroys the old player and starts another.
 */
import { useEffect, useRef, useState } from 'react'
import type shaka from 'shaka-player/dist/shaka-player.compiled-es2021'
import { Button } from '../../kit/components/Button'
import { PlayIcon } from '../../kit/icons'
import { useKitTexts } from '../../kit/texts'

export interface VideoSource {
  src: string
  /** Of a stream; a plain file needs none. */
  type?: string
}

export interface VideoPlayerOptions {
  sources: readonly VideoSource[]
  autoplay?: boolean
  controls?: boolean
  /** As wide as its place, and as high as the picture asks for. */
  fluid?: boolean
}

/** The kind of stream behind an address. */
export function streamType(address: string): string | undefined {
  // Looks anywhere in the address, so `live.mpd?t=1` counts as well. An address with both endings
  // is taken as DASH, and one with neither gives undefined.
  if (address.includes('.mpd')) return 'application/dash+xml'
  return address.includes('.m3u8') ? 'application/x-mpegURL' : undefined
}

/** Plays live streams, which browsers cannot by themselves. It keeps the options it began with. */
export function CustomVideoPlayer({ options, onReady }: { options: VideoPlayerOptions; onReady?: (player: shaka.Player) => void }) {
  const text = useKitTexts()
  const video = useRef<HTMLVideoElement>(null)
  // Holds the props of the first render. A caller may pass new objects or callbacks on each render
  // without starting the video anew, but later values have no effect.
  const first = useRef({ options, onReady })
  const [attempt, setAttempt] = useState(0)
  // The play event of the element sets 'playing', and pausing doesn't take it back, so the
  // browser's controls stay once they are there.
  const [state, setState] = useState<'waiting' | 'playing' | 'failed'>('waiting')

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt is another player
  useEffect(() => {
    let player: shaka.Player | undefined
    let isGone = false
    const fail = (error: unknown) => {
      // A load that is cut off by the cleanup may still reject; it must not set the state of a
      // component that has left or disturb the next attempt.
      if (isGone) return
      console.error('The video cannot be played', error)
      setState('failed')
    }
    const start = async () => {
      const { default: library } = await import('shaka-player/dist/shaka-player.compiled-es2021')
      // The import may end after the cleanup, which then had no player to destroy. Without this
      // check one would be made that nobody destroys.
      if (isGone) return
      library.polyfill.installAll()
      player = new library.Player()
      // Errors during playback come as events, with the cause in `detail`. Those of attaching and
      // loading reject, and reach `fail` through the catch below.
      player.addEventListener('error', (event) => fail((event as unknown as { detail: unknown }).detail))
      await player.attach(video.current!)
      const source = first.current.options.sources[0]
      // An empty list of sources ends in the 'failed' state too, by way of the same catch.
      if (!source) throw new Error('There is nothing to play')
      await player.load(source.src, null, source.type)
      if (!isGone) first.current.onReady?.(player)
    }
    start().catch(fail)
    return () => {
      isGone = true
      void player?.destroy()
    }
  }, [attempt])

  const { autoplay, controls, fluid } = first.current.options
  return (
    <div className={`relative flex items-center justify-center overflow-hidden bg-black ${fluid ? 'aspect-video w-full' : ''}`}>
      {/* biome-ignore lint/a11y/useMediaCaption: captions come with the stream */}
      <video
        ref={video}
        data-testid="customVideoPlayer"
        autoPlay={autoplay}
        controls={controls && state === 'playing'}
        playsInline
        onPlay={() => setState('playing')}
        className="size-full"
      />
      {state === 'waiting' && (
        <button
          type="button"
          aria-label={text('play')}
          onClick={() => void video.current?.play()}
          className="absolute flex size-16 items-center justify-center rounded-full bg-black/55 [--icon-color:#fff] hover:bg-black/75"
        >
          <PlayIcon className="w-9" />
        </button>
      )}
      {state === 'failed' && (
        <div role="alert" className="absolute inset-0 flex flex-col items-center justify-center gap-3 bg-black text-sm text-white">
          {text('failed')}
          <Button
            color="#9cc2ff"
            onPress={() => {
              // Takes the failure off the screen first; the changed attempt is what runs the
              // effect again.
              setState('waiting')
              setAttempt(attempt + 1)
            }}
          >
            {text('retry')}
          </Button>
        </div>
      )}
    </div>
  )
}
