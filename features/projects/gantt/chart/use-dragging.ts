import { type PointerEvent, useMemo, useRef, useState } from 'react'
import { draggedDays, draggedProgress, draggedSpans, type Grip } from './drag'
import type { ViewMode } from './scale'
import type { ChartTask, Span } from './tasks'

export interface Changes {
  /** Bars can be moved and stretched; gets those that changed, by the id of their task. */
  onDatesChange?: (spans: ReadonlyMap<string, Span>) => void
  onProgressChange?: (id: string, progress: number) => void
}

interface Drag {
  id: string
  grip: Grip
  from: number
  dx: number
}

/** A hand that trembles drags nothing. */
const TREMBLE = 4

export type Dragging = ReturnType<typeof useDragging>

/** Bars follow the pointer, with all that depend on them, and are handed out once it lets go. */
export function useDragging(
  tasks: readonly ChartTask[],
  stored: ReadonlyMap<string, Span>,
  mode: ViewMode,
  { onDatesChange, onProgressChange }: Changes,
) {
  const [drag, setDrag] = useState<Drag | null>(null)
  const wasDragged = useRef(false)
  // The same record while nothing is dragged, so that scrolling draws no bar again.
  return useMemo(() => {
    const changed: ReadonlyMap<string, Span> =
      drag && drag.grip !== 'progress' ? draggedSpans(drag.id, drag.grip, draggedDays(drag.dx, mode), tasks, stored) : new Map()
    const progressOf = (task: ChartTask, width: number): number =>
      drag?.id === task.id && drag.grip === 'progress' ? draggedProgress(task.progress, drag.dx, width) : task.progress
    return {
      spanOf: (id: string): Span | undefined => changed.get(id) ?? stored.get(id),
      progressOf,
      canDrag: { dates: !!onDatesChange, progress: !!onProgressChange },
      /** What a bar listens to. */
      listen: (task: ChartTask, width: number, onPress: () => void) => ({
        onClick() {
          if (!wasDragged.current) onPress()
          wasDragged.current = false
        },
        ...((onDatesChange || onProgressChange) && {
          onPointerDown(event: PointerEvent<HTMLElement>) {
            const grip = ((event.target as Element).closest<HTMLElement>('[data-grip]')?.dataset.grip ?? 'bar') as Grip
            wasDragged.current = false
            if (event.button !== 0 || (grip !== 'progress' && !onDatesChange)) return
            event.currentTarget.setPointerCapture(event.pointerId)
            setDrag({ id: task.id, grip, from: event.clientX, dx: 0 })
          },
          onPointerMove({ clientX }: PointerEvent) {
            if (!drag) return
            if (Math.abs(clientX - drag.from) > TREMBLE) wasDragged.current = true
            if (wasDragged.current) setDrag({ ...drag, dx: clientX - drag.from })
          },
          onPointerUp() {
            const progress = progressOf(task, width)
            if (changed.size > 0) onDatesChange?.(changed)
            if (progress !== task.progress) onProgressChange?.(task.id, progress)
            setDrag(null)
          },
          onPointerCancel: () => setDrag(null),
        }),
      }),
    }
  }, [drag, mode, tasks, stored, onDatesChange, onProgressChange])
}
