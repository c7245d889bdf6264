import { useEffect } from 'react'
import { Api } from '../../api'
import { lasting } from '../../api/lasting'
import { useUpToDate } from '../../app/history/up-to-date'
import { openModal } from '../../app/modals'
import type { UiPeer } from '../../app/peers/peer'
import { createValue, useSelected } from '../../app/state'
import { readStored, removeStored, writeStored } from '../../app/storage/local'
import { draftKey, giveBackDraft, loadDraft } from './fill/drafts'
import type { Submission } from './forms'

type Editing = Readonly<Record<number, string>>

/** How the list stood from which a submission was opened. Whoever works through it goes on there. */
export interface ListView {
  displayAll: boolean
  tab: 'all' | 'new'
  search: string
  senderId: number | null
  /** When the submission was sent at which he was. */
  date: number
}

/** The submission that each form is open for, by group; a form that isn't named is filled in anew. */
const EditingStore = createValue<Editing>({})
const EDITED = lasting('account', 'form-edited ')

export const useEditedRid = (gid: number): string | null => useSelected(EditingStore, (state) => state[gid] ?? null)
const lists = new Map<number, ListView>()
export function enableEditMode(gid: number, rid: string, list?: ListView): void {
  if (list) lists.set(gid, list)
  else lists.delete(gid)
  EditingStore.change((edited) => ({ ...edited, [gid]: rid }))
  writeStored(EDITED + gid, rid)
}
/** Gives the list to go on in. */
export function disableEditMode(gid: number): ListView | undefined {
  EditingStore.change(({ [gid]: _, ...others }) => others)
  removeStored(EDITED + gid)
  const list = lists.get(gid)
  lists.delete(gid)
  return list
}

/** Opens the list again from which a submission was changed. */
export function goOnIn(gid: number, list: ListView | undefined): void {
  if (!list) return
  openModal('formSubmissions', { gid, ...list })
}

function endEdit(gid: number, peerKey: string, rid: string): void {
  disableEditMode(gid)
  void giveBackDraft(Api.getGroup(gid), draftKey(peerKey, rid))
}

/**
 * After a reload of the page a submission is open again in which something was changed, and not sent. If it was deleted meanwhile, its writer
 * has that back.
 */
export function useResumedEdit(peer: UiPeer, submissions: readonly Submission[] | null): void {
  // What isn't here may only be on its way.
  const isWhole = useUpToDate(peer) === 'yes'
  const { id, key } = peer
  useEffect(() => {
    const rid = readStored(EDITED + id)
    if (!rid || EditingStore.getState()[id] || !submissions) return
    if (!submissions.some((one) => one.rid === rid)) {
      if (isWhole) endEdit(id, key, rid)
      return
    }
    void loadDraft(draftKey(key, rid)).then((draft) => {
      if (draft && Object.keys(draft).length > 0) enableEditMode(id, rid)
      else removeStored(EDITED + id)
    })
  }, [id, key, submissions, isWhole])
}

/** Somebody has deleted the submission that is being changed: the form is a new one then, and what was written stays in sight. */
export function useGoneSubmission(peer: UiPeer, rid: string | null, isGone: boolean): void {
  useEffect(() => {
    if (isGone && rid) endEdit(peer.id, peer.key, rid)
  }, [peer, rid, isGone])
}

/** The form is deleted, with all that was filled in and not sent. */
export async function giveBackForm(peer: UiPeer): Promise<void> {
  const group = Api.getGroup(peer.id)
  // Whoever leaves it, or deletes it himself, has been asked.
  if (!group?.isDeleted || group.ownerId === Api.getUid()) return
  const edited = readStored(EDITED + peer.id)
  disableEditMode(peer.id)
  for (const rid of edited ? [null, edited] : [null]) await giveBackDraft(group, draftKey(peer.key, rid))
}
