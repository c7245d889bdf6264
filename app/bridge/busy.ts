import { createValue, useSelected } from '../state'

/** Keys of conversations with events that arrived but aren't stored yet. */
export const BusyStore = createValue<ReadonlySet<string>>(new Set())

export const beginWork = (key: string): void => BusyStore.change((busy) => new Set(busy).add(key))
export const endWork = (key: string): void => BusyStore.change((busy) => new Set([...busy].filter((one) => one !== key)))

export const useIsBusy = (peerKey: string): boolean => useSelected(BusyStore, (busy) => busy.has(peerKey))
