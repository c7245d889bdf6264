/*
 * Checks that `excerpt` cuts a text into what stands before the match, the match as written, and
 * the rest.
 */
import { expect, test } from 'vitest'
import { excerpt } from './search'

// "nine" starts at 40, beyond 24. The last space up to 28 is at 27, so the first part begins with
// "seven".
test.each([
  ['The lift is broken', 'LIFT', ['The ', 'lift', ' is broken']],
  // Persian and Arabic keyboards write some letters differently, and a half-space is no letter.
  ['گزارش هفتگي مي‌رسد', 'هفتگی می', ['گزارش ', 'هفتگي مي', '‌رسد']],
  ['می‌رسد', 'میرسد', ['', 'می‌رسد', '']],
  ['one two three four five six seven eight nine ten', 'nine', ['… seven eight ', 'nine', ' ten']],
  ['two\nlines', 'two lines', ['', 'two lines', '']],
  ['مبلغ ۱۸٬۴۰۰٬۰۰۰ تومان', '18400000', ['مبلغ ', '۱۸٬۴۰۰٬۰۰۰', ' تومان']],
  ['call +98 912 345 6789', '0912-345 6789', ['call +98 ', '912 345 6789', '']],
  ['Factor_Alborz-1405-02.pdf', 'alborz 1405', ['Factor_', 'Alborz-1405', '-02.pdf']],
  ['از هیئت مدیره', 'هیات', ['از ', 'هیئت', ' مدیره']],
  ['a file without the words', 'report', ['a file without the words', '', '']],
])('what was found in %j under %j is in sight', (text, query, expected) => {
  expect(excerpt(text, query)).toEqual(expected)
})
