// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { groupPeer } from '../peers/peer'
import {
  ARCHIVE,
  completeDialogLoad,
  failDialogLoad,
  forgetDialogLoads,
  IN_USE,
  loadIdOf,
  recallLoads,
  startHistoryLoad,
} from './load-status'
import { useUpToDate } from './up-to-date'

// Loading is counted per part of the group: the hook without a part waits for both loads, the one
// for the part in use ignores the archive.
test('a group counts as here once its archive is here, too, and stays so while it is looked through or loaded anew', () => {
  const unbind = () => {}
  // Asking for more history does nothing here, so the test itself decides when a load ends and
  // how.
  applyOperations({ loadMoreHistory: () => {}, bindConnectState: () => ({ unbind }) } as unknown as Partial<Operations>)
  const peer = groupPeer(1)
  // The load id is looked up at each call, so the ending meets the load that the peer has at that
  // moment.
  const end = (finish: typeof completeDialogLoad, part: typeof IN_USE) => act(() => finish(peer, loadIdOf(peer, part).id))
  const whole = renderHook(() => useUpToDate(peer))
  const board = renderHook(() => useUpToDate(peer, 'in use'))
  const states = () => [whole.result.current, board.result.current]

  end(failDialogLoad, IN_USE)
  expect(states()).toEqual(['loading', 'loading'])
  end(completeDialogLoad, IN_USE)
  expect(states()).toEqual(['loading', 'yes'])
  end(completeDialogLoad, ARCHIVE)
  expect(states()).toEqual(['yes', 'yes'])
  // The new load leaves the earlier success standing: even a hook mounted now, which has shown
  // nothing yet, answers yes.
  act(() => void startHistoryLoad(peer, IN_USE, true))
  expect(states()).toEqual(['yes', 'yes'])
  expect(renderHook(() => useUpToDate(peer)).result.current).toBe('yes')

  // With the loads forgotten, only the key that the two mounted hooks keep in their own state
  // holds them at yes; a fresh hook has no such key.
  act(() => forgetDialogLoads(peer))
  expect(states()).toEqual(['yes', 'yes'])
  expect(renderHook(() => useUpToDate(peer)).result.current).toBe('loading')
})

test('what was whole to an earlier version, which knew no archive, is shown also where the service can not be asked', () => {
  const peer = groupPeer(2)
  const { id } = loadIdOf(peer, IN_USE)
  const record = { conductorId: id, isLoading: false, loadComplete: true, loadFailed: false, loadProgress: 100 }
  // Stored by group id, then by load id. Group 2 was complete and group 3 wasn't, and neither has
  // an entry for an archive.
  localStorage.setItem('dialogs-status-data', JSON.stringify({ 2: { [id]: record }, 3: { [id]: { ...record, loadComplete: false } } }))
  recallLoads()
  const states = [2, 3].map((gid) => renderHook(() => useUpToDate(groupPeer(gid))).result.current)
  expect(states).toEqual(['yes', 'loading'])
})
