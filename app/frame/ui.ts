import { lasting } from '../../api/lasting'
import { createValue } from '../state'
import { readStored, writeStored } from '../storage/local'

// Read by a small script before the page draws anything, so it must keep this name and form.
const NIGHT_MODE_KEY = lasting('device', 'night-mode')

export interface UiState {
  /** On a narrow window: the conversation, not the list. */
  isDialogShown: boolean
  isNightModeEnabled: boolean
  /** A network's own colour; without one the brand's. */
  primaryColor: string | undefined
  recentEmojis: readonly string[]
}

export const UiStore = createValue<UiState>({
  isDialogShown: false,
  isNightModeEnabled: readStored(NIGHT_MODE_KEY) === 'true',
  primaryColor: undefined,
  recentEmojis: [],
})

export const changeUi = (fields: Partial<UiState>): void => UiStore.set({ ...UiStore.getState(), ...fields })

/** Emoji that were just used stand last; `overFlowAmount` of the oldest go. */
export function updateRecentEmojis(emojis: readonly string[], overFlowAmount: number): void {
  const others = UiStore.getState().recentEmojis.filter((id) => !emojis.includes(id))
  changeUi({ recentEmojis: [...others, ...emojis].slice(Math.max(0, overFlowAmount)) })
}

export function toggleNightMode(isEnabled: boolean): void {
  writeStored(NIGHT_MODE_KEY, String(isEnabled))
  changeUi({ isNightModeEnabled: isEnabled })
}
