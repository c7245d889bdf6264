import { type DragEvent, useState } from 'react'

// What is being dragged. The browser tells a drop target nothing of it before the drop.

export interface Dragged {
  kind: 'task' | 'list'
  rid: string
}

let dragged: Dragged | null = null

/** So near its edges an element scrolls, in px, and so far with each event; they come many times a second. */
const EDGE = 56
const STRIDE = 24

/** Brings into sight what lies beyond an edge while something is dragged there. The browser itself scrolls the innermost element alone. */
export function scrollAtEdge({ currentTarget, clientX, clientY }: DragEvent): void {
  if (!dragged) return
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect()
  const stride = (before: number, after: number) => STRIDE * (Math.max(0, 1 - after / EDGE) - Math.max(0, 1 - before / EDGE))
  currentTarget.scrollBy(stride(clientX - left, right - clientX), stride(clientY - top, bottom - clientY))
}

/** Makes an element one that can be dragged. */
export function useDragSource(source: Dragged, isAllowed: boolean) {
  const [isDragging, setDragging] = useState(false)
  return {
    isDragging,
    props: {
      draggable: isAllowed,
      onDragStart: (event: DragEvent) => {
        event.stopPropagation()
        dragged = source
        event.dataTransfer.effectAllowed = 'move'
        // Without data some browsers don't begin.
        event.dataTransfer.setData('text/plain', source.rid)
        // The picture under the pointer is taken first, then the element may fade.
        setTimeout(() => setDragging(true))
      },
      onDragEnd: () => {
        dragged = null
        setDragging(false)
      },
    },
  }
}

/**
 * Takes what is dropped on an element. `edgeOf` says on which side of it the thing would stand; null for none.
 */
export function useDropTarget<Edge>(
  accepts: (dragged: Dragged) => boolean,
  edgeOf: (event: DragEvent, dragged: Dragged) => Edge,
  onDrop: (dragged: Dragged, edge: Edge) => void,
) {
  const [edge, setEdge] = useState<Edge | null>(null)
  const take = (event: DragEvent): Dragged | null => {
    if (!dragged || !accepts(dragged)) return null
    event.stopPropagation()
    return dragged
  }
  const over = (event: DragEvent) => {
    const source = take(event)
    if (!source) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'move'
    setEdge(() => edgeOf(event, source))
  }
  return {
    edge,
    props: {
      // WebKit asks again only once the pointer moves on: what is let go of at once would be lost.
      onDragEnter: over,
      onDragOver: over,
      onDragLeave: (event: DragEvent) => {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setEdge(null)
      },
      onDrop: (event: DragEvent) => {
        const source = take(event)
        if (!source) return
        event.preventDefault()
        setEdge(null)
        onDrop(source, edgeOf(event, source))
      },
    },
  }
}
