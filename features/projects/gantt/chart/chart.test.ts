/*
 * Checks the calculations behind the chart without rendering it: the scale, the spans of tasks,
 * dragging, progress, and the rules for days. Dates are written as text and become local midnights
 * in a zone whose clocks change at midnight, so days of 23 hours are met too. The language is
 * English unless a test sets it on `page`, which the mocked functions read at every call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { draggedDays, draggedSpans } from './drag'
import { progressAt, progressEnd, readDays } from './ignored'
import { chosenMode, settingsOf } from './options'
import { createScale, GANTT_VIEW_MODES } from './scale'
import { type ChartTask, placeTask, spanOf } from './tasks'

/**
 * vi.mock is lifted above the imports, so what its factory uses must be lifted as well.
 */
const page = vi.hoisted(() => ({ language: 'en' }))
vi.mock('../../../../app/texts/language', async (original) => ({
  ...(await original<object>()),
  getLanguage: () => page.language,
  isRtl: () => page.language === 'fa',
}))

const zone = process.env.TZ
beforeEach(() => {
  // Here clocks went forward at midnight: that day began at one.
  process.env.TZ = 'Asia/Tehran'
})
afterEach(() => {
  process.env.TZ = zone
  page.language = 'en'
})

const viewMode = (name: string) => GANTT_VIEW_MODES.find((mode) => mode.name === name)!
/**
 * Text without a zone is read as local time, so this must run within a test, after the zone is
 * set.
 */
const at = (text: string) => new Date(`${text}T00:00`).getTime()
/**
 * The end is the midnight that the last day begins with; the bar still covers that day. The
 * further ids are the tasks that this one follows.
 */
const task = (id: string, start: string, end: string, ...after: string[]): ChartTask => ({
  ...{ id, name: id, progress: 0 },
  start: at(start),
  end: at(end),
  dependencies: after.map((before) => ({ id: before, type: 2 })),
})

test.each(GANTT_VIEW_MODES)('$name: times and places belong to each other, in every column', (mode) => {
  const scale = createScale(mode, at('2012-03-20'), at('2012-11-10'))
  expect(scale.x(at('2012-03-20'))).toBeGreaterThan(0)
  expect(scale.x(at('2012-11-10'))).toBeLessThan(scale.width)
  for (let column = 0; column < scale.count; column++) {
    // An hour that the clocks left out has no time in it.
    if (scale.start(column) === scale.start(column + 1)) continue
    expect(scale.x(scale.start(column))).toBe(column * mode.columnWidth)
    // The last millisecond before the next start still belongs to the column: starts are
    // inclusive, ends exclusive.
    expect(scale.column(scale.start(column + 1) - 1)).toBe(column)
    // Within a column time runs evenly, even when a change of clocks makes it shorter or longer.
    expect(scale.time((column + 0.5) * mode.columnWidth)).toBe((scale.start(column) + scale.start(column + 1)) / 2)
  }
})

test("columns are the months and years of the language's calendar", () => {
  const nameOf = (name: 'Month' | 'Year') => {
    // The scale is made anew at each call, so that it follows the language set in between.
    const scale = createScale(viewMode(name), at('2026-03-25'), at('2026-03-25'))
    const column = scale.column(at('2026-03-25'))
    return [new Date(scale.start(column)).toDateString().slice(4), scale.mode.lower(scale.start(column), scale.start(column + 1), null)]
  }
  expect([nameOf('Month'), nameOf('Year')]).toEqual([
    ['Mar 01 2026', 'March'],
    ['Jan 01 2026', '2026'],
  ])
  // 25 March 2026 lies in the first month of the Persian year 1405, so month and year both begin
  // on 21 March.
  page.language = 'fa'
  expect([nameOf('Month'), nameOf('Year')]).toEqual([
    ['Mar 21 2026', 'فروردین'],
    ['Mar 21 2026', '۱۴۰۵'],
  ])
})

test('a scale of hours over many years costs no more than one of days', () => {
  const scale = createScale(viewMode('Hour'), at('1900-01-01'), at('2400-01-01'))
  // Five hundred years hold about 4.4 million hours, so the width must be limited, yet a day in
  // 1950 must still begin a column.
  expect(scale.width).toBeLessThanOrEqual(30_000_000)
  expect(scale.start(scale.column(at('1950-06-01')))).toBe(at('1950-06-01'))
})

test.each([
  ['one day', '2024-05-01', '2024-05-01', 1],
  ['a day of 23 hours is a day', '2012-03-20', '2012-03-22', 3],
  ['almost ten years', '2020-01-01', '2029-12-31', 3653],
  ['more than ten years', '2020-01-01', '2030-01-01', null],
  ['ends before it begins', '2024-05-02', '2024-05-01', null],
])('the bar of a task: %s', (_, start, end, days) => {
  // A few seconds past midnight must not matter, since bars are whole days. The last day counts:
  // 2020 to 2029 are 3650 days and three leap days.
  const span = spanOf({ start: at(start) + 1000, end: at(end) + 5000 })
  // Rounding is needed for the short day: 71 hours are 2.96 days, which count as 3.
  expect(span && Math.round((span.end - span.start) / 86_400_000)).toBe(days)
})

