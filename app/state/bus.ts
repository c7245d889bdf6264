import type { Action, ReducingStore } from './store'

/** Hands every action to all its stores. When `dispatch` returns, each holds its new state and all listeners have run. */
export class Bus<A extends Action> {
  private readonly stores: ReducingStore<unknown, A>[] = []
  private reducing: string | undefined

  register<State>(store: ReducingStore<State, A>): ReducingStore<State, A> {
    this.stores.push(store as ReducingStore<unknown, A>)
    return store
  }

  readonly dispatch = (action: A): void => {
    if (this.reducing) throw new Error(`${action.type} was dispatched while ${this.reducing} was being reduced`)
    const changed: ReducingStore<unknown, A>[] = []
    this.reducing = action.type
    try {
      for (const store of this.stores) if (store.take(action)) changed.push(store)
    } finally {
      this.reducing = undefined
      for (const store of changed) store.announce()
    }
  }
}
