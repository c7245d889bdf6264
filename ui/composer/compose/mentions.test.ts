/*
 * Checks how the name at the caret is found and how the found people are ordered.
 */
import { expect, test } from 'vitest'
import type { JsMention } from '../../../api'
import { firstNamesFirst, mentionAt } from './mentions'

// A null row has either no "@" that starts a word, or a blank or second "@" before the caret.
test.each([
  // the caret stands at "|"
  ['@|', { start: 0, query: '' }],
  ['hello @an|', { start: 6, query: 'an' }],
  ['first\n@سا|', { start: 6, query: 'سا' }],
  ['@anna is @h|ere', { start: 9, query: 'h' }],
  ['@anna |', null],
  ['mail@exam|ple.com', null],
  ['no name|', null],
  ['@@|', null],
  [`${'x'.repeat(100)}@an|`, null],
  [`${'x'.repeat(61)}@an|`, null],
])('%s', (written, mention) => {
  expect(mentionAt(written.replace('|', ''), written.indexOf('|'))).toEqual(mention)
})

test('whose first name was typed comes first', () => {
  const person = (mentionText: string, inNick: number[], inName: number[]) =>
    ({
      mentionText,
      isNick: true,
      mentionMatches: inNick.map((start) => ({ start, length: 2 })),
      secondMatches: inName.map((start) => ({ start, length: 2 })),
    }) as unknown as JsMention
  // With `isNick` a first name matches at 1, after the "@"; in the second text it matches at 0.
  // The match at 6 therefore goes last.
  const found = [person('@shirin_moradi', [], [6]), person('@maryam', [], [0]), person('@mr', [1], [])]
  expect(firstNamesFirst(found).map(({ mentionText }) => mentionText)).toEqual(['@maryam', '@mr', '@shirin_moradi'])
})
