// @vitest-environment jsdom

import { describe, expect, test } from 'vitest'
import { applyOperations, type JsGroup } from '../../api'
import type { Item } from '../../app/features/plain-items'
import { LANGUAGE_KEY } from '../../app/texts'
import { dayIn } from '../../app/texts/calendar'
import { timeHere, writtenAt } from '../../ui/elements/entry-day'
import { toCsv } from '../../ui/elements/spreadsheet/spreadsheet'
import { canEditTransaction, toBook } from './book'
import { categoriesFor, entryOf, fieldsOf } from './entry'
import { shareText } from './report/FinanceReportSummary'
import { monthNames, move, periodOf } from './report/periods'
import { axisEnd, type FinanceReportName, type ReportChoice, reported, seriesOf, yearOf } from './report/reports'

/**
 * The fields that the test items share. The sender is user 1 unless a test says otherwise, which
 * the cases about editing and about who is in charge count on.
 */
const base = (rid: string, date = 0) => ({ rid, date, senderId: 1, isArchived: false, parentId: null, isNew: false })
/**
 * Makes a category or a tag alike, as both are the same kind of item and differ in `type` alone.
 * The title repeats the id.
 */
const label = (rid: string, type: string) => ({ ...base(rid), title: rid, type, color: '#e53935', sort_key: '' })
/**
 * Months count from 1 here, unlike those of `Date`. The result is 10:30 local time in 2026 unless
 * another hour is given.
 */
const day = (month: number, date: number, hour = 10) => new Date(2026, month - 1, date, hour, 30).getTime()

/**
 * The sign of `amount` picks the direction and is then dropped: -300 becomes an "OUT" of 300.
 * `more` is spread last, so a test can replace a field, even the amount itself.
 */
const transaction = (rid: string, time: number, amount: number, more: object = {}) =>
  ({
    ...base(rid, time),
    title: rid,
    ...writtenAt(time),
    type: amount > 0 ? 'IN' : 'OUT',
    amount: Math.abs(amount),
    source_id: '',
    member_user_ids: [],
    tag_ids: [],
    category_id: '',
    ...more,
  }) as unknown as Item<never> & never

// By the Jalali calendar: 20 and 21 April 2026 are the last day of the first month and the first of the second.
const book = toBook({
  transaction: [
    transaction('later', day(4, 21), -300, { category_id: 'rent', tag_ids: ['gone', 'urgent'], member_user_ids: [7] }),
    transaction('earlier', day(4, 20), 500, { source_id: 'bank', tag_ids: ['sales'] }),
  ],
  admin_source: [{ ...base('bank'), title: 'Bank', type: 'BANK', card_num: '', account_num: '', sort_key: '' }],
  admin_tag: [label('rent', 'CAT_OUT'), label('sales', 'CAT_IN'), label('urgent', 'TAG')],
})
/**
 * The later one was handed in first, so this order also rests on the book sorting its transactions
 * by time.
 */
const [earlier, later] = book.transactions

// "sales" stands among the tags of the earlier one but is a "CAT_IN", so it becomes the category
// and leaves no tag behind. "gone" matches no label and is dropped.
test('a book joins what its items refer to, also a category that stands among the tags', () => {
  expect(earlier).toMatchObject({ rid: 'earlier', source: { title: 'Bank' }, category: { rid: 'sales' }, tags: [] })
  expect(later).toMatchObject({ rid: 'later', category: { rid: 'rent' }, tags: [{ rid: 'urgent' }], memberId: 7, source: undefined })
})

// The two expected values are for the earlier and the later transaction. User 1 wrote both down,
// user 7 is in charge of the later one alone. Having left the group outweighs having written them.
test.each<[string, number, object, boolean[]]>([
  ['who wrote one of them down', 1, {}, [true, true]],
  ['who is in charge of one', 7, {}, [false, true]],
  ['any other member', 5, {}, [false, false]],
  ['an administrator', 5, { canEditAdmins: true }, [true, true]],
  ['who has left', 1, { isMember: false }, [false, false]],
])('%s changes transactions accordingly', (_, uid, more, expected) => {
  // The right to edit depends on who is asking, so the user id of this row is put in place before
  // anything is checked.
  applyOperations({ getUid: () => uid })
  const group = { isMember: true, canEditAdmins: false, ...more } as JsGroup
  expect([{ ...earlier!, senderId: 1 }, later!].map((one) => canEditTransaction(one, group))).toEqual(expected)
})

