/*
 * Takes a still picture and a short silent video with the front camera, each as a step that hands
 * a Blob to its onNext. Both steps show the tips first, then a live preview, then the result with
 * a choice to retake it or go on. useCamera runs only between the tips and the result, so taking
 * something releases the camera and retaking asks for it again. The result's object URL belongs to
 * the step that made it and is revoked when the result changes or the step goes away.
 */
import { type RefObject, useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { openModal } from '../../../app/modals'
import { clockDigits } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { ModalFoot } from '../../../ui/kit/components/ModalFrame'

const TEXTS = 'modals.wallet'
const LONGEST = 10
/** Safari before 18.4 records only the second. */
const FORMATS = ['video/webm', 'video/mp4']
const TIPS = [0, 1, 2, 3, 4, 5, 6]

/** The own camera for as long as the component is shown; false when there is none. */
function useCamera(video: RefObject<HTMLVideoElement | null>, isOn: boolean): MediaStream | false | null {
  // Null means not asked or still waiting, false means refused or unavailable. The steps disable
  // their button on null and show the permission text on false.
  const [stream, setStream] = useState<MediaStream | false | null>(null)
  useEffect(() => {
    if (!isOn) return
    let own: MediaStream | undefined
    // Permission may be granted after the component has gone. The flag makes the late stream stop
    // at once; otherwise the camera would stay on with nothing to turn it off.
    let isOver = false
    const stop = () => {
      for (const track of own?.getTracks() ?? []) track.stop()
    }
    // Where the browser offers no mediaDevices, the optional chain skips the whole call and yields
    // undefined, so the ?? at the end reports false. Otherwise it yields a promise and that part
    // doesn't run. Only video is asked for, so recordings have no sound.
    navigator.mediaDevices?.getUserMedia({ video: { facingMode: 'user' } }).then(
      (given) => {
        own = given
        if (isOver) stop()
        else setStream(given)
      },
      (error) => {
        console.warn('No camera', error)
        setStream(false)
      },
    ) ?? setStream(false)
    return () => {
      isOver = true
      stop()
      // Keeps a stopped stream from being shown, or recorded, when the camera is turned on again.
      setStream(null)
    }
  }, [isOn])
  // The steps render the video element while the stream is still null, so the ref is filled by the
  // time a stream arrives. srcObject can't be given as a JSX attribute in the same way as src,
  // hence the effect.
  useEffect(() => {
    if (stream && video.current) video.current.srcObject = stream
  }, [stream, video])
  return stream
}

const FRAME = 'aspect-[3/4] max-h-90 w-full rounded-2xl bg-black object-cover'

/** An oval where the face belongs. */
const Mask = () => (
  <span className="pointer-events-none absolute inset-0 overflow-hidden rounded-2xl">
    <span className="absolute top-[10%] left-1/2 h-[74%] aspect-[3/4] -translate-x-1/2 rounded-[50%] shadow-[0_0_0_999px_rgb(0_0_0/0.45)]" />
  </span>
)

/** A picture of what a video shows now. */
function pictureOf(source: HTMLVideoElement): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  // Uses the pixel size of the stream, not that of the frame on the page: a 1280 by 720 stream
  // gives a canvas of just that size. The preview's mirroring is CSS only, so the picture isn't
  // mirrored.
  canvas.width = source.videoWidth
  canvas.height = source.videoHeight
  canvas.getContext('2d')!.drawImage(source, 0, 0)
  return canvas
}

/** What to mind, and why the browser is about to ask for the camera. */
function Tips({ onReady }: { onReady: () => void }) {
  const intl = useIntl()
  // The camera is not asked for here but once the cameraPermission dialog calls onReady, so the
  // explanation comes before the browser's own question.
  const onOk = () => openModal('cameraPermission', { onClick: onReady })
  return (
    <>
      <div className="min-h-0 flex-1 overflow-y-auto px-6 pt-5 text-sm text-typo-primary leading-6">
        <p className="pb-2 font-medium">{intl.formatMessage({ id: `${TEXTS}.walletAdvancedAuthTips.title` })}</p>
        <ul className="list-disc ps-5">
          {TIPS.map((tip) => (
            <li key={tip} className={tip === 0 ? 'text-error' : undefined}>
              {intl.formatMessage({ id: `${TEXTS}.walletAdvancedAuthTips.tips.${tip}` })}
            </li>
          ))}
        </ul>
      </div>
      <ModalFoot>
        <Button variant="contained" autoFocus onPress={onOk} data-testid="wallet-tips-ok">
          {intl.formatMessage({ id: 'button.ok' })}
        </Button>
      </ModalFoot>
    </>
  )
}

