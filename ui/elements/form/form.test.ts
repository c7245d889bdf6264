/*
 * Checks the way of an answer through a form: typed through a mask, brought into the shape its
 * rules ask for, tested for problems, stored, read back and turned into words for search, lists
 * and spreadsheets. Most cases are a bare element with one setting and a value, so that a failure
 * points to a single rule. Settings and answers written by other programs get cases of their own,
 * as they may hold wrong types, missing parts or numbers beyond a double's reach.
 */
import { expect, test } from 'vitest'
import { cellOf } from './answer-cell'
import { plainAnswer } from './answer-words'
import {
  type FieldValue,
  type FormElement,
  identifierOf,
  parseStoredValue,
  readElements,
  splitChoices,
  FormFieldType as T,
  toStoredValue,
} from './element'
import { applyMask } from './mask'
import { asAsked, problemOf } from './rules'
import { shownWords } from './shown-words'

/**
 * Only name and size matter to the rules tested here; ten bytes are already too large for the
 * limit of 5 below.
 */
const file = (name: string, size = 10) => new File([new Uint8Array(size)], name)

// The last entry is the id of the expected problem, or null for none. Lengths are counted in
// letters as people see them: two thumbs are four UTF-16 units, yet fit a limit of 2. Number
// limits count digits, so "0005" breaks a limit of 3 although its value is 5. A text in a list of
// files is the id of one already sent: it counts towards `maxFileCount`, but its size isn't
// checked again.
test.each<[string, Partial<FormElement>, FieldValue, string | null]>([
  ['a required text', { required: true }, '', 'formValidation.isRequired'],
  ['the text 0', { required: true }, '0', null],
  ['too short', { ext: { minValidation: '3' } }, 'ab', 'formValidation.textToShort'],
  ['too long', { ext: { maxValidation: '5' } }, 'abcdef', 'formValidation.textToLong'],
  ['emoji count as one letter', { ext: { maxValidation: '2' } }, '👍👍', null],
  ['a limit does not ask for an answer', { ext: { minValidation: '3' } }, '', null],
  ['a pattern', { ext: { regexValidation: '^a+$' } }, 'b', 'formValidation.regexNotSatisfied'],
  ['a broken pattern is none', { ext: { regexValidation: '(' } }, 'b', null],
  ['no mobile number', { ext: { isMobileValidation: true } }, '0912', 'formValidation.mobileNotSatisfied'],
  ['a national code', { ext: { isMobileValidation: true } }, '0521234567', 'formValidation.mobileNotSatisfied'],
  ['a digit too few', { ext: { isMobileValidation: true } }, '0912345678', 'formValidation.mobileNotSatisfied'],
  ['a number from abroad', { type: T.EDITTEXT_NUMBER, ext: { isMobileValidation: true } }, '905321234567', null],
  ['a bank card', { type: T.EDITTEXT_NUMBER, ext: { isMobileValidation: true } }, '6037991123456789', 'formValidation.mobileNotSatisfied'],
  ['a mask with a guarded sign', { ext: { mask: '\\###' } }, 'ab', 'formValidation.maskError'],
  ['a filled mask', { ext: { mask: '##-##' } }, '12-34', null],
  ['digits, not size', { type: T.EDITTEXT_NUMBER, ext: { minValidation: '3' } }, '12', 'formValidation.numberMoreDigitsThanLimit'],
  ['leading zeros count', { type: T.EDITTEXT_NUMBER, ext: { maxValidation: '3' } }, '0005', 'formValidation.numberLessDigitsThanLimit'],
  ['no whole digits', { type: T.EDITTEXT_NUMBER, ext: { minValidation: '3' } }, '.5', null],
  ['a comma', { type: T.EDITTEXT_NUMBER }, '1,5', 'formValidation.notAValidNumber'],
  ['nothing chosen any more', { type: T.PICKER_MULTI, required: true, options: ['Tea'] }, [], 'formValidation.isRequired'],
  ['nobody chosen any more', { type: T.USER, required: true }, '[]', 'formValidation.isRequired'],
  ['too many people', { type: T.USER, ext: { maxUserCount: '1' } }, '[1, 2]', 'modals.formSubmissions.limitSelectUser'],
  ['an empty table', { type: T.TABLE, required: true, schema: '[{"tag":"a","type":1}]' }, '[]', 'formValidation.fillTable'],
  ['only the country', { type: T.COUNTRY_DIVISION, required: true }, '[103]', 'formValidation.isRequired'],
  ['an ending in capitals', { type: T.PHOTO, ext: { allowedTypes: 'JPG,PNG' } }, [file('IMG.JPG')], null],
  ['part of an ending', { type: T.PHOTO, ext: { allowedTypes: 'JPEG' } }, [file('a.pe')], 'formValidation.fileType'],
  ['no photo', { type: T.PHOTO }, [file('scan.pdf')], 'formValidation.fileType'],
  ['any file', { type: T.FILE }, [file('scan.pdf')], null],
  ['one file of one', { type: T.FILE, ext: { maxFileCount: '1' } }, [file('a')], null],
  ['too many files', { type: T.FILE, ext: { maxFileCount: '1' } }, [file('a'), '55'], 'formValidation.maxFileCount'],
  ['a large file', { type: T.FILE, ext: { fileSizeLimit: '5' } }, [file('a')], 'formValidation.fileSizeLimit'],
  ['a file of a page that is gone', { type: T.FILE }, [{ name: 'cv.pdf' }], 'formValidation.lostFile'],
  ['a required choice that offers nothing', { type: T.PICKER_MULTI, required: true, options: [] }, [], null],
  ['one whose options may still come', { type: T.PICKER_SINGLE, required: true, code: 'city' }, null, 'formValidation.isRequired'],
  ['a required table without columns', { type: T.TABLE, required: true, schema: '[]' }, null, null],
  ['a required headline', { type: T.HEADER, required: true }, null, null],
  ['what the service counts', { type: T.IDENTIFIER, required: true }, null, null],
  ['a required field of a later release', { type: 99, required: true }, null, null],
  ['a sent file has passed', { type: T.PHOTO, ext: { fileSizeLimit: '5' } }, ['55'], null],
])('%s', (_, element, value, problem) => {
  // The element comes last in the spread, so a row that names a type replaces the single-line
  // text.
  expect(problemOf({ tag: 'f1', type: T.EDITTEXT_TEXT_SINGLELINE, ...element }, value)?.id ?? null).toBe(problem)
})

// Digits of other scripts become Latin ones where the rule is then met: four Persian digits fit
// the pattern, three don't and stay as typed. For mobile numbers, blanks, hyphens and the
// invisible direction marks around a pasted number go too.
test.each<[string, Partial<FormElement>, string]>([
  ['۰۰۱۲', { ext: { regexValidation: '^[0-9]{4}$' } }, '0012'],
  ['۰۹۱۲۳۴۵۶۷۸۹', { ext: { isMobileValidation: true } }, '09123456789'],
  ['0532 123 45 67', { ext: { isMobileValidation: true } }, '05321234567'],
  ['٠١٠٠ ١٢٣ ٤٥٦٧', { ext: { isMobileValidation: true } }, '01001234567'],
  ['+90 532 123 45 67', { ext: { isMobileValidation: true } }, '+905321234567'],
  ['\u202a+98 912-345 6789\u202c', { ext: { isMobileValidation: true } }, '+989123456789'],
  ['۰۰۱', { ext: { regexValidation: '^[0-9]{4}$' } }, '۰۰۱'],
  ['کوچهٔ ۱۲', { ext: { regexValidation: '^کوچه.*$' } }, 'کوچهٔ ۱۲'],
  ['کوچهٔ ۱۲', {}, 'کوچهٔ ۱۲'],
])('%s typed under the rules %o is %s', (typed, rules, expected) => {
  expect(asAsked({ tag: 'f1', type: T.EDITTEXT_TEXT_SINGLELINE, ...rules }, typed)).toBe(expected)
})

test('an answer comes back as it was given', () => {
  const options = ['Tea', 'Coffee, black', 'Coffee']
  const multi = { type: T.PICKER_MULTI, options }
  // The stored text is "Coffee, black, Tea". Longer options are tried first, so "Coffee, black" is
  // found before "Coffee"; cutting at each separator would give three choices.
  expect(parseStoredValue(toStoredValue(['Coffee, black', 'Tea'], T.PICKER_MULTI), multi)).toEqual(['Coffee, black', 'Tea'])
  // An option that was renamed since is still an answer.
  expect(splitChoices('Water, Tea', options)).toEqual(['Water', 'Tea'])

  // This id is 2^53 + 1, which a double would round to ...992, the id of another message. Ids must
  // therefore stay texts all the way.
  const rids = ['9007199254740993', '-12']
  expect(parseStoredValue(toStoredValue(rids, T.FILE), { type: T.FILE })).toEqual(rids)
  // A bare id without a list around it is read as a list of one.
  expect(parseStoredValue('9007199254740993', { type: T.PHOTO })).toEqual(['9007199254740993'])
  // No files are stored as an empty text, not as "[]", so that the answer counts as not given.
  expect(toStoredValue([], T.PHOTO)).toBe('')
  expect(toStoredValue('[103, 8, null, null]', T.COUNTRY_DIVISION)).toBe('[103,8]')
})

test('what others wrote into a form cannot break it', () => {
  // A record is valid JSON but no list, so it yields no elements, just like the broken text below.
  expect(readElements('{"tag":1}')).toEqual([])
  expect(readElements('no json')).toEqual([])
  // Null, 3 and the entry without a type are dropped. The type "9" becomes a number, title and
  // options become texts, and the unknown `later` is kept.
  expect(readElements('[null, 3, {"tag":"f1"}, {"tag":"f2","type":"9","title":5,"options":[1,"b"],"later":true}]')).toEqual([
    { tag: 'f2', type: 9, title: '5', options: ['1', 'b'], later: true },
  ])
  // Known texts that hold null, a list or a record are left out, while numbers such as 7 and 2
  // turn into texts. `options` must be a list and `ext` a record, or they are dropped whole
  // without losing the element.
  const odd = { tag: 'f3', type: 1, title: null, hint: { a: 1 }, color: 7, options: 'a', ext: { mask: [1], step: 2, later: {} } }
  expect(readElements(JSON.stringify([odd, { tag: 'f4', type: 1, ext: 'x' }]))).toEqual([
    { tag: 'f3', type: 1, color: '7', ext: { step: '2', later: {} } },
    { tag: 'f4', type: 1 },
  ])
})

test('identifiers count on from their start, and wait for the number', () => {
  // 3 * 5 + 1000 = 1015. Without settings the step is 1 and the start 0, so the number stays as it
  // is.
  expect(identifierOf({ ext: { seed: '1000', step: '5' } }, 3)).toBe('1015')
  expect(identifierOf({}, 3)).toBe('3')
  expect(identifierOf({}, null)).toBe('')
})

test('a submission is searched by what its card shows: not by the milliseconds of a day or the number of a person', () => {
  const elements = [
    { tag: 'a', type: T.IDENTIFIER, ext: { seed: '1400' } },
    { tag: 'b', type: T.PICKER_DATE },
    { tag: 'c', type: T.EDITTEXT_NUMBER },
  ]
  // Months count from 0, so this is noon on 16 June 2026, local time.
  const day = String(new Date(2026, 5, 16, 12).getTime())
  // Guards the test itself: the milliseconds begin with 1781, just as the identifier is 381 + 1400
  // = 1781. Were the raw date searched, that identifier would find this day too.
  expect(day).toMatch(/^1781/)
  const answers = [
    { tag: 'b', value: day },
    { tag: 'c', value: '18400000' },
    { tag: 'gone', value: 'of a question that was deleted' },
  ]
  // The identifier has no stored answer and comes from `number`. The answer whose question is gone
  // adds no words.
  expect(shownWords(elements, { answers, number: 381 })).toEqual(['1781', 'سه‌شنبه ۲۶ خرداد ۱۴۰۵', '۱۸٬۴۰۰٬۰۰۰'])
})

test('a mask puts its own characters in while one types', () => {
  expect(applyMask('##-##', '123')).toBe('12-3')
  // Characters beyond the end of the mask are cut off, and a hyphen typed by hand isn't doubled.
  expect(applyMask('##-##', '12-34567')).toBe('12-34')
  // The backslash makes the first # a plain character, so 7 fills the second one. The closing
  // bracket isn't there yet.
  expect(applyMask('(\\##)', '7')).toBe('(#7')
})

test("a yes in another program's words reads as it stands, in lists and spreadsheets", async () => {
  const element = { tag: 'f1', type: T.SWITCH }
  // "Yes" is neither of the stored words `YES` and `NO`, so both readers must pass it on instead
  // of taking it for a no.
  expect([plainAnswer(element, 'Yes'), await cellOf(element, 'Yes')]).toEqual(['Yes', 'Yes'])
})
