import { createStore, useSelected } from '../state'

type BusyAction = { type: 'BEGIN' | 'END'; key: string }

/** Conversations of which something has come that isn't in their tables yet. */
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
