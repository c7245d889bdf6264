import { useCallback, useRef, useState } from 'react'
import { equal } from '../../../../app/state'

export interface Draft<Fields> {
  /** What the form shows: typed where the person changed something, stored elsewhere. */
  fields: Fields
  set: <Name extends keyof Fields>(name: Name, value: Fields[Name]) => void
  /** Only what differs from what is stored, as a patch to save. */
  changes: Partial<Fields>
  /** What stood in these fields when the person began to change them: others may have changed it since. */
  seen: Partial<Fields>
  hasChanges: boolean
  /** Forget what was typed, after saving or to start again. */
  reset: () => void
}

/**
 * The fields of a form over a record that may change while the form is open: what the person typed stays,
 * all else follows the record.
 */
export function useDraft<Fields extends object>(stored: Fields): Draft<Fields> {
  const [typed, setTyped] = useState<Partial<Fields>>({})
  const seen = useRef<Partial<Fields>>({})
  const latest = useRef(stored)
  latest.current = stored
  const set = useCallback(<Name extends keyof Fields>(name: Name, value: Fields[Name]) => {
    if (!(name in seen.current)) seen.current[name] = latest.current[name]
    setTyped((before) => {
      const next = { ...before, [name]: value }
      // Typed back to what is stored: no change any more.
      if (equal(value, latest.current[name])) {
        delete next[name]
        delete seen.current[name]
      }
      return next
    })
  }, [])
  const reset = useCallback(() => {
    seen.current = {}
    setTyped({})
  }, [])
  const changes = Object.fromEntries(
    Object.entries(typed).filter(([name, value]) => !equal(value, stored[name as keyof Fields])),
  ) as Partial<Fields>
  return { fields: { ...stored, ...typed }, set, changes, seen: seen.current, hasChanges: Object.keys(changes).length > 0, reset }
}