test('amounts are exact, however large and whoever wrote them', () => {
  // The first amount is 2^53 + 1, which a JavaScript number can't hold: it would turn into
  // 9007199254740992. Numbers and strings are mixed because a stored amount may be either.
  const amounts = ['9007199254740993', 19.99, '1000000000000000000']
  const received = amounts.map((amount, index) => transaction(`${index}`, day(4, 21), 1, { amount }))
  const { transactions } = toBook({ transaction: received, admin_source: [], admin_tag: [] })
  expect(transactions.map(({ amount }) => amount)).toEqual(amounts.map(String))
  // 9007199254740993 + 19.99 + 1000000000000000000, with no digit lost. Index 1 is the second
  // Jalali month, which begins on 21 April.
  expect(yearOf(transactions, day(4, 21)).income[1]).toBe('1009007199254741012.99')
  // Writes a new entry and looks at its amount alone. It is a plain number as long as that is
  // exact, and a bigint beyond.
  const written = (amount: string) => fieldsOf({ ...entryOf(null, 'IN', 0), amount }, {}, null, [], 0).amount
  expect([written('1500'), written('9007199254740993')]).toEqual([1500, 9007199254740993n])
})

// Rounding must not turn a tiny part into nothing or an almost complete one into the whole. One of
// 188 million would round to 0% and reads as less than 1%, one short of the whole as more than
// 99%. Just the whole itself reads as 100%.
test.each([
  [1, 188_000_000, '<۱٪'],
  [187_999_999, 188_000_000, '>۹۹٪'],
  [94, 188, '۵۰٪'],
  [188, 188, '۱۰۰٪'],
])('%i of %i reads as %s', (part, whole, text) => expect(shareText(part, whole, 0)).toBe(text))

// The date has more milliseconds than a `Date` can reach (8.64e15), so the time falls back to the
// date of the item itself.
test('a time that no calendar knows counts as none', () => {
  const odd = transaction('odd', day(4, 21), 1, { transaction_date: '99999999999999999' })
  expect(toBook({ transaction: [odd], admin_source: [], admin_tag: [] }).transactions[0]!.time).toBe(day(4, 21))
})

test('an entry keeps the day on which it was written down, wherever it is read, unless another program has changed its date', () => {
  const morning = new Date(2026, 0, 1, 9).getTime()
  expect(timeHere(writtenAt(morning))).toBe(morning)
  // Where this morning began ten hours earlier.
  const written = String(Date.UTC(2025, 11, 31, 19))
  // 19:00 UTC on 31 December plus 840 minutes is 09:00 on 1 January. That reading of the clock is
  // kept and not the instant, so it comes out as nine in the morning in the zone of the reader
  // too.
  const item = { transaction_date: written, transaction_clock: `${written} 840` }
  expect(timeHere(item)).toBe(morning)
  // The date no longer equals the one that is repeated in the clock, so the clock is out of date
  // and the date counts alone.
  expect(timeHere({ ...item, transaction_date: String(day(1, 5)) })).toBe(day(1, 5))
})

test('a category that was given to the other direction still says what its transactions were for', () => {
  // "rent" now says income while the transaction that has it is still an expense.
  const turned = { ...later!.category!, type: 'CAT_IN' as const }
  const entry = { ...later!, category: turned }
  // The category is offered for "OUT" just because this entry already has it. Without the entry,
  // as below, it isn't.
  expect(categoriesFor('OUT', [turned], entry)).toEqual([turned])
  expect(categoriesFor('OUT', [turned], null)).toEqual([])
  // The chart of expenses must still have a bar for it, or the 300 would vanish from the report.
  const shown = { report: 'groupTimeChart', time: day(4, 21), type: 'OUT' } as ReportChoice
  expect(seriesOf({ transactions: [entry], sources: [], categories: [turned], tags: [] }, shown)).toMatchObject([{ id: 'rent' }])
})

