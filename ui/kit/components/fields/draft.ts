import { useCallback, useRef, useState } from 'react'
import { equal } from '../../../../app/state'

export interface Draft<Fields> {
  /** What the form shows: typed where the person changed something, stored elsewhere. */
  fields: Fields
  set: <Name extends keyof Fields>(name: Name, value: Fields[Name]) => void
  /** Only what differs from what is stored, as a patch to save. */
  changes: Partial<Fields>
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
  const latest = useRef(stored)
  latest.current = stored
  const set = useCallback(<Name extends keyof Fields>(name: Name, value: Fields[Name]) => {
    setTyped((before) => {
      const next = { ...before, [name]: value }
      // Typed back to what is stored: no change any more.
      if (equal(value, latest.current[name])) delete next[name]
      return next
    })
  }, [])
  const reset = useCallback(() => setTyped({}), [])
  const changes = Object.fromEntries(
    Object.entries(typed).filter(([name, value]) => !equal(value, stored[name as keyof Fields])),
  ) as Partial<Fields>
  return { fields: { ...stored, ...typed }, set, changes, hasChanges: Object.keys(changes).length > 0, reset }
}
