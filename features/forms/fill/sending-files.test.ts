// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { applyOperations } from '../../../api'
import { groupPeer } from '../../../app/peers/peer'
import { type FormElement, FormFieldType } from '../../../ui/elements/form/element'
import { cellsOf } from './sending'

test('answers wait for their files, but not once the phone was put away', async () => {
  applyOperations({ getUid: () => 1, createRandomId: () => '7', sendFileMessage: () => 0, createExtString: () => ({}) as never })
  const peer = groupPeer(3)
  const elements: FormElement[] = [{ tag: 'scan', type: FormFieldType.FILE }]
  const given = { scan: [new File(['plan'], 'plan.txt')] }
  const form = { peer, rid: '5', elements, isKept: () => true, given, seen: {}, edited: null }
  const cells = cellsOf({ peer, submissionId: '5', senderId: 2 }, form)
  const soon = new Promise((resolve) => setTimeout(resolve, 50, 'waiting'))
  expect(await Promise.race([cells, soon])).toBe('waiting')
  Object.defineProperty(document, 'hidden', { value: true })
  document.dispatchEvent(new Event('visibilitychange'))
  expect((await cells).to).toEqual([{ tag: 'scan', value: '["7"]' }])
})
