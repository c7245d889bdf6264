import { createValue, useSelected } from '../../app/state'

type Editing = Readonly<Record<number, string>>

/** The submission that each form is open for, by group; a form that isn't named is filled in anew. */
const EditingStore = createValue<Editing>({})

export const useEditedRid = (gid: number): string | null => useSelected(EditingStore, (state) => state[gid] ?? null)
export const enableEditMode = (gid: number, rid: string): void => EditingStore.change((edited) => ({ ...edited, [gid]: rid }))
export const disableEditMode = (gid: number): void => EditingStore.change(({ [gid]: _, ...others }) => others)
