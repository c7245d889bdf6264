import { useSyncExternalStore } from 'react'

export type Breakpoint = 'mobile' | 'tablet' | 'laptop' | 'desktop' | 'large-desktop'
export type WidthClass = 'xs' | 'sm' | 'md' | 'lg' | 'xl'

/** The stylesheet's breakpoints, and the finer widths that dialogs and pickers ask for. In px at the usual size of letters, the widest first. */
const BREAKPOINTS = { 'large-desktop': 1536, desktop: 1200, laptop: 900, tablet: 480, mobile: 0 } as const
const WIDTH_CLASSES = { xl: 1536, lg: 1200, md: 900, sm: 600, xs: 0 } as const

const reached = <Name extends string>(steps: Record<Name, number>, width: number): Name =>
  (Object.keys(steps) as Name[]).find((name) => width >= steps[name])!

let size = 0
/** The letters of this person's browser, 1 being the usual size. */
function textSize(): number {
  size ||= (Number.parseFloat(getComputedStyle(document.documentElement).fontSize) || 16) / 16
  return size
}

/** Rows whose height is given in px must grow with their text. */
export const textScale = (): number => Math.max(1, textSize())

const onResize = (listener: () => void) => {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}

export const getBreakpoint = (): Breakpoint => reached(BREAKPOINTS, window.innerWidth / textSize())
export const getWidthClass = (): WidthClass => reached(WIDTH_CLASSES, window.innerWidth / textSize())

export const useBreakpoint = (): Breakpoint => useSyncExternalStore(onResize, getBreakpoint)
export const useWidthClass = (): WidthClass => useSyncExternalStore(onResize, getWidthClass)

const queries = new Map<string, MediaQueryList>()
function mediaQuery(text: string): MediaQueryList {
  let query = queries.get(text)
  if (!query) queries.set(text, (query = window.matchMedia(text)))
  return query
}

export function useMedia(text: string): boolean {
  return useSyncExternalStore(
    (listener) => {
      const query = mediaQuery(text)
      query.addEventListener('change', listener)
      return () => query.removeEventListener('change', listener)
    },
    () => mediaQuery(text).matches,
  )
}

const TOUCH = '(pointer: coarse)'
export const useIsTouch = (): boolean => useMedia(TOUCH)
/** The same for what happens now. On such a screen a field that gets the keyboard brings it up, over half of the page. */
export const isTouch = (): boolean => mediaQuery(TOUCH).matches

const MOBILE = '(max-width: 37.5rem), (max-width: 59.375rem) and (max-height: 28.125rem)'

/** How much room there is and which way the window lies. */
export function useLayoutKind() {
  const isMobile = useMedia(MOBILE)
  const isTablet = useMedia('(max-width: 57.8125rem)') && !isMobile
  return {
    isMobile,
    isTablet,
    isDesktop: !isMobile && !isTablet,
    isLandscape: useMedia('(orientation: landscape)'),
    isTouchScreen: useIsTouch(),
  }
}

const onViewport = (listener: () => void) => {
  window.visualViewport?.addEventListener('resize', listener)
  window.addEventListener('resize', listener)
  return () => {
    window.visualViewport?.removeEventListener('resize', listener)
    window.removeEventListener('resize', listener)
  }
}

/** The height of the window above an on-screen keyboard; enlarging the page by two fingers doesn't change it. */
export function heightAboveKeyboard(): number {
  const { visualViewport: viewport } = window
  return viewport ? Math.round(viewport.height * viewport.scale) : window.innerHeight
}

/** The same for what is drawn; 0 where a page is drawn without a window. */
export const useVisualViewport = (): number => useSyncExternalStore(onViewport, heightAboveKeyboard, () => 0)
