/*
 * Puts each message through two checks, one on its converted content with decoded settings, the
 * other on the raw row, and expects both to give the same listed answer.
 */
import { expect, test } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { setTexts } from '../texts'
import texts from '../texts/en.json'
import { toUiContent } from './content'
import { decodeExt, type EngineExt } from './message'
import { isTalk, isTalkRow } from './talk'

setTexts(texts, 'en')
// The own user is 1, so sender 2 below is somebody else.
applyOperations({ getUid: () => 1 } as Partial<Operations>)

const item = (dataType: string) => ({ header: 4, rawJson: JSON.stringify({ dataType, data: {} }) })
const text = { header: 1, text: 'Hello' }
/**
 * The mark lies in the settings, not the content: the same file counts without it and not with it.
 */
const marked = (value: string): EngineExt => ({ items: [{ key: 'attachment', value: { header: 1, text: value } }] })

// What is shown and what is counted must be the same, or a number stays that no list can take away.
test.each([
  ['a text', text, null, true],
  ['a file', { header: 3, name: 'plan.txt' }, null, true],
  ['a file of an answer', { header: 3, name: 'plan.txt' }, marked('file'), false],
  ['an album', item('album'), null, true],
  ['a contact', item('contact'), null, true],
  ['a task', item('task'), null, false],
  ['a note that somebody joined', { header: 2, ext: { header: 17 } }, null, false],
  ['a note of a change', { header: 2, ext: { header: 7 } }, null, false],
])('%s', (_, message, ext, expected) => {
  // The lookups find nothing, so no answer here depends on a known user, group or file address.
  const content = toUiContent(message, { user: () => null, group: () => null, fileUrl: () => '' }, { peer: null, senderId: 2 })
  expect([isTalk({ content, ext: decodeExt(ext) }), isTalkRow({ message, ext })]).toEqual([expected, expected])
})
