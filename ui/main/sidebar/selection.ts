import type { UiPeer } from '../../../app/peers/peer'
import { createValue } from '../../../app/state'

/** Conversations chosen for something that is done to all of them. While there are any, a press selects. */
export const SelectionStore = createValue<readonly UiPeer[]>([])

export const toggleSelected = (peer: UiPeer): void =>
  SelectionStore.change((selected) => {
    const others = selected.filter(({ key }) => key !== peer.key)
    return others.length < selected.length ? others : [...selected, peer]
  })
export const clearSelected = (): void => SelectionStore.change((selected) => (selected.length === 0 ? selected : []))
