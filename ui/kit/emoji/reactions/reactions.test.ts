/*
 * Checks which reactions a group's setting leads to, and how emoji written by other programs find
 * their row. The real table is used, so its first six entries and their order are fixed here, too.
 */
import { expect, test } from 'vitest'
import { allowedReactions, knownReaction, listedReactions } from './reactions'

const list = (setting?: string) => allowedReactions(setting).map(({ native }) => native)

// The list names fire before the heart, yet the heart comes first: the table's order decides, not
// the setting's.
test.each([
  [undefined, ['👍', '👎', '❤️', '🙏', '😍', '🤬']],
  ['ALL', ['👍', '👎', '❤️', '🙏', '😍', '🤬']],
  ['NONE', []],
  ['["🔥","\u2764"]', ['❤️', '🔥']],
  ['not json', ['👍', '👎', '❤️', '🙏', '😍', '🤬']],
])('the setting %j offers %j first', (setting, expected) => {
  expect(list(setting).slice(0, 6)).toEqual(expected)
})

test('whoever changes the list of another program keeps what stands in it, also an emoji that is not known here', () => {
  expect(listedReactions('["🔥","\u2764","🐌","\u2764\uFE0F"]')).toEqual(['🔥', '\u2764\uFE0F', '🐌'])
  expect(['ALL', 'NONE', '{}', '{', undefined].map(listedReactions)).toEqual([null, [], null, null, null])
})

test('no reaction is offered twice', () => {
  expect(new Set(list()).size).toBe(list().length)
})

// The thumb with a skin tone still finds "+1", as its first code point is the same; an empty text
// has none and finds nothing.
test('a reaction counts however the program that gave it writes the emoji', () => {
  expect(['\u2764', '\u2764\uFE0F', '👍🏽', '🐌', ''].map((emoji) => knownReaction(emoji)?.id)).toEqual([
    'heart',
    'heart',
    '+1',
    undefined,
    undefined,
  ])
})
