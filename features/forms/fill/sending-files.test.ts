// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { applyOperations } from '../../../api'
import { holdFile } from '../../../app/features/held-files'
import { groupPeer } from '../../../app/peers/peer'
import { FormFieldType } from '../../../ui/elements/form/element'
import { loadDraft, saveDraft } from './drafts'
import { addOrUpdateSubmission } from './sending'

test('answers wait for their files, but not once the phone was put away', async () => {
  const sendJsonMessage = vi.fn()
  // Nothing here ever reports the file as delivered, so the answers are left waiting.
  const others = {
    getUid: () => 1,
    getGroup: () => null,
    prepareFile: async () => {},
    sendFileMessage: () => 0 as const,
    createExtString: () => ({}) as never,
  }
  applyOperations({ ...others, createRandomId: () => '7', sendJsonMessage })
  const elements = [{ tag: 'scan', type: FormFieldType.FILE }]
  const given = { scan: [holdFile(new File(['plan'], 'plan.txt')).rid] }
  void addOrUpdateSubmission({ peer: groupPeer(3), rid: '5', elements, isKept: () => true, given, seen: {}, edited: null })
  // Long enough for answers that don't wait to show up as a call.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(sendJsonMessage).not.toHaveBeenCalled()
  // An own property hides the getter of jsdom. The event must follow, as `whenHidden` looks again
  // only when it is told.
  Object.defineProperty(document, 'hidden', { value: true })
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(sendJsonMessage.mock.calls[0]![1]).toContain('7'))
})

test('a file that there was no room for has to be picked again after a reload', async () => {
  applyOperations({ createRandomId: () => '8' })
  // Each write to the database fails as on a full disk, so the file is held in memory alone.
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  const { rid, kept } = holdFile(new File(['plan'], 'plan.txt'))
  await kept
  // The draft goes into a database as well, so writing has to work again before it is saved.
  full.mockRestore()
  await saveDraft('g4', { scan: [rid] })
  // While the page lives the file is still at hand, and its id stays.
  expect(await loadDraft('g4')).toEqual({ scan: ['8'] })
  // Fresh modules stand for a reload: what was in memory is gone, what was stored remains.
  vi.resetModules()
  const next = await import('./drafts')
  expect(await next.loadDraft('g4')).toEqual({ scan: [{ name: 'plan.txt' }] })
})
