import type { UiPeer } from '../../../app/peers/peer'
import { createStore } from '../../../app/state'

type SelectionAction = { type: 'TOGGLE_SELECTED'; peer: UiPeer } | { type: 'CLEAR_SELECTED' }

/** Conversations chosen for something that is done to all of them. While there are any, a press selects. */
export const SelectionStore = createStore<readonly UiPeer[], SelectionAction>({
  initial: [],
  reduce(selected, action) {
    if (action.type === 'CLEAR_SELECTED') return selected.length === 0 ? selected : []
    const others = selected.filter(({ key }) => key !== action.peer.key)
    return others.length < selected.length ? others : [...selected, action.peer]
  },
})

export const toggleSelected = (peer: UiPeer): void => SelectionStore.dispatch({ type: 'TOGGLE_SELECTED', peer })
export const clearSelected = (): void => SelectionStore.dispatch({ type: 'CLEAR_SELECTED' })
