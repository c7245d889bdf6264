import { createStore, useSelected } from '../state'

type BusyAction = { type: 'BEGIN' | 'END'; key: string }

/** Keys of conversations with events that arrived but aren't stored yet. */
export const BusyStore = createStore<ReadonlySet<string>, BusyAction>({
  initial: new Set(),
  reduce(busy, { type, key }) {
    const next = new Set(busy)
    if (type === 'BEGIN') next.add(key)
    else next.delete(key)
    return next
  },
})

export const useIsBusy = (peerKey: string): boolean => useSelected(BusyStore, (busy) => busy.has(peerKey))
