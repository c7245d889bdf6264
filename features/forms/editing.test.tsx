// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { renderHook, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { groupPeer } from '../../app/peers/peer'
import { ToldStore } from '../../app/refusals'
import { writeStored } from '../../app/storage/local'
import { loadTexts } from '../../app/texts'
import { useResumedEdit } from './editing'
import { draftKey, loadDraft, saveDraft } from './fill/drafts'

/**
 * Vitest lifts mock factories above the imports, so the state they read must be hoisted too.
 * Setting it and rendering again plays the end of loading.
 */
const load = vi.hoisted(() => ({ state: 'loading' }))
vi.mock('../../app/history/up-to-date', () => ({ useUpToDate: () => load.state }))

test('what was being changed in a submission comes back when that was deleted while the program was closed, not while it is on its way', async () => {
  await loadTexts('en')
  const schema = JSON.stringify([{ tag: 'f1', type: 1, title: 'Reason' }])
  applyOperations({ getGroup: () => ({ ext: { 'meta-schema': schema } }) } as unknown as Operations)
  const peer = groupPeer(5)
  const key = draftKey(peer.key, '9')
  await saveDraft(key, { f1: 'Rain' }, true)
  writeStored('form-edited 5', '9')
  const { rerender } = renderHook(() => useResumedEdit(peer, []))
  // Submission 9 is absent from the empty list, but while the state is 'loading' that proves
  // nothing, so the draft must still be there.
  expect(await loadDraft(key)).toEqual({ f1: 'Rain' })
  load.state = 'yes'
  rerender()
  // Now the absence counts as a deletion: the writer is told the draft's text, and the remembered
  // rid goes.
  await waitFor(() => expect(ToldStore.getState()).toContain('Rain'))
  expect(localStorage.getItem('form-edited 5')).toBeNull()
})