test('a dragged bar keeps to whole steps', () => {
  expect(draggedDays(50, viewMode('Week'))).toBe(2)
  // Steps are cut towards zero, so dragging left gives -2 and not -3.
  expect(draggedDays(-50, viewMode('Week'))).toBe(-2)
  expect(draggedDays(60, viewMode('Month'))).toBe(14)
  const snap = (snap_at: string) => draggedDays(160, chosenMode('Week', settingsOf({ snap_at }), [0, 0]))
  // 160 px are a little over a week: whole columns leave 7 days, steps of three leave 6.
  expect([snap('unit'), snap('3d')]).toEqual([7, 6])
})

test('what follows a dragged task goes along; a task never begins before the one it follows', () => {
  // The last two wait for each other.
  const tasks = [
    task('a', '2024-05-01', '2024-05-03'),
    task('b', '2024-05-04', '2024-05-06', 'a'),
    task('c', '2024-05-07', '2024-05-08', 'b', 'd'),
    task('d', '2024-05-09', '2024-05-09', 'c'),
  ]
  const spans = new Map(tasks.map((one) => [one.id, spanOf(one)!]))
  const free = { isIgnored: (_: number) => false, withFollowers: true }
  // A span ends at the midnight after its last day, so one millisecond less gives that day's date.
  const days = (id: string, grip: 'bar' | 'start' | 'end', by: number, how = free) =>
    [...draggedSpans(id, grip, by, tasks, spans, how)].map(
      ([other, { start, end }]) => `${other} ${new Date(start).getDate()}-${new Date(end - 1).getDate()}`,
    )
  expect(days('a', 'bar', 2)).toEqual(['a 3-5', 'b 6-8', 'c 9-10', 'd 11-11'])
  expect(days('a', 'end', 2)).toEqual(['a 1-5'])
  // The bar has three days, so either end can move by two at most, and one day is left.
  expect(days('a', 'end', -9)).toEqual(['a 1-1'])
  expect(days('a', 'start', 9)).toEqual(['a 3-3', 'b 6-8', 'c 9-10', 'd 11-11'])
  // Only the starts are compared: b may begin on the 1st together with a, but a day earlier the
  // whole drag is refused with an empty map.
  expect(days('b', 'bar', -3)).toEqual(['b 1-3', 'c 4-5', 'd 6-6'])
  expect(days('b', 'bar', -4)).toEqual([])
  expect(days('a', 'bar', 2, { ...free, withFollowers: false })).toEqual(['a 3-5'])
  // The 4th and 5th don't count: a bar neither begins nor ends there.
  const isIgnored = (day: number) => [4, 5].includes(new Date(day).getDate())
  // Three days on is the 4th, so the bar goes on to the 6th, five days in all. Only its start is
  // tried, not its end.
  expect(days('a', 'bar', 3, { isIgnored, withFollowers: false })).toEqual(['a 6-8'])
  expect(days('a', 'end', 1, { isIgnored, withFollowers: false })).toEqual(['a 1-6'])
})

test('progress passes over the days that do not count, and back', () => {
  const { isIgnored } = settingsOf({ ignore: ['2024-05-02', (day) => day.getDate() === 3] })
  const span = { start: at('2024-05-01'), end: at('2024-05-05') }
  // Two of the four days count, the 1st and the 4th. Half is one full day, so the filling stops
  // before the ignored days, and 75 ends at noon on the 4th.
  expect([0, 50, 75, 100].map((progress) => progressEnd(span, progress, isIgnored))).toEqual([
    at('2024-05-01'),
    at('2024-05-02'),
    at('2024-05-04') + 43_200_000,
    at('2024-05-05'),
  ])
  for (const progress of [0, 25, 50, 75, 100]) expect(progressAt(span, progressEnd(span, progress, isIgnored), isIgnored)).toBe(progress)
})

test('a task has a bar, or a reason for having none', () => {
  const place = (given: Partial<ChartTask>) => placeTask({ start: at('2024-05-01'), end: null, ...given })
  expect(place({ duration: '3d' })).toEqual({ start: at('2024-05-01'), end: at('2024-05-04') })
  // The five minutes reach into 1 June, which is then covered whole. Three days end exactly at a
  // midnight and add no further day.
  expect(place({ duration: '1m 5min' })).toEqual({ start: at('2024-05-01'), end: at('2024-06-02') })
  // The last one gives null: a task marked so has neither a bar nor a reason.
  expect([
    place({ start: null }),
    place({}),
    place({ end: at('2024-04-30') }),
    place({ duration: '11y' }),
    place({ _no_date: true }),
  ]).toEqual(['task_no_start_date', 'task_no_end_date', 'task_start_after_end', 'task_duration_too_long', null])
})

test('holidays are named by date, by rule, or not at all', () => {
  const read = readDays([{ date: '2026-03-21', name: 'Nowruz' }, '2026-03-22', 'weekend'], null)
  // An empty text still means a holiday, only null means none. The 21st is a Saturday, and its
  // name goes before the weekend rule.
  expect(['2026-03-20', '2026-03-21', '2026-03-22'].map((day) => read(at(day)))).toEqual([null, 'Nowruz', ''])
})
