import { type RefObject, useEffect, useRef, useState } from 'react'

/*
 * While a long scroll animation runs, nobody should react to what passes by: observers hold their news back until it ends.
 */
const busyWatchers = new Set<{ start: () => void; end: () => void }>()
let busyTimer: ReturnType<typeof setTimeout> | null = null

/** Starts or extends the busy period; the result ends it early. */
export function markAnimationBusy(duration = 1000): () => void {
  if (busyTimer === null) for (const { start } of busyWatchers) start()
  else clearTimeout(busyTimer)
  const end = () => {
    if (busyTimer !== timer) return // extended by another animation
    clearTimeout(timer)
    busyTimer = null
    for (const watcher of busyWatchers) watcher.end()
  }
  const timer = setTimeout(end, duration)
  busyTimer = timer
  return end
}

export function useAnimationBusyWatch(onStart: () => void, onEnd: () => void, isDisabled = false): void {
  const latest = useRef({ onStart, onEnd })
  latest.current = { onStart, onEnd }
  useEffect(() => {
    if (isDisabled) return
    const watcher = { start: () => latest.current.onStart(), end: () => latest.current.onEnd() }
    busyWatchers.add(watcher)
    if (busyTimer !== null) watcher.start()
    return () => {
      busyWatchers.delete(watcher)
    }
  }, [isDisabled])
}

type OnEntry = (entry: IntersectionObserverEntry) => void

export interface VisibilityOptions {
  /** The element that scrolls; without one the window. */
  rootRef?: RefObject<Element | null>
  /** News are handed out at most once in this time, the first at once. */
  throttleMs?: number
  margin?: number
  threshold?: number | number[]
}

export interface Visibility {
  /** Watches an element, optionally with its own callback; the result stops it. */
  observe: (element: Element, onEntry?: OnEntry) => () => void
  /** Holds news back until as many calls of `unfreeze`. */
  freeze: () => void
  unfreeze: () => void
}

/** Tells which elements come into view and leave it. The operations keep their identity and call the latest callback. */
export function useIntersectionObserver(
  options: VisibilityOptions,
  onEntries?: (entries: IntersectionObserverEntry[]) => void,
): Visibility {
  const latest = useRef({ options, onEntries })
  latest.current = { options, onEntries }
  const [watch] = useState(() => createVisibility(() => latest.current))
  useEffect(() => watch.end, [watch])
  useAnimationBusyWatch(watch.freeze, watch.unfreeze)
  return watch
}

function createVisibility(
  now: () => { options: VisibilityOptions; onEntries?: (entries: IntersectionObserverEntry[]) => void },
): Visibility & { end: () => void } {
  const collected = new Map<Element, IntersectionObserverEntry>()
  const callbacks = new Map<Element, OnEntry>()
  let observer: IntersectionObserver | null = null
  let frozen = 0
  let pause: ReturnType<typeof setTimeout> | null = null

  const flush = () => {
    if (frozen > 0 || pause !== null || collected.size === 0) return
    const entries = [...collected.values()]
    collected.clear()
    for (const entry of entries) callbacks.get(entry.target)?.(entry)
    now().onEntries?.(entries)
    const { throttleMs } = now().options
    if (!throttleMs) return
    pause = setTimeout(() => {
      pause = null
      flush()
    }, throttleMs)
  }
  const start = () => {
    const { rootRef, margin, threshold } = now().options
    return new IntersectionObserver(
      (entries) => {
        for (const entry of entries) collected.set(entry.target, entry)
        flush()
      },
      { root: rootRef?.current, ...(margin && { rootMargin: `${margin}px` }), ...(threshold !== undefined && { threshold }) },
    )
  }
  return {
    observe(element, onEntry) {
      observer ??= start()
      observer.observe(element)
      if (onEntry) callbacks.set(element, onEntry)
      return () => {
        observer?.unobserve(element)
        callbacks.delete(element)
        collected.delete(element)
      }
    },
    freeze: () => void frozen++,
    unfreeze() {
      frozen = Math.max(0, frozen - 1)
      flush()
    },
    end() {
      observer?.disconnect()
      observer = null
      callbacks.clear()
      collected.clear()
      if (pause !== null) clearTimeout(pause)
      pause = null
    },
  }
}
