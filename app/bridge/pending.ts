import { createValue, useSelected } from '../state'

type PendingKind = 'update' | 'delete'

/** Items that the own user has changed or deleted, and that the service hasn't answered for yet. */
export const PendingStore = createValue<ReadonlyMap<string, PendingKind>>(new Map())

function mark(rids: readonly string[], kind: PendingKind | undefined): void {
  const marked = PendingStore.getState()
  if (rids.every((rid) => marked.get(rid) === kind)) return
  const next = new Map(marked)
  for (const rid of rids) kind ? next.set(rid, kind) : next.delete(rid)
  PendingStore.set(next)
}

export const markPending = (rids: readonly string[], kind: PendingKind = 'update'): void => mark(rids, kind)
export const unmarkPending = (rids: readonly string[]): void => mark(rids, undefined)

/** Whether an item waits to be changed or deleted; undefined when it waits for nothing. */
export const usePending = (rid: string): PendingKind | undefined => useSelected(PendingStore, (marked) => marked.get(rid))
export const useIsPending = (rid: string): boolean => usePending(rid) !== undefined