export function PhotoStep({ onNext }: { onNext: (picture: Blob) => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const video = useRef<HTMLVideoElement>(null)
  const [isReady, setReady] = useState(false)
  const [taken, setTaken] = useState<{ blob: Blob; url: string } | null>(null)
  const stream = useCamera(video, isReady && !taken)
  // The cleanup closes over the result it was made with, so a retake revokes the old URL and not
  // the new one. The Blob itself outlives its URL and can still be sent.
  useEffect(() => () => URL.revokeObjectURL(taken?.url ?? ''), [taken])
  if (!isReady) return <Tips onReady={() => setReady(true)} />
  if (stream === false) return <EmptyScreen text={text('modals.cameraPermission.content')} />
  const capture = () => {
    // toBlob gives null when no image can be made, for instance from a canvas without size; then
    // nothing is set and the preview goes on. The 0.92 is the JPEG quality on a scale from 0 to 1.
    pictureOf(video.current!).toBlob((blob) => blob && setTaken({ blob, url: URL.createObjectURL(blob) }), 'image/jpeg', 0.92)
  }
  return (
    <>
      <div className="flex min-h-0 flex-1 flex-col items-center gap-4 overflow-y-auto px-6 pt-4">
        {!taken && <p className="text-center text-sm text-typo-secondary">{text(`${TEXTS}.walletAuth.takeMediaDescription`)}</p>}
        <div className="relative w-full">
          {taken ? (
            <img src={taken.url} alt="" className={FRAME} />
          ) : (
            <>
              <video ref={video} autoPlay muted playsInline className={`${FRAME} -scale-x-100`} />
              <Mask />
            </>
          )}
        </div>
      </div>
      <ModalFoot>
        {taken ? (
          <>
            <Button color="secondary" onPress={() => setTaken(null)}>
              {text(`${TEXTS}.walletAuth.retakePicture`)}
            </Button>
            <Button variant="contained" onPress={() => onNext(taken.blob)} data-testid="wallet-photo-next">
              {text('button.next')}
            </Button>
          </>
        ) : (
          <Button variant="contained" disabled={!stream} onPress={capture} data-testid="wallet-photo">
            {text(`${TEXTS}.walletAuth.takePicture`)}
          </Button>
        )}
      </ModalFoot>
    </>
  )
}

export function VideoStep({ onNext }: { onNext: (video: Blob) => Promise<void> }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const video = useRef<HTMLVideoElement>(null)
  // The button and the time limit must stop the same recorder, and changing it needs no render, so
  // it lives in a ref.
  const recorder = useRef<MediaRecorder | null>(null)
  const [isReady, setReady] = useState(false)
  const [seconds, setSeconds] = useState<number | null>(null)
  const [taken, setTaken] = useState<{ blob: Blob; url: string; poster: string } | null>(null)
  const [isBusy, setBusy] = useState(false)
  const stream = useCamera(video, isReady && !taken)
  const isRecording = seconds !== null
  useEffect(() => () => URL.revokeObjectURL(taken?.url ?? ''), [taken])
  useEffect(() => {
    if (!isRecording) return
    // Depends on isRecording and not on seconds, so one interval lasts for the whole recording. A
    // tick that comes after the end finds null and leaves it, so the clock doesn't start again.
    const timer = setInterval(() => setSeconds((before) => (before === null ? null : before + 1)), 1000)
    return () => clearInterval(timer)
  }, [isRecording])
  useEffect(() => {
    // The count starts at 0 and reaches LONGEST after ten ticks, so a recording ends by itself
    // after about ten seconds. Stopping by the button takes the same way through onstop.
    if (seconds === LONGEST) recorder.current?.stop()
  }, [seconds])
  if (!isReady) return <Tips onReady={() => setReady(true)} />
  if (stream === false) return <EmptyScreen text={text('modals.cameraPermission.content')} />

  const start = () => {
    if (!stream) return
    const chunks: Blob[] = []
    // Taken before recording starts, while the live element is still on the page; it is the still
    // image shown until the result is played.
    const poster = pictureOf(video.current!).toDataURL('image/jpeg')
    // Picks the first format the browser supports. If it supports neither, find gives undefined
    // and the browser chooses its own.
    const own = new MediaRecorder(stream, { mimeType: FORMATS.find((format) => MediaRecorder.isTypeSupported(format)) })
    own.ondataavailable = ({ data }) => data.size > 0 && chunks.push(data)
    own.onstop = () => {
      // The name under which the service takes it.
      const blob = new Blob(chunks, { type: 'video/mp4' })
      setSeconds(null)
      // Setting the result also turns useCamera off, which releases the camera. This happens in
      // onstop because the last piece of data arrives just before that event.
      setTaken({ blob, url: URL.createObjectURL(blob), poster })
    }
    recorder.current = own
    // Hands over data about every second instead of in one piece at the end; the chunks are joined
    // in the order they came.
    own.start(1000)
    setSeconds(0)
  }
  const send = async () => {
    setBusy(true)
    // Relies on onNext resolving even when sending fails; only then do the retake and next buttons
    // work again.
    await onNext(taken!.blob)
    setBusy(false)
  }
  return (
    <>
      <div className="flex min-h-0 flex-1 flex-col items-center gap-3 overflow-y-auto px-6 pt-4">
        <div className="relative w-full">
          {taken ? (
            // With a key of its own: the element of the camera would go on showing that.
            // biome-ignore lint/a11y/useMediaCaption: the person has just recorded it, without sound
            <video key="taken" src={taken.url} poster={taken.poster} controls playsInline className={FRAME} />
          ) : (
            <>
              <video ref={video} autoPlay muted playsInline className={`${FRAME} -scale-x-100`} />
              <Mask />
            </>
          )}
        </div>
        {isRecording && (
          <p role="timer" dir="ltr" className="font-medium text-base text-error">
            {clockDigits(0, seconds)}
          </p>
        )}
      </div>
      <ModalFoot>
        {taken ? (
          <>
            <Button color="secondary" disabled={isBusy} onPress={() => setTaken(null)}>
              {text(`${TEXTS}.walletAuth.retakeVideo`)}
            </Button>
            <Button variant="contained" isBusy={isBusy} onPress={() => void send()} data-testid="wallet-video-next">
              {text('button.next')}
            </Button>
          </>
        ) : (
          <Button
            variant="contained"
            color={isRecording ? 'error' : 'primary'}
            disabled={!stream}
            onPress={() => (isRecording ? recorder.current?.stop() : start())}
            data-testid="wallet-video"
          >
            {text(isRecording ? 'message.stop' : `${TEXTS}.walletAuth.takeVideo`)}
          </Button>
        )}
      </ModalFoot>
    </>
  )
}
