/*
 * Shows a picture behind a fixed round window and lets the person choose the part to cut out. The
 * state is one view: the picture's point at the window's centre, in the picture's own px, and a
 * zoom. Dragging, pinching, the wheel, the keys and the slider all go through change, which passes
 * each new view through hold. The view is null until the picture has loaded, so the parent must
 * wait for onReady before it calls cut.
 */
import { type KeyboardEvent, type PointerEvent, type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { AddIcon, MinusIcon } from '../../kit/icons'
import { across, cutOut, hold, MAX_ZOOM, type View } from './crop'

/** Side of the round window in px. */
const WINDOW = 264
/**
 * How far one press of an arrow key moves the picture, in px of the screen.
 */
const STEP = 12

export interface CropperHandle {
  /** What the window shows. */
  cut: () => Promise<Blob>
}

/** A picture that is moved and zoomed under a round window, by mouse, fingers or keys. */
export function Cropper({
  src,
  onReady,
  onFailed,
  ref,
}: {
  src: string
  onReady: () => void
  onFailed: () => void
  ref: Ref<CropperHandle>
}) {
  const intl = useIntl()
  const image = useRef<HTMLImageElement>(null)
  const stage = useRef<HTMLDivElement>(null)
  // Last known place of each pressed pointer, by its id. It is a ref because a move need not
  // redraw until the view changes.
  const fingers = useRef(new Map<number, { x: number; y: number }>())
  const [view, setView] = useState<View | null>(null)
  // Stays 1 by 1 until the picture has loaded; the redraw that setView causes then reads the real
  // size.
  const size = { width: image.current?.naturalWidth ?? 1, height: image.current?.naturalHeight ?? 1 }
  // Made anew on each draw, so cut sees the latest view. Before onReady the view is null and cut
  // must not be called.
  useImperativeHandle(ref, () => ({ cut: () => cutOut(image.current!, view!) }))

  // Works from the state before it, so several events between two draws add up. A null view stays
  // null, which makes early input harmless.
  const change = (next: (view: View) => View) => setView((before) => before && hold(size, next(before)))
  const zoomBy = (factor: number) => change((before) => ({ ...before, zoom: before.zoom * factor }))
  /** Moves the picture by px of the screen. */
  const move = (x: number, y: number) =>
    change((before) => {
      // Picture px per screen px. If across gives 528, this is 2, and a drag of 10 px to the right
      // lowers x by 20: the centre moves against the drag.
      const scale = across(size, before.zoom) / WINDOW
      return { ...before, x: before.x - x * scale, y: before.y - y * scale }
    })

  // The wheel listener is added once and would otherwise keep the first draw's zoomBy, whose size
  // is still 1 by 1.
  const latest = useRef(zoomBy)
  latest.current = zoomBy
  useEffect(() => {
    const wheel = (event: WheelEvent) => {
      event.preventDefault()
      // Equal turns there and back cancel out: a deltaY of -100 zooms by about 1.22, and 100 by
      // about 0.82.
      latest.current(Math.exp(-event.deltaY / 500))
    }
    // React listens to the wheel passively, and the dialog would scroll.
    const element = stage.current!
    element.addEventListener('wheel', wheel, { passive: false })
    return () => element.removeEventListener('wheel', wheel)
  }, [])

  const drag = (event: PointerEvent) => {
    // A mouse that hovers without being pressed has no entry and moves nothing.
    const last = fingers.current.get(event.pointerId)
    if (!last) return
    const now = { x: event.clientX, y: event.clientY }
    const other = [...fingers.current].find(([id]) => id !== event.pointerId)?.[1]
    fingers.current.set(event.pointerId, now)
    // With a second finger down, the zoom follows the distance between the two: from 100 to 110 px
    // gives 1.1. The lower bound of 1 avoids dividing by zero when they meet.
    if (other) zoomBy(Math.hypot(now.x - other.x, now.y - other.y) / Math.max(1, Math.hypot(last.x - other.x, last.y - other.y)))
    else move(now.x - last.x, now.y - last.y)
  }
  const press = (event: KeyboardEvent) => {
    const way = { ArrowLeft: [STEP, 0], ArrowRight: [-STEP, 0], ArrowUp: [0, STEP], ArrowDown: [0, -STEP] }[event.key]
    if (way) move(way[0]!, way[1]!)
    else if (event.key === '+' || event.key === '=') zoomBy(1.1)
    else if (event.key === '-') zoomBy(1 / 1.1)
    else return
    // Reached only for keys used above, so Tab and the rest keep their usual effect.
    event.preventDefault()
  }

  // Screen px per picture px, the inverse of the one in move. The picture's corner sits at the
  // stage's centre; shifting by -x and -y before scaling brings the chosen point there.
  const scale = view ? WINDOW / across(size, view.zoom) : 0
  return (
    <div dir="ltr">
      <div
        ref={stage}
        role="application"
        aria-label={intl.formatMessage({ id: 'modals.editAvatar.title' })}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the picture
        tabIndex={0}
        data-testid="cropper"
        onKeyDown={press}
        onPointerDown={(event) => {
          // Keeps moves and the release coming here when the pointer leaves the stage during a
          // drag.
          event.currentTarget.setPointerCapture(event.pointerId)
          fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY })
        }}
        onPointerMove={drag}
        onPointerUp={(event) => fingers.current.delete(event.pointerId)}
        onPointerCancel={(event) => fingers.current.delete(event.pointerId)}
        className="relative h-80 cursor-grab touch-none overflow-hidden bg-[#1b2229] active:cursor-grabbing"
      >
        <img
          ref={image}
          src={src}
          alt=""
          draggable={false}
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) => {
            // A picture can load and still report no size, which would leave nothing to scale.
            if (!width || !height) return onFailed()
            setView({ x: width / 2, y: height / 2, zoom: 1 })
            onReady()
          }}
          onError={onFailed}
          className="absolute top-1/2 left-1/2 max-w-none origin-top-left select-none"
          style={view ? { transform: `scale(${scale}) translate(${-view.x}px, ${-view.y}px)` } : { visibility: 'hidden' }}
        />
        {/* The shadow darkens all that lies outside the window. */}
        <div
          className="pointer-events-none absolute top-1/2 left-1/2 -translate-x-1/2 -translate-y-1/2 rounded-full border-2 border-white/90 shadow-[0_0_0_999px_rgb(0_0_0/0.55)]"
          style={{ width: WINDOW, height: WINDOW }}
        />
      </div>
      <div className="flex h-14 items-center gap-3 px-6">
        <MinusIcon color="secondary" className="w-5 shrink-0" />
        <input
          type="range"
          aria-label={intl.formatMessage({ id: 'modals.editAvatar.zoom' })}
          min={1}
          max={MAX_ZOOM}
          step={0.05}
          value={view?.zoom ?? 1}
          disabled={!view}
          onChange={(event) => {
            const zoom = event.target.valueAsNumber
            change((before) => ({ ...before, zoom }))
          }}
          className="min-w-0 flex-1 cursor-pointer accent-primary"
        />
        <AddIcon color="secondary" className="w-5 shrink-0" />
      </div>
    </div>
  )
}
