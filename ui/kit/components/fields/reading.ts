import { createContext, useCallback, useContext, useEffect, useMemo, useRef, useState } from 'react'

// Picked files take a while to be read, from a network drive many seconds. Whoever saves the form that they were picked in waits for them,
// and nobody else.

type Take = (work: unknown) => void

export interface Reading {
  /** Whether somebody has pressed to save, and waits. */
  isAwaited: boolean
  /** Notes work on files that were picked here. What isn't a promise is done already. */
  take: Take
  /** Saves at once, or when all is there; of several presses that wait only one counts. A form is sent anew then: its fields may refuse. */
  save(form?: EventTarget): void
}

/** Whatever is saved as a whole provides one, a dialog or a page with a button of its own. */
export const ReadingContext = createContext<Reading>({ isAwaited: false, take() {}, save() {} })
export const useReadingAround = (): Reading => useContext(ReadingContext)

/** `onSave` does the saving. `onTake` hears of each work, for whoever looks after it when this is left. */
export function useReading(onSave: () => void, onTake?: Take): Reading {
  const count = useRef(0)
  const [isReading, setReading] = useState(false)
  const [isAwaited, setAwaited] = useState(false)
  const form = useRef<EventTarget>(undefined)
  const latest = useRef({ onSave, onTake })
  latest.current = { onSave, onTake }
  const take = useCallback((work: unknown) => {
    if (!(work instanceof Promise)) return
    latest.current.onTake?.(work)
    count.current++
    setReading(true)
    const end = () => setReading(--count.current > 0)
    work.then(end, end)
  }, [])
  const save = useCallback((sent?: EventTarget) => {
    if (count.current === 0) return latest.current.onSave()
    form.current = sent
    setAwaited(true)
  }, [])
  // By then the files are drawn, and are saved with the rest.
  useEffect(() => {
    if (isReading || !isAwaited) return
    setAwaited(false)
    // React can't draw at once in here, as some fields ask it to.
    queueMicrotask(() => (form.current instanceof HTMLFormElement ? form.current.requestSubmit() : latest.current.onSave()))
  }, [isReading, isAwaited])
  return useMemo(() => ({ isAwaited, take, save }), [isAwaited, take, save])
}
