export interface Action {
  readonly type: string
}

/** What readers see of a store. */
export interface Store<State> {
  getState(): State
  subscribe(listener: () => void): () => void
  addListener(listener: () => void): { remove(): void }
}

/** A store whose state changes only by actions. `take` and `announce` are the two halves of a dispatch that spans several stores. */
export interface ReducingStore<State, A extends Action> extends Store<State> {
  dispatch(action: A): void
  take(action: A): boolean
  announce(): void
}

export interface StoreDefinition<State, A extends Action> {
  initial: State
  /** Gives a new record when the action changes something and the same one otherwise. Must not dispatch. */
  reduce(state: State, action: A): State
}

/** A store that is set, not told what happened. */
export interface ValueStore<Value> extends Store<Value> {
  set(value: Value): void
  /** Makes the new value from the present one. */
  change(make: (value: Value) => Value): void
}

export function createValue<Value>(initial: Value): ValueStore<Value> {
  const store = createStore<Value, { type: 'SET'; value: Value }>({ initial, reduce: (_, { value }) => value })
  const set = (value: Value) => store.dispatch({ type: 'SET', value })
  return { ...store, set, change: (make) => set(make(store.getState())) }
}

export function createStore<State, A extends Action>({ initial, reduce }: StoreDefinition<State, A>): ReducingStore<State, A> {
  let state = initial
  const listeners = new Set<() => void>()

  const subscribe = (listener: () => void) => {
    // A wrapper each time, so that one function subscribed twice has two subscriptions.
    const own = () => listener()
    listeners.add(own)
    return () => void listeners.delete(own)
  }

  const store: ReducingStore<State, A> = {
    getState: () => state,
    subscribe,
    addListener: (listener) => ({ remove: subscribe(listener) }),
    take(action) {
      const next = reduce(state, action)
      if (next === undefined) throw new Error(`A store gave no state for ${action.type}`)
      if (next === state) return false
      state = next
      return true
    },
    announce() {
      for (const listener of [...listeners]) {
        try {
          listener()
        } catch (error) {
          // The other listeners still hear of the change.
          console.error('A listener of a store failed', error)
        }
      }
    },
    dispatch(action) {
      if (store.take(action)) store.announce()
    },
  }
  return store
}
