import { createSlice } from '../state'

declare module '../state/app-store' {
  interface Slices {
    /** How much of the conversation list the engine has loaded, 0 to 100. */
    dialogs: { loadProgress: number }
  }
  interface SliceActions {
    DIALOGS_LOAD_PROGRESS_CHANGE: { loadProgress: number }
  }
}

createSlice('dialogs', {
  initial: { loadProgress: 0 },
  reduce: (state, action) => (action.type === 'DIALOGS_LOAD_PROGRESS_CHANGE' ? action.payload : state),
})
