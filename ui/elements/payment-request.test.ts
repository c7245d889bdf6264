// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { setTexts } from '../../app/texts'
import en from '../../app/texts/en.json'
import tr from '../../app/texts/tr.json'
import { askedAmount, payableDays } from './payment-request'

// The first case passes the larger amount first, so it also checks the numeric sorting. Limits may
// come as text or as numbers, and with neither known the answer is empty, without even the
// currency.
test.each<[unknown[], unknown, unknown, english: string, turkish: string]>([
  [['50000', '10000'], null, null, '10,000 / 50,000 Rial', '10.000 / 50.000 Rial'],
  [[200], null, null, '200 Rial', '200 Rial'],
  [[], '10000', '50000', '10,000 to 50,000 Rial', '10.000 – 50.000 Rial'],
  [[], null, 50_000, 'Up to 50,000 Rial', 'En fazla 50.000 Rial'],
  [[], null, null, '', ''],
])('a request for %j, at least %s and at most %s, says which amounts it takes', (amounts, least, most, english, turkish) => {
  // The texts are switched before each call, so the results come in the order English, Turkish.
  const said = ([en, tr] as const).map((table) => {
    localStorage.setItem('prefs_language', table.locale)
    setTexts(table, table === en ? 'en' : 'tr')
    return askedAmount(amounts, least, most, 'Rial')
  })
  expect(said).toEqual([english, turkish])
})

test('the days on which it can be paid', () => {
  localStorage.setItem('prefs_language', 'tr')
  setTexts(tr, 'tr')
  // Months count from zero: these are 2 and 31 January, in local time.
  const [first, last] = [new Date(2027, 0, 2).getTime(), new Date(2027, 0, 31).getTime()]
  // A time of 0 is treated like null, so two zeros give no text at all.
  expect([payableDays(first, last), payableDays(null, last), payableDays(0, 0)]).toEqual([
    '02.01.2027 – 31.01.2027',
    '31.01.2027 tarihine kadar',
    '',
  ])
})
