/*
 * Checks the way from element to draft and back, the problems found in a draft, and the small
 * parsers and switches beside them. Most cases start from `toDraft`, change a few inputs and look
 * at what `toElement` or `problemsOf` makes of them.
 */
import { expect, test } from 'vitest'
import { type FormElement, FormFieldType as T } from '../../../ui/elements/form/element'
import { type FieldDraft, problemsOf, readHeaders, toDraft, toElement, toggleDivision } from './field'

/**
 * `toDraft` fills in all inputs, so a test names just those it changes. `before` is used twice:
 * for the draft, and for what the draft doesn't cover.
 */
const make = (draft: Partial<FieldDraft>, before: Partial<FormElement> = {}) => toElement({ ...toDraft(before), ...draft }, before, [])

test('a new field holds what was asked for and nothing else', () => {
  // The tag is generated and differs from run to run, so it is matched by its shape and kept out
  // of the exact comparison.
  const { tag, ...element } = make({ type: T.HEADER, title: 'Trip' }, { pageTag: 'p1' })
  expect(tag).toMatch(/^f\d+$/)
  expect(element).toEqual({ type: T.HEADER, title: 'Trip', pageTag: 'p1' })
  // What was typed for another type goes with it.
  expect(make({ type: T.PICKER_DATE, title: 'Day', mask: '##', options: 'a\nb', regexValidation: '(' })).not.toHaveProperty('ext')
})

test('changing a field keeps what the editor does not know', () => {
  const before = {
    ...{
      tag: 'f1',
      type: T.PHOTO,
      title: 'Photo',
      pageTag: 'p2',
      later: [1],
      validationUrl: 'https://a.example',
      validationHeaders: { a: 'b' },
    },
    ext: { fileSizeLimit: '5242880', allowedTypes: 'PNG,JPG,JPEG', later: 'x' },
  } as FormElement
  // 5242880 bytes / 1048576 = 5. On the way back, 2 * 1048576 = 2097152.
  expect(toDraft(before).megabytes).toBe('5')
  expect(make({ title: 'Picture', megabytes: '2' }, before)).toEqual({
    ...before,
    title: 'Picture',
    ext: { fileSizeLimit: '2097152', allowedTypes: 'PNG,JPG,JPEG', later: 'x' },
  })
  // A limit that is switched off has to take its key along, even though `before.ext` still brings
  // the old one.
  expect(make({ megabytes: null }, before).ext).not.toHaveProperty('fileSizeLimit')
})

test.each<[string, Partial<FieldDraft>, (keyof FieldDraft)[]]>([
  ['a title', { title: ' ' }, ['title']],
  ['two options', { type: T.PICKER_SINGLE, options: 'a\na\n' }, ['options']],
  ['a code of its own', { code: 'taken' }, ['code']],
  ['a code without blanks', { code: 'a b' }, ['code']],
  ['limits in order', { minValidation: '5', maxValidation: '3' }, ['maxValidation']],
  ['a limit above 0', { minValidation: '0' }, ['minValidation']],
  ['a pattern that compiles', { regexValidation: '(' }, ['regexValidation']],
  ['a start, which may be 0, and a step, which may not', { type: T.IDENTIFIER, seed: '0', step: '0' }, ['step']],
  ['a web address', { type: T.SWITCH, validationUrl: 'javascript:alert(1)' }, ['validationUrl']],
  ['nothing of another type', { type: T.HEADER, regexValidation: '(', options: '' }, []],
])('a field needs %s', (_, draft, expected) => {
  // Inputs without a problem have no key at all. In the last row the pattern and the options are
  // both bad, but a header has neither input, so nothing is reported.
  expect(Object.keys(problemsOf({ ...toDraft(), title: 'Title', ...draft }, [{ code: 'taken' }]))).toEqual(expected)
})

test('the value of a header may hold colons', () => {
  expect(readHeaders('Authorization: Bearer a:b\n\nOrigin:https://a.example')).toEqual({
    Authorization: 'Bearer a:b',
    Origin: 'https://a.example',
  })
})

test('a division brings those above it along', () => {
  const start = toDraft().display
  // Township and district come on with the village. City is a branch of its own and stays off.
  const village = toggleDivision(start, 'village', true)
  expect(village).toMatchObject({ province: true, township: true, district: true, village: true, city: false })
  // Without its district the village goes too, while the township above them stays.
  expect(toggleDivision(village, 'district', false)).toMatchObject({ township: true, district: false, village: false })
  expect(toggleDivision(village, 'township', false)).toEqual(start)
})
