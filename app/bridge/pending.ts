import { createStore, useSelected } from '../state'

type PendingAction = { type: 'MARK' | 'UNMARK'; rids: readonly string[] }

/** Items that the own user has changed or deleted, and that the service hasn't answered for yet. */
export const PendingStore = createStore<ReadonlySet<string>, PendingAction>({
  initial: new Set(),
  reduce(marked, { type, rids }) {
    if (rids.every((rid) => marked.has(rid) === (type === 'MARK'))) return marked
    const next = new Set(marked)
    for (const rid of rids) type === 'MARK' ? next.add(rid) : next.delete(rid)
    return next
  },
})

export const markPending = (rids: readonly string[]): void => PendingStore.dispatch({ type: 'MARK', rids })
export const unmarkPending = (rids: readonly string[]): void => PendingStore.dispatch({ type: 'UNMARK', rids })

export const useIsPending = (rid: string): boolean => useSelected(PendingStore, (marked) => marked.has(rid))
