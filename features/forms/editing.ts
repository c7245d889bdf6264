import { useEffect } from 'react'
import type { UiPeer } from '../../app/peers/peer'
import { tellDeleted } from '../../app/refusals'
import { createValue, useSelected } from '../../app/state'
import { draftKey, loadDraft, removeDraft } from './fill/drafts'
import { wordsOf } from './forms'

type Editing = Readonly<Record<number, string>>

/** The submission that each form is open for, by group; a form that isn't named is filled in anew. */
const EditingStore = createValue<Editing>({})

export const useEditedRid = (gid: number): string | null => useSelected(EditingStore, (state) => state[gid] ?? null)
export const enableEditMode = (gid: number, rid: string): void => EditingStore.change((edited) => ({ ...edited, [gid]: rid }))
export const disableEditMode = (gid: number): void => EditingStore.change(({ [gid]: _, ...others }) => others)

/** Somebody has deleted the submission that is being changed: the form is a new one then, and what was written stays in sight. */
export function useGoneSubmission(peer: UiPeer, rid: string | null, isGone: boolean): void {
  useEffect(() => {
    if (!isGone) return
    disableEditMode(peer.id)
    const key = draftKey(peer.key, rid)
    void loadDraft(key).then((answers) => {
      tellDeleted(
        Object.values(answers ?? {})
          .flatMap(wordsOf)
          .join('\n\n'),
      )
      return removeDraft(key)
    })
  }, [peer, rid, isGone])
}
