/*
 * Drives descriptions given to `groupItems` through a fake IndexedDB and through the merging of
 * changes. In the first two tests events go to `code.process`, which stores them as rows, and
 * `code.read` turns these back into sorted items. The last needs no database: it takes the merge
 * rules that follow from a description and puts two people's changes together.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { groupPeer } from '../peers/peer'
import { openDatabase } from '../storage/database'
import type { ItemEvent } from './feature'
import { members } from './fields'
import type { ItemRows } from './item-rows'
import { at, flag, groupItems, list, long, number, prose, text, whole } from './plain-items'

test('a described item is read with its fields, in order, and leaves no trace when refused or deleted', async () => {
  const { code } = groupItems({
    section: { title: text, sort_key: long },
    lesson: { title: text, open: flag, price: number, tags: list(long), section_id: long },
  })
  const database = openDatabase<ItemRows>(code.tables, '3')
  // Without a `dataType` the event has no `item`, so `writtenBy` passes over it and it can only
  // remove.
  const event = (kind: ItemEvent['kind'], rid: string, dataType = '', data = {}): ItemEvent => ({
    ...{ kind, rid, peer: groupPeer(3), date: 1, senderId: 2, isArchived: false, parentId: null },
    ...(dataType && { item: { dataType, data } }),
  })
  // Both sections have date 1, so the sort keys decide: -9 comes before 10, though it is written
  // second. The price overflows to Infinity as a number, and the long tag is 2^53 + 1, which a
  // number can't hold exactly.
  await code.process(database, [
    event('messageload', '1', 'section', { title: 'Second', sort_key: '10' }),
    event('messageload', '2', 'section', { title: 'First', sort_key: '-9' }),
    event('messagesend', '3', 'lesson', { open: 'true', price: '1e999', tags: [5, '9007199254740993'], section_id: 0 }),
  ])
  const state = await code.read(database)
  expect(state.section.map(({ title }) => title)).toEqual(['First', 'Second'])
  expect(state.lesson).toMatchObject([
    { rid: '3', title: '', open: true, price: 0, tags: ['5', '9007199254740993'], section_id: '', isNew: true },
  ])

  // The failed event takes away its own rid, the deletion those in `rids`. '77' was never stored
  // and must do no harm.
  await code.process(database, [event('messageerror', '3', 'lesson'), { ...event('messagedelete', ''), rids: ['1', '77'] }])
  expect(await code.read(database)).toMatchObject({ section: [{ rid: '2' }], lesson: [] })
})

test('of thousands of items each is read as it was last written, also once most lie together', async () => {
  const { code } = groupItems({ entry: { title: text } })
  const database = openDatabase<ItemRows>(code.tables, '4')
  const entry = (rid: number, title: string): ItemEvent => ({
    ...{ kind: 'messageload', rid: String(rid), peer: groupPeer(4), date: rid, senderId: 2, isArchived: false, parentId: null },
    item: { dataType: 'entry', data: { title } },
  })
  const titles = new Map<string, string>()
  // `titles` keeps what was written last for each rid, as the measure for `check`.
  const write = async (rids: readonly number[], title: string) => {
    await code.process(
      database,
      rids.map((rid) => entry(rid, title)),
    )
    for (const rid of rids) titles.set(String(rid), title)
  }
  const upTo = (length: number, from = 0) => Array.from({ length }, (_, at) => from + at)
  const check = async () => {
    // Two reads at once must not disturb each other.
    const [here, elsewhere] = await Promise.all([code.read(database), code.read(database)])
    expect(new Map(here.entry.map(({ rid, title }) => [rid, title]))).toEqual(titles)
    expect(elsewhere).toEqual(here)
  }
  await write(upTo(2500), 'first')
  await check()
  // `upTo(2500)` ends at 2499, so 2500 is a new entry among changed ones.
  await write([3, 4, 2499, 2500], 'changed')
  // Entry 0 keeps its title: a deletion isn't among the kinds that write, even with an item.
  await code.process(database, [{ ...entry(0, ''), kind: 'messagedelete', rids: ['4', '5'] }])
  for (const rid of ['4', '5']) titles.delete(rid)
  await check()
  // Rids 5 to 304: the deleted 5 comes back, 4 stays away.
  await write(upTo(300, 5), 'again')
  await check()
  // The 2500 entries just read must therefore lie outside this table.
  expect(await database.items.count()).toBe(0)
})

test('a described field is merged by what it is: of lists and longer texts everybody keeps what he did', () => {
  const { code } = groupItems({
    lesson: { title: text, tags: list(text), story: at('description', prose), teacher: at('teacher_ids', whole(list(number))) },
  })
  // Rules go by stored names, hence `description` and `teacher_ids` below instead of `story` and
  // `teacher`.
  const lesson = members(code.rules.lesson!.fields)
  const before = { title: 'Birds', tags: ['1'], description: 'Once', teacher_ids: [1] }
  const mine = { title: 'Birds', tags: ['1', '2'], description: 'Once\nMine', teacher_ids: [2] }
  const theirs = { title: 'Fish', tags: ['1', '3'], description: 'Once\nTheirs', teacher_ids: [3] }
  const both = { title: 'Fish', tags: ['1', '3', '2'], description: 'Once\nMine\nTheirs', teacher_ids: [2] }
  // Mine leaves the title alone, so 'Fish' stays. Tag 2 and the line 'Mine' are added to theirs,
  // while the teachers, decided as one, become [2].
  expect(lesson.apply(theirs, lesson.diff(before, mine)!)).toEqual(both)

  // @ts-expect-error: nobody has said how this list is merged
  groupItems({ lesson: { tags: (stored: unknown) => [String(stored)] } })
})