describe('what an edit writes', () => {
  // Lays the changes over the stored "OUT" entry and passes them separately as well, since just
  // what they name may be written. The "IN" is the direction for a new entry and has no effect on
  // a stored one.
  const edit = (changes: object, now = 0) => fieldsOf({ ...entryOf(later!, 'IN', 0), ...changes }, changes, later!, book.categories, now)

  // Each row has the changes and the exact fields they may write; a field too many fails as well.
  // The stored time is 21 April, 10:30, and "now" is 1 June, 14:30. So "now" gives 14:30 on 21
  // April, and a move to 2 May stays at 10:30. Turning the direction to "IN" drops "rent", which
  // is for expenses, and writes the tags without the unknown "gone".
  test.each([
    ['a word leaves the time as it was', { title: ' Rent ' }, { title: 'Rent' }],
    ['another day keeps the clock', { day: new Date(2026, 4, 2).getTime() }, writtenAt(day(5, 2))],
    ['a part of the day', { dayTime: '18' }, writtenAt(new Date(2026, 3, 21, 18).getTime())],
    ['"now" is an hour of the day that is shown', { dayTime: 'now' }, writtenAt(new Date(2026, 3, 21, 14, 30).getTime())],
    ['a category of the other direction goes', { type: 'IN' }, { type: 'IN', category_id: null, tag_ids: ['urgent'] }],
    ['another account, and somebody in charge', { sourceId: 'bank', memberId: 3 }, { source_id: 'bank', member_user_ids: [3] }],
    ['nobody in charge any more', { memberId: null }, { member_user_ids: null }],
  ])('%s', (_, changes, written) => expect(edit(changes, new Date(2026, 5, 1, 14, 30).getTime())).toEqual(written))

  // The earlier transaction has "sales" in `tag_ids` and an empty `category_id`. Writing the
  // chosen tags alone would lose the category, so it is added again. Taking the category away has
  // to clear both places.
  test("another tag doesn't take away the category that some programs write among the tags", () => {
    const write = (changes: object) => fieldsOf({ ...entryOf(earlier!, 'IN', 0), ...changes }, changes, earlier!, book.categories, 0)
    expect(write({ tagIds: ['urgent'] })).toEqual({ tag_ids: ['urgent', 'sales'] })
    expect(write({ categoryId: null })).toEqual({ tag_ids: [], category_id: null })
  })

  test('a new transaction is written whole, at nine unless it is now', () => {
    // The day is given as 10:30, yet nine o'clock is written, as the clock of a new entry comes
    // from its part of the day. With "now" the moment that was passed in is written as it is, here
    // 5.
    const entry = { ...entryOf(null, 'IN', day(4, 21)), amount: '1200' }
    expect(fieldsOf(entry, {}, null, book.categories, 5)).toMatchObject({
      type: 'IN',
      amount: 1200,
      transaction_date: String(new Date(2026, 3, 21, 9).getTime()),
      tag_ids: [],
    })
    expect(fieldsOf({ ...entry, dayTime: 'now' }, {}, null, book.categories, 5).transaction_date).toBe('5')
  })
})

