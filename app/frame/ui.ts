import { AppStore, createSlice } from '../state'
import { readStored, writeStored } from '../storage/local'

// Read by a small script before the page draws anything, so it must keep this name and form.
const NIGHT_MODE_KEY = 'night-mode'

export interface UiSlice {
  /** On a narrow window: the conversation, not the list. */
  isDialogShown: boolean
  isNightModeEnabled: boolean
  /** A network's own colour; without one the brand's. */
  primaryColor: string | undefined
  recentEmojis: readonly string[]
}

declare module '../state/app-store' {
  interface Slices {
    ui: UiSlice
  }
  interface SliceActions {
    APP_UI_DIALOG_SHOW: boolean
    APP_UI_PRIMARY_COLOR_CHANGE: string | undefined
    APP_UI_NIGHT_MODE_TOGGLE: boolean
    /** Emoji just used, and how many of the oldest go. */
    APP_UI_UPDATE_RECENT_EMOJIS: { emojis: readonly string[]; overFlowAmount: number }
  }
}

createSlice('ui', {
  initial: {
    isDialogShown: false,
    isNightModeEnabled: readStored(NIGHT_MODE_KEY) === 'true',
    primaryColor: undefined,
    recentEmojis: [],
  },
  reduce(state, action) {
    switch (action.type) {
      case 'APP_UI_DIALOG_SHOW':
        return state.isDialogShown === action.payload ? state : { ...state, isDialogShown: action.payload }
      case 'APP_UI_PRIMARY_COLOR_CHANGE':
        return state.primaryColor === action.payload ? state : { ...state, primaryColor: action.payload }
      case 'APP_UI_NIGHT_MODE_TOGGLE':
        return { ...state, isNightModeEnabled: action.payload }
      case 'APP_UI_UPDATE_RECENT_EMOJIS': {
        const { emojis, overFlowAmount } = action.payload
        const others = state.recentEmojis.filter((id) => !emojis.includes(id))
        return { ...state, recentEmojis: [...others, ...emojis].slice(Math.max(0, overFlowAmount)) }
      }
      default:
        return state
    }
  },
})

export function toggleNightMode(isEnabled: boolean): void {
  writeStored(NIGHT_MODE_KEY, String(isEnabled))
  AppStore.dispatch({ type: 'APP_UI_NIGHT_MODE_TOGGLE', payload: isEnabled })
}
