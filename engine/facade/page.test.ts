// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { pageSurroundings } from './page'

test('a conversation whose messages are deleted from the device does not count as loaded any more', async () => {
  await new Promise((resolve) => {
    indexedDB.open('u2').onsuccess = ({ target }) => {
      ;(target as IDBOpenDBRequest).result.close()
      resolve(null)
    }
  })
  const page = pageSurroundings()
  const deleted = page.deleteDatabases!()
  localStorage.setItem('dialogs-status-data', '{"u2":{"1":{"loadComplete":true}}}')
  await deleted
  expect(await indexedDB.databases()).toEqual([])
  expect(Object.keys(localStorage)).toEqual([])
})
