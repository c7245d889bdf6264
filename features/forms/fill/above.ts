import { useLayoutEffect, useMemo, useRef } from 'react'
import { lasting } from '../../../api/lasting'
import { readStoredJson, removeStored, writeStored } from '../../../app/storage/local'
import { answersToKeep } from '../../../ui/elements/form/element'
import type { DialogAround, Written } from '../../../ui/kit/components/fields/draft'

// What is half written above a form, such as a row of a table, is kept as the form itself is.

const STORED = lasting('account', 'form-dialogs ')

/** With the files that were picked there, for as long as the page is open. */
const written = new Map<string, Written>()

export function forgetAbove(key: string): void {
  written.get(key)?.clear()
  removeStored(STORED + key)
}

/** Goes around the fields of a form; `key` is that of its draft. */
export function useAbove(key: string): DialogAround {
  const isHere = useRef(true)
  // Ends before the effects of what it holds.
  useLayoutEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
    }
  }, [])
  return useMemo(() => {
    const stored = () => Object.entries(readStoredJson<Record<string, object>>(STORED + key, {}))
    const held: Written = written.get(key) ?? new Map(stored().map(([part, typed]) => [part, { typed, first: {} }]))
    written.set(key, held)
    return {
      written: held,
      isKept: true,
      isLive: () => isHere.current,
      reopen() {},
      onWrite() {
        if (held.size === 0) removeStored(STORED + key)
        else writeStored(STORED + key, answersToKeep(Object.fromEntries([...held].map(([part, { typed }]) => [part, typed]))))
      },
    }
  }, [key])
}
