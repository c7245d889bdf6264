import { createValue, useSelected } from '../state'

/** Keys of conversations with events that arrived but aren't stored yet. */
export const BusyStore = createValue<ReadonlySet<string>>(new Set())

const running = new Map<string, Promise<void>>()

/** Notes that the events of a conversation are being handled. */
export function noteWork(key: string, work: Promise<void>): void {
  running.set(key, work)
  BusyStore.change((busy) => new Set(busy).add(key))
  void work.then(() => {
    if (running.get(key) !== work) return
    running.delete(key)
    BusyStore.change((busy) => new Set([...busy].filter((one) => one !== key)))
  })
}

/** Resolves once everything that arrived so far was handed on. */
export const whenHandled = async (): Promise<void> => void (await Promise.all(running.values()))

export const useIsBusy = (peerKey: string): boolean => useSelected(BusyStore, (busy) => busy.has(peerKey))
