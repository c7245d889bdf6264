/*
 * Turns pointer events on bars into moved spans, changed progress, presses and double presses. A
 * pointer going down stores a drag, each move past the tremble updates its distance, and the spans
 * and progress to draw are derived from that state on the next render. Letting go hands the
 * derived values to the callbacks and clears the drag; the stored spans are never altered here.
 * The click that follows a drag is told from a real press by refs, which all bars share.
 */
import { type PointerEvent, useMemo, useRef, useState } from 'react'
import { draggedDays, draggedSpans, type Grip } from './drag'
import { progressAt, progressEnd } from './ignored'
import type { GanttSettings } from './options'
import type { Scale } from './scale'
import type { ChartTask, Span } from './tasks'

export interface Changes {
  /** Bars can be moved and stretched; gets those that changed, by the id of their task. */
  onDatesChange?: (spans: ReadonlyMap<string, Span>) => void
  onProgressChange?: (id: string, progress: number) => void
}

export interface Presses {
  onPress: (id: string) => void
  onDoublePress?: (id: string) => void
}

interface Drag {
  id: string
  grip: Grip
  /**
   * The pointer's clientX when it went down; dx is the distance from there, in px.
   */
  from: number
  dx: number
}

/** A hand that trembles drags nothing. */
const TREMBLE = 4
/** Two touches within this are a double press. */
const DOUBLE_MS = 300
/** The presses that end a drag are none. */
const AFTER_DRAG_MS = 1000

export type Dragging = ReturnType<typeof useDragging>

/** Bars follow the pointer, with all that depend on them, and are handed out once it lets go. */
export function useDragging(
  tasks: readonly ChartTask[],
  stored: ReadonlyMap<string, Span>,
  scale: Scale,
  { isIgnored, move_dependencies }: GanttSettings,
  { onDatesChange, onProgressChange }: Changes,
) {
  const [drag, setDrag] = useState<Drag | null>(null)
  // Set while moving and read by the click that comes after the pointer is up, when the drag
  // itself is already cleared.
  const wasDragged = useRef(false)
  const draggedAt = useRef(Number.NEGATIVE_INFINITY)
  const pressed = useRef({ id: '', at: Number.NEGATIVE_INFINITY })
  // The same record while nothing is dragged, so that scrolling draws no bar again.
  return useMemo(() => {
    // Empty without a drag and while progress is dragged, so spanOf then falls through to the
    // stored spans.
    const changed: ReadonlyMap<string, Span> =
      drag && drag.grip !== 'progress'
        ? draggedSpans(drag.id, drag.grip, draggedDays(drag.dx, scale.mode), tasks, stored, {
            isIgnored,
            withFollowers: move_dependencies,
          })
        : new Map()
    const progressOf = (task: ChartTask): number => {
      const span = stored.get(task.id)
      // Gives back the very number of the task unless its own progress is dragged, so the
      // comparison in onPointerUp reports nothing for other drags.
      if (!span || drag?.id !== task.id || drag.grip !== 'progress') return task.progress
      // The distance is added in px and turned back into a time through the scale, because columns
      // such as months differ in length.
      const end = scale.x(progressEnd(span, task.progress, isIgnored))
      return progressAt(span, scale.time(end + drag.dx), isIgnored)
    }
    return {
      spanOf: (id: string): Span | undefined => changed.get(id) ?? stored.get(id),
      progressOf,
      canDrag: { dates: !!onDatesChange, progress: !!onProgressChange },
      /** What a bar listens to. */
      listen: (task: ChartTask, { onPress, onDoublePress }: Presses) => ({
        onClick({ timeStamp }: { timeStamp: number }) {
          // Swallows the click that ends a drag, once, and notes its time, so that a double press
          // right after it is not taken for one.
          if (wasDragged.current) {
            wasDragged.current = false
            draggedAt.current = timeStamp
            return
          }
          const isSecond = pressed.current.id === task.id && timeStamp - pressed.current.at < DOUBLE_MS
          // Forgetting the time after a second press lets a third one start anew: clicks at 1000,
          // 1200 and 1400 ms are a press, a double press and a press.
          pressed.current = { id: task.id, at: isSecond ? Number.NEGATIVE_INFINITY : timeStamp }
          // The first press is not held back to wait for a second, so a double press calls onPress
          // and then onDoublePress. Without onDoublePress, both call onPress.
          if (!isSecond || !onDoublePress) onPress(task.id)
          else if (timeStamp - draggedAt.current > AFTER_DRAG_MS) onDoublePress(task.id)
        },
        ...((onDatesChange || onProgressChange) && {
          onPointerDown(event: PointerEvent<HTMLElement>) {
            const grip = ((event.target as Element).closest<HTMLElement>('[data-grip]')?.dataset.grip ?? 'bar') as Grip
            // Cleared before the checks below, since a drag may have ended without a click and
            // would otherwise swallow the next one.
            wasDragged.current = false
            if (event.button !== 0 || (grip !== 'progress' && !onDatesChange)) return
            // Keeps the moves and the release coming to this bar when the pointer leaves it.
            event.currentTarget.setPointerCapture(event.pointerId)
            setDrag({ id: task.id, grip, from: event.clientX, dx: 0 })
          },
          onPointerMove({ clientX }: PointerEvent) {
            if (!drag) return
            // More than 4 px makes it a drag, and it stays one: going back to 2 px from the start
            // still moves the bar.
            if (Math.abs(clientX - drag.from) > TREMBLE) wasDragged.current = true
            if (wasDragged.current) setDrag({ ...drag, dx: clientX - drag.from })
          },
          // Reads what the last render derived from the drag, so the callbacks get what was drawn.
          onPointerUp() {
            const progress = progressOf(task)
            if (changed.size > 0) onDatesChange?.(changed)
            if (progress !== task.progress) onProgressChange?.(task.id, progress)
            setDrag(null)
          },
          // A cancelled drag hands out nothing, and the bars return to their stored places.
          onPointerCancel: () => setDrag(null),
        }),
      }),
    }
  }, [drag, scale, tasks, stored, isIgnored, move_dependencies, onDatesChange, onProgressChange])
}
