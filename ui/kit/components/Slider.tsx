/*
 * Shows slides in a strip that the browser itself scrolls and snaps. The scroll position leads: an
 * arrow only scrolls the strip, and the scroll event then sets `page`, which the dots and the next
 * press of an arrow go by. Finger and wheel take the same way into the state. Both directions
 * count a page as the strip's `clientWidth`.
 */
import { Children, type CSSProperties, type ReactNode, useRef, useState } from 'react'
import { useLocale } from 'react-aria-components/I18nProvider'
import { ChevronLeftIcon, ChevronRightIcon } from '../icons'
import { useKitTexts } from '../texts'
import { cx } from './cx'
import { IconButton } from './IconButton'

export interface SliderProps {
  /** The slides. */
  children: ReactNode
  /** How many are seen at once. */
  perView?: number
  className?: string
  'aria-label'?: string
}

/** Slides side by side, moved by finger, wheel, arrows and dots. After the last page comes the first again. */
export function Slider({ children, perView = 1, className, ...rest }: SliderProps) {
  const text = useKitTexts()
  const { direction } = useLocale()
  const strip = useRef<HTMLDivElement>(null)
  const [page, setPage] = useState(0)
  // Drops null, undefined and booleans, so that a child left out by a condition makes no empty
  // slide and isn't counted.
  const slides = Children.toArray(children)
  // Six slides at three per view make two pages. No slides make 0, and then arrows and dots stay
  // away.
  const pages = Math.ceil(slides.length / perView)
  const go = (next: number) => {
    const element = strip.current!
    // In right-to-left pages `scrollLeft` runs from 0 into the negative, so the target is negated
    // here and the scroll handler takes the absolute value.
    const side = direction === 'rtl' ? -1 : 1
    // Adding `pages` keeps the remainder from being negative: with four pages, -1 gives 3, the
    // last one, and 4 gives 0, the first.
    element.scrollTo({ left: side * ((next + pages) % pages) * element.clientWidth, behavior: 'smooth' })
  }
  const arrow = 'absolute top-1/2 z-1 -translate-y-1/2 bg-background-backgroundPaper shadow-3'
  return (
    <section aria-label={rest['aria-label']} className={cx('relative', className)}>
      <div
        ref={strip}
        onScroll={({ currentTarget: { scrollLeft, clientWidth } }) => setPage(Math.round(Math.abs(scrollLeft) / clientWidth))}
        className="no-scrollbar flex snap-x snap-mandatory overflow-x-auto"
      >
        {slides.map((slide, index) => (
          <div
            key={index}
            className={cx('shrink-0 px-1.5', index % perView === 0 && 'snap-start')}
            style={{ width: `${100 / perView}%` } as CSSProperties}
          >
            {slide}
          </div>
        ))}
      </div>
      {pages > 1 && (
        <>
          <IconButton
            size="small"
            aria-label={text('previous')}
            tooltip={false}
            onPress={() => go(page - 1)}
            className={cx(arrow, 'start-2')}
          >
            <ChevronLeftIcon />
          </IconButton>
          <IconButton size="small" aria-label={text('next')} tooltip={false} onPress={() => go(page + 1)} className={cx(arrow, 'end-2')}>
            <ChevronRightIcon />
          </IconButton>
          <div aria-hidden="true" className="flex justify-center gap-1.5 pt-3">
            {Array.from({ length: pages }, (_, index) => (
              <span key={index} className={cx('h-1.5 rounded-full transition-all', index === page ? 'w-4 bg-primary' : 'w-1.5 bg-field')} />
            ))}
          </div>
        </>
      )}
    </section>
  )
}
