import { expect, test } from 'vitest'
import { searchFor, searchText } from './search'

test.each([
  // A half-space, a blank and nothing, typed and written.
  ['جلسه‌های دفتر', 'جلسه‌های', 'جلسه های', 'جلسههای', 'جلسه های دفتر', 'جلسههای دفتر'],
  ['جلسه های دفتر', 'جلسه‌های', 'جلسههای'],
  ['جلسههای دفتر', 'جلسه‌های', 'جلسه های'],
  ['آمار سال ۱۴۰۵', 'آمار', 'امار', 'سال 1405', 'سال ١٤٠٥', 'امار ۱۴'],
  ['میزهای چوبی #۱۲', 'ميزهاي چوبي', 'میز های', '#12', '#۱۲', '۱۲'],
  ['كتاب مدرسة', 'کتاب مدرسه'],
  ['خانۀ مسئول تأسیسات', 'خانه مسیول تاسیسات'],
  ['مُحَمَّد رضـــا', 'محمد رضا'],
  ['İstanbul Işık Ödeme', 'istanbul', 'ışık', 'isik', 'ODEME'],
  ['Daniel Novák', 'dan nov', 'novak'],
])('%s is found by %s', (text, ...typed) => {
  for (const one of typed) expect([one, searchFor(one)(text)]).toEqual([one, true])
})

test.each([
  // The end of one word and the beginning of the next make no third.
  ['دفتر ضلع شمالی', 'رض'],
  ['weekly report', 'report weekly'],
  ['سال ۱۴۰۵', '1406'],
])('%s is not found by %s', (text, typed) => expect(searchFor(typed)(text)).toBe(false))

test('what was folded once stays as it is', () => {
  const folded = searchText('خانۀ  Daniel ۱۲‌های')
  expect(folded).toBe('خانه daniel 12 های')
  expect(searchText(folded)).toBe(folded)
})

test('a letter under half a million marks is found quickly', () => {
  expect(searchFor('ab')(`a${'\u0301\u0316'.repeat(250_000)}b`)).toBe(true)
})
