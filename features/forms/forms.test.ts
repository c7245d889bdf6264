import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import type { Json } from '../../api/exact-json'
import forms from './forms'

test.each([
  ['remarks of two people', 'Late', 'Late\nBut welcome', 'Late\nTwo days', 'Late\nBut welcome\nTwo days'],
  ['a short answer', '3', '5', '4', '5'],
  ['a remark that is taken back', 'Late\nTwo days', 'Late', 'Late\nTwo days\nPaid', 'Late\nPaid'],
])('%s in one answer at once', (_, before, mine, theirs, expected) => {
  const field = forms.kinds.wg_form.fields.content
  const content = (value: string) => ({ fields: [{ tag: 'f1', value }] }) as unknown as Record<string, Json>
  expect(field.apply(content(theirs), field.diff(content(before), content(mine))!)).toEqual(content(expected))
})
