import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { isRtl } from '../../app/texts'
import { cx } from '../../ui/kit/components/cx'
import { IconButton } from '../../ui/kit/components/IconButton'
import { ChevronLeftIcon, ChevronRightIcon } from '../../ui/kit/icons'
import { useKitTexts } from '../../ui/kit/texts'

interface Props {
  label: string
  /** After the last entry comes the first again; dots below tell where one is. */
  isEndless?: boolean
  children: ReactNode
}

/** Entries side by side that scroll by hand, wheel, keyboard, and for a mouse by two buttons, which show where there is more. */
export function Strip({ label, isEndless = false, children }: Props) {
  const text = useKitTexts()
  const strip = useRef<HTMLDivElement>(null)
  const [{ place, pages }, setView] = useState({ place: 0, pages: 1 })
  const measure = () => {
    const { scrollLeft, scrollWidth, clientWidth } = strip.current!
    const count = clientWidth === 0 ? 1 : Math.ceil((scrollWidth - 8) / clientWidth)
    const room = scrollWidth - clientWidth
    // The last page begins before a whole width more.
    const at = room < 8 ? 0 : Math.round((Math.abs(scrollLeft) / room) * (count - 1))
    setView((last) => (last.place === at && last.pages === count ? last : { place: at, pages: count }))
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: other entries have another width
  useLayoutEffect(() => {
    const observer = new ResizeObserver(measure)
    observer.observe(strip.current!)
    measure()
    return () => observer.disconnect()
  }, [children])
  const go = (page: number) => {
    const element = strip.current!
    const left = ((element.scrollWidth - element.clientWidth) * ((page + pages) % pages)) / (pages - 1)
    element.scrollTo({ left: isRtl() ? -left : left, behavior: 'smooth' })
  }
  const hasMore = (way: 1 | -1) => pages > 1 && (isEndless || (way === 1 ? place < pages - 1 : place > 0))
  const arrow = (way: 1 | -1, className: string) =>
    hasMore(way) && (
      <IconButton
        aria-label={text(way === 1 ? 'next' : 'previous')}
        onPress={() => go(place + way)}
        className={cx('pointer-coarse:hidden', className)}
        data-testid="showcase-listButton"
      >
        {way === 1 ? <ChevronRightIcon className="w-5" /> : <ChevronLeftIcon className="w-5" />}
      </IconButton>
    )
  const onPicture = 'absolute inset-y-0 my-auto bg-background-backgroundPaper shadow-4'
  return (
    <div>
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
        {!isEndless && arrow(-1, `${onPicture} start-1`)}
        {!isEndless && arrow(1, `${onPicture} end-1`)}
      </div>
      {/* Small entries would be covered by the buttons, so these stand below. */}
      {isEndless && pages > 1 && (
        <div className="mt-1 flex min-h-6 items-center justify-center gap-1">
          {arrow(-1, '')}
          <span aria-hidden="true" className="flex gap-1.5">
            {Array.from({ length: pages }, (_, page) => (
              <span
                key={page}
                className={cx('size-1.5 rounded-full transition-colors', page === place ? 'bg-primary' : 'bg-dividerBorder')}
              />
            ))}
          </span>
          {arrow(1, '')}
        </div>
      )}
    </div>
  )
}
