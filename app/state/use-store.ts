import { useRef, useSyncExternalStore } from 'react'
import { equal } from './equal'
import type { Store } from './store'

/** The whole state of a store. */
export const useStore = <Value>(store: Store<Value>): Value => useSyncExternalStore(store.subscribe, store.getState, store.getState)

/**
 * What a component shows of a store. A selection that is equal to the last one is dropped, so the component renders only when
 * that has changed.
 */
export function useSelected<State, Value>(store: Store<State>, select: (state: State) => Value): Value {
  const last = useRef<{ value: Value } | null>(null)
  const read = () => {
    const value = select(store.getState())
    if (last.current && equal(last.current.value, value)) return last.current.value
    last.current = { value }
    return value
  }
  return useSyncExternalStore(store.subscribe, read, read)
}
