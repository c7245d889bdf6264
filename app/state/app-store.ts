import { Bus } from './bus'
import { createStore, type StoreDefinition } from './store'

/** The slices of the central state, by name. Each slice declares itself next to its reducer, as its actions do. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the slices
export interface Slices {}

/** The central state's actions: name to payload, `undefined` for none. */
export interface SliceActions {
  /** Closes every dialog of the slice "modal". */
  MODAL_STATE_RESET: undefined
}

export type SliceAction =
  { [T in keyof SliceActions]: { type: T; payload: SliceActions[T] } }[keyof SliceActions] | { type: 'SLICE_ADDED'; payload?: undefined }

type Reduce = (state: unknown, action: SliceAction) => unknown

const slices = new Map<string, { initial: unknown; reduce: Reduce }>()

const bus = new Bus<SliceAction>()
const store = bus.register(
  createStore<Slices, SliceAction>({
    initial: {} as Slices,
    reduce(state, action) {
      const old = state as unknown as Record<string, unknown>
      let next = old
      for (const [name, { initial, reduce }] of slices) {
        const slice = reduce(name in old ? old[name] : initial, action)
        if (slice === undefined) throw new Error(`The slice ${name} gave no state for ${action.type}`)
        if (slice === old[name]) continue
        if (next === old) next = { ...old }
        next[name] = slice
      }
      return next as unknown as Slices
    },
  }),
)

/** Adds a slice under its name. Features add theirs when their code loads. */
export function createSlice<Name extends keyof Slices>(name: Name, definition: StoreDefinition<Slices[Name], SliceAction>): void {
  slices.set(name, definition as unknown as { initial: unknown; reduce: Reduce })
  bus.dispatch({ type: 'SLICE_ADDED' })
}

export const AppStore = {
  dispatch: bus.dispatch,
  getState: store.getState,
  subscribe: store.subscribe,
  addListener: store.addListener,
}
