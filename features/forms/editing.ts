import { createStore, useSelected } from '../../app/state'

type Editing = Readonly<Record<number, string>>

/** The submission that each form is open for, by group; a form that isn't named is filled in anew. */
const EditingStore = createStore<Editing, { type: 'SET'; gid: number; rid: string | null }>({
  initial: {},
  reduce(state, { gid, rid }) {
    const { [gid]: _, ...others } = state
    return rid === null ? others : { ...others, [gid]: rid }
  },
})

export const useEditedRid = (gid: number): string | null => useSelected(EditingStore, (state) => state[gid] ?? null)
export const enableEditMode = (gid: number, rid: string): void => EditingStore.dispatch({ type: 'SET', gid, rid })
export const disableEditMode = (gid: number): void => EditingStore.dispatch({ type: 'SET', gid, rid: null })
