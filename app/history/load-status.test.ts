// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { applyOperations } from '../../api'
import { groupPeer } from '../peers/peer'
import { completeDialogLoad, fullLoadDialog, IN_USE, startHistoryLoad } from './load-status'

test('the load of a group is remembered, and that of a single message leaves nothing behind', () => {
  applyOperations({ loadMoreHistory: () => {} })
  const peer = groupPeer(1)
  const whole = fullLoadDialog(peer)
  // The randomIds make withoutSingles return undefined for this record, and JSON.stringify then
  // leaves the member out.
  const single = startHistoryLoad(peer, { ...IN_USE, randomIds: ['7'] }, true)
  // Completing writes to the storage at once, without the one-second delay of progress, so the
  // next line can read it.
  for (const { conductorId } of [whole, single]) completeDialogLoad(peer, conductorId)
  expect(Object.keys(JSON.parse(localStorage.getItem('dialogs-status-data')!)[1])).toEqual([whole.conductorId])
})
