export { AppStore, createAction, createSlice, type SliceAction, type SliceActions, type Slices } from './app-store'
export { Bus } from './bus'
export {
  AppDispatcher,
  type DispatcherAction,
  type DispatcherActions,
  dispatchAction,
  dispatchAsync,
  type RequestActions,
} from './dispatcher'
export { equal } from './equal'
export { follow, followEach, useStore } from './follow'
export { type Action, createStore, type ReducingStore, type Store } from './store'
export { useNow } from './use-now'
export { useAppState, useSelected, useStoreState } from './use-store'