describe('reports', () => {
  // A report around 21 April with nothing narrowed down. Each test overrides what it is about.
  const choice = (report: FinanceReportName, more: Partial<ReportChoice> = {}): ReportChoice => ({
    ...{ report, time: day(4, 21), sourceId: null, categoryId: null, tagIds: [], memberId: null, type: 'showAll', from: '', to: '' },
    ...more,
  })

  // 20 April belongs to the month before, so the monthly report leaves out the earlier one and the
  // yearly report has both. Without a chosen source nothing is found, not everything. The earlier
  // one has nobody in charge, so it counts for user 1, who wrote it. Both ends of a range belong
  // to it, and an empty one sets no limit.
  test.each<[FinanceReportName, Partial<ReportChoice>, string[]]>([
    ['dailyReport', {}, ['later']],
    ['monthlyReport', {}, ['later']],
    ['yearlyReport', {}, ['earlier', 'later']],
    ['bySource', {}, []],
    ['bySource', { sourceId: 'bank' }, ['earlier']],
    ['byGroup', { categoryId: 'rent' }, ['later']],
    ['byTag', { tagIds: ['urgent'] }, ['later']],
    ['byAssignee', { memberId: 1 }, ['earlier']],
    ['byRange', { from: '300', to: '300' }, ['later']],
    ['byRange', { from: '301' }, ['earlier']],
    ['byRange', { type: 'IN' }, ['earlier']],
  ])('%s %o', (report, more, found) => expect(reported(book.transactions, choice(report, more)).map(({ rid }) => rid)).toEqual(found))

  // The last value is the index of the bar for 20 April: the first month of the Jalali year, but
  // the fourth (index 3) of the Gregorian one.
  test.each([
    ['fa', 'اردیبهشت', 0],
    ['en', 'April', 3],
    ['ar', 'أبريل', 3],
  ])('in "%s" months are those of the dates on the page', (language, name, bar) => {
    localStorage.setItem(LANGUAGE_KEY, language)
    expect(monthNames(day(4, 21))[dayIn(day(4, 21)).month - 1]).toBe(name)
    expect(yearOf(book.transactions, day(6, 1)).income[bar]).toBe('500')
    // The tests that follow expect Jalali months again, which are used when no language is stored.
    localStorage.removeItem(LANGUAGE_KEY)
  })

  // The two transactions are a day apart but in different months, so the income is in bar 0 and
  // the expense in bar 1.
  test('charts put a transaction into the bar of its Jalali month', () => {
    const { income, expense } = yearOf(book.transactions, day(6, 1))
    expect([income[0], expense[1]]).toEqual(['500', '300'])
    const bars = seriesOf(book, choice('groupTimeChart')).map(({ id, income, expense }) => `${id} ${income[0]} ${expense[1]}`)
    expect(bars).toEqual(['rent 0 300', 'sales 500 0'])
  })

  test('periods meet without a gap, and a short month takes its last day', () => {
    // The end of a period is the first moment of the next one and no longer part of it. A
    // transaction at exactly that midnight is therefore missing from the first month and found in
    // the second, never counted twice.
    const [, end] = periodOf('month', day(4, 20))
    expect(periodOf('month', day(4, 21))[0]).toBe(end)
    const night = [{ ...later!, time: end }]
    expect([4, 5].map((month) => reported(night, choice('monthlyReport', { time: day(month, 20) })).length)).toEqual([0, 1])
    // 22 September 2026 is the 31st of the sixth Jalali month. The seventh has 30 days, so a month
    // later is its 30th and not the first of the eighth.
    const lastOfSixth = new Date(2026, 8, 22, 12).getTime()
    expect(dayIn(lastOfSixth)).toMatchObject({ month: 6, day: 31 })
    expect(dayIn(move(lastOfSixth, 'month', 1))).toMatchObject({ month: 7, day: 30 })
  })

  // The end is a round number that is not below the largest value: 101 goes up to 200, while 200
  // stays. With nothing to show the axis still reaches 10, so that bars have a height to be
  // measured against.
  test.each([
    [0, 10],
    [200, 200],
    [48_000_000, 50_000_000],
    [101, 200],
  ])('the axis for %i ends at %i', (largest, end) => expect(axisEnd(largest)).toBe(end))
})

test('a cell of a CSV file stays one cell, and is never a formula', () => {
  // Quotes inside a cell are doubled, and cells with a comma, a quote or a line break are quoted.
  // The text "=1+1" gets an apostrophe in front, but -5 is a real number and stays one.
  expect(toCsv([['a,b', 'say "hi"', 'x\ny', '=1+1', -5]])).toBe(`\uFEFF"a,b","say ""hi""","x\ny",'=1+1,-5`)
  // Where ";" parts cells, these begin new ones.
  expect(toCsv([['a;=F(1);b', 'a\r\n =F (1)', "a\n\"-1+cmd|' /C x'!A1", "a\n='[x]y'!A1", 'a=F(1); b']])).toBe(
    `\uFEFFa;'=F(1);b,"a\r\n' =F (1)","a\n'""-1+cmd|' /C x'!A1","a\n'='[x]y'!A1",a=F(1); b`,
  )
  // A dash or "@" at the start of a line is common in plain notes, so such a text has to come
  // through without apostrophes.
  const list = 'Buy:\n- milk\n- bread, now!\n@sara; +2'
  expect(toCsv([[list]])).toBe(`\uFEFF"${list}"`)
})
