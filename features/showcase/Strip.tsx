import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { isRtl } from '../../app/texts'
import { IconButton } from '../../ui/kit/components/IconButton'
import { ChevronLeftIcon, ChevronRightIcon } from '../../ui/kit/icons'
import { useKitTexts } from '../../ui/kit/texts'

/** Entries side by side that scroll by hand, wheel, keyboard, and for a mouse by two buttons, which show where there is more. */
export function Strip({ label, children }: { label: string; children: ReactNode }) {
  const text = useKitTexts()
  const strip = useRef<HTMLDivElement>(null)
  const [more, setMore] = useState({ before: false, after: false })
  const measure = () => {
    const { scrollLeft, scrollWidth, clientWidth } = strip.current!
    const at = Math.abs(scrollLeft)
    const next = { before: at > 8, after: at < scrollWidth - clientWidth - 8 }
    setMore((last) => (last.before === next.before && last.after === next.after ? last : next))
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: other entries have another width
  useLayoutEffect(() => {
    const observer = new ResizeObserver(measure)
    observer.observe(strip.current!)
    measure()
    return () => observer.disconnect()
  }, [children])
  const turn = (way: 1 | -1) => () => {
    const element = strip.current!
    element.scrollBy({ left: way * (isRtl() ? -1 : 1) * element.clientWidth * 0.8, behavior: 'smooth' })
  }
  const button = 'absolute inset-y-0 my-auto bg-background-backgroundPaper shadow-4 pointer-coarse:hidden'
  return (
    <div className="relative">
      <div
        ref={strip}
        role="group"
        aria-label={label}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard
        tabIndex={0}
        onScroll={measure}
        className="no-scrollbar -m-1 flex snap-x snap-mandatory gap-3 overflow-x-auto rounded-2xl p-1"
      >
        {children}
      </div>
      {more.before && (
        <IconButton aria-label={text('previous')} onPress={turn(-1)} className={`${button} start-1`} data-testid="showcase-listButton">
          <ChevronLeftIcon className="w-5 rtl:rotate-180" />
        </IconButton>
      )}
      {more.after && (
        <IconButton aria-label={text('next')} onPress={turn(1)} className={`${button} end-1`} data-testid="showcase-listButton">
          <ChevronRightIcon className="w-5 rtl:rotate-180" />
        </IconButton>
      )}
    </div>
  )
}
