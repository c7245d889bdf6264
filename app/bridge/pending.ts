import { createStore, useSelected } from '../state'

type PendingKind = 'update' | 'delete'
type PendingAction = { type: 'MARK'; rids: readonly string[]; kind: PendingKind } | { type: 'UNMARK'; rids: readonly string[] }

/** Items that the own user has changed or deleted, and that the service hasn't answered for yet. */
export const PendingStore = createStore<ReadonlyMap<string, PendingKind>, PendingAction>({
  initial: new Map(),
  reduce(marked, action) {
    const kind = action.type === 'MARK' ? action.kind : undefined
    if (action.rids.every((rid) => marked.get(rid) === kind)) return marked
    const next = new Map(marked)
    for (const rid of action.rids) kind ? next.set(rid, kind) : next.delete(rid)
    return next
  },
})

export const markPending = (rids: readonly string[], kind: PendingKind = 'update'): void =>
  PendingStore.dispatch({ type: 'MARK', rids, kind })
export const unmarkPending = (rids: readonly string[]): void => PendingStore.dispatch({ type: 'UNMARK', rids })

/** Whether an item waits to be changed or deleted; undefined when it waits for nothing. */
export const usePending = (rid: string): PendingKind | undefined => useSelected(PendingStore, (marked) => marked.get(rid))
export const useIsPending = (rid: string): boolean => usePending(rid) !== undefined
