/*
 * Checks what `fatesIn` decides about each answer of one form when a submission is new, edited by
 * its sender or edited by somebody else. The form has conditions that build on one another, and
 * the old answers were given under other names and rules. Each case lays its changes over the old
 * answers and compares the fates of the tags it names. The last test has no old answers, so it
 * leaves only "asked" and "goes".
 */
import { expect, test } from 'vitest'
import type { Values } from './conditions'
import { type FormElement, FormFieldType as T } from './element'
import { type Fate, fatesIn } from './fates'

/**
 * One condition under the id that the formula names. With a constant the other field must equal
 * it; with null the operator is ANY, as for the phone, which asks only that the doctor be
 * answered.
 */
const ifIs = (fieldTag: string, constant: string | null) => ({
  displayConditions: JSON.stringify({ formula: 'c', conditions: [{ id: 'c', fieldTag, operator: constant ? 'EQUAL' : 'ANY', constant }] }),
})

/** Half a year after its first submissions: "Sick" and "Own car" have new names, a file and the deputy's rules have come. */
const FORM: readonly FormElement[] = [
  { tag: 'kind', type: T.PICKER_SINGLE, options: ['Sick leave', 'Holiday'] },
  { tag: 'doctor', type: T.EDITTEXT_TEXT_SINGLELINE, required: true, ...ifIs('kind', 'Sick leave') },
  { tag: 'phone', type: T.EDITTEXT_NUMBER, ...ifIs('doctor', null) },
  { tag: 'deputy', type: T.EDITTEXT_TEXT_SINGLELINE, required: true, ...ifIs('kind', 'Holiday') },
  { tag: 'scan', type: T.FILE, required: true },
  { tag: 'number', type: T.EDITTEXT_NUMBER, ext: { minValidation: '6' } },
  { tag: 'staff', type: T.USER_INFORMATION },
  { tag: 'remark', type: T.EDITTEXT_TEXT_SINGLELINE, forAdmin: true, required: true },
]
/**
 * "Sick" is no option any more and meets neither condition on `kind`, so doctor, phone and deputy
 * are hidden though answered. The number has two digits where six are asked for by now.
 */
const OLD: Values = { kind: 'Sick', doctor: 'Weber', phone: '123', deputy: 'Ali', number: '12', staff: '7' }
/**
 * Here the doctor is shown, while the deputy, answered before its condition came, is hidden until
 * `kind` is "Holiday".
 */
const BEFORE_DEPUTIES: Values = { kind: 'Sick leave', doctor: 'Weber', deputy: 'Ali', number: '12' }

// A row holds the old answers, whether they are somebody else's, the changes and the expected
// fates. When `kind` goes from "Sick" to "Sick leave", it is changed and so asked; doctor and
// phone are shown again with their old answers and stand; the deputy is still hidden, but now
// hangs on a changed field, so it goes.
test.each<[string, Values, boolean, Values, Record<string, Fate>]>([
  [
    'an administrator writes his own part alone',
    OLD,
    true,
    { remark: 'Yes' },
    {
      kind: 'stands',
      doctor: 'stays',
      phone: 'stays',
      deputy: 'stays',
      scan: 'stands',
      number: 'stands',
      staff: 'stands',
      remark: 'asked',
    },
  ],
  ['and may not leave it out', OLD, true, { kind: 'Sick leave' }, { remark: 'asked' }],
  ['what another administrator wrote stands, too', { ...OLD, remark: 'No' }, true, { number: '123456' }, { remark: 'stands' }],
  [
    'the choice gets its new name, and what hangs on it is there again',
    OLD,
    true,
    { kind: 'Sick leave' },
    { kind: 'asked', doctor: 'stands', phone: 'stands', deputy: 'goes' },
  ],
  [
    'another choice hides what hung on the old one, and what hung on that',
    OLD,
    true,
    { kind: 'Holiday' },
    { doctor: 'goes', phone: 'goes', deputy: 'stands', number: 'stands' },
  ],
  ['what a choice brings up for the first time is asked for', { kind: 'Sick' }, true, { kind: 'Holiday' }, { deputy: 'asked' }],
  ['a condition that came later takes nothing away', BEFORE_DEPUTIES, true, { remark: 'Yes' }, { doctor: 'stands', deputy: 'stays' }],
  ['what is changed has to fit', OLD, true, { number: '13' }, { number: 'asked', scan: 'stands' }],
  [
    'the sender himself is asked for what is new',
    BEFORE_DEPUTIES,
    false,
    {},
    { doctor: 'asked', scan: 'asked', number: 'asked', deputy: 'stays' },
  ],
])('what becomes of old answers: %s', (_, before, isForeign, changes, fates) => {
  const fateOf = fatesIn(FORM)
  const answering = { answers: { ...before, ...changes }, before, isForeign }
  // Tags that a row doesn't name are left out here, so nothing is claimed about them.
  const found = FORM.flatMap((element) => (element.tag in fates ? [[element.tag, fateOf(element, answering)]] : []))
  expect(Object.fromEntries(found)).toEqual(fates)
})

test('in a new submission only what is shown counts, and all of it has to fit', () => {
  const fateOf = fatesIn(FORM)
  // The doctor is answered but hidden by "Holiday", and the phone that hangs on it goes as well:
  // an answer in a hidden field doesn't count for the conditions of others.
  const fates = FORM.map((element) => fateOf(element, { answers: { kind: 'Holiday', doctor: 'Weber' }, before: null, isForeign: false }))
  expect(fates).toEqual(['asked', 'goes', 'goes', 'asked', 'asked', 'asked', 'asked', 'asked'])
})
