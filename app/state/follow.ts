import type { BindingHandle } from '../../api'
import { equal } from './equal'
import type { Store } from './store'

/** Whoever comes back within this time finds what took work to read. */
const LINGERS = 5 * 60_000

/**
 * A store that follows one of the engine's bindings for as long as anybody listens, and where `lingers` says so, some minutes more.
 * `now` tells the value while nothing is followed; it is asked once and again after the end.
 */
export function follow<Value>(
  bind: (deliver: (value: Value) => void) => BindingHandle,
  now: () => Value,
  lingers: () => boolean = () => false,
): Store<Value> {
  const listeners = new Set<() => void>()
  let current: { value: Value } | null = null
  let handle: BindingHandle | null = null
  let leaving: ReturnType<typeof setTimeout> | undefined

  const end = () => {
    handle?.unbind()
    handle = null
    current = null
  }
  const subscribe = (listener: () => void) => {
    const own = () => listener()
    listeners.add(own)
    clearTimeout(leaving)
    if (!handle) {
      try {
        handle = bind((value) => {
          if (current && equal(current.value, value)) return // bindings deliver equal values again
          current = { value }
          for (const listener of [...listeners]) listener()
        })
      } catch (error) {
        console.warn('A binding was refused', error) // a user or group that isn't stored yet
      }
    }
    return () => {
      listeners.delete(own)
      if (listeners.size > 0) return
      clearTimeout(leaving)
      if (lingers()) leaving = setTimeout(end, LINGERS)
      else end()
    }
  }
  return {
    getState: () => {
      current ??= { value: now() }
      return current.value
    },
    subscribe,
    addListener: (listener) => ({ remove: subscribe(listener) }),
  }
}

/** One followed store a key, made when first asked for. */
export function followEach<Key extends string | number, Value>(make: (key: Key) => Store<Value>): (key: Key) => Store<Value> {
  const stores = new Map<Key, Store<Value>>()
  return (key) => {
    let store = stores.get(key)
    if (!store) stores.set(key, (store = make(key)))
    return store
  }
}
