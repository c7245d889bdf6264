import { useRef, useSyncExternalStore } from 'react'
import { AppStore, type Slices } from './app-store'
import { equal } from './equal'
import type { Store } from './store'

/**
 * A value calculated from a store, again after each change of the store or of a dependency. A new value that is deeply equal to
 * the last one is dropped, so the component renders only when what it shows has changed.
 */
export function useStoreState<S extends Store<unknown>, Value>(
  store: S,
  calculate: (previous: unknown, store: S) => Value,
  dependencies: readonly unknown[] = [],
  alwaysUpdate = false,
): Value {
  const last = useRef<{ store: S; state: unknown; dependencies: readonly unknown[]; value: Value } | null>(null)
  const read = () => {
    const known = last.current
    const state = store.getState()
    if (known && known.store === store && known.state === state && sameItems(known.dependencies, dependencies)) return known.value
    const value = calculate(known ? known.value : null, store)
    const kept = known && !alwaysUpdate && equal(known.value, value) ? known.value : value
    last.current = { store, state, dependencies, value: kept }
    return kept
  }
  return useSyncExternalStore(store.subscribe, read, read)
}

/** A selection from a store's state. A new record or list with the same members counts as unchanged. */
export function useSelected<State, Value>(store: Store<State>, select: (state: State) => Value): Value {
  const last = useRef<{ value: Value } | null>(null)
  const read = () => {
    const value = select(store.getState())
    if (last.current && sameMembers(last.current.value, value)) return last.current.value
    last.current = { value }
    return value
  }
  return useSyncExternalStore(store.subscribe, read, read)
}

/** A selection from the central state, `useAppState((state) => state.ui.breakpoint)`. */
export const useAppState = <Value>(select: (state: Slices) => Value): Value => useSelected(AppStore, select)

const sameItems = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((item, index) => Object.is(item, b[index]))

function sameMembers(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (Array.isArray(a) && Array.isArray(b)) return sameItems(a, b)
  if (!isRecord(a) || !isRecord(b)) return false
  const keys = Object.keys(a)
  return keys.length === Object.keys(b).length && keys.every((key) => key in b && Object.is(a[key], b[key]))
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype
