// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getWhitebrandValues } from '../brand'
import {
  capital,
  chooseLanguage,
  compareNumbers,
  dayChangeLabels,
  decimalText,
  followLanguage,
  formatDateByLocale,
  formatText,
  getI18n,
  getLanguage,
  getMessages,
  isRtl,
  latinDigits,
  localizeDigits,
  setTexts,
  sumNumbers,
  takeLanguage,
  tellChosenLanguage,
} from '.'

/**
 * Writes the entry that getLanguage reads on every call, so it works at once. Unlike
 * chooseLanguage it leaves no choice waiting for the account, which would make followLanguage do
 * nothing.
 */
const speak = (language: string) => localStorage.setItem('prefs_language', language)
beforeEach(() => localStorage.clear())
afterEach(() => localStorage.clear())

test('a language that is not one of ours counts as none', () => {
  speak('xx')
  expect([getLanguage(), isRtl()]).toEqual(['fa', true])
  speak('tr')
  expect([getLanguage(), isRtl()]).toEqual(['tr', false])
})

test('a text begins large, but a name keeps its letters', () => {
  speak('en')
  // The small "i" before a capital marks a name, so the second text stays whole.
  expect(['name', 'iPhone or Android?'].map(capital)).toEqual(['Name', 'iPhone or Android?'])
})

test('a language that another device chose waits for the next start, unless this one is chosen again', () => {
  speak('en')
  followLanguage('tr')
  expect(getLanguage()).toBe('en')
  takeLanguage()
  expect(getLanguage()).toBe('tr')
  // "fa" now waits for the next start; following "tr", the language in use, removes it again, and
  // takeLanguage finds nothing to take.
  followLanguage('fa')
  followLanguage('tr')
  takeLanguage()
  expect(getLanguage()).toBe('tr')
  // A name that every record knows is no language: the page would never start again.
  for (const unknown of ['constructor', '__proto__', 'de']) followLanguage(unknown)
  // A plain lookup would find "constructor" on any object; isLanguage asks for own keys, so none
  // of the three is stored.
  takeLanguage()
  expect(getLanguage()).toBe('tr')
})

test('a language chosen before the login is told to the account, and its older one is not followed', async () => {
  chooseLanguage('en')
  // The choice is removed only after the account has taken it. This failure therefore keeps it,
  // and while it is there followLanguage ignores "fa".
  await expect(tellChosenLanguage(() => Promise.reject(new Error('no answer')))).rejects.toThrow()
  followLanguage('fa')
  takeLanguage()
  expect(getLanguage()).toBe('en')
  const told: string[] = []
  const tell = async (locale: string) => void told.push(locale)
  // The first round tells the account and removes the choice, the second finds none: one entry in
  // told. After that other devices are followed again.
  for (let start = 0; start < 2; start++) await tellChosenLanguage(tell)
  expect(told).toEqual(['en-US'])
  followLanguage('tr')
  takeLanguage()
  expect(getLanguage()).toBe('tr')
})

test.each([
  ['fa', '+98 ۹۱۲', '۵ مهر ۱۴۰۳'],
  ['ar', '+98 ٩١٢', '٢٦ سبتمبر ٢٠٢٤'],
  ['en', '+98 912', '26 September 2024'],
  ['tr', '+98 912', '26 Eylül 2024'],
])('digits and dates follow the language %s', (language, phone, date) => {
  speak(language)
  // localizeDigits changes every digit, the country code too, while the rows above keep "98" in
  // Latin digits; it is replaced here before comparing.
  expect(localizeDigits('+98 912')).toBe(
    language === 'fa' ? phone.replace('98', '۹۸') : language === 'ar' ? phone.replace('98', '٩٨') : phone,
  )
  // Months count from 0, so this is 26 September, which is 5 Mehr 1403 in the Jalali calendar.
  expect(formatDateByLocale(new Date(2024, 8, 26, 12), 'D MMMM YYYY', 'jD jMMMM jYYYY')).toBe(date)
  expect(latinDigits(localizeDigits(1234567890))).toBe('1234567890')
})

