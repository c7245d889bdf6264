import { Bus } from './bus'
import { createStore, type ReducingStore, type StoreDefinition } from './store'

/**
 * The dispatcher's actions: name to the fields that stand beside `type`. Each store declares its own next to its reducer:
 *
 *     declare module '../state/dispatcher' { interface DispatcherActions { DRAFT_CHANGE: { draft: string } } }
 */
export interface DispatcherActions {
  /** Closes every dialog that this dispatcher's stores hold. */
  MODAL_STATE_RESET: object
}

/** For `extends`: the three actions of a request. */
export type RequestActions<Name extends string, Payload extends object, Response = unknown> = { [K in Name]: Payload } & {
  [K in `${Name}_SUCCESS`]: Payload & { response: Response }
} & { [K in `${Name}_ERROR`]: Payload & { error: unknown } }

export type DispatcherAction = { [T in keyof DispatcherActions]: { type: T } & DispatcherActions[T] }[keyof DispatcherActions]

type Payload<T extends keyof DispatcherActions> = object extends DispatcherActions[T]
  ? [payload?: DispatcherActions[T]]
  : [payload: DispatcherActions[T]]

/** The name of a request: the one that also has a `_SUCCESS` and an `_ERROR`. */
type RequestName = { [T in keyof DispatcherActions]: `${T}_ERROR` extends keyof DispatcherActions ? T : never }[keyof DispatcherActions]

const bus = new Bus<DispatcherAction>()

export const dispatchAction = <T extends keyof DispatcherActions>(type: T, ...[payload]: Payload<T>): void =>
  bus.dispatch({ type, ...(payload as object | undefined) } as DispatcherAction)

/**
 * Announces a request, then its outcome with `response` or `error`. The promise it gives never rejects: it tells whether the
 * request succeeded.
 */
export async function dispatchAsync<T extends RequestName>(
  promise: PromiseLike<unknown>,
  type: T,
  payload: DispatcherActions[T],
): Promise<boolean> {
  const fields = payload as object
  bus.dispatch({ type, ...fields } as DispatcherAction)
  let outcome: { response: unknown } | { error: unknown }
  try {
    outcome = { response: await promise }
  } catch (error) {
    outcome = { error }
  }
  const isDone = 'response' in outcome
  bus.dispatch({ type: `${type}_${isDone ? 'SUCCESS' : 'ERROR'}`, ...fields, ...outcome } as unknown as DispatcherAction)
  return isDone
}

export const AppDispatcher = {
  dispatch: bus.dispatch,
  dispatchAction,
  dispatchAsync,
  on: bus.on.bind(bus) as typeof bus.on,
  /** Makes a store and registers it. */
  createStore: <State>(definition: StoreDefinition<State, DispatcherAction>): ReducingStore<State, DispatcherAction> =>
    bus.register(createStore(definition)),
}
