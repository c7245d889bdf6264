import { createContext, type Dispatch, type SetStateAction, useCallback, useContext, useEffect, useRef, useState } from 'react'
import type { Json } from '../../../../api/exact-json'
import type { Field } from '../../../../app/features/fields'
import { equal } from '../../../../app/state'

export interface Draft<Fields> {
  /** What the form shows: typed where the person changed something, stored elsewhere. */
  fields: Fields
  set: <Name extends keyof Fields>(name: Name, value: Fields[Name]) => void
  /** Only what differs from what is stored, as a patch to save. */
  changes: Partial<Fields>
  /** What the changes were made from: others may have changed the same fields since. */
  seen: Partial<Fields>
  hasChanges: boolean
  /** Forget what was typed, after saving or to start again. */
  reset: () => void
}

// biome-ignore lint/suspicious/noExplicitAny: each field has a value of its own, which only the form knows
type Lists<Fields> = { readonly [Name in keyof Fields]?: Field<any> }

const NO_LISTS = {}

/** What somebody has typed, by its field, and what stood there before. */
interface Typed {
  typed: object
  first: object
}

/** What was written in a dialog: by its name what `useKept` holds, by the names of its fields the draft of a form. */
export type Written = Map<string, Typed>

export interface DialogAround {
  written: Written
  /** The conversation that it belongs to. */
  home?: string | undefined
  reopen: () => void
  /** Hears that something else is written. */
  onWrite?: () => void
  /** Whether all that is written outlives the page. */
  isKept?: boolean
  /** False while it fades out, or goes with the whole page: what was written then stays for the next time. */
  isLive?: () => boolean
}

/**
 * The dialog around a form: it keeps what is typed, so that it can be opened again as it was left. A page or an editor inside that is left
 * takes its part with it. Whether an editor is open has to be kept, too, or the next one with the same fields would have its text.
 */
export const DialogContext = createContext<DialogAround | null>(null)

function note(dialog: DialogAround, part: string, typed: object, first: object = {}): void {
  const isEmpty = Object.keys(typed).length === 0
  if (isEmpty && !dialog.written.has(part)) return
  if (isEmpty) dialog.written.delete(part)
  else dialog.written.set(part, { typed, first })
  dialog.onWrite?.()
}

/** The parts of each dialog that are on the screen. */
const partsOf = new WeakMap<DialogAround, string[]>()

function usePart(dialog: DialogAround | null, part: string): void {
  useEffect(() => {
    if (!dialog) return
    const parts = partsOf.get(dialog) ?? []
    partsOf.set(dialog, parts)
    if (import.meta.env.DEV && parts.includes(part))
      console.error(`Two forms in one dialog share what is typed: name one of them (${part})`)
    parts.push(part)
    return () => {
      parts.splice(parts.indexOf(part), 1)
      if (dialog.isLive?.()) note(dialog, part, {})
    }
  }, [dialog, part])
}

/**
 * State of a dialog that comes back with it, for what is no field of a stored record. Never for secrets. `begun` is what it holds at first
 * where somebody has chosen that before the dialog was opened: he wants it back, too.
 */
export function useKept<Value>(name: string, initial: Value | (() => Value), begun?: Value): [Value, Dispatch<SetStateAction<Value>>] {
  const dialog = useContext(DialogContext)
  const [first] = useState(initial)
  const [value, setValue] = useState<Value>(() => {
    const left = dialog?.written.get(name)
    return left ? (left.typed as Record<string, Value>)[name]! : (begun ?? first)
  })
  useEffect(() => {
    if (dialog) note(dialog, name, equal(value, first) ? {} : { [name]: value })
  }, [dialog, name, value, first])
  usePart(dialog, name)
  return [value, setValue]
}

/**
 * The fields of a form over a record that may change while the form is open: what the person typed stays, all else follows the record.
 * Of `lists` only what the person did counts, so that they follow the record in everything else. `name` tells it from another form in the
 * same dialog that has the same fields.
 */
export function useDraft<Fields extends object>(
  stored: Fields,
  lists: Lists<Fields> = NO_LISTS,
  name = Object.keys(stored).join(),
): Draft<Fields> {
  const dialog = useContext(DialogContext)
  const [part] = useState(name)
  const [left] = useState(() => dialog?.written.get(part))
  const [typed, setTyped] = useState<Partial<Record<keyof Fields, unknown>>>(left?.typed ?? {})
  /** The stored values when the person began to change them. */
  const first = useRef<Partial<Fields>>(left?.first ?? {})
  useEffect(() => {
    if (dialog) note(dialog, part, typed, first.current)
  }, [dialog, part, typed])
  usePart(dialog, part)
  const latest = useRef({ stored, lists })
  latest.current = { stored, lists }
  const set = useCallback(<Name extends keyof Fields>(name: Name, value: Fields[Name]) => {
    if (!(name in first.current)) first.current[name] = latest.current.stored[name]
    setTyped((before) => {
      const { stored, lists } = latest.current
      const list = lists[name]
      const next = { ...before, [name]: list ? list.diff(stored[name], value) : value }
      // Typed back to what is stored: no change any more.
      if (list ? next[name] === undefined : equal(value, stored[name])) {
        delete next[name]
        delete first.current[name]
      }
      return next
    })
  }, [])
  const reset = useCallback(() => {
    first.current = {}
    setTyped({})
  }, [])
  // Long lists cost time: only what was typed last is worked out anew.
  const done = useRef(new Map<keyof Fields, { list: unknown; from: unknown; change: unknown; value: unknown; isChanged: boolean }>())
  const shown = Object.entries(typed).map(([key, change]) => {
    const name = key as keyof Fields
    const from = stored[name]
    const list = lists[name]
    let one = done.current.get(name)
    if (!one || one.list !== list || one.from !== from || one.change !== change) {
      const value = list ? list.apply(from, change as Json) : change
      one = { list, from, change, value, isChanged: !equal(value, from) }
      done.current.set(name, one)
    }
    return [name, one.value, one.isChanged] as const
  })
  const changed = shown.filter(([, , isChanged]) => isChanged)
  return {
    fields: { ...stored, ...Object.fromEntries(shown.map(([name, value]) => [name, value])) },
    set,
    changes: Object.fromEntries(changed.map(([name, value]) => [name, value])) as Partial<Fields>,
    seen: Object.fromEntries(changed.map(([name]) => [name, lists[name] ? stored[name] : first.current[name]])) as Partial<Fields>,
    hasChanges: changed.length > 0,
    reset,
  }
}
