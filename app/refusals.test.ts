// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { ToldStore, tellRefusal } from './refusals'
import { setTexts } from './texts'

test('whoever comes back after an hour reads all that was refused, each once, and why', () => {
  setTexts({ locale: 'en', appName: '', messages: { gone: 'gone', changed: 'changed' } }, 'en')
  for (const [textId, words] of [
    ['gone', 'one'],
    ['gone', 'two'],
    ['changed', 'three'],
    ['changed', 'three'],
    ['gone', 'four'],
  ] as const)
    tellRefusal({ textId, words })
  // The second 'three' adds nothing, as its words are still on display. 'two' joins 'one' under
  // the same reason, while 'four' needs 'gone' again because 'changed' was told in between.
  expect(ToldStore.getState().split('\n\n')).toEqual(['gone', 'one', 'two', 'changed', 'three', 'gone', 'four'])
})
