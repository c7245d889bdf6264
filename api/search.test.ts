/*
 * Checks the search from outside: in both tables a row holds a text and what somebody types, and
 * `searchFor` must find the one by the other, or must not. The last two tests are about the
 * folding beneath: a folded text must survive a second folding, and a letter with a heap of marks
 * must not slow it down.
 */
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
  ['Weiß, Lange Straße 4', 'weiss', 'strasse', 'LANGE STRASSE', 'Straße'],
  ['We don’t know', "don't", 'dont', 'don’t know'],
  // An amount on its way into the field, in all the ways in which it is written.
  ['مبلغ ۱۸٬۴۰۰٬۰۰۰ تومان شد', '18400000', '18,4', '18,400,', '18,400,000', '18.400.000', '۱۸ ۴۰۰ ۰۰۰', 'مبلغ 18400000', 'شد'],
  ['۳٫۵ کیلو، ۱۴/۱/۲۰۲۷', '3.5', '۳٫۵', '3,5', '14.1.2027', '14.1'],
  ['شماره‌اش ۰۹۱۲-۳۴۵-۶۷۸۹ است', '09123456789', '0912 345 6789', '0912345', '+98 912 345 6789', '00989123456789', 'اش 0912345'],
  ['+989123456789', '0912 345 6789', '09123456789', '345 6789', '912 345 67'],
  ['حساب 6037-9911-2345-6789', '6037991123456789', '6037 9911', '9911 2345'],
  ['Factor_Alborz-1405-02.pdf', 'alborz 1405', 'factor alborz', 'alborz-1405', '1405/02', 'factor pdf', 'factoralb'],
  ['مسئولین هیئت مدیره، مسئله و شئون', 'مسؤولین', 'مسوولین', 'هیات مدیره', 'هیأت', 'مساله', 'مسأله', 'شؤون', 'مسؤ'],
  ['طبقهٔ ۳، خانه‌ی ما', 'طبقه‌ی ۳', 'طبقه ی ۳', 'طبقه 3', 'خانهٔ ما', 'خانه‌ی ما'],
  ['هیات مدیره', 'هیئت مدیره', 'هیئت', 'هیأت مد'],
])('%s is found by %s', (text, ...typed) => {
  for (const one of typed) expect([one, searchFor(one)(text)]).toEqual([one, true])
})

// "35 people" and "page 12" hold the digits of "3.5" and "1.2" side by side, so the decimal test
// alone refuses them. Of "-" no part is left once signs are dropped, which finds nothing.
test.each([
  // The end of one word and the beginning of the next make no third.
  ['دفتر ضلع شمالی', 'رض'],
  ['weekly report', 'report weekly'],
  ['سال ۱۴۰۵', '1406'],
  ['3 people until 5', '3.5'],
  ['35 people', '3.5'],
  ['page 12', '1.2'],
  ['call at 10', 'c++'],
  ['#112', '#12'],
  ['any text', '-'],
  ['0912 345 6780', '+98 912 345 6789'],
  ['6037-9911-2345-6789', '5037991123456789'],
])('%s is not found by %s', (text, typed) => expect(searchFor(typed)(text)).toBe(false))

test('what was folded once stays as it is', () => {
  const folded = searchText('خانۀ  Daniel ۱۲‌های')
  expect(folded).toBe('خانه daniel 12 های')
  // The folded text differs from the first one, so the cache doesn't know it yet and it really is
  // folded again.
  expect(searchText(folded)).toBe(folded)
})

test('a letter under half a million marks is found quickly', () => {
  // One mark sits above the letter and one below, so normalizing such a run means sorting it:
  // alternating marks are the slow case.
  expect(searchFor('ab')(`a${'\u0301\u0316'.repeat(250_000)}b`)).toBe(true)
})
