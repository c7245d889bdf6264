// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { groupPeer } from '../peers/peer'
import { ARCHIVE, completeDialogLoad, failDialogLoad, forgetDialogLoads, IN_USE, loadIdOf, startHistoryLoad } from './load-status'
import { useUpToDate } from './up-to-date'

test('a group counts as here once its archive is here, too, and stays so while it is looked through or loaded anew', () => {
  const unbind = () => {}
  applyOperations({ loadMoreHistory: () => {}, bindConnectState: () => ({ unbind }) } as unknown as Partial<Operations>)
  const peer = groupPeer(1)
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
  act(() => void startHistoryLoad(peer, IN_USE, true))
  expect(states()).toEqual(['yes', 'yes'])
  expect(renderHook(() => useUpToDate(peer)).result.current).toBe('yes')

  act(() => forgetDialogLoads(peer))
  expect(states()).toEqual(['yes', 'yes'])
  expect(renderHook(() => useUpToDate(peer)).result.current).toBe('loading')
})
