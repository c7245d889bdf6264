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
  const held = written.get(key)
  if (held) held.more = {}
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
    const draft = written.get(key) ?? { current: undefined, more: readStoredJson(STORED + key, {}) }
    written.set(key, draft)
    return {
      draft,
      isKept: true,
      isLive: () => isHere.current,
      reopen() {},
      onWrite() {
        if (Object.keys(draft.more ?? {}).length === 0) removeStored(STORED + key)
        else writeStored(STORED + key, answersToKeep(draft.more))
      },
    }
  }, [key])
}
