import type { Action, ReducingStore } from './store'

type Handler<A extends Action> = (action: A) => unknown

/**
 * Hands every action to all its stores. When `dispatch` returns, each store holds its new state and all listeners have run.
 */
export class Bus<A extends Action> {
  private readonly stores: ReducingStore<unknown, A>[] = []
  private readonly workers: { handlers: Map<string, Handler<A>>; last: Promise<unknown> }[] = []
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
    for (const worker of this.workers) {
      const handler = worker.handlers.get(action.type)
      if (!handler) continue
      worker.last = worker.last
        .then(() => handler(action))
        .catch((error) => console.error(`The work that follows ${action.type} failed`, error))
    }
  }

  /**
   * Work that follows actions. The handlers of one call take turns: what began earlier ends before the next begins.
   * Gives a function that ends it.
   */
  on<T extends A['type']>(handlers: { [K in T]: Handler<Extract<A, { type: K }>> }): () => void {
    const worker = { handlers: new Map(Object.entries(handlers) as [string, Handler<A>][]), last: Promise.resolve() as Promise<unknown> }
    this.workers.push(worker)
    return () => void this.workers.splice(this.workers.indexOf(worker), 1)
  }
}
