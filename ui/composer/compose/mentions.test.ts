import { expect, test } from 'vitest'
import { mentionAt } from './mentions'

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
