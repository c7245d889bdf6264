/*
 * Holds both load stores to the same contract: a record is found by conversation and filter,
 * whatever the direction or the order in lists. The first import puts an IndexedDB in place for
 * Dexie.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { groupPeer, userPeer } from '../../../model/peer'
import { databaseLoadStore, type HistoryFilter, type HistoryLoadState, memoryLoadStore } from './load-store'

/**
 * The conductor id is 2^53 + 1, which a number can't hold: a store that went through Number would
 * give back 9007199254740992.
 */
const record: HistoryLoadState = {
  conductorId: 9007199254740993n,
  messageCount: 40,
  loadedCount: 20,
  cursor: 1767600000000n,
  isComplete: false,
}
const plain: HistoryFilter = { mode: 'BACKWARD' }
const tasks: HistoryFilter = { mode: 'FORWARD', dataTypes: ['task', 'note'], parentIds: [-5n] }

test.each([
  ['database', databaseLoadStore],
  ['memory', memoryLoadStore],
])('loads are found again by conversation and filter: %s', async (_name, make) => {
  const store = make()
  await store.save(groupPeer(7), plain, record)
  expect(await store.find(groupPeer(7), { mode: 'BOTH', parentIds: [] })).toEqual(record)
  expect(await store.find(userPeer(7), plain)).toBeNull()
  expect(await store.find(groupPeer(7), tasks)).toBeNull()

  await store.save(groupPeer(7), plain, { ...record, cursor: -3n, isComplete: true })
  // No cursor is a state of its own and must come back as undefined, not as a date.
  await store.save(groupPeer(7), tasks, { ...record, cursor: undefined })
  expect(await store.find(groupPeer(7), plain)).toMatchObject({ cursor: -3n, isComplete: true })
  expect(await store.find(groupPeer(7), { ...tasks, dataTypes: ['note', 'task'] })).toMatchObject({ cursor: undefined })

  await store.deleteForPeer(groupPeer(7))
  expect(await store.find(groupPeer(7), plain)).toBeNull()
})
