import { type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { cx } from '../../kit/components/cx'
import { isCovered } from '../../kit/hooks/layers'
import { droppedFiles } from './items'

/** Leaving an inner element fires before the next one is entered; only a leave that lasts counts. */
const LEFT_AFTER = 60

const holdsFiles = (event: DragEvent | React.DragEvent) => Boolean(event.dataTransfer?.types.includes('Files'))

/**
 * Covers the window while files are dragged over it, and hands out those that are dropped. A file dropped beside it isn't opened by
 * the browser, which would end the program. Whoever drags a text goes on as ever.
 */
export function DropZone({ children, onDropComplete }: { children: ReactNode; onDropComplete: (files: File[]) => void }) {
  const [isActive, setActive] = useState(false)
  const place = useRef<HTMLSpanElement>(null)
  const [isHovered, setHovered] = useState(false)
  const hoverTimer = useRef<ReturnType<typeof setTimeout>>(undefined)

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const over = (event: DragEvent) => {
      if (!holdsFiles(event)) return
      event.preventDefault()
      clearTimeout(timer)
      // Files are for what stands in front.
      if (!isCovered(place.current!)) setActive(true)
    }
    const leave = () => {
      clearTimeout(timer)
      timer = setTimeout(() => setActive(false), LEFT_AFTER)
    }
    const drop = (event: DragEvent) => {
      if (holdsFiles(event)) event.preventDefault()
      clearTimeout(timer)
      setActive(false)
      setHovered(false)
    }
    window.addEventListener('dragenter', over)
    window.addEventListener('dragover', over)
    window.addEventListener('dragleave', leave)
    window.addEventListener('drop', drop)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('dragenter', over)
      window.removeEventListener('dragover', over)
      window.removeEventListener('dragleave', leave)
      window.removeEventListener('drop', drop)
    }
  }, [])
  useEffect(() => () => clearTimeout(hoverTimer.current), [])

  const mark = <span ref={place} hidden />
  if (!isActive) return mark
  const zone = createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: with the keyboard the attachment button does the same
    <div
      data-testid="drop-zone"
      // Also over a dialog, which otherwise keeps everything beside it out of reach.
      data-react-aria-top-layer
      className={cx(
        'fixed inset-8 z-[2000] flex animate-[fade-in_120ms_ease-out] rounded-2xl bg-background-backgroundPaper p-3 shadow-16 transition-[box-shadow]',
        isHovered && 'ring-4 ring-primary',
      )}
      onDragOver={(event) => {
        event.preventDefault()
        clearTimeout(hoverTimer.current)
        event.dataTransfer.dropEffect = /^(all|copy|copyMove|copyLink|uninitialized)$/.test(event.dataTransfer.effectAllowed)
          ? 'copy'
          : 'move'
        setHovered(true)
      }}
      onDragLeave={() => {
        clearTimeout(hoverTimer.current)
        hoverTimer.current = setTimeout(() => setHovered(false), LEFT_AFTER)
      }}
      onDrop={(event) => {
        event.preventDefault()
        onDropComplete(droppedFiles(event.dataTransfer))
      }}
    >
      <div className="pointer-events-none flex flex-1 items-center justify-center rounded-xl border-3 border-primary border-dashed p-6 text-center font-bold text-2xl text-primary">
        {children}
      </div>
    </div>,
    document.querySelector('.main') ?? document.body,
  )
  return (
    <>
      {mark}
      {zone}
    </>
  )
}
