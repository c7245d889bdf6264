/*
 * Runs the database layer against an IndexedDB in memory, which the first import installs as the
 * global one. The tests share that memory, so each keeps to database names of its own. They follow
 * a database through widening, rebuilding and deletion, then check the order in which shared rows
 * are read.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { closeDatabases, onDatabaseLost, openDatabase } from './database'
import { SharedDB } from './shared'

type Notes = { notes: { id: string; sortKey?: string; color?: string } }

test('a database keeps its rows when a later version knows more tables and indexes', async () => {
  const old = openDatabase<Notes>({ notes: '&id' }, 'g1')
  await old.notes.put({ id: 'a', sortKey: '2' })
  const now = openDatabase<Notes & { tags: { id: string } }>({ notes: '&id, color , sortKey', tags: '&id' }, 'g1')
  await now.notes.bulkPut([{ id: 'b', sortKey: '10' }, { id: 'c' }])
  await now.tags.put({ id: 't' })
  // Sort keys are texts: "10" stands before "2", and a row without one is missing from the order.
  expect((await now.notes.orderBy('sortKey').toArray()).map(({ id }) => id)).toEqual(['b', 'a'])
  expect(await now.notes.count()).toBe(3)
  // Who still holds the older object goes on working.
  expect(await old.notes.get('b')).toEqual({ id: 'b', sortKey: '10' })

  closeDatabases()
  // With the map of connections emptied, this schema isn't merged with the wider one: the database
  // now holds a table and indexes that the schema doesn't name.
  const again = openDatabase<Notes>({ notes: '&id' }, 'g1')
  expect(await again.notes.count()).toBe(3)
})

test('a database whose keys are others is made anew, and what belongs together goes with it', async () => {
  const lost = vi.fn()
  onDatabaseLost(lost)
  const older = openDatabase<{ notes: { key: number }; marks: { id: string } }>({ notes: '&key', marks: '&id' }, 'g3')
  await older.notes.put({ key: 1 })
  await older.marks.put({ id: 'filled' })
  closeDatabases()
  // The key of notes was "key" and is now "id". The whole database is deleted for that, so marks
  // loses its row though its own key is unchanged.
  const now = openDatabase<Notes & { marks: { id: string } }>({ notes: '&id', marks: '&id' }, 'g3')
  // Nobody who asks meanwhile notices.
  const [marks] = await Promise.all([now.marks.toArray(), now.notes.put({ id: 'a' })])
  expect(marks).toEqual([])
  expect(await now.notes.toArray()).toEqual([{ id: 'a' }])
  expect(lost.mock.calls).toEqual([['g3']])
})

test('a deleted database is empty for those who still hold it', async () => {
  const database = openDatabase<Notes>({ notes: '&id' }, 'g2')
  await database.notes.put({ id: 'a' })
  await database.delete()
  expect(await database.notes.count()).toBe(0)
  await database.notes.put({ id: 'b' })
  // The same schema gives the object already held, and the row from before the deletion is gone.
  expect(await openDatabase<Notes>({ notes: '&id' }, 'g2').notes.toCollection().primaryKeys()).toEqual(['b'])
})

test('country divisions come level by level, and the most used emoji first', async () => {
  await SharedDB.addOrUpdateBulkCountryDivisionData([
    { id: 1, value: 'ایران', type: 1 },
    { id: 3, value: 'یزد', parentId: 1, type: 2 },
    { id: 2, value: 'تهران', parentId: 1, type: 2 },
    { id: 4, value: 'ری', parentId: 2, type: 3 },
  ])
  const ids = async (...args: Parameters<typeof SharedDB.getCountryDivisionData>) =>
    (await SharedDB.getCountryDivisionData(...args)).map(({ id }) => id)
  // Division 3 was written before 2, yet ids decide the order. The children of 1 are of level 2,
  // so level 3 under it is empty.
  expect([await ids(), await ids(1), await ids(1, 3), await ids(2, 3)]).toEqual([[1], [2, 3], [], [4]])

  // One row more than is read: counts 31 down to 2 come back and e1 falls off.
  for (let count = 1; count <= 31; count++) await SharedDB.addToEmojiTbl(`e${count}`, count)
  const emoji = await SharedDB.getEmoji()
  expect([emoji.length, emoji[0]!.unified, emoji.at(-1)!.unified]).toEqual([30, 'e31', 'e2'])
})
