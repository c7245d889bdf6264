/*
 * Checks which members a message text calls and which ones are offered while a mention is typed.
 * Both tests run against a hand-built modules object, so results depend only on the list of people
 * passed in. Expected ids and texts are compared in order.
 */
import { expect, test } from 'vitest'
import { makeUser } from '../../model/user'
import { User } from '../../schema'
import type { Modules } from '../container/modules'
import { findMentions, mentionsIn } from './mentions'

const people = [
  { id: 1, name: 'Me', nick: 'me' },
  { id: 2, name: 'Ali Karimi', nick: 'ali' },
  { id: 3, name: 'Alice Moran', nick: 'Alice' },
  { id: 4, name: 'مریم رستمی' },
  { id: 5, name: 'Zahra', localName: 'Sister Zahra' },
]
const modulesWith = (some: readonly { id: number; name: string }[]) => {
  const users = new Map(some.map((one) => [one.id, makeUser(User({ accessHash: 1n, createdDate: 0, ...one }))]))
  // The cast hides missing members: anything more the mention code reads from modules must be
  // added here. The group id is ignored, so the 9 passed below is arbitrary.
  return {
    auth: { myUid: 1 },
    groups: { knownMembers: () => some.map(({ id }) => id) },
    users: { get: (uid: number) => users.get(uid) ?? null },
    compareNames: new Intl.Collator('en').compare,
  } as unknown as Modules
}
const modules = modulesWith(people)

test.each([
  ['@ali: look', [2]],
  ['look, @ALI', [2]],
  ['(@ali)', [2]],
  ['سلام @ali،', [2]],
  ['@alice', [3]],
  ['@alice and @ali', [2, 3]],
  ['@alise', []],
  ['mail ali@alice.org', []],
  ['ali', []],
  ['@مریم رستمی کلیدها را بیاور', [4]],
  ['@zahra, and @Ali', [2, 5]],
  ['@Ali Moran has the keys', [6]],
  ['@Ali Moran, ask @ali', [2, 6]],
  ['lunch @ 12', []],
])('%s', (text, expected) => {
  // Ali Moran competes with the nick "ali", and the empty name must not match a bare "@".
  const all = modulesWith([...people, { id: 6, name: 'Ali Moran' }, { id: 7, name: '' }])
  expect(mentionsIn(all, 9, text)).toEqual(expected)
})

test('members are offered by nick and by name, the own user never', () => {
  const offered = (query: string) => findMentions(modules, 9, query).map(({ mentionText }) => mentionText)
  expect(offered('')).toEqual(['@ali', '@Alice', 'Zahra', 'مریم رستمی'])
  expect(offered(' AL ')).toEqual(['@ali', '@Alice'])
  expect(offered('karimi')).toEqual(['@ali'])
  expect(offered('رست')).toEqual(['مریم رستمی'])
  // The nick matches at 0, moved to 1 by the "@" in front.
  expect(findMentions(modules, 9, 'ali')[0]).toMatchObject({
    mentionMatches: [{ start: 1, length: 3 }],
    secondText: 'Ali Karimi',
    secondMatches: [{ start: 0, length: 3 }],
    isNick: true,
  })
  expect(findMentions(modules, 9, 'sister')[0]).toMatchObject({ mentionText: 'Zahra', secondText: 'Sister Zahra', isNick: false })
  // Id 1 is the own user, so 31 people leave 30 offers, the limit, and 32 leave 31, which empties
  // the result.
  const crowd = Array.from({ length: 32 }, (_, n) => ({ id: n + 1, name: `Reza ${n}` }))
  expect(findMentions(modulesWith(crowd.slice(0, 31)), 9, 'reza')).toHaveLength(30)
  expect(findMentions(modulesWith(crowd), 9, 'reza')).toHaveLength(0)
})
