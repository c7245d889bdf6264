/*
 * Checks that a change to a submission carries only what this person did. `cellsOf` gives the
 * fields before and after, the field's rules make a difference of them, and that is applied to a
 * newer state than the one the person saw.
 */
import { expect, test, vi } from 'vitest'
import { type Data, members } from '../../../app/features/fields'
import { groupPeer } from '../../../app/peers/peer'
import { type FormElement, FormFieldType } from '../../../ui/elements/form/element'
import forms, { type Submission } from '../forms'
import { cellsOf } from './sending'

// `cellsOf` works on its argument alone, so an empty `Api` is enough.
vi.mock('../../../api', () => ({ Api: {} }))

const elements: FormElement[] = [
  { tag: 'colours', type: FormFieldType.PICKER_MULTI, options: ['Red', 'Green', 'Blue'] },
  { tag: 'story', type: FormFieldType.EDITTEXT_TEXT_MULTILINE },
  { tag: 'place', type: FormFieldType.EDITTEXT_TEXT_SINGLELINE },
  { tag: 'hidden', type: FormFieldType.EDITTEXT_TEXT_SINGLELINE },
]
const field = members(forms.rules({ ext: { 'meta-schema': JSON.stringify(elements) } }).wg_form.fields)
const item = (answers: Record<string, string>, more = {}): Data => ({
  content: { fields: Object.entries(answers).map(([tag, value]) => ({ tag, value })), ...more },
})

test('a changed submission keeps what others have answered since this person began', () => {
  const stored = item({ colours: 'Red, Blue', story: 'One\nTheirs', place: 'Hall', hidden: 'x', gone: 'kept' }).content as Data
  const form = {
    ...{ peer: groupPeer(1), rid: '5', elements, isKept: ({ tag }: FormElement) => tag !== 'hidden' },
    edited: { content: stored } as unknown as Submission,
    // Begun when there was only one colour and one line.
    seen: { colours: ['Red'], story: 'One' },
    given: { colours: ['Red', 'Green'], story: 'One\nMine' },
  }
  // For colours, `from` says Red and `to` says Red, Green, so the difference is Green alone.
  // `place` wasn't touched and is equal in both. `hidden` is missing in `to`, which empties it,
  // while `gone` has no element and is copied over.
  const { to, from } = cellsOf(form)
  const [before, after] = [from, to].map((fields) => ({ content: { ...stored, fields } }) as unknown as Data) as [Data, Data]
  // Somebody answers another question before the change arrives.
  const newest = item({ colours: 'Red, Blue', story: 'One\nTheirs', place: 'Garden', hidden: 'x', gone: 'kept' }, { form: 7 })
  // Blue and the line Theirs were never seen by this person and still survive.
  expect(field.apply(newest, field.diff(before, after)!)).toEqual(
    item({ colours: 'Red, Blue, Green', story: 'One\nMine\nTheirs', place: 'Garden', hidden: '', gone: 'kept' }, { form: 7 }),
  )
})
