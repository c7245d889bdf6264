/*
 * Holds in the app's store which message's recording plays, and whether it does.
 */
import { createSlice } from '../state'

export interface VoiceSlice {
  isPlaying: boolean
  /** The message whose recording plays, or played last. */
  playerId: string | null
}

declare module '../state/app-store' {
  interface Slices {
    voice: VoiceSlice
  }
  interface SliceActions {
    VOICE_PLAY: string
    VOICE_PAUSE: undefined
  }
}

createSlice('voice', {
  initial: { isPlaying: false, playerId: null },
  reduce(state, action) {
    if (action.type === 'VOICE_PLAY') return { isPlaying: true, playerId: action.payload }
    // A pause keeps playerId; for any other action the same object goes back, unchanged.
    return action.type === 'VOICE_PAUSE' ? { ...state, isPlaying: false } : state
  },
})