test.each([
  ['YYYY/MM/DD', '05.09.2024'],
  ['HH:mm, YYYY/M/D', '05.09.2024 12:00'],
  ['HH:mm  D/MM/YYYY', '05.09.2024 12:00'],
  ['dddd, D MMMM YYYY', '5 Eylül 2024 Perşembe'],
  ['ddd D MMMM YYYY HH:mm', '5 Eylül 2024 Per 12:00'],
  ['DD MMMM, HH:mm', '05 Eylül, 12:00'],
])('Turkish writes %s as %s', (pattern, text) => {
  speak('tr')
  // The pattern is rearranged before it is filled in: "HH:mm, YYYY/M/D" becomes "HH:mm,
  // DD.MM.YYYY", then "DD.MM.YYYY HH:mm". The Jalali pattern can be empty, as only Persian uses
  // it.
  expect(formatDateByLocale(new Date(2024, 8, 5, 12), pattern, '')).toBe(text)
})

test('only the first item of a day gets a label', () => {
  speak('en')
  // The second argument is the index, so the items fall at 10, 11 and 12 o'clock on the first day
  // and at 13 on the second: labels go by the day, not the time.
  const days = [1, 1, 1, 2].map((day, hour) => ({ fullDate: new Date(2024, 0, day, 10 + hour) }))
  expect(dayChangeLabels(days)).toEqual(['1 January 2024', null, null, '2 January 2024'])
})

test('the brand speaks over the tables, also with an empty text; a line break needs no renderer', () => {
  const table = { locale: 'tr', appName: 'x', messages: { supportMessage: 'old', two: 'one<br>two<br/>{n}' } }
  setTexts(table, 'tr')
  expect(getMessages().supportMessage).toBe('')
  // The breaks are replaced before the message is parsed, as an unclosed "<br>" would be a syntax
  // error.
  expect(formatText('two', { n: 3 })).toBe('one\ntwo\n3')
  expect(formatText('missing.id')).toBe('missing.id')
  // setTexts merges into a new object; the table it is given must stay unchanged.
  expect(table.messages.supportMessage).toBe('old')
})

test('the brand has a name in every language: the window carries it', () => {
  for (const language of getWhitebrandValues().enabledLanguages) {
    // With an empty table, the name and title found below can't come from it.
    setTexts({ locale: language, appName: '', messages: {} }, language)
    expect([getI18n().appName, getMessages()['modals.about.title']]).toEqual([
      expect.stringMatching(/^\S+$/),
      expect.stringContaining(getI18n().appName),
    ])
  }
})

test('numbers inside Arabic texts have Arabic digits', () => {
  // The locale "ar" is widened by textLocale to ask for Arabic digits, which the "#" then follows.
  // The stored language plays no part here.
  setTexts({ locale: 'ar', appName: '', messages: { members: '{count, plural, other {# عضو}}' } }, 'ar')
  expect(formatText('members', { count: 12 })).toBe('١٢ عضو')
})

// The values are added as whole numbers of the same scale: 5 and -5.25 become 500 and -525, their
// sum -25 is padded to "025", and the point goes back in as "-0.25".
test.each([
  [['999999999999999', '999999999999999'], '1999999999999998'],
  [['9007199254740993', '1'], '9007199254740994'],
  [['0.1', '0.2'], '0.3'],
  [['5', '-5.25'], '-0.25'],
  [[], '0'],
])('the sum of %j is exactly %s', (values, sum) => expect(sumNumbers(values)).toBe(sum))

// Powers move the point in the text: 1e-7 has its point at 1 - 7 = -6, so six zeros go before the
// 1. For "1e999" it would lie at 1000, past the limit of 60, which gives "0".
test.each([
  [1500, '1500'],
  ['19.90', '19.9'],
  [1e-7, '0.0000001'],
  [1e21, '1000000000000000000000'],
  ['-0.50', '-0.5'],
  ['1e999', '0'],
  ['many', '0'],
  [undefined, '0'],
  ['۱۲۰۰', '1200'],
])('%s from another program is read as %s', (value, text) => expect(decimalText(value)).toBe(text))

// The last letter keeps the pattern from matching, so no digits are taken and the answer is "0".
test('a hostile amount is read quickly', () => expect(decimalText(`${'1'.repeat(400_000)}x`)).toBe('0'))

test('numbers are compared beyond what a JavaScript number holds', () => {
  // As JavaScript numbers both would be 9007199254740992 and count as equal.
  expect(compareNumbers('9007199254740993', '9007199254740992')).toBe(1)
  expect(compareNumbers('2.50', '2.5')).toBe(0)
})
