/*
 * Checks which versions of an item `Versions` keeps, drops and stores. `heardBy` builds one over a
 * map in memory; the tests feed it through `hear`, then look at the map or ask the object itself.
 * Saving runs in the background, so `whenSaved` has to be awaited before the map is read.
 */
import { expect, test } from 'vitest'
import { members } from './fields'
import { withEdit } from './log'
import { type KeptVersions, Versions } from './versions'

const heardBy = async (stored = new Map<string, KeptVersions>(), isNeeded = (_key: string) => false) => {
  const versions = new Versions(
    {
      loadVersions: async () => [],
      saveVersions: async (items) => {
        for (const item of items) stored.set(item.key, item)
      },
    },
    isNeeded,
    () => 1,
  )
  // Without this wait, what a test tells next would go through the merge with the stored versions.
  await versions.loaded
  return versions
}

test('of an item that is changed again and again only the latest versions are remembered, with those from which they were made', async () => {
  const stored = new Map<string, KeptVersions>()
  const versions = await heardBy(stored)
  // Each from the one before it; the last from one of long ago, over a slow line.
  for (let at = 1; at <= 300; at++) {
    const data = withEdit({ title: `${at}` }, { id: `v${at}`, from: `v${at === 300 ? 280 : at - 1}` })
    versions.hear('g1 1', { data, by: 2, date: at })
  }
  await versions.whenSaved()
  // More than 45 versions are cut back to 30, here at 46, 62 and so on up to 286. The 14 heard
  // after that make 44, from v257 on, so v280 is among them.
  expect(stored.get('g1 1')!.versions.length).toBeLessThan(50)
  expect(versions.current('g1 1', members())?.has('v280')).toBe(true)
})

test('of what was deleted no version is remembered', async () => {
  const stored = new Map<string, KeptVersions>()
  const versions = await heardBy(stored)
  for (const key of ['g1 1', 'g1 2']) versions.hear(key, { data: { title: 'secret' }, by: 2, date: 1 })
  await versions.forget((key) => key === 'g1 1')
  await versions.whenSaved()
  // Forgetting stores an empty list under the key, so `g1 1` is still in the map.
  expect([...stored].map(([key, { versions }]) => [key, versions.length])).toEqual([
    ['g1 1', 0],
    ['g1 2', 1],
  ])
})

test('whoever makes each version from the first one makes nobody remember them all', async () => {
  const stored = new Map<string, KeptVersions>()
  const versions = await heardBy(stored)
  for (let at = 1; at <= 300; at++)
    versions.hear('g1 1', { data: withEdit({ title: `${at}` }, { id: `v${at}`, from: 'v1' }), by: 2, date: at })
  await versions.whenSaved()
  // v1 holds the whole chain until the 91st version, when the limit of 90 pushes it out. From then
  // on no link reaches back, and the usual cut to 30 applies.
  expect(stored.get('g1 1')!.versions.length).toBeLessThan(100)
})

test('of many items the hundred that were changed last are remembered, and any with an own change that waits', async () => {
  const stored = new Map<string, KeptVersions>()
  const versions = await heardBy(stored, (key) => key === 'g1 1')
  for (let at = 1; at <= 200; at++) versions.hear(`g1 ${at}`, { data: { title: 'x' }, by: 2, date: at })
  await versions.whenSaved()
  // Items pushed out may be in the map with an empty list. From the 101st item on, each new one
  // pushes out the oldest that isn't needed: 2 to 101 go, 1 and 102 to 200 stay.
  const kept = [...stored.values()].filter(({ versions }) => versions.length > 0).map(({ key }) => key)
  expect([kept.length, kept.includes('g1 1'), kept.includes('g1 2'), kept.includes('g1 200')]).toEqual([100, true, false, true])
})

test('what is heard while the stored versions are still being read is remembered with them', async () => {
  // The constructor calls `loadVersions` at once, which puts the real resolver here; `give` works
  // only after that.
  let give = (_: readonly KeptVersions[]) => {}
  const store = { loadVersions: () => new Promise<readonly KeptVersions[]>((done) => (give = done)), saveVersions: async () => {} }
  const versions = new Versions(
    store,
    () => false,
    () => 1,
  )
  const version = (id: string, date: number) => ({ data: withEdit({ title: id }, { id, from: '' }), by: 2, date })
  for (const key of ['g1 1', 'g1 2']) versions.hear(key, version('new', 2))
  // `g1 1` is in both places, so its new version is heard again on top of the old one; `g1 2` is
  // taken over as it was.
  give([{ key: 'g1 1', versions: [version('old', 1)] }])
  await versions.loaded
  expect([versions.hasHeard('g1 1', 'old'), versions.hasHeard('g1 1', 'new'), versions.hasHeard('g1 2', 'new')]).toEqual([true, true, true])
})

test.each([
  ['without a name', 'own', undefined],
  ['under its name', 'own', 'own'],
  ['under an earlier name', 'own', 'before'],
  ['under a new name', 'new', 'new'],
])('what the service tells %s, at the date of an own write, is the version "%s"', async (_, expected, name) => {
  const versions = await heardBy()
  const named = (end: number, id?: string) => (id ? withEdit({ end }, { id, from: '' }) : { end })
  versions.hear('g1 1', { data: named(1, 'before'), by: 2, date: 1 })
  versions.hear('g1 1', { data: named(5, 'own'), by: null, date: 2 })
  versions.hear('g1 1', { data: named(9, name), by: 1, date: 2 })
  // An absent or already known name settles the own write: its data become 9, while its name and
  // `by: null` stay. An unknown name adds a version by 1 after it.
  expect(versions.last('g1 1')).toMatchObject({ data: named(9, expected), by: expected === 'own' ? null : 1 })
  expect(versions.hasHeard('g1 1', 'own')).toBe(true)
})
