import {
  createContext,
  type Dispatch,
  type SetStateAction,
  useCallback,
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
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

/** What somebody has typed, and what stood there before. */
interface Typed {
  typed: object
  first: object
}

/** What was written in a dialog: the draft of its first form, and by name what `useKept` holds. */
export interface Written {
  current: Typed | undefined
  more?: Record<string, unknown>
}

/** The first form in a dialog. React may begin to draw one several times before it shows it, each time under another id. */
interface Owner {
  id: string
  fields: string
  isShown: boolean
}

export interface DialogAround {
  draft: Written
  reopen: () => void
  /** Hears that something else is written. */
  onWrite?: () => void
  /** Whether all that is written outlives the page. */
  isKept?: boolean
  /** False while it fades out, or goes with the whole page: what was written then stays for the next time. */
  isLive?: () => boolean
  owner?: Owner
}

/**
 * The dialog around a form: it keeps what is typed, so that it can be opened again as it was left. That goes for one form at a time, and for
 * what `useKept` holds. A page or an editor inside that is left takes its part with it.
 */
export const DialogContext = createContext<DialogAround | null>(null)

function keep(dialog: DialogAround, name: string, kept: { value: unknown } | undefined): void {
  const { [name]: _, ...others } = dialog.draft.more ?? {}
  dialog.draft.more = kept ? { ...others, [name]: kept.value } : others
  dialog.onWrite?.()
}

/** State of a dialog that comes back with it, for what is no field of a stored record. Never for secrets. */
export function useKept<Value>(name: string, initial: Value | (() => Value)): [Value, Dispatch<SetStateAction<Value>>] {
  const dialog = useContext(DialogContext)
  const [first] = useState(initial)
  const [value, setValue] = useState<Value>(() =>
    dialog?.draft.more && name in dialog.draft.more ? (dialog.draft.more[name] as Value) : first,
  )
  useEffect(() => {
    if (dialog) keep(dialog, name, equal(value, first) ? undefined : { value })
  }, [dialog, name, value, first])
  useEffect(() => () => void (dialog?.isLive?.() && keep(dialog, name, undefined)), [dialog, name])
  return [value, setValue]
}

/**
 * The fields of a form over a record that may change while the form is open: what the person typed stays, all else follows the record.
 * Of `lists` only what the person did counts, so that they follow the record in everything else.
 */
export function useDraft<Fields extends object>(stored: Fields, lists: Lists<Fields> = NO_LISTS): Draft<Fields> {
  const dialog = useContext(DialogContext)
  const id = useId()
  const [draft] = useState(() => {
    if (!dialog) return
    const fields = Object.keys(stored).join()
    if (!dialog.owner || (!dialog.owner.isShown && dialog.owner.fields === fields)) dialog.owner = { id, fields, isShown: false }
    return dialog.owner.id === id ? dialog.draft : undefined
  })
  useLayoutEffect(() => {
    if (draft && dialog?.owner) dialog.owner.isShown = true
  }, [draft, dialog])
  // What was written on another page of the dialog isn't for this one.
  const [left] = useState(() => (Object.keys(draft?.current?.typed ?? {}).every((name) => name in stored) ? draft?.current : undefined))
  const [typed, setTyped] = useState<Partial<Record<keyof Fields, unknown>>>(left?.typed ?? {})
  /** The stored values when the person began to change them. */
  const first = useRef<Partial<Fields>>(left?.first ?? {})
  useEffect(() => {
    if (!draft) return
    draft.current = { typed, first: first.current }
    dialog?.onWrite?.()
  }, [draft, dialog, typed])
  useEffect(
    () => () => {
      if (!draft || !dialog?.isLive?.()) return
      draft.current = undefined
      delete dialog.owner
      dialog.onWrite?.()
    },
    [draft, dialog],
  )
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
