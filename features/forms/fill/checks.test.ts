/*
 * Follows answers out to a checking address and its findings back in, over one small form that the
 * tests share. The first tests turn answers into coded values, read single values from outside,
 * and lay a mixed response over the form. The later ones leave that form and cover how elements
 * find their pages and how saved settings are changed without losing unknown keys.
 */
import { expect, test } from 'vitest'
import { type FormElement, FormFieldType as T } from '../../../ui/elements/form/element'
import { changeSettings, readDefinition, readSettings } from '../definition'
import { codedAnswers, givenAnswer, readFindings } from './checks'
import { shownPages } from './pages'

/**
 * The third column has no code on purpose: its cells can't be named outside the form.
 */
const columns = JSON.stringify([
  { tag: 'c1', type: 1, code: 'item' },
  { tag: 'c2', type: 3, code: 'price' },
  { tag: 'c3', type: 1 },
])
const elements: FormElement[] = [
  { tag: 'f1', type: T.EDITTEXT_TEXT_SINGLELINE, code: 'name' },
  { tag: 'f2', type: T.PICKER_MULTI, code: 'days', options: ['Mon', 'Tue'] },
  { tag: 'f3', type: T.TABLE, code: 'costs', schema: columns },
  { tag: 'f4', type: T.NOTE, code: 'note', title: 'Hello' },
  { tag: 'f5', type: T.FILE, code: 'file' },
]
/**
 * A row with one coded and one uncoded cell. The uncoded one must be left out on the way out, yet
 * survive when changes are merged in.
 */
const rows = JSON.stringify([
  [
    { tag: 'c1', value: 'Glue' },
    { tag: 'c3', value: 'private' },
  ],
])

test('the checking address gets answers by their codes, and no files', () => {
  // The note with null and the file have no entry at all, and rows are counted from 0.
  expect(codedAnswers(elements, { f1: 'Sara', f2: ['Mon', 'Tue'], f3: rows, f4: null, f5: ['77'] })).toEqual([
    { code: 'name', value: 'Sara' },
    { code: 'days', value: 'Mon, Tue' },
    { code: 'costs', value: '[{"row":0,"value":[{"code":"item","value":"Glue"}]}]' },
  ])
})

test('an answer from outside is read as its field keeps it', () => {
  expect([givenAnswer(['Mon', 5], elements[1]!), givenAnswer('Mon, Tue', elements[1]!), givenAnswer(7, elements[0]!)]).toEqual([
    ['Mon', '5'],
    ['Mon', 'Tue'],
    '7',
  ])
})

test('what it answers becomes errors, answers, titles and options', () => {
  // `days` brings a value and new options together, `elsewhere` is the code of no element, and
  // `costs` changes row 0 and adds one through a null row.
  const data = [
    { code: 'name', has_error: true, error_messages: ['Too short', 'No digits'] },
    { code: 'days', options: ['Wed'], value: 'Mon' },
    { code: 'note', value: 'Thank you' },
    { code: 'elsewhere', has_error: true, error_messages: ['The budget is spent'] },
    {
      code: 'costs',
      value: [
        {
          row: 0,
          value: [
            { code: 'price', value: 5 },
            { code: 'unknown', value: 1 },
          ],
        },
        { row: null, value: [{ code: 'item', value: 'Wood' }] },
      ],
    },
  ]
  // The new options win over the value `Mon`: f2 ends as null and is listed as cleared. The
  // flagged f1 alone makes the form invalid already.
  const found = readFindings({ data }, elements, { f3: rows }, 'Invalid')
  expect(found).toMatchObject({
    isValid: false,
    errors: { f1: 'Too short - No digits' },
    cleared: ['f2'],
    answers: { f2: null },
    elements: { f2: { options: ['Wed'] }, f4: { title: 'Thank you' } },
    general: ['The budget is spent'],
  })
  // Row 0 keeps its cells in their order and gets c2 at the end. The cell with an unknown code is
  // dropped.
  expect(JSON.parse(String(found.answers.f3))).toEqual([
    [
      { tag: 'c1', value: 'Glue' },
      { tag: 'c3', value: 'private' },
      { tag: 'c2', value: '5' },
    ],
    [{ tag: 'c1', value: 'Wood' }],
  ])
  // An error without messages still needs a text at its field, so the fallback is used.
  expect(readFindings({ data: [{ code: 'name', has_error: true }] }, elements, {}, 'Invalid').errors).toEqual({ f1: 'Invalid' })
  expect(readFindings('nonsense', elements, {}, 'Invalid').isValid).toBe(true)
})

test('an element whose page is gone stands on the first one, and pages without elements are passed over', () => {
  // No page has the tag p9, so f1 moves to p1. Nothing stands on p2, which is why it is missing
  // among the shown pages.
  const { elements: read, pages } = readDefinition(
    '[{"tag":"f1","type":1,"pageTag":"p9"},{"tag":"f2","type":1,"pageTag":"p3"}]',
    '[{"tag":"p1"},{"tag":"p2"},{"tag":"p3"}]',
  )
  expect(read.map(({ pageTag }) => pageTag)).toEqual(['p1', 'p3'])
  expect(shownPages(pages, read).map((page) => page?.tag)).toEqual(['p1', 'p3'])
  expect(shownPages([], read)).toEqual([null])
})

test('saved settings keep what no screen shows', () => {
  const stored = '{"can_read_timeline":true,"validation_headers":{"a":"b"},"later":1,"one_per_user":true}'
  // Settings that were read and handed back unchanged must not alter the stored text, so
  // `disabled` is the sole difference.
  expect(JSON.parse(changeSettings(stored, { ...readSettings(stored), disabled: true }))).toEqual({ ...JSON.parse(stored), disabled: true })
  // Another limit than the one that was there takes its place.
  const { one_per_user: _, ...others } = JSON.parse(stored)
  expect(JSON.parse(changeSettings(stored, { submissionLimit: 3 }))).toEqual({ ...others, submission_limit: 3 })
  // The dialog saves all that it holds. A rule that nobody has chosen isn't made up, such as that members read the discussion.
  expect(JSON.parse(changeSettings('{"later":1}', { ...readSettings('{"later":1}'), disabled: true }))).toEqual({
    later: 1,
    disabled: true,
  })
})
