import { createSlice } from '../state'
import { readStored, writeStored } from '../storage/local'

/** Width classes of the window, from the given width on. */
export const Breakpoints = { mobile: 0, tablet: 480, laptop: 900, desktop: 1200, 'large-desktop': 1536 } as const
export type BreakpointName = keyof typeof Breakpoints

export const breakpointOf = (width: number): BreakpointName =>
  (Object.entries(Breakpoints) as [BreakpointName, number][]).findLast(([, from]) => width >= from)?.[0] ?? 'mobile'

// Read by a small script before the page draws anything, so it must keep this name and form.
const NIGHT_MODE_KEY = 'night-mode'

export interface UiSlice {
  /** On a narrow window: the conversation, not the list. */
  isDialogShown: boolean
  isNightModeEnabled: boolean
  breakpoint: BreakpointName
  forceOpenSidebar: boolean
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
    APP_UI_UPDATE_BREAKPOINT: BreakpointName
    /** Emoji just used, and how many of the oldest go. */
    APP_UI_UPDATE_RECENT_EMOJIS: { emojis: readonly string[]; overFlowAmount: number }
  }
}

createSlice('ui', {
  initial: {
    isDialogShown: false,
    isNightModeEnabled: readStored(NIGHT_MODE_KEY) === 'true',
    breakpoint: breakpointOf(globalThis.innerWidth ?? Breakpoints.desktop),
    forceOpenSidebar: false,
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
      case 'APP_UI_UPDATE_BREAKPOINT':
        return { ...state, breakpoint: action.payload }
      case 'APP_UI_UPDATE_RECENT_EMOJIS': {
        const { emojis, overFlowAmount } = action.payload
        return { ...state, recentEmojis: [...state.recentEmojis, ...emojis].slice(Math.max(0, overFlowAmount)) }
      }
      default:
        return state
    }
  },
})

export const storeNightMode = (isEnabled: boolean): boolean => writeStored(NIGHT_MODE_KEY, String(isEnabled))
