import { expect, test } from 'vitest'
import { allowedReactions } from './reactions'

const list = (setting?: string) => allowedReactions(setting).map(({ native }) => native)

test.each([
  [undefined, ['👍', '👎', '❤️', '🙏', '😍', '🤬']],
  ['ALL', ['👍', '👎', '❤️', '🙏', '😍', '🤬']],
  ['NONE', []],
  ['["🔥","❤️"]', ['❤️', '🔥']],
  ['not json', ['👍', '👎', '❤️', '🙏', '😍', '🤬']],
])('the setting %j offers %j first', (setting, expected) => {
  expect(list(setting).slice(0, 6)).toEqual(expected)
})

test('no reaction is offered twice', () => {
  expect(new Set(list()).size).toBe(list().length)
})
