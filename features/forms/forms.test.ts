/*
 * Merges two people's changes to one answer: the step from `before` to `mine` is taken as a diff
 * and applied to `theirs`, by the rules that the form's own definition gives.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import type { Json } from '../../api/exact-json'
import forms from './forms'

test.each([
  ['remarks of two people', 'Late', 'Late\nBut welcome', 'Late\nTwo days', 'Late\nBut welcome\nTwo days'],
  ['a short answer', '3', '5', '4', '5'],
  ['a remark that is taken back', 'Late\nTwo days', 'Late', 'Late\nTwo days\nPaid', 'Late\nPaid'],
  ['choices of two people', 'Soup', 'Soup, Rice', 'Soup, Bread, white', 'Soup, Bread, white, Rice', 'food'],
  ['other choices of two people', 'Soup', 'Rice', 'Bread, white', 'Bread, white, Rice', 'food'],
  ['the first choices of two people', '', 'Rice', 'Soup', 'Soup, Rice', 'food'],
  ['the last choice taken back, and another one made', 'Soup', '', 'Soup, Rice', 'Rice', 'food'],
])('%s in one answer at once', (_, before, mine, theirs, expected, tag = 'f1') => {
  // One option contains a comma itself, so 'Soup, Bread, white' is two choices, not three.
  const food = { tag: 'food', type: 10, options: ['Soup', 'Rice', 'Bread, white'] }
  const field = forms.rules({ ext: { 'meta-schema': JSON.stringify([food]) } }).wg_form.fields.content
  // An empty value becomes a missing field, which covers first answers and those taken back.
  const content = (value: string) => ({ fields: value ? [{ tag, value }] : [] }) as unknown as Record<string, Json>
  expect(field.apply(content(theirs), field.diff(content(before), content(mine))!)).toEqual(content(expected))
})
